/** Gives a random whole number of 32 bits; the device or the server draws it from its cryptographic source. */
export type Random32 = () => number

/** Draws above the largest multiple of `sides` are drawn again, or low faces would come up more often. */
export function rollDie(sides: number, random: Random32): number {
  const fair = 2 ** 32 - (2 ** 32 % sides)
  let draw = random()
  while (draw >= fair) draw = random()
  return (draw % sides) + 1
}
