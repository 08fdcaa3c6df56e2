/** An honest d100: numbers above the largest multiple of 100 are drawn again, or low rolls would come up more often. */
export function rollD100(): number {
  const draw = new Uint32Array(1)
  const fair = 2 ** 32 - (2 ** 32 % 100)
  do crypto.getRandomValues(draw)
  while ((draw[0] ?? fair) >= fair)
  return ((draw[0] ?? 0) % 100) + 1
}
