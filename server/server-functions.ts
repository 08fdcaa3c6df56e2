import { type Context, Hono, type MiddlewareHandler } from 'hono'
import { serverFunctionPath } from '#contract/call-server.ts'
import type { Operations } from '#contract/operation.ts'
import { isRecord } from '#model/base/is-record.ts'
import { type Answers, answerOperations, parseJson, type Requests } from './answer-operations.ts'
import { HttpRefusal, refusalOf, statusOf } from './http-refusal.ts'
import { shownSeat } from './rooms/proven-seats.ts'
import type { RoomService } from './rooms/room-service.ts'
import { sendJson } from './send-answer.ts'
import type { Workers } from './workers/workers.ts'

interface Admission extends Pick<Requests, 'admit'> {
  before?: MiddlewareHandler
  /** Who works on campaigns. */
  rooms: RoomService | Workers
}

/** Answers what pages ask through `callServer` and `readServer`. */
export function answerServerFunctions<Table extends Operations>(
  operations: Table,
  answers: Answers<Table>,
  { before, rooms, ...admission }: Admission,
): Hono {
  const app = new Hono()
  if (before) app.use('/_serverFn/*', before)
  const requests: Requests = {
    ...admission,
    route: (name) => ({ method: operations[name]?.method ?? 'POST', path: serverFunctionPath(name) }),
    read: (context, sent) =>
      context.req.method === 'GET'
        ? parseJson(context.req.query('data') ?? '')
        : fromShownSeat(context, (sent as { data?: unknown } | null)?.data),
  }
  answerOperations(app, operations, answers, requests, rooms)
  app.on(['GET', 'POST'], '/_serverFn/:id', () => {
    throw new HttpRefusal(404, 'This version of the application is too old or too new for its server. Reload the page.')
  })
  app.onError((error, context) => {
    const refusal = refusalOf(error, 'A server function failed')
    return sendJson(context, { message: refusal.message }, statusOf(refusal))
  })
  return app
}

/** What counts for a room is done from that seat, whatever else it names. Pages from before an update show none. */
function fromShownSeat(context: Context, data: unknown): unknown {
  const seat = shownSeat(context)
  if (!seat || !isRecord(data)) return data
  return { ...data, ...seat, ...('campaign' in data && { campaign: seat }) }
}
