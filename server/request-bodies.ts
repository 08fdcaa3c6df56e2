import { IncomingMessage } from 'node:http'
import { Readable } from 'node:stream'
import type { HttpBindings } from '@hono/node-server'
import type { Context, MiddlewareHandler } from 'hono'
import { Refusal } from '#model/base/refusal.ts'
import { HttpRefusal, refuseBusy } from './http-refusal.ts'
import { ValueCount } from './value-count.ts'

interface Expected {
  /** The most bytes that it may have, and the most values of its JSON where somebody reads that. */
  most: number
  mostValues?: number
}

/** What arrived of a request, for when its turn comes. */
export interface ArrivedBody {
  length: number
  /** Gives it, as often as it is asked, unless it had to make room before: then this refuses. */
  take: () => Buffer<ArrayBuffer>
}

/**
 * Receives what requests carry. A body counts for what has arrived of it: announcing one, or sending it slowly, keeps
 * nobody else from sending theirs.
 */
export async function receiveBody<T>(
  context: Context,
  { most, mostValues }: Expected,
  work: (body: ArrivedBody) => Promise<T>,
): Promise<T> {
  const announced = Number(context.req.header('content-length') ?? most)
  if (announced > most) refuseTooLarge()
  const source = incomingOf(context) ?? Readable.from(context.req.raw.body ?? [])
  const values = mostValues === undefined ? undefined : new ValueCount(mostValues)
  const held = context.get('held')
  held.body = []
  let length = 0
  /** What there is still room for behind the last piece that arrived. */
  let room = Buffer.alloc(0)
  const letGo = () => {
    delete held.body
    held.resize(0)
  }
  try {
    held.resize(0, true)
    await receive(source, (piece) => {
      const next = length + piece.length
      if (next > most) refuseTooLarge()
      values?.add(piece)
      held.resize(next, true)
      // As its pieces may be no longer than a byte, they aren't kept: each would take a hundred times as much.
      const fitting = piece.subarray(0, room.length)
      room.set(fitting)
      room = room.subarray(fitting.length)
      const rest = piece.subarray(fitting.length)
      if (rest.length > 0 && held.body) {
        // Memory that nobody has written to yet costs nothing, and what lies here is never moved until somebody reads it.
        const more = Buffer.allocUnsafe(Math.max(rest.length, Math.min(announced - length, next)))
        more.set(rest)
        held.body.push(more)
        room = more.subarray(rest.length)
      }
      length = next
    })
    held.resize(length)
    let taken: Buffer<ArrayBuffer> | undefined
    const take = () => {
      const [first, ...others] = held.body ?? []
      taken ??= first && others.length === 0 ? first.subarray(0, length) : held.body && Buffer.concat(held.body, length)
      letGo()
      return taken ?? refuseBusy()
    }
    return await work({ length, take })
  } finally {
    letGo()
  }
}

/** The line's own end, where there is one: through the request's web stream, each piece would take ten times as long. */
function incomingOf({ env }: Context): IncomingMessage | undefined {
  const { incoming } = (env ?? {}) as Partial<HttpBindings>
  return incoming instanceof IncomingMessage ? incoming : undefined
}

/** Reading a piece takes as long however short it is. Only who wants to keep a server busy sends so many crumbs. */
const mostPieces = 1000
const leastOfPiece = 100

/** So much of a long body is taken in until others have their turn, and of so many before the server does anything else. */
const lengthOfTurn = 50_000
const turnsAtOnce = 8
const paused: Readable[] = []

/** Hundreds who send megabytes at the same moment would keep everybody else waiting for seconds. */
function resumeInTurn(source: Readable): void {
  source.pause()
  if (paused.push(source) === 1) setImmediate(resumeNext)
}

function resumeNext(): void {
  for (const source of paused.splice(0, turnsAtOnce)) source.resume()
  if (paused.length > 0) setImmediate(resumeNext)
}

function receive(source: Readable, take: (piece: Uint8Array) => void): Promise<void> {
  return new Promise((resolve, reject) => {
    let [pieces, length, taken] = [0, 0, 0]
    const add = (piece: Uint8Array) => {
      pieces += 1
      length += piece.length
      if (pieces > mostPieces && length < pieces * leastOfPiece) source.destroy()
      if (length - taken >= lengthOfTurn) {
        taken = length
        resumeInTurn(source)
      }
      try {
        take(piece)
      } catch (error) {
        source.off('data', add)
        reject(error as Error)
      }
    }
    const close = () => {
      // A page that is left may have sent all of it before.
      if (!('complete' in source && source.complete)) return reject(new Refusal('The connection broke off. Try again.'))
      const rest = source.read() as Uint8Array | null
      if (rest) add(rest)
      resolve()
    }
    source.on('data', add).once('end', resolve).once('error', close).once('close', close)
    if (source.destroyed) close()
  })
}

/** What nobody wants goes by in no hurry: of all of it, the next piece comes after so many milliseconds. */
const betweenPieces = 1
/** Whoever sends nothing more of it for so long hears the answer all the same. */
const longestWaitForRest = 3000
let nextPieceAt = 0

/** Lets go by what nobody read of a request: before they have sent everything, browsers and proxies don't hear the answer. */
export const letRestGoBy: MiddlewareHandler = async (context, next) => {
  await next()
  const source = incomingOf(context)
  if (!source || source.method === 'GET' || source.readableEnded || source.destroyed) return
  const { promise: over, resolve: end } = Promise.withResolvers<void>()
  source.on('data', () => {
    source.pause()
    const now = performance.now()
    nextPieceAt = Math.max(now, nextPieceAt) + betweenPieces
    setTimeout(() => source.resume(), nextPieceAt - now)
  })
  source.resume().once('end', end).once('close', end).setTimeout(longestWaitForRest, end)
  await over
}

function refuseTooLarge(): never {
  throw new HttpRefusal(413, 'That is too much to send at once.')
}
