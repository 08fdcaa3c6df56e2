/** Repeatable chance: a run that fails can be run again with its seed. */
export class Chance {
  private state: number

  constructor(seed: number) {
    this.state = (seed % 2147483646) + 1
  }

  /** A whole number from 0 up to, not including, `below`. */
  below(below: number): number {
    this.state = (this.state * 48_271) % 2_147_483_647
    // The upper digits: the lower ones of successive numbers go together, and players would hardly ever do what is theirs.
    return Math.floor((this.state / 2_147_483_647) * below)
  }

  pick<const List extends readonly [unknown, ...unknown[]]>(list: List): List[number]
  pick<const T>(list: readonly T[]): T | undefined
  pick<T>(list: readonly T[]): T | undefined {
    return list[this.below(Math.max(1, list.length))]
  }

  some<T>(list: readonly T[], most: number): T[] {
    const count = 1 + this.below(most)
    return list.toSorted(() => this.below(3) - 1).slice(0, count)
  }
}
