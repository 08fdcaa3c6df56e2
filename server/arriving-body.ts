import { IncomingMessage } from 'node:http'
import { Readable } from 'node:stream'
import type { HttpBindings } from '@hono/node-server'
import type { Context } from 'hono'
import { Refusal } from '#model/base/refusal.ts'
import { HeldBytes } from './held-bytes.ts'

/** The line's own end, where there is one: through the request's web stream, each piece would take ten times as long. */
function incomingOf({ env }: Context): IncomingMessage | undefined {
  const { incoming } = (env ?? {}) as Partial<HttpBindings>
  return incoming instanceof IncomingMessage ? incoming : undefined
}

export interface ArrivingBody {
  whole: Promise<void>
  /** Takes no more of it. */
  stop(reason: unknown): void
}

/** Reading a piece takes as long however short it is. Only who wants to keep a server busy sends so many crumbs. */
const mostPieces = 1000
const leastOfPiece = 100

/** Hands over a body in the pieces in which it arrives. */
export function receiveBody(context: Context, take: (piece: Uint8Array) => void): ArrivingBody {
  const source = incomingOf(context) ?? Readable.from(context.req.raw.body ?? [])
  const { promise: whole, resolve, reject } = Promise.withResolvers<void>()
  let [pieces, length] = [0, 0]
  const stop = (reason: unknown) => {
    source.off('data', add)
    reject(reason)
  }
  const add = (piece: Uint8Array) => {
    pieces += 1
    length += piece.length
    if (pieces > mostPieces && length < pieces * leastOfPiece) source.destroy()
    try {
      take(piece)
    } catch (error) {
      stop(error)
    }
  }
  const close = () => {
    // A page that is left may have sent all of it before.
    if (!('complete' in source && source.complete)) return stop(new Refusal('The connection broke off. Try again.'))
    const rest = source.read() as Uint8Array | null
    if (rest) add(rest)
    resolve()
  }
  source.on('data', add)
  source.once('end', resolve)
  source.once('error', close)
  source.once('close', close)
  if (source.destroyed) close()
  return { whole, stop }
}

/** What nobody wants is let go by as long as it keeps its pace, looked at more often than what somebody waits for. */
const droppedBytes = new HeldBytes(Infinity, 3000)
/** Of all that is let go by, the next piece comes after so many milliseconds. There is no hurry, and others have work for us. */
const betweenPieces = 1
let nextPieceAt = 0

/**
 * Lets the rest of a refused body go by. Browsers listen only when they have sent everything: of an answer before that,
 * they know nothing but that the connection broke.
 */
export async function dropRest(context: Context): Promise<void> {
  const source = incomingOf(context)
  if (!source || context.req.method === 'GET' || source.readableEnded || source.destroyed) return
  const { promise: over, resolve: end } = Promise.withResolvers<void>()
  const held = droppedBytes.hold('', end)
  source.on('data', (piece: Uint8Array) => {
    held.move(piece.length)
    source.pause()
    const now = performance.now()
    nextPieceAt = Math.max(now, nextPieceAt) + betweenPieces
    setTimeout(() => source.resume(), nextPieceAt - now)
  })
  source.once('end', end)
  source.once('close', end)
  source.resume()
  await over
  held.end()
}
