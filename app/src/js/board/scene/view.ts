import { BackSide, MeshBasicMaterial, PerspectiveCamera, WebGLRenderer, type Color, type Material } from 'three';
import type { FrameSize } from '../../../../film/shape.ts';
import { layers } from './layers.ts';
import type { World } from './world.ts';

const JPEG_QUALITY = 0.9;

/** Of the height of a picture: half the width of the lines in the schematic look. */
const LINE = 0.0013;
const CORNERS = [[-1, -1], [1, -1], [-1, 1], [1, 1]] as const;

/** A card that was only busy, or updated, draws again by then. */
const PATIENCE_MS = 3000;

function newRenderer(): WebGLRenderer {
  const renderer = new WebGLRenderer({ antialias: true });
  renderer.shadowMap.enabled = true;
  renderer.shadowMap.autoUpdate = false;
  return renderer;
}

/**
 * Draws a world into a screen: seen from outside, and in `inset`, an element over the screen, through the shot's camera, whose
 * pictures have this size.
 */
export function openView(screen: HTMLElement, inset: HTMLElement, world: World, size: FrameSize) {
  const { scene, camera } = world;
  let renderer = newRenderer();
  const director = new PerspectiveCamera(50, 1, 0.1, 500);
  const white = new MeshBasicMaterial({ fog: false });
  const line = new MeshBasicMaterial({ color: '#55555c', side: BackSide, fog: false });
  // The card works on all of it at once while the page finds its sizes.
  renderer.compile(scene, director);
  let frame = 0;
  let insetBox = { x: 0, y: 0, width: 0, height: 0 };

  function drawOver(eye: PerspectiveCamera, look: Material): void {
    const { background } = scene;
    Object.assign(scene, { overrideMaterial: look, background: null });
    renderer.autoClear = false;
    renderer.render(scene, eye);
    renderer.autoClear = true;
    Object.assign(scene, { overrideMaterial: null, background });
  }

  /** Their far sides, a little shifted, look out round things: white ones would vanish in front of each other. */
  function drawLines(eye: PerspectiveCamera): void {
    const { aspect, layers: { mask } } = eye;
    eye.layers.set(layers.drawnThings);
    for (const [right, down] of CORNERS) {
      eye.setViewOffset(aspect, 1, right * LINE, down * LINE, aspect, 1);
      drawOver(eye, line);
    }
    eye.clearViewOffset();
    eye.layers.mask = mask;
  }

  function drawFrom(eye: PerspectiveCamera): void {
    if (!world.isSchematic) return renderer.render(scene, eye);
    renderer.setClearColor(scene.background as Color);
    renderer.clear();
    drawLines(eye);
    drawOver(eye, white);
  }

  function drawNow(): void {
    // Until its size is known there is nothing to draw for.
    if (!insetBox.width) return;
    const { x, y, width, height } = insetBox;
    drawFrom(director);
    renderer.setScissorTest(true);
    renderer.setViewport(x, y, width, height);
    renderer.setScissor(x, y, width, height);
    drawFrom(camera);
    fillCanvas();
  }

  function fillCanvas(): void {
    renderer.setScissorTest(false);
    const { width, height } = renderer.domElement;
    renderer.setViewport(0, 0, width / renderer.getPixelRatio(), height / renderer.getPixelRatio());
  }

  function fit(): void {
    const area = screen.getBoundingClientRect();
    const box = inset.getBoundingClientRect();
    if (!area.width || !area.height) return;
    insetBox = { x: box.left - area.left, y: area.bottom - box.bottom, width: box.width, height: box.height };
    director.aspect = area.width / area.height;
    director.updateProjectionMatrix();
    renderer.setDrawingBufferSize(area.width, area.height, devicePixelRatio);
    // At once: the canvas is empty now.
    drawNow();
  }

  const watch = new ResizeObserver(fit);
  watch.observe(screen, { box: 'device-pixel-content-box' });
  watch.observe(inset);
  let renewal = 0;

  function goOn(): void {
    clearTimeout(renewal);
    screen.classList.remove('lost');
    renderer.shadowMap.needsUpdate = true;
    fit();
  }

  function show({ domElement: canvas }: WebGLRenderer): void {
    screen.replaceChildren(canvas);
    canvas.addEventListener('webglcontextlost', () => {
      if (!canvas.isConnected) return;
      screen.classList.add('lost');
      renewal = window.setTimeout(renew, PATIENCE_MS);
    });
    canvas.addEventListener('webglcontextrestored', () => canvas.isConnected && goOn());
  }

  /** The browser gives some canvases up for good, while a new one can be drawn into. */
  function renew(): void {
    try {
      const next = newRenderer();
      renderer.dispose();
      renderer = next;
      show(renderer);
      goOn();
    } catch (error) {
      console.warn('[scene3d] still no graphics card:', error);
      renewal = window.setTimeout(renew, PATIENCE_MS);
    }
  }

  show(renderer);

  const view = {
    director,
    /** Called before each frame; what moves on by itself asks for the next one in it. */
    beforeFrame: (): void => undefined,
    /** Has the next frame show what is now seen. A scene at rest costs nothing. */
    draw(): void {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        view.beforeFrame();
        drawNow();
      });
    },
    /** The same after something was moved: shadows are the larger part of the work, and stay as they are until then. */
    drawMoved(): void {
      renderer.shadowMap.needsUpdate = true;
      view.draw();
    },
    /** What the shot's camera sees, as a data address. */
    capture(): string {
      if (renderer.getContext().isContextLost()) throw new Error('the graphics card does not answer');
      try {
        renderer.setDrawingBufferSize(...size, 1);
        drawFrom(camera);
        return renderer.domElement.toDataURL('image/jpeg', JPEG_QUALITY);
      } finally {
        fit();
      }
    },
    close(): void {
      cancelAnimationFrame(frame);
      clearTimeout(renewal);
      screen.remove();
      watch.disconnect();
      white.dispose();
      line.dispose();
      renderer.dispose();
      // A page has few of these, and would wait for the garbage collector to get one back.
      renderer.forceContextLoss();
    },
  };
  return view;
}

export type View = ReturnType<typeof openView>;
