import type { Context, Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import type { AnswerOf, Operations, ParsedInputOf } from '#contract/operation.ts'
import { parseOrRefuse, refuse } from '#model/base/refusal.ts'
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
        return context.json(await answer(parseOrRefuse(input, await requests.read(context)), context))
      } catch (error) {
        throw refusalOf(error, `The operation ${name} failed`)
      }
    })
  }
}

function tooLarge(): never {
  throw new HttpRefusal(413, 'That is too much to send at once.')
}

export async function readJson(context: Context, revive?: (key: string, value: unknown) => unknown): Promise<unknown> {
  const text = await context.req.text()
  try {
    return JSON.parse(text, revive)
  } catch {
    return refuse('This request is unreadable.')
  }
}
