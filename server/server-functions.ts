import { Hono, type MiddlewareHandler } from 'hono'
import { serverFunctionPath } from '#contract/call-server.ts'
import type { Operations } from '#contract/operation.ts'
import { type Answers, answerOperations, parseJson, readJson } from './answer-operations.ts'
import { HttpRefusal, refusalOf, statusOf } from './http-refusal.ts'

/** Answers what pages ask through `callServer` and `readServer`. */
export function answerServerFunctions<Table extends Operations>(
  operations: Table,
  answers: Answers<Table>,
  ...before: MiddlewareHandler[]
): Hono {
  const app = new Hono()
  for (const handler of before) app.use('/_serverFn/*', handler)
  answerOperations(app, operations, answers, {
    route: (name) => ({ method: operations[name]?.method ?? 'POST', path: serverFunctionPath(name) }),
    read: async (context) =>
      context.req.method === 'GET'
        ? parseJson(context.req.query('data') ?? '')
        : ((await readJson(context)) as { data?: unknown } | null)?.data,
  })
  app.on(['GET', 'POST'], '/_serverFn/:id', () => {
    throw new HttpRefusal(404, 'This version of the application is too old or too new for its server. Reload the page.')
  })
  app.onError((error, context) => {
    const refusal = refusalOf(error, 'A server function failed')
    return context.json({ message: refusal.message }, statusOf(refusal))
  })
  return app
}
