import { InstancedMesh, SkinnedMesh, Texture, type BufferGeometry, type Material, type Object3D } from 'three';

function freeMaterial(material: Material): void {
  for (const value of Object.values(material) as unknown[]) {
    if (!(value instanceof Texture)) continue;
    value.dispose();
    // A decoded picture would otherwise wait for the garbage collector, which does not see its size.
    if (value.image instanceof ImageBitmap) value.image.close();
  }
  material.dispose();
}

/** Gives back what a node and everything in it hold on the graphics card. */
export const free = (node: Object3D): void =>
  node.traverse((part) => {
    const { geometry, material } = part as { geometry?: BufferGeometry; material?: Material | Material[] };
    geometry?.dispose();
    for (const one of material ? [material].flat() : []) freeMaterial(one);
    if (part instanceof SkinnedMesh) part.skeleton.dispose();
    if (part instanceof InstancedMesh || 'isLight' in part) (part as unknown as { dispose(): void }).dispose();
  });
