import type { Context, Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import type { AnswerOf, Operations, ParsedInputOf } from '#contract/operation.ts'
import { must, parseOrRefuse, refuse } from '#model/base/refusal.ts'
import { HttpRefusal, refusalOf } from './http-refusal.ts'

/** The server's side of a table of operations: what it answers to each, given what that operation's schema read. */
export type Answers<Table extends Operations> = {
  [Name in keyof Table]: (input: ParsedInputOf<Table[Name]>, context: Context) => Promise<AnswerOf<Table[Name]>>
}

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
    const answer = answers[name] as (input: unknown, context: Context) => Promise<unknown>
    const { method, path } = requests.route(name)
    app.on(method, path, bodyLimit({ maxSize, onError: tooLarge }), async (context) => {
      try {
        const text = JSON.stringify(await answer(parseOrRefuse(input, await requests.read(context)), context))
        // Short answers needn't be compressed, and this tells them from the others.
        const length = String(Buffer.byteLength(text))
        return context.body(text, 200, { 'content-type': 'application/json', 'content-length': length })
      } catch (error) {
        throw refusalOf(error, `The operation ${name} failed`)
      }
    })
  }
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
