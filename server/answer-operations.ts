import type { Context, Hono } from 'hono'
import type { AnswerOf, Operation, Operations, ParsedInputOf } from '#contract/operation.ts'
import { must, parseOrRefuse, refuse } from '#model/base/refusal.ts'
import { refusalOf } from './http-refusal.ts'
import { type ArrivedBody, receiveBody } from './request-bodies.ts'
import { sendText } from './send-answer.ts'
import { assertShort, counted } from './thread-time.ts'
import { mostValues } from './value-count.ts'
import type { RoomService } from './rooms/room-service.ts'
import { type Asker, Workers } from './workers/workers.ts'

type Answerer<Asked extends Operation, Given extends unknown[]> = (
  input: ParsedInputOf<Asked>,
  context: Context,
  ...given: Given
) => Promise<AnswerOf<Asked> | Response>

/** An answer that may open campaigns: a worker gives it. */
type InRooms<Asked extends Operation> = Answerer<Asked, [rooms: RoomService]>

type Answer<Asked extends Operation> =
  | InRooms<Asked>
  /**
   * The server answers itself, not one of its workers: it reads a few rows, needs what only this process knows, or passes
   * on more than two processes should. A campaign it can't open. `when` tells for what this holds, if not for all.
   */
  | { here: Answerer<Asked, []> }
  | { here: Answerer<Asked, []>; when: (input: ParsedInputOf<Asked>) => boolean; otherwise: InRooms<Asked> }
  /** The same, with a request that isn't read at all. */
  | { toUnread: (take: ArrivedBody['take'], context: Context) => Promise<AnswerOf<Asked>> }

/** The server's side of a table of operations: what it answers to each, given what that operation's schema read. */
export type Answers<Table extends Operations> = { [Name in keyof Table]: Answer<Table[Name]> }

/** The answers of a table of which the server gives each itself. */
export function answeredHere<Table extends Operations>(answers: {
  [Name in keyof Table]: (input: ParsedInputOf<Table[Name]>, context: Context) => Promise<AnswerOf<Table[Name]>>
}): Answers<Table> {
  return Object.fromEntries(Object.entries(answers).map(([name, here]) => [name, { here }])) as Answers<Table>
}

export interface Requests {
  /** Where an operation is asked, by its name. */
  route(name: string): { method: string; path: string }
  /** Refuses whoever may not ask it at all, before anything that they send has arrived; tells for whom it counts. */
  admit?(name: string, context: Context): Promise<Asker>
  /** The most bytes that somebody may send who has proven nothing. */
  mostOfStranger?: number
  /** What is asked: in the address, or by what was sent. */
  read(context: Context, sent?: unknown): unknown
}

/** What the server reads itself is short: nobody waits for it. */
const mostValuesHere = 1000

/** Answers a table of operations. Nothing reaches an answer that its schema hasn't read. */
export function answerOperations<Table extends Operations>(
  app: Hono,
  operations: Table,
  answers: Answers<Table>,
  requests: Requests,
  rooms: RoomService | Workers,
): void {
  for (const [name, { input, bodyLimit: most }] of Object.entries(operations)) {
    const answer = answers[name] as Answer<Operation>
    const { method, path } = requests.route(name)
    const answerTo = async (context: Context, asker: Asker, sent?: ArrivedBody) => {
      const isPassed = rooms instanceof Workers
      if (isPassed && typeof answer === 'function') return rooms.answer(asker, context, sent)
      if ('toUnread' in answer) return sent ? answer.toUnread(sent.take, context) : refuse(unreadable)
      const body = sent?.take()
      const given = parseOrRefuse(input, requests.read(context, body && counted(() => parseJson(body.toString()))))
      if (typeof answer === 'function') return answer(given, context, rooms as RoomService)
      if (!('when' in answer) || answer.when(given)) return answer.here(given, context)
      return isPassed
        ? rooms.answer(asker, context, body && { length: body.length, take: () => body })
        : answer.otherwise(given, context, rooms)
    }
    app.on(method, path, async (context) => {
      try {
        const asker = (await requests.admit?.(name, context)) ?? {}
        const isProven = (asker.account ?? asker.code) !== undefined
        const expected = {
          most: isProven ? most : Math.min(most, requests.mostOfStranger ?? most),
          ...(!('toUnread' in answer) && { mostValues: typeof answer === 'function' ? mostValues : mostValuesHere }),
        }
        const answered = await (method === 'GET'
          ? answerTo(context, asker)
          : receiveBody(context, expected, (sent) => answerTo(context, asker, sent)))
        return respond(context, answered)
      } catch (error) {
        throw refusalOf(error, `The operation ${name} failed`)
      }
    })
  }
}

function respond(context: Context, answered: unknown): Response {
  if (answered instanceof Response) return answered
  return counted(() => {
    const text = JSON.stringify(answered)
    // All other answers of a worker wait while this one is on its way out: 13 s for a library that is read on and on.
    if (context.req.method === 'GET') assertShort(text.length)
    return sendText(context, text, { 'content-type': 'application/json' })
  })
}

const unreadable = 'This request is unreadable.'
const deepest = 64
const reservedNames = new Set(['__proto__', 'constructor', 'prototype'])

/** What is copied out of a PDF can hold the one character that PostgreSQL doesn't store. */
const nul = /(?<!\\)((?:\\\\)*)\\u0000/g

export function parseJson(text: string): unknown {
  let value: unknown
  try {
    value = JSON.parse(text.replace(nul, '$1'))
  } catch {
    refuse(unreadable)
  }
  assertPlain(value)
  return value
}

/** Refuses names that mean something to every object, and nesting that would exhaust whatever goes through it. */
function assertPlain(value: unknown, depth = 0): void {
  if (typeof value !== 'object' || value === null) return
  must(depth < deepest, unreadable)
  if (Array.isArray(value)) for (const entry of value) assertPlain(entry, depth + 1)
  else
    for (const name of Object.keys(value)) {
      must(!reservedNames.has(name), unreadable)
      assertPlain((value as Record<string, unknown>)[name], depth + 1)
    }
}
