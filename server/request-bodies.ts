import { BlockList } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import type { Context } from 'hono'
import { Refusal } from '#model/base/refusal.ts'
import { clientAddress, networkOf, type TrustedProxies } from './client-address.ts'
import { FewAtATime } from './few-at-a-time.ts'
import { HttpRefusal, refuseBusy } from './http-refusal.ts'
import { RequestMeter } from './request-meter.ts'
import { OneAtATime } from './rooms/store/one-at-a-time.ts'
import { ValueCount } from './value-count.ts'

/** Most bodies are no longer, and arrive at once. */
const short = 8000

/** A body up to this size takes next to no memory when it is read, whatever is in it. */
const small = 100_000

/** A larger body holds a whole campaign, or a picture. */
const large = 1_000_000
const mostLarge = 4

/** So much may one network have under way at once: a new campaign, and the pictures of a whole table. */
const mostFromOne = 128_000_000

/**
 * The values that one network may have read: five of the largest campaigns in ten seconds. What is made to be slow takes
 * a third of the server's time at that pace, in a few large bodies as in many small ones.
 */
const mostValuesASecond = 150_000

/** An upload that brings nothing for so long won't end. */
const defaultPatience = 20_000

/** Enough of a body to tell which seat it speaks for. */
const headLength = 4000

interface Expected {
  /** The most bytes that it may have. */
  most: number
  /** The most values in it; if not given, it isn't read here but by a process of its own. */
  mostValues?: number
  /** Refuses whoever may not send so much, by its first characters. */
  admit: (head: string) => Promise<void>
}

/**
 * Receives what requests carry. A body counts for what has arrived of it: announcing one, or sending it slowly, keeps
 * nobody else from sending theirs.
 */
export class RequestBodies {
  readonly #trustedProxies: TrustedProxies
  readonly #patience: number
  readonly #valuesRead = new RequestMeter(mostValuesASecond)
  readonly #arrived = new Map<string, number>()
  readonly #turns = new OneAtATime()
  readonly #worked = new FewAtATime(mostLarge)
  #lastTurn = Promise.resolve()

  constructor(trustedProxies: TrustedProxies = new BlockList(), patience = defaultPatience) {
    this.#trustedProxies = trustedProxies
    this.#patience = patience
  }

  /** Works with a request's body. Those that take much memory wait for each other. */
  async read<T>(context: Context, expected: Expected, work: (body: Buffer) => Promise<T>): Promise<T> {
    const announced = announcedLength(context)
    if (announced > expected.most) refuseTooLarge()
    const network = networkOf(clientAddress(context, this.#trustedProxies))
    const values = expected.mostValues === undefined ? undefined : new ValueCount(expected.mostValues)
    if (announced <= short) {
      const body = Buffer.from(await arriving(this.#inTime(context.req.arrayBuffer())))
      values?.add(body)
      this.#valuesRead.count(network, values?.count)
      return work(body)
    }

    let counted = 0
    const count = (bytes: number) => {
      const sum = (this.#arrived.get(network) ?? 0) + bytes
      if (sum > 0) this.#arrived.set(network, sum)
      else this.#arrived.delete(network)
      counted += bytes
      if (bytes > 0 && sum > mostFromOne) refuseBusy()
    }
    try {
      const body = await this.#receive(context, expected, values, count)
      this.#valuesRead.count(network, values?.count)
      if (expected.mostValues === undefined || body.length <= small) return await work(body)
      const workInTurn = () => this.#inTurn(async () => work(body))
      if (body.length <= large) return await workInTurn()
      return await this.#turns.run(network, () => this.#worked.run(network, workInTurn))
    } finally {
      count(-counted)
    }
  }

  /**
   * Nothing else is answered while a large body is read, so the next one waits twice as long as that took. What is made
   * to be slow then holds nobody up for longer than a single one does, however many networks send it.
   */
  async #inTurn<T>(work: () => Promise<T>): Promise<T> {
    const turn = this.#lastTurn.then(async () => {
      await pause()
      const start = performance.now()
      const working = work()
      return { working, rest: 2 * (performance.now() - start) }
    })
    this.#lastTurn = turn.then(({ rest }) => pause(rest))
    return (await turn).working
  }

  async #receive(
    context: Context,
    { most, admit }: Expected,
    values: ValueCount | undefined,
    count: (bytes: number) => void,
  ): Promise<Buffer> {
    const chunks: Uint8Array[] = []
    let length = 0
    let isAdmitted = false
    const reader = context.req.raw.body?.getReader()
    while (reader) {
      const { done, value } = await arriving(this.#inTime(reader.read()))
      if (done) break
      length += value.length
      count(value.length)
      if (length > most) refuseTooLarge()
      values?.add(value)
      chunks.push(value)
      if (isAdmitted || length <= headLength) continue
      await admit(Buffer.concat(chunks).toString('utf8', 0, headLength))
      isAdmitted = true
    }
    return Buffer.concat(chunks)
  }

  async #inTime<T>(reading: Promise<T>): Promise<T> {
    let timer: NodeJS.Timeout | undefined
    const late = new Promise<never>((_, fail) => {
      timer = setTimeout(() => fail(new Refusal('This took too long to arrive. Try again.')), this.#patience)
    })
    try {
      return await Promise.race([reading, late])
    } finally {
      clearTimeout(timer)
    }
  }
}

/** What a request says of its body's length; not a number where it leaves that open. */
function announcedLength({ req }: Context): number {
  return Number(req.header('transfer-encoding') ? undefined : req.header('content-length'))
}

function refuseTooLarge(): never {
  throw new HttpRefusal(413, 'That is too much to send at once.')
}

/** A phone that leaves the network breaks off what it sends: that is no fault of ours. */
async function arriving<T>(body: Promise<T>): Promise<T> {
  try {
    return await body
  } catch (cause) {
    if (cause instanceof Refusal) throw cause
    throw new Refusal('The connection broke off. Try again.', { cause })
  }
}
