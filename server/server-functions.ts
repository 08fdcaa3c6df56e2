import { type Context, Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import {
  type OperationTable,
  type ServerFunctions,
  serverFunctionPath,
  usualBodyLimit,
} from '#contract/server-functions.ts'
import { Refusal } from '#model/base/refusal.ts'
import { statusOf } from './http-refusal.ts'
import { reportFault } from './report-fault.ts'

export interface Operation<In, Out> {
  /** The most bytes it reads, refused before anything is parsed. */
  bodyLimit?: number
  run(data: In, context: Context): Promise<Out>
}

export type Operations<Table extends OperationTable<Table> = ServerFunctions> = {
  [Name in keyof Table]: Operation<Table[Name]['in'], Table[Name]['out']>
}

/**
 * Answers the operations of a table. Only a refusal's sentence reaches the caller; any other error is a fault of ours,
 * told in the log without what the request carried.
 */
export async function serverFunctions<Table extends OperationTable<Table>>(
  operations: Operations<Table>,
): Promise<Hono> {
  const app = new Hono()
  for (const [name, operation] of Object.entries<Operation<never, unknown>>(operations)) {
    const tooLarge = (context: Context) => context.json({ message: 'That is too much to send at once.' }, 413)
    const limit = bodyLimit({ maxSize: operation.bodyLimit ?? usualBodyLimit, onError: tooLarge })
    app.post(await serverFunctionPath(name), limit, async (context) => {
      const body: unknown = await context.req.json().catch(() => undefined)
      if (typeof body !== 'object' || body === null || !('data' in body))
        return context.json({ message: 'This request is unreadable.' }, 400)
      try {
        return context.json((await operation.run(body.data as never, context)) ?? null)
      } catch (error) {
        if (error instanceof Refusal) return context.json({ message: error.message }, statusOf(error))
        reportFault(`The operation ${name} failed`, error)
        return context.json({ message: 'The server could not do this. Try again in a moment.' }, 500)
      }
    })
  }
  app.post('/_serverFn/:id', (context) =>
    context.json(
      { message: 'This version of the application is too old or too new for its server. Reload the page.' },
      404,
    ),
  )
  return app
}
