/** A number from 0 up to, but not including, 1. */
export type RandomSource = () => number

export function pickRandom<T>(list: readonly T[], random: RandomSource): T | undefined {
  return list[Math.floor(random() * list.length)] ?? list[0]
}
