/** What the sample film that ships with the studio holds. */
export const SAMPLE_SHOTS = 8;
