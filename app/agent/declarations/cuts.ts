/** The rhythms that a film can be cut to, in the order a model reads them. */
export const CUT_TEMPLATE_KEYS: readonly string[] = [
  'action', 'drama', 'horror', 'anime', 'truecrime', 'doku', 'comedy', 'commercial', 'advertising', 'tvseries', 'fantasy', 'uniform',
];
