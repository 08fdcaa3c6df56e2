import type { Context, Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import type { AnswerOf, Operation, Operations, ParsedInputOf } from '#contract/operation.ts'
import { must, parseOrRefuse, refuse } from '#model/base/refusal.ts'
import { HttpRefusal, refusalOf } from './http-refusal.ts'

/** JSON that is packed already: a whole campaign, which would hold up everybody else while it is written. */
export class PackedJson {
  readonly stream: ReadableStream<Uint8Array<ArrayBuffer>>
  readonly bytes: number

  constructor(stream: PackedJson['stream'], bytes: number) {
    this.stream = stream
    this.bytes = bytes
  }
}

type Answer<Asked extends Operation> =
  | ((input: ParsedInputOf<Asked>, context: Context) => Promise<AnswerOf<Asked> | PackedJson>)
  /** Takes the request unread, where reading it would hold up everybody else. */
  | { toUnread: (context: Context) => Promise<AnswerOf<Asked>> }

/** The server's side of a table of operations: what it answers to each, given what that operation's schema read. */
export type Answers<Table extends Operations> = { [Name in keyof Table]: Answer<Table[Name]> }

interface Requests {
  /** Where an operation is asked, by its name. */
  route(name: string): { method: string; path: string }
  /** What a request carries, still unread. */
  read(context: Context): unknown
}

/** Answers a table of operations. Nothing reaches an answer that its schema hasn't read. */
export function answerOperations<Table extends Operations>(
  app: Hono,
  operations: Table,
  answers: Answers<Table>,
  requests: Requests,
): void {
  for (const [name, { input, bodyLimit: maxSize }] of Object.entries(operations)) {
    const answer = answers[name] as Answer<Operation>
    const { method, path } = requests.route(name)
    app.on(method, path, bodyLimit({ maxSize, onError: tooLarge }), async (context) => {
      try {
        const answered =
          typeof answer === 'function'
            ? await answer(parseOrRefuse(input, await requests.read(context)), context)
            : await answer.toUnread(context)
        if (answered instanceof PackedJson) return sendPacked(context, answered)
        const text = JSON.stringify(answered)
        // Short answers needn't be compressed, and this tells them from the others.
        const length = String(Buffer.byteLength(text))
        return context.body(text, 200, { 'content-type': 'application/json', 'content-length': length })
      } catch (error) {
        throw refusalOf(error, `The operation ${name} failed`)
      }
    })
  }
}

function sendPacked(context: Context, { stream, bytes }: PackedJson): Response {
  const headers = { 'content-type': 'application/json' }
  if (!/\bgzip\b/.test(context.req.header('accept-encoding') ?? ''))
    return context.body(stream.pipeThrough(new DecompressionStream('gzip')), 200, headers)
  return context.body(stream, 200, { ...headers, 'content-encoding': 'gzip', 'content-length': String(bytes) })
}

function tooLarge(): never {
  throw new HttpRefusal(413, 'That is too much to send at once.')
}

const unreadable = 'This request is unreadable.'
const deepest = 64
const reservedNames = new Set(['__proto__', 'constructor', 'prototype'])

export async function readJson(context: Context): Promise<unknown> {
  return parseJson(await context.req.text())
}

export function parseJson(text: string): unknown {
  let value: unknown
  try {
    value = JSON.parse(text, text.includes('\\u0000') ? withoutNul : undefined)
  } catch {
    refuse(unreadable)
  }
  assertPlain(value)
  return value
}

/** What is copied out of a PDF can hold the one character that PostgreSQL doesn't store. */
function withoutNul(_key: string, value: unknown): unknown {
  return typeof value === 'string' ? value.replaceAll('\0', '') : value
}

/** Refuses names that mean something to every object, and nesting that would exhaust whatever goes through it. */
function assertPlain(outermost: unknown): void {
  const open = [{ value: outermost, depth: 0 }]
  for (let next = open.pop(); next; next = open.pop()) {
    const { value, depth } = next
    if (typeof value !== 'object' || value === null) continue
    must(depth < deepest, unreadable)
    const names = Array.isArray(value) ? [] : Object.keys(value)
    must(!names.some((name) => reservedNames.has(name)), unreadable)
    for (const inner of Object.values(value)) open.push({ value: inner, depth: depth + 1 })
  }
}
