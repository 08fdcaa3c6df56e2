import { setTimeout as pause } from 'node:timers/promises'
import type { Context } from 'hono'
import { roomHeader, seatHeader } from '#contract/call-server.ts'
import { clientAddress, networkOf } from '../client-address.ts'
import { FewAtATime } from '../few-at-a-time.ts'
import { HttpRefusal, refuseBusy } from '../http-refusal.ts'
import type { RulesFault } from '../monitor/components.ts'
import { bodyOf } from '../send-answer.ts'
import type { Settings } from '../settings.ts'
import type { Patience } from '../thread-time.ts'
import type { PassedAnswer, PassedRequest } from './worker.ts'
import { WorkerEnded, WorkerProcess } from './worker-process.ts'

/** Reading something beyond this size takes long, and nothing can end that: a whole campaign, or a picture. */
const large = 1_000_000

/** All other answers wait while a longer one is on its way out of the quick worker. */
const longAnswer = 4_000_000
const mostLong = 10_000

/** The largest honest campaign takes 200 ms to open, and a purchase in it 10. */
const quick: Patience = { atMost: 400, atLeast: 250, share: 1500, copies: longAnswer }

/** Only those wait who are slow themselves. */
const patient: Patience = { atMost: 8000, atLeast: 8000, share: Infinity, copies: Infinity }

/** A worker that can't even begin with anything for so long does something that nobody ends. */
const hangs = 2500
const hangsForGood = 30_000

/**
 * Whoever was slow is answered by the patient worker for twenty times as long: a large campaign that was only just opened
 * is soon back, and one that is slow each time holds up the others for a twentieth of theirs.
 */
const slow = 400
/** A room that is slow on a small machine plays on; one that was made to be slow rests for as long. */
const tooSlow = 3000
const timesAsLong = 20

/** For so long, the patient worker remembers for whom it worked. */
const countedTogether = 60_000

/** The patient worker pauses as long as it worked, and no longer than this. */
const longestBreath = 500

/** A worker in which something was ended is replaced, but not again and again. */
const betweenReplacements = 60_000

/** So many rooms are ready in a new worker from its beginning. */
const mostPlayed = 30

/** After so long, the patient worker isn't needed any more. */
const idleTime = 15 * 60_000

const passedHeaders = new Set([
  'authorization',
  'content-length',
  'content-type',
  'x-coinreckon-tabletop',
  roomHeader,
  seatHeader,
])
const answeredHeaders = new Set(['content-type', 'cache-control', 'set-auth-token'])

type Request = Omit<PassedRequest, 'id'>

/** For whom a request counts: the account or the room that it has proven to speak for, or else its network. */
export interface Asker {
  account?: string | undefined
  room?: string | undefined
}

/**
 * Has all work on campaigns done by other processes: whatever people keep in one, it neither holds up the server nor ends
 * it. One worker answers everybody. What takes too long there goes to a patient one, with all that the same room or
 * account asks for in the next minutes; there, one answer is worked out after the other.
 */
export class Workers {
  readonly #settings: Settings
  readonly #noteRules: (fault?: RulesFault) => void
  /** One line for each asker, so that none of them fills that of their network. */
  readonly #lines = new FewAtATime(Infinity)
  /** Whoever took least lately comes first, with all others of their network. */
  readonly #turns = new FewAtATime(1, Infinity, (sender) =>
    sum(sender.split(' ').map((taker) => this.#taken.get(taker))),
  )
  /** How long the patient one worked for each network and asker. */
  readonly #taken = new Map<string, number>()
  #takenUntil = 0
  #breath: Promise<unknown> = Promise.resolve()
  readonly #slowUntil = new Map<string, number>()
  readonly #restsUntil = new Map<string, number>()
  /** What somebody read and was long: how long an answer gets is seen only then, and they may read it again. */
  readonly #longAnswers = new Set<string>()
  /** The rooms that were quick, those asked for last at the end. */
  readonly #played = new Set<string>()
  #quick: WorkerProcess | undefined
  #patient: WorkerProcess | undefined
  #isReplacing = false
  #replacedAt = -betweenReplacements
  #idling: NodeJS.Timeout | undefined

  constructor(settings: Settings, noteRules: (fault?: RulesFault) => void) {
    this.#settings = settings
    this.#noteRules = noteRules
  }

  /** Has a worker ready before anybody waits for it. */
  begin(): WorkerProcess {
    if (!this.#quick) this.#quick = this.#start(quick, undefined)
    else if (this.#quick.isRetired) {
      // One that never began may have ended over what it read first.
      const rooms = this.#quick.hasBegun ? [...this.#played].toReversed() : []
      this.#quick = this.#start(quick, rooms)
    }
    return this.#quick
  }

  /** Answers a request for a room or an account. */
  async answer({ account, room }: Asker, context: Context, body?: Uint8Array): Promise<Response> {
    const { method, url, raw } = context.req
    const address = clientAddress(context, this.#settings.trustedProxies)
    const request = {
      asker: account ?? room ?? networkOf(address),
      method,
      // Only where it leads: whoever asks may write a whole address, and anything into it.
      path: url.slice(url.indexOf('/', url.indexOf('//') + 2)),
      headers: [...raw.headers].filter(([name]) => passedHeaders.has(name)),
      address,
      ...(body && { body }),
    }
    const answer = await this.#ask(request)
    if (room !== undefined && answer.status === 200 && !isIn(this.#slowUntil, room)) this.#notePlayed(room)
    for (const [name, value] of answer.headers) if (answeredHeaders.has(name)) context.header(name, value)
    // Short answers needn't be compressed, and this tells them from the others.
    context.header('content-length', String(answer.body.length))
    return context.body(bodyOf(answer.body as Uint8Array<ArrayBuffer>), answer.status as 200)
  }

  async close(): Promise<void> {
    clearTimeout(this.#idling)
    await Promise.all([this.#quick?.retire(), this.#patient?.retire()])
  }

  async #ask(request: Request): Promise<PassedAnswer> {
    const answer = await this.#askEither(request)
    if (request.method !== 'GET') return answer
    const question = questionOf(request)
    // What was long last stands at the end.
    this.#longAnswers.delete(question)
    if (answer.body.length > longAnswer) this.#longAnswers.add(question)
    const [first = ''] = this.#longAnswers
    if (this.#longAnswers.size > mostLong) this.#longAnswers.delete(first)
    return answer
  }

  async #askEither(request: Request): Promise<PassedAnswer> {
    const { asker } = request
    let isLarge = (request.body?.length ?? 0) > large || this.#longAnswers.has(questionOf(request))
    if (!isLarge && !isIn(this.#slowUntil, asker)) {
      const answer = await this.#askQuick(request)
      if (answer && !answer.tookTooLong && !answer.isLong) {
        return answer
      }
      isLarge = answer?.isLong ?? false
    }
    if (isIn(this.#restsUntil, asker)) refuseBusy()
    const takers = [...new Set([networkOf(request.address), asker])]
    const answer = async () => {
      await this.#breath
      const start = performance.now()
      try {
        return await this.#askPatient(request, isLarge)
      } finally {
        const time = performance.now() - start
        this.#noteTaken(takers, time)
        // Whoever writes one thing after the other keeps others from writing to an embedded database.
        this.#breath = pause(Math.min(longestBreath, time))
      }
    }
    return this.#lines.run(asker, () => this.#turns.run(takers.join(' '), answer))
  }

  #noteTaken(takers: readonly string[], time: number): void {
    if (Date.now() > this.#takenUntil) {
      this.#taken.clear()
      this.#takenUntil = Date.now() + countedTogether
    }
    for (const taker of takers) this.#taken.set(taker, (this.#taken.get(taker) ?? 0) + time)
  }

  #notePlayed(room: string): void {
    this.#played.delete(room)
    this.#played.add(room)
    const [first = ''] = this.#played
    if (this.#played.size > mostPlayed) this.#played.delete(first)
  }

  /**
   * Gives nothing when the worker ended, and nobody knows yet whose fault it was: all that it was asked is done by the
   * patient one then. What was done already isn't done again, as after any answer that was lost.
   */
  async #askQuick(request: Request, isSecondTry = false): Promise<PassedAnswer | undefined> {
    const worker = this.begin()
    // A small machine may need ten seconds for the next one.
    if (!worker.hasBegun && this.#patient?.hasBegun && !this.#patient.isRetired) return undefined
    try {
      const answer = await worker.ask(request)
      if (answer.wasEnded && !this.#isReplacing) void this.#replace(worker)
      return answer
    } catch (error) {
      if (!(error instanceof WorkerEnded)) throw error
      // The system does so, too, when it lacks memory: whoever needs that much could end one after the other.
      return error.isFromOutside && !isSecondTry ? this.#askQuick(request, true) : undefined
    }
  }

  /** What was ended may have been about to remember something, and have left half of it. */
  async #replace(worker: WorkerProcess): Promise<void> {
    this.#isReplacing = true
    const wait = Math.max(0, this.#replacedAt + betweenReplacements - performance.now())
    await pause(wait, undefined, { ref: false })
    if (!worker.isRetired) {
      const next = this.#start(quick, [...this.#played], false)
      await next.responds()
      if (worker.isRetired) void next.retire()
      else if (!next.isRetired) {
        this.#quick = next
        void worker.retire()
      }
    }
    this.#replacedAt = performance.now()
    this.#isReplacing = false
  }

  async #askPatient(request: Request, isLarge: boolean): Promise<PassedAnswer> {
    const { asker } = request
    if (isIn(this.#restsUntil, asker)) refuseBusy()
    clearTimeout(this.#idling)
    if (!this.#patient || this.#patient.isRetired) {
      this.#patient = this.#start(patient, [])
      await this.#patient.responds()
    }
    const worker = this.#patient
    let time = tooSlow
    try {
      const answer = await worker.ask(request)
      time = answer.time
      return answer
    } catch (error) {
      if (!(error instanceof WorkerEnded)) throw error
      if (!error.isFromOutside) throw new HttpRefusal(409, 'This is too much for this server. Nothing was changed.')
      time = 0
      refuseBusy()
    } finally {
      // What is large takes long once, and everything else may be quick.
      if (time > slow && !isLarge) this.#slowUntil.set(asker, Date.now() + timesAsLong * time)
      if (time >= tooSlow) this.#restsUntil.set(asker, Date.now() + timesAsLong * time)
      this.#idling = setTimeout(() => void worker.retire(), idleTime).unref()
    }
  }

  #start(patience: Patience, rooms: readonly string[] | undefined, isAwaited = true): WorkerProcess {
    const { trustedProxies: _, tls: __, ...settings } = this.#settings
    const isQuick = patience === quick
    const starting = { settings, patience, rooms, isAwaited, countsRooms: isQuick }
    return new WorkerProcess(starting, isQuick ? hangs : hangsForGood, this.#noteRules)
  }
}

const sum = (times: readonly (number | undefined)[]) => times.reduce<number>((all, time = 0) => all + time, 0)

/** Whatever else stands in its address: anybody may write anything there. */
const questionOf = ({ asker, path }: Request) => `${asker} ${path.replace(/\?.*/, '')}`

/** Whether somebody's time isn't over yet. */
function isIn(times: Map<string, number>, asker: string): boolean {
  const until = times.get(asker)
  if (until === undefined) return false
  if (until > Date.now()) return true
  times.delete(asker)
  return false
}
