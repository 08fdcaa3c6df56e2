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
  readonly why: 'tookTooLong' | 'isLong'

  constructor(why: TookTooLong['why']) {
    super('This takes more time than this server has for one campaign. Remove something from it first.')
    this.why = why
  }
}

export interface Patience {
  /** How long one piece of work may take, in milliseconds: at first, and soon after another one took long. */
  atMost: number
  atLeast: number
  /** How much of ten seconds one room or account may take. */
  share: number
  /** How many characters one answer may copy. */
  copies: number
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

export function setPatience(next: Patience | undefined): void {
  patience = next
  strain = 0
}

/** What is known of a request while it is answered. */
interface Asking {
  /** The room or account that all the work counts for. */
  asker: string
  /** How long it took, in milliseconds of this thread. */
  time: number
  /** Whether work was ended: whatever it was about to write down for later may be half there. */
  wasEnded: boolean
  tookTooLong: boolean
  /** Whether the answer is too long to be put together here. */
  isLong: boolean
}

const askings = new AsyncLocalStorage<Asking>()

/** Does something for a room or an account, and tells what that took. */
export async function askedBy<T>(
  asker: string,
  work: () => Promise<T>,
): Promise<Omit<Asking, 'asker'> & { result: T }> {
  const asking: Asking = { asker, time: 0, wasEnded: false, tookTooLong: false, isLong: false }
  const result = await askings.run(asking, work)
  const { asker: _, ...how } = asking
  return { ...how, result }
}

function giveUp(asking: Asking | undefined, why: TookTooLong['why']): never {
  if (asking) asking[why] = true
  throw new TookTooLong(why)
}

/** Waits for work that another request may have begun: what was given up there has to be done elsewhere for both. */
export async function sharedWork<T>(work: Promise<T>): Promise<T> {
  try {
    return await work
  } catch (error) {
    if (error instanceof TookTooLong) giveUp(askings.getStore(), error.why)
    throw error
  }
}

/**
 * Nothing ends the reading or writing of a long text, once it has begun: says beforehand how long it gets. What nobody
 * asked for, such as counting, has no other worker to go to, and is done here.
 */
export function assertShort(length: number): void {
  const asking = askings.getStore()
  if (patience && asking && length > patience.copies) giveUp(asking, 'isLong')
}

function timeOf(asker: string, now: number): number {
  if (now >= countedUntil) {
    used.clear()
    countedUntil = now + countedTogether
  }
  return workOf(asker)
}

/** How long this thread has worked for somebody lately. */
export function workOf(asker: string): number {
  return used.get(asker) ?? 0
}

function strainAt(now: number): number {
  return Math.max(0, strain - recovery * (now - strainedAt))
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

/**
 * Works on a campaign at a stretch. What takes too long is ended wherever it is, without its `finally`; what only had to
 * wait begins again, so it may do nothing but find something out.
 */
export function briefly<T>(work: () => T): T {
  // A part of a longer piece of work ends with it.
  if (!patience || held.work) return work()
  const { atMost, atLeast, share } = patience
  const asking = askings.getStore()
  const now = performance.now()
  if (asking && timeOf(asking.asker, now) > share) giveUp(asking, 'tookTooLong')
  const most = Math.max(atLeast, atMost - strainAt(now))
  const start = threadTime()
  held.work = work
  try {
    for (let timeout = Math.ceil(most); ; timeout *= 3) {
      const begun = threadTime()
      const result = inTime<T>(timeout)
      if (result) return result.is
      if (asking) asking.wasEnded = true
      if (threadTime() - begun > most / 2) break
    }
  } finally {
    held.work = undefined
    count(threadTime() - start)
  }
  // Whatever else they have asked for already would take as long, one after the other.
  if (asking) used.set(asking.asker, Infinity)
  giveUp(asking, 'tookTooLong')
}

/** Does what nothing can end, once it has begun, such as a statement of an embedded database: it counts all the same. */
export function counted<T>(work: () => T): T {
  if (!patience || held.work) return work()
  const start = threadTime()
  try {
    return work()
  } finally {
    count(threadTime() - start)
  }
}

function count(time: number): void {
  const asking = askings.getStore()
  const now = performance.now()
  strain = strainAt(now) + (time > unnoticed ? time : 0)
  strainedAt = now
  if (!asking) return
  asking.time += time
  used.set(asking.asker, timeOf(asking.asker, now) + time)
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
