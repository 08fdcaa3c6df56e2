import { AsyncLocalStorage } from 'node:async_hooks'
import { createContext, Script } from 'node:vm'
import { isRecord } from '#model/base/is-record.ts'
import { Refusal } from '#model/base/refusal.ts'

/*
 * Nobody else is answered while a process works on a campaign, and how long that takes depends on what people keep in it.
 * So every such piece of work is done by `briefly`, which ends what takes too long.
 */

/** Work that was ended, or not begun, because others wait. Nothing came of it. */
export class TookTooLong extends Refusal {
  constructor() {
    super('This takes more time than this server has for one campaign. Remove something from it first.')
  }
}

export interface Patience {
  /** How long one piece of work may take, in milliseconds of this thread. */
  atMost: number
  /** How many characters one answer may copy: nothing ends that once it has begun. */
  copies: number
}

/** Where nobody waits for others, as in a test or a job of its own, work takes as long as it takes. */
let patience: Patience | undefined

export function setPatience(next: Patience | undefined): void {
  patience = next
}

/** What an answer took. */
export interface Effort {
  /** In milliseconds of this thread. Work that was ended counts for more than any other may take. */
  time: number
  /** Whether something was given up, here or in another request that both waited for: it has to be done elsewhere. */
  isUnfinished: boolean
}

const askings = new AsyncLocalStorage<Effort>()

/** Answers somebody, and tells what that took. */
export async function timed<T>(work: () => Promise<T>): Promise<Effort & { result: T }> {
  const effort: Effort = { time: 0, isUnfinished: false }
  const result = await askings.run(effort, work)
  return { ...effort, result }
}

function giveUp(time = 0): never {
  const asking = askings.getStore()
  if (asking) Object.assign(asking, { time: asking.time + time, isUnfinished: true })
  throw new TookTooLong()
}

/** Waits for work that another request may have begun: what was given up there has to be done elsewhere for both. */
export async function sharedWork<T>(work: Promise<T>): Promise<T> {
  try {
    return await work
  } catch (error) {
    if (error instanceof TookTooLong) giveUp()
    throw error
  }
}

/**
 * Nothing ends the reading or writing of a long text, once it has begun: says beforehand how long it gets. What nobody
 * asked for, such as counting, has no other worker to go to, and is done here.
 */
export function assertShort(length: number): void {
  if (patience && askings.getStore() && length > patience.copies) giveUp()
}

/** A machine that does other things, too, takes longer for the same: only the time that this thread had counts. */
function threadTime(): number {
  const { user, system } = process.threadCpuUsage()
  return (user + system) / 1000
}

// A script's time can be limited, and what it calls counts as a part of it.
const held: { work?: () => unknown } = {}
const context = createContext({ held })
const script = new Script('held.work()')

/** The largest honest campaign takes 200 ms to open, more in a process that has just begun, and then 10 for a purchase. */
export const opening = 3

/**
 * Works on a campaign at a stretch. What takes too long is ended wherever it is, without its `finally`; what only had to
 * wait begins again, so it may do nothing but find something out. What comes only once may take several `times` as long,
 * and counts no more for that.
 */
export function briefly<T>(work: () => T, times = 1): T {
  // A part of a longer piece of work ends with it.
  if (!patience || held.work) return work()
  const atMost = times * patience.atMost
  return counted(() => {
    held.work = work
    try {
      for (let timeout = atMost; ; timeout *= 3) {
        const begun = threadTime()
        const result = inTime<T>(timeout)
        if (result) return result.is
        if (threadTime() - begun > atMost / 2) return giveUp(atMost / times)
      }
    } finally {
      held.work = undefined
    }
  }, times)
}

/** Does what nothing can end, once it has begun, such as a statement of an embedded database: it counts all the same. */
export function counted<T>(work: () => T, times = 1): T {
  const asking = askings.getStore()
  if (!asking || held.work) return work()
  const start = threadTime()
  try {
    return work()
  } finally {
    asking.time += (threadTime() - start) / times
  }
}

/** What comes of the work; nothing when its time was over. */
function inTime<T>(timeout: number): { is: T } | undefined {
  try {
    return { is: script.runInContext(context, { timeout, displayErrors: false }) as T }
  } catch (error) {
    // It comes from the script's own context, whose `Error` is another one.
    if (isRecord(error) && error['code'] === 'ERR_SCRIPT_EXECUTION_TIMEOUT') return undefined
    throw error
  }
}
