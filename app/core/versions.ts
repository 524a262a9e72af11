/** The first three numbers of a version, whatever surrounds them. */
const parseVer = (version: string): number[] => {
  const parts = version.trim().replace(/^v/i, '').split('.');
  return [0, 1, 2].map((index) => Number(/^\d+/.exec(parts[index] ?? '')?.[0] ?? 0));
};

export function isNewer(version: string, than: string): boolean {
  const other = parseVer(than);
  const difference = parseVer(version).map((number, index) => number - other[index]!).find((value) => value !== 0);
  return (difference ?? 0) > 0;
}
