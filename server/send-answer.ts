import { promisify } from 'node:util'
import { constants, gzip } from 'node:zlib'
import type { HttpBindings } from '@hono/node-server'
import type { Context, MiddlewareHandler } from 'hono'
import { Refusal } from '#model/base/refusal.ts'
import { networkAt, type TrustedProxies } from './client-address.ts'
import { type Held, HeldBytes } from './held-bytes.ts'
import { statusOf } from './http-refusal.ts'

/*
 * What goes out counts for the network that asked until it is taken: asking for much costs nothing, and neither does
 * taking nothing of it.
 */

/** What is mostly text, and pictures as text: those get shorter by a quarter, and no more by looking for repeats. */
const packable = /^\/(?:_serverFn|api\/(?:room-image|account\/(?:records|owner\/monitor)))\b/

/** Each chunk waits anew for one of the threads. */
const longestChunk = 256_000

/** Shorter answers fit into a packet or two as they are. */
const short = 1024

/** Longer ones go out in pieces of this length: otherwise nobody sees whether they move. */
const pieceLength = 64_000

/** Answers with this header come piece by piece; of all others, the server has the whole at once. */
export const inPieces = { 'transfer-encoding': 'chunked' }

/** Answers with a text that may be long: memory has more room for its bytes. */
export function sendText(context: Context, text: string, headers: Record<string, string>): Response {
  const length = Buffer.byteLength(text)
  const body = length < short ? text : bodyOf(Buffer.from(text))
  return context.body(body, 200, { ...headers, 'content-length': String(length) })
}

/** Bytes that are here already, by what gives them: a `Response` would copy them each time it is looked at. */
const wholes = new WeakMap<ReadableStream, Uint8Array<ArrayBuffer>>()

/** Gives such bytes as the body of an answer. */
export function bodyOf(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> | ReadableStream {
  if (bytes.length <= pieceLength) return bytes
  const body = new ReadableStream({
    pull(controller) {
      controller.enqueue(bytes)
      controller.close()
    },
  })
  wholes.set(body, bytes)
  return body
}

/** All that an answer says. */
export async function bytesOf(answer: Response): Promise<Uint8Array<ArrayBuffer>> {
  return (answer.body && wholes.get(answer.body)) ?? new Uint8Array(await answer.arrayBuffer())
}

/** Packs the server's answers, and holds them until they are taken. */
export function sendAnswers(heldBytes: HeldBytes, trustedProxies: TrustedProxies): MiddlewareHandler {
  return async (context, next) => {
    await next()
    const { res } = context
    const length = res.headers.get('content-length')
    if ((length !== null && Number(length) < short) || !res.body) return
    const headers = new Headers(res.headers)
    const held = holdFor(context, heldBytes, trustedProxies)
    try {
      held.become('works')
      let body: Uint8Array<ArrayBuffer> | ReadableStream
      if (headers.has('transfer-encoding')) {
        headers.delete('transfer-encoding')
        body = handOut(res.body, held)
      } else {
        const whole = await bytesOf(res)
        held.resize(whole.length)
        const bytes = await packed(context, headers, whole, held)
        headers.set('content-length', String(bytes.length))
        body = bytes.length > pieceLength ? handOut([bytes], held) : bytes
      }
      held.become('moves')
      replace(context, new Response(body, { status: res.status, headers }))
    } catch (error) {
      held.end()
      if (!(error instanceof Refusal)) throw error
      // Server functions and the account service have different names for it.
      replace(context, context.json({ message: error.message, error: error.message }, statusOf(error)))
    }
  }
}

/** What all have who look at pages: hundreds of files at once. */
const mostOfVisitors = 128_000_000

/** So much of a file waits on its way, whatever its length. */
const mostOfFile = 250_000

/** Lets go of files that nobody takes. */
export function sendFiles(trustedProxies: TrustedProxies): MiddlewareHandler {
  const heldBytes = new HeldBytes(mostOfVisitors)
  return async (context, next) => {
    await next()
    const length = Number(context.res.headers.get('content-length') ?? mostOfFile)
    if (length < short) return
    const held = holdFor(context, heldBytes, trustedProxies)
    try {
      held.resize(Math.min(length, mostOfFile))
    } catch {
      // All who are at this address take theirs: nobody gets half a page.
    }
  }
}

function holdFor(context: Context, heldBytes: HeldBytes, trustedProxies: TrustedProxies): Held {
  const { incoming, outgoing } = (context.env ?? {}) as Partial<HttpBindings>
  const held = heldBytes.hold(networkAt(context, trustedProxies), () => incoming?.socket.destroy())
  if (!outgoing || outgoing.destroyed) held.end()
  else outgoing.once('close', held.end).on('drain', () => held.move(pieceLength))
  return held
}

/** Headers of the answer that it replaces would win otherwise. */
function replace(context: Context, answer: Response): void {
  context.res = undefined
  context.res = answer
}

async function packed(
  { req }: Context,
  headers: Headers,
  bytes: Uint8Array<ArrayBuffer>,
  held: Held,
): Promise<Uint8Array<ArrayBuffer>> {
  if (bytes.length < short || headers.has('content-encoding') || !packable.test(req.path)) return bytes
  headers.append('vary', 'accept-encoding')
  if (!/\bgzip\b/.test(req.header('accept-encoding') ?? '')) return bytes
  headers.set('content-encoding', 'gzip')
  const strategy = req.path.startsWith('/api/room-image') ? constants.Z_HUFFMAN_ONLY : constants.Z_DEFAULT_STRATEGY
  const shorter = await promisify(gzip)(bytes, { strategy, chunkSize: Math.min(bytes.length, longestChunk) })
  held.resize(shorter.length)
  return shorter
}

type Parts = AsyncIterable<Uint8Array<ArrayBuffer>> | Iterable<Uint8Array<ArrayBuffer>>

/** Gives a piece whenever the one before it was taken. */
function handOut(parts: Parts, held: Held): ReadableStream<Uint8Array<ArrayBuffer>> {
  const pieces = cut(parts, held)
  return new ReadableStream(
    {
      async pull(controller) {
        const { done, value } = await pieces.next()
        if (done) controller.close()
        else controller.enqueue(value)
      },
      async cancel() {
        await pieces.return()
        // One that never began lets go of nothing.
        if (parts instanceof ReadableStream) await parts.cancel()
      },
    },
    { highWaterMark: 0 },
  )
}

async function* cut(parts: Parts, held: Held) {
  for await (const part of parts) {
    held.resize(part.length)
    for (let start = 0; start < part.length; start += pieceLength) yield part.subarray(start, start + pieceLength)
  }
}
