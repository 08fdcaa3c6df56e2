import type { Page } from 'playwright-core'
import { defineClock, type Timing } from './clock.ts'

defineClock()

declare const isJudged: unique symbol

/**
 * Milliseconds as they would be on the reference machine, the one that our promises were made on: what is printed and
 * judged. A fixed piece of work is timed right before and after each figure, and what took twice as long while that did,
 * too, counts half. So a figure tells of our code alone, on whatever machine and whatever else is at work there.
 */
export type Time = number & { readonly [isJudged]: true }

/** Of what happens only once, such as a first look: it can't be tried again when the machine's speed changes. */
export function judged({ time, wait, slowness: [before, after] }: Timing): Time {
  return (wait + (time - wait) / ((before + after) / 2)) as Time
}

const change = ({ slowness }: Timing) => Math.max(...slowness) / Math.min(...slowness)

/** Takes the time of something in several rounds, and again for each in which the machine's speed changed by a quarter. */
export async function timesOf(rounds: number, take: (round: number) => Promise<Timing>): Promise<Time[]> {
  const timings: Timing[] = []
  for (let steady = 0; steady < rounds && timings.length < 2 * rounds + 3;) {
    const timing = await take(timings.length)
    timings.push(timing)
    if (change(timing) <= 1.25) steady += 1
  }
  return timings
    .toSorted((a, b) => change(a) - change(b))
    .slice(0, rounds)
    .map(judged)
}

/** The middle one of several figures: one slow moment doesn't count. */
export function middleOf<Figure extends number>(figures: readonly Figure[]): Figure {
  return figures.toSorted((a, b) => a - b)[Math.floor(figures.length / 2)] ?? (Number.NaN as Figure)
}

export function slowestOf(times: readonly Time[]): Time {
  return Math.max(...times) as Time
}

export async function middleTime(rounds: number, take: (round: number) => Promise<Timing>): Promise<Time> {
  return middleOf(await timesOf(rounds, take))
}

/** How long some work in Node takes, by the middle one of several runs. */
export async function median(rounds: number, run: (round: number) => unknown): Promise<Time> {
  return middleTime(rounds, (round) => clock(() => run(round)))
}

/** Times what is done with a page from outside. */
export async function clockOn(page: Page, run: () => Promise<unknown>): Promise<Timing> {
  const before = await page.evaluate(() => slowness())
  const start = performance.now()
  await run()
  const time = performance.now() - start
  return { time, wait: 0, slowness: [before, await page.evaluate(() => slowness())] }
}

/** Prints how long something takes, and whether that keeps the promise about it. */
export function reportTime(what: string, time: Time, most = Infinity): void {
  const limit = most < Infinity ? ` of ${most}` : ''
  report(what, `${time.toFixed(time < 10 ? 2 : 0)}${limit} ms`, time < most)
}

/** Prints a figure that isn't a time; one that misses its promise makes the whole run fail. */
export function report(what: string, figure: string, isKept = true): void {
  console.log(`${isKept ? ' ' : '!'} ${what.padEnd(60)} ${figure}`)
  if (!isKept) process.exitCode = 1
}
