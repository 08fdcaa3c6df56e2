import { AsyncLocalStorage } from 'node:async_hooks'
import { createContext, Script } from 'node:vm'
import { isRecord } from '#model/base/is-record.ts'
import { Refusal } from '#model/base/refusal.ts'

/*
 * Nobody else is answered while a process works on a campaign, and how long that takes depends on what people keep in it.
 * So every such piece of work is done by `briefly`, which ends what takes too long, and counts the time of whoever asked.
 */

/** Work that was ended, or not begun, because others wait. Nothing came of it. */
export class TookTooLong extends Refusal {
  constructor() {
    super('This takes more time than this server has for one campaign. Remove something from it first.')
  }
}

export interface Patience {
  /** How long one piece of work may take, in milliseconds: at first, and soon after another one took long. */
  atMost: number
  atLeast: number
  /** How much of ten seconds one room or account may take. */
  share: number
}

const countedTogether = 10_000
/** Work that ends so soon holds nobody up. */
const unnoticed = 25
/** As much of the time that passes may be taken by what is noticed. */
const recovery = 0.1

/** Where nobody waits for others, as in a test or a job of its own, work takes as long as it takes. */
let patience: Patience | undefined
/** For how long others have waited lately. */
let strain = 0
let strainedAt = 0
const used = new Map<string, number>()
let countedUntil = 0

export function setPatience(next: Patience): void {
  patience = next
}

interface Asking {
  /** The room or account that all the work counts for. */
  asker: string
  /** Whether a piece of work was ended: whatever it was about to write down for later may be half there. */
  wasEnded: boolean
  tookTooLong: boolean
}

const askings = new AsyncLocalStorage<Asking>()

/** Does something for a room or an account, and tells whether it took too long. */
export async function askedBy<T>(
  asker: string,
  work: () => Promise<T>,
): Promise<Pick<Asking, 'wasEnded' | 'tookTooLong'> & { result: T }> {
  const asking = { asker, wasEnded: false, tookTooLong: false }
  const result = await askings.run(asking, work)
  return { ...asking, result }
}

/** How many milliseconds of the last ten seconds somebody took. */
export function timeOf(asker: string): number {
  return performance.now() < countedUntil ? (used.get(asker) ?? 0) : 0
}

function count(asker: string | undefined, time: number, now: number): void {
  strain = strainAt(now) + (time > unnoticed ? time : 0)
  strainedAt = now
  if (asker === undefined) return
  if (now >= countedUntil) {
    used.clear()
    countedUntil = now + countedTogether
  }
  used.set(asker, (used.get(asker) ?? 0) + time)
}

function strainAt(now: number): number {
  return Math.max(0, strain - recovery * (now - strainedAt))
}

// A script's time can be limited, and what it calls counts as a part of it.
const held: { work?: () => unknown } = {}
const context = createContext({ held })
const script = new Script('held.work()')

/** Works on a campaign at a stretch. What takes too long is ended wherever it is, without its `finally`. */
export function briefly<T>(work: () => T): T {
  // A part of a longer piece of work ends with it.
  if (!patience || held.work) return work()
  const { atMost, atLeast, share } = patience
  const asking = askings.getStore()
  const start = performance.now()
  if (asking && timeOf(asking.asker) > share) {
    asking.tookTooLong = true
    throw new TookTooLong()
  }
  held.work = work
  try {
    const timeout = Math.ceil(Math.max(atLeast, atMost - strainAt(start)))
    return script.runInContext(context, { timeout, displayErrors: false }) as T
  } catch (error) {
    // It comes from the script's own context, whose `Error` is another one.
    if (!isRecord(error) || error['code'] !== 'ERR_SCRIPT_EXECUTION_TIMEOUT') throw error
    if (asking) asking.wasEnded = asking.tookTooLong = true
    throw new TookTooLong()
  } finally {
    held.work = undefined
    const now = performance.now()
    count(asking?.asker, now - start, now)
  }
}
