import type { Context } from 'hono'
import { LRUCache } from 'lru-cache'
import type { SeatCredential } from '#contract/rooms/room-answers.ts'
import { clientAddress, networkOf } from '../client-address.ts'
import { FewAtATime } from '../few-at-a-time.ts'
import { HttpRefusal, refuseBusy } from '../http-refusal.ts'
import type { RulesFault } from '../monitor/components.ts'
import type { ArrivedBody } from '../request-bodies.ts'
import type { Settings } from '../settings.ts'
import type { Patience } from '../thread-time.ts'
import { playingWorkers } from './first-workers.ts'
import { LastingWorker, type TakeRequest } from './lasting-worker.ts'
import type { PassedAnswer } from './worker.ts'
import { WorkerProcess } from './worker-process.ts'

/*
 * Nobody can keep a table from playing, whatever they send or keep. A posted action gets through like this:
 *
 * 1. It counts for its network from its beginning until its answer is taken, with all that lies here for it. Where there is
 *    no more room, whoever has most here gives way (`held-bytes.ts`).
 * 2. Its headers prove for which room or account it works, before the rest has arrived (`rooms/proven-seats.ts`). The server
 *    takes in its bytes, and counts them and their values without reading them (`request-bodies.ts`).
 * 3. Each seat is answered two things at a time, by the worker that always has its room: at once if that was quick lately,
 *    or else in turn with all others that weren't, or aren't known yet.
 * 4. Work on a campaign that takes too long is ended there (`thread-time.ts`), and done by the patient worker, where only
 *    those wait who are slow themselves.
 *
 * What might break that has an attack in `testing/attacks/`, which `npm run bench attacks` tries.
 */

/** Reading something beyond this size takes long, and nothing can end that: a whole campaign, or a picture. */
export const large = 1_000_000

/** Others wait while this lasts, and while a longer answer than this is on its way out. */
const quick: Patience = { atMost: 250, copies: 4_000_000 }
/** Only those wait who are slow themselves. */
const patient: Patience = { atMost: 8000, copies: Infinity }

/** Whoever keeps a worker busy for a moment is slow for twenty times as long, so they have a twentieth of its time. */
const timesAsLong = 20
/** An answer that takes no longer holds nobody up. Newcomers count as if theirs took just as long, until they show it. */
const unnoticed = 50
/** Whoever was slower than any of their work may be is answered by the patient worker. */
const slow = quick.atMost

/** The status of what is refused for lack of a seat. */
const noSeat = 403

/** No device gives up sooner. */
const givingUp = 14_000

/** Of those who were slow, the latest: however many come, memory has room for them. */
const mostRemembered = 10_000

/** After so long, the patient worker isn't needed any more. */
const idleTime = 15 * 60_000

/** For whom a request counts: the account or the seat that it has proven to speak for, or else its network. */
export interface Asker extends Partial<SeatCredential> {
  account?: string | undefined
  /** Whether another service may let the answer wait for half a minute. */
  isSearch?: boolean
}

/**
 * Has all work on campaigns done by other processes: whatever people keep in one, it neither holds up the server nor ends
 * it. Each room has its own among a few workers. What takes too long there goes to a patient one, with all that the same
 * sender asks for in the next while.
 */
export class Workers {
  readonly #settings: Settings
  readonly #noteRules: (fault?: RulesFault) => void
  readonly #playing: readonly LastingWorker[]
  readonly #patient: LastingWorker
  readonly #idling = setTimeout(() => void this.#patient.retire(), idleTime).unref()
  /**
   * Two things at a time for each seat, account or network: whoever lost their seat waits for themselves, too. One may take
   * long, such as a large save. Behind any more, the others at the table would wait for whoever asks for much at once.
   */
  readonly #lines = new FewAtATime(Infinity, { mostWaiting: Infinity, ofEach: 2 })
  /** Until when somebody counts as slow: nothing else remembers that. Whoever isn't here has yet to show it. */
  readonly #slowUntil = new LRUCache<string, number>({ max: mostRemembered })

  constructor(settings: Settings, noteRules: (fault?: RulesFault) => void) {
    this.#settings = settings
    this.#noteRules = noteRules
    this.#playing = Array.from({ length: playingWorkers }, (_, index) => this.#worker(quick, index === 0))
    this.#patient = this.#worker(patient)
  }

  /** Has workers ready before anybody waits for them, with a room that is played: its table waits for no newcomers. */
  begin(room: string): void {
    this.#noteTime(room, 0)
    for (const worker of this.#playing) worker.begin(worker === this.#workerOf(room) ? [room] : [])
  }

  async answer({ account, code, token, isSearch }: Asker, context: Context, sent?: ArrivedBody): Promise<Response> {
    const { method, url, raw } = context.req
    const address = clientAddress(context, this.#settings.trustedProxies)
    const arrivedAt = performance.now()
    const take = () => {
      // A device that gave up asks again: both would take twice as long. A page that was left has nobody to do so.
      if (raw.signal.aborted && performance.now() - arrivedAt > givingUp) refuseBusy()
      return {
        method,
        // Only where it leads: whoever asks may write a whole address, and anything into it.
        path: url.slice(url.indexOf('/', url.indexOf('//') + 2)),
        headers: [...raw.headers],
        address,
        ...(sent && { body: sent.take() }),
      }
    }
    const isLarge = sent !== undefined && sent.length > large
    const sender = account ?? code ?? networkOf(address)
    const line = token ?? sender
    const ask = () => this.#ask({ sender, token }, take, isLarge)
    const answer = await this.#lines.run(isSearch ? `search ${line}` : line, ask)
    return context.body(answer.body, answer.status as 200, Object.fromEntries(answer.headers))
  }

  async close(): Promise<void> {
    await Promise.all([...this.#playing, this.#patient].map((worker) => worker.retire()))
  }

  async #ask(by: { sender: string; token?: string }, take: TakeRequest, isLarge: boolean): Promise<PassedAnswer> {
    // Whoever lost their seat counts for themselves, not for their old room.
    const { token = by.sender } = by
    const sender = this.#slowUntil.has(token) ? token : by.sender
    const payerOf = (answer?: PassedAnswer) => (answer?.status === noSeat ? token : sender)
    const slowness = this.#slownessOf(sender)
    if (!isLarge && slowness <= slow) {
      const answer = await this.#workerOf(sender).ask(sender, take, slowness === 0)
      if (answer) this.#noteTime(payerOf(answer), answer.time)
      if (answer && !answer.isUnfinished) return answer
    }
    this.#idling.refresh()
    const answer = await this.#patient.ask(sender, take)
    const payer = payerOf(answer)
    // What is large takes long once, and everything else may be quick.
    if (!answer || this.#slownessOf(payer) > slow) this.#noteTime(payer, answer?.time ?? patient.atMost)
    if (answer) return answer
    throw new HttpRefusal(409, 'This is too much for this server. Nothing was changed.')
  }

  /** Each room and account always has the same one, which remembers its campaign. */
  #workerOf(sender: string): LastingWorker {
    const number = Buffer.from(sender).reduce((sum, letter) => (31 * sum + letter) % 1_000_003, 0)
    return this.#playing[number % this.#playing.length] as LastingWorker
  }

  /** For how long somebody kept a worker busy, less what was forgotten since, in milliseconds. */
  #slownessOf(sender: string): number {
    const until = this.#slowUntil.get(sender)
    return until === undefined ? unnoticed : Math.max(0, until - Date.now()) / timesAsLong
  }

  #noteTime(sender: string, time: number): void {
    const until = time > unnoticed ? Date.now() + timesAsLong * time : 0
    this.#slowUntil.set(sender, Math.max(this.#slowUntil.get(sender) ?? 0, until))
  }

  #worker(patience: Patience, countsRooms = false): LastingWorker {
    const { trustedProxies: _, tls: __, ...settings } = this.#settings
    return new LastingWorker(
      patience,
      (rooms) => new WorkerProcess({ settings, patience, rooms, countsRooms }, this.#noteRules),
    )
  }
}
