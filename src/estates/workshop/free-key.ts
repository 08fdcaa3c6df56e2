/** The key itself, or with the next number that is free: what begins with a taken key would only be refused. */
export function freeKey(key: string, taken: readonly { key: string }[]): string {
  const isTaken = (candidate: string) => taken.some((each) => each.key === candidate)
  let free = key
  for (let number = 2; isTaken(free); number += 1) free = `${key}-${number}`
  return free
}
