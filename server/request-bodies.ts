import { BlockList } from 'node:net'
import type { Context } from 'hono'
import { Refusal } from '#model/base/refusal.ts'
import { type ArrivingBody, receiveBody } from './arriving-body.ts'
import { networkAt, type TrustedProxies } from './client-address.ts'
import { HeldBytes } from './held-bytes.ts'
import { HttpRefusal, refuseBusy } from './http-refusal.ts'
import { RequestMeter } from './request-meter.ts'
import { ValueCount } from './value-count.ts'

/** All that strangers are sending: a thousand requests at once. Each takes more memory than its bytes. */
const mostOfStrangers = 64_000_000
const bytesOfRequest = 16_000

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
  /** The most values that its JSON may have, where somebody reads that. */
  mostValues?: number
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

  constructor(trustedProxies: TrustedProxies = new BlockList(), held = new HeldBytes(), patience?: number) {
    this.#trustedProxies = trustedProxies
    this.#held = held
    this.#ofStrangers = new HeldBytes(mostOfStrangers, patience)
  }

  async receive<T>(
    context: Context,
    { most, isProven, mostValues }: Expected,
    work: (take: TakeBody) => Promise<T>,
  ): Promise<T> {
    const announced = announcedLength(context)
    if (announced > most) refuseTooLarge()
    const network = networkAt(context, this.#trustedProxies)
    const body = new GrowingBuffer(announced || most)
    const values = mostValues === undefined ? undefined : new ValueCount(mostValues)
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
      if (values) this.#valuesRead.count(network, values.count)
      const take = () => {
        held.become('works')
        return body.take() ?? refuseBusy()
      }
      return await work(take)
    } finally {
      held.end()
    }
  }
}

/** How an operation gets its request. */
export type Bodies = Pick<RequestBodies, 'receive'>

/** In a worker, all of a request is there: the server has received it, and counts it until it is answered. */
export const receivedBodies: Bodies = {
  async receive({ req }, _, work) {
    const body = Buffer.from(await req.arrayBuffer())
    return work(() => body)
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
