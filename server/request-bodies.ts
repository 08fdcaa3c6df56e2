import { BlockList } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import type { Context } from 'hono'
import { Refusal } from '#model/base/refusal.ts'
import { type ArrivingBody, receiveBody } from './arriving-body.ts'
import { clientAddress, networkOf, type TrustedProxies } from './client-address.ts'
import { FewAtATime } from './few-at-a-time.ts'
import { HeldBytes } from './held-bytes.ts'
import { HttpRefusal, refuseBusy } from './http-refusal.ts'
import { RequestMeter } from './request-meter.ts'
import { ValueCount } from './value-count.ts'

/** A body up to this size takes next to no memory when it is read, whatever is in it. */
const small = 100_000

/** Somebody's devices may send hundreds of small bodies at once, and so many values take half a millisecond to read. */
const fewValues = 2000

/** A larger body holds a whole campaign, or a picture. */
const large = 1_000_000
const mostLarge = 2

/** All that strangers are sending: a thousand requests at once. Each takes more memory than its bytes. */
const mostOfStrangers = 64_000_000
const bytesOfRequest = 16_000

/** What a value takes in memory beside its text. */
const bytesOfValue = 60

/**
 * The values that one network may have read: five of the largest campaigns in ten seconds. What is made to be slow takes
 * a third of the server's time at that pace, in a few large bodies as in many small ones.
 */
const mostValuesASecond = 150_000

interface Expected {
  /** The most bytes that it may have. */
  most: number
  /** Whether it is known who sends it: strangers have less room, all together. */
  isProven: boolean
}

/** Gives a body that waited for its turn, unless it had to make room meanwhile: then it refuses. */
export type TakeBody = () => Buffer

/**
 * Receives what requests carry. A body counts for what has arrived of it: announcing one, or sending it slowly, keeps
 * nobody else from sending theirs.
 */
export class RequestBodies {
  readonly #trustedProxies: TrustedProxies
  readonly #held: HeldBytes
  readonly #ofStrangers: HeldBytes
  readonly #valuesRead = new RequestMeter(mostValuesASecond)
  readonly #worked = new FewAtATime(mostLarge)
  readonly #turns = new FewAtATime(1, Infinity)

  constructor(trustedProxies: TrustedProxies = new BlockList(), held = new HeldBytes(), patience?: number) {
    this.#trustedProxies = trustedProxies
    this.#held = held
    this.#ofStrangers = new HeldBytes(mostOfStrangers, patience)
  }

  /** Works with a request's JSON. Those that take much memory wait for each other. */
  async read<T>(
    context: Context,
    { mostValues, ...expected }: Expected & { mostValues: number },
    work: (body: Buffer) => Promise<T>,
  ): Promise<T> {
    const network = this.#networkOf(context)
    const values = new ValueCount(mostValues)
    const readBody = (take: TakeBody, length: number) => {
      this.#valuesRead.count(network, values.count)
      if (length <= small && values.count <= fewValues) return work(take())
      const workInTurn = () => this.#inTurn(network, async () => work(take()))
      return length <= large ? workInTurn() : this.#worked.run(network, workInTurn)
    }
    return this.receive(context, expected, readBody, values)
  }

  /** Receives what isn't read here, but by a process of its own. */
  async receive<T>(
    context: Context,
    { most, isProven }: Expected,
    work: (take: TakeBody, length: number) => Promise<T>,
    values?: ValueCount,
  ): Promise<T> {
    const announced = announcedLength(context)
    if (announced > most) refuseTooLarge()
    const network = this.#networkOf(context)
    const body = new GrowingBuffer(announced || most)
    let arriving: ArrivingBody | undefined
    const giveWay = () => {
      body.take()
      arriving?.stop(new Refusal('This took too long to arrive. Try again.'))
    }
    const held = (isProven ? this.#held : this.#ofStrangers).hold(network, giveWay)
    try {
      held.resize(bytesOfRequest)
      arriving = receiveBody(context, (piece) => {
        const length = body.length + piece.length
        if (length > most) refuseTooLarge()
        values?.add(piece)
        held.resize(bytesOfRequest + length)
        held.move(piece.length)
        body.add(piece)
      })
      await arriving.whole
      held.become('waits')
      const take = () => {
        held.become('works')
        held.resize(bytesOfRequest + body.length + bytesOfValue * (values?.count ?? 0))
        return body.take() ?? refuseBusy()
      }
      return await work(take, body.length)
    } finally {
      held.end()
    }
  }

  #networkOf(context: Context): string {
    return networkOf(clientAddress(context, this.#trustedProxies))
  }

  /**
   * Nothing else is answered while much is read, so the next body waits twice as long as that took. What is made to be
   * slow then holds nobody up for longer than a single one does, however many are sent, and networks take turns.
   */
  #inTurn<T>(network: string, work: () => Promise<T>): Promise<T> {
    return new Promise((answer) => {
      void this.#turns.run(network, async () => {
        await pause()
        const start = performance.now()
        answer(work())
        await pause(2 * (performance.now() - start))
      })
    })
  }
}

/** How an operation gets its request. */
export type Bodies = Pick<RequestBodies, 'read' | 'receive'>

/** In a worker, all of a request is there: the server has received it, and counts it until it is answered. */
export const receivedBodies: Bodies = {
  async read({ req }, _, work) {
    return work(Buffer.from(await req.arrayBuffer()))
  },
  async receive({ req }, _, work) {
    const body = Buffer.from(await req.arrayBuffer())
    return work(() => body, body.length)
  },
}

/** Brings together what may arrive in pieces of a byte. */
class GrowingBuffer {
  length = 0
  readonly #most: number
  #memory: Buffer | undefined = Buffer.alloc(0)

  constructor(most: number) {
    this.#most = most
  }

  add(piece: Uint8Array): void {
    const length = this.length + piece.length
    if (!this.#memory) return
    if (length > this.#memory.length) {
      const longer = Buffer.allocUnsafe(Math.max(length, Math.min(this.#most, 2 * length)))
      longer.set(this.#memory.subarray(0, this.length))
      this.#memory = longer
    }
    this.#memory.set(piece, this.length)
    this.length = length
  }

  /** Gives it away, once. */
  take(): Buffer | undefined {
    const bytes = this.#memory?.subarray(0, this.length)
    this.#memory = undefined
    return bytes
  }
}

/** What a request says of its body's length; not a number where it leaves that open. */
function announcedLength({ req }: Context): number {
  return Number(req.header('transfer-encoding') ? undefined : req.header('content-length'))
}

function refuseTooLarge(): never {
  throw new HttpRefusal(413, 'That is too much to send at once.')
}
