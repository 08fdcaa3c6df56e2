import { setImmediate, setTimeout as pause } from 'node:timers/promises'
import { FewAtATime } from '../few-at-a-time.ts'
import { workOf } from '../thread-time.ts'

/*
 * In which order a worker answers. An answer waits for the database several times, and after each of them for every long
 * piece of work that others have asked for.
 */

/** Whoever was quick all the time is answered beside all others, one thing after the other. */
const quickLines = new FewAtATime(Infinity, Infinity)
/**
 * Those who may be slow wait for each other: however many they are, a table that plays waits for one of them. So does one
 * that has just sat down and isn't known yet, since whoever had least of the time lately comes first.
 */
const slowLines = new FewAtATime(1, Infinity, workOf)
const quickAnswers = new Set<Promise<unknown>>()

/** How many answers somebody still needs that take no time, and until when they count as slow in any case. */
interface Reputation {
  missing: number
  slowUntil: number
}

const reputations = new Map<string, Reputation>()
const mostRemembered = 10_000
const newcomer: Reputation = { missing: 5, slowUntil: 0 }
/** Work that ends so soon holds nobody up. */
const unnoticed = 50
const timesAsLong = 20

const longestBreath = 500
const longestTurn = 500
/** An answer that waits for something else than this process, such as another service, lets the next one begin. */
const longestWait = 200

/** Does what somebody asked for when it is their turn. */
export function inTurn<T extends { time: number }>(asker: string, work: () => Promise<T>): Promise<T> {
  const { missing, slowUntil } = reputations.get(asker) ?? newcomer
  const isQuick = missing === 0 && slowUntil < performance.now()
  const answered = new Promise<T>((answer) => {
    void (isQuick ? quickLines : slowLines).run(asker, async () => {
      await setImmediate()
      const working = work()
      answer(working)
      const over = [breathAfter(asker, working, isQuick), waitsElsewhere(asker)]
      // Much that is done in small pieces leaves room for others in between.
      await Promise.race(isQuick ? over : [...over, pause(longestTurn)])
    })
  })
  if (isQuick) {
    quickAnswers.add(answered)
    const forget = () => quickAnswers.delete(answered)
    answered.then(forget, forget)
  }
  return answered
}

/** Those that are played aren't newcomers to a new worker. */
export function noteQuick(asker: string): void {
  reputations.set(asker, { missing: 0, slowUntil: 0 })
}

async function breathAfter(asker: string, working: Promise<{ time: number }>, isQuick: boolean): Promise<void> {
  const { time } = await working.catch(() => ({ time: 0 }))
  noteTime(asker, time)
  if (isQuick) await pause(Math.min(longestBreath, time))
  else if (time > unnoticed) {
    // What was asked meanwhile is only heard now.
    await pause(1)
    await Promise.race([Promise.allSettled(quickAnswers), pause(longestBreath)])
  }
}

function noteTime(asker: string, time: number): void {
  const { missing, slowUntil } = reputations.get(asker) ?? newcomer
  // Whoever asked last stands at the end.
  reputations.delete(asker)
  reputations.set(
    asker,
    time > unnoticed
      ? { missing: newcomer.missing, slowUntil: performance.now() + timesAsLong * time }
      : { missing: Math.max(0, missing - 1), slowUntil },
  )
  const [first = ''] = reputations.keys()
  if (reputations.size > mostRemembered) reputations.delete(first)
}

async function waitsElsewhere(asker: string): Promise<void> {
  for (let worked = -1; worked !== workOf(asker); await pause(longestWait)) worked = workOf(asker)
}
