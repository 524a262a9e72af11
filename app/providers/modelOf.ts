/** The row of a model that was found by its key before. */
export function modelOf<M>(models: ReadonlyMap<string, M>, localKey: string): M {
  const model = models.get(localKey);
  if (!model) throw new Error(`Unknown model: ${localKey}`);
  return model;
}
