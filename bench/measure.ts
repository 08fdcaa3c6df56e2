/** The middle one of several times: one slow moment of the machine doesn't count. */
export function middleOf(times: readonly number[]): number {
  return times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? Number.NaN
}

/** How many milliseconds something takes, by the middle one of several runs. */
export function median(rounds: number, run: (round: number) => void): number {
  const times = Array.from({ length: rounds }, (_, round) => {
    const start = performance.now()
    run(round)
    return performance.now() - start
  })
  return middleOf(times)
}

export function ms(time: number): string {
  return `${time.toFixed(time < 10 ? 2 : 0)} ms`
}

/** Prints one figure; one that misses its promise makes the whole run fail. */
export function report(what: string, figure: string, kept = true): void {
  console.log(`${kept ? ' ' : '!'} ${what.padEnd(60)} ${figure}`)
  if (!kept) process.exitCode = 1
}
