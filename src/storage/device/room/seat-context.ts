import { must } from '#model/base/refusal.ts'
import { type ActionContext, captureActionContext } from '../../state/action-context.ts'
import { readRoomSeat } from './room-seat.ts'

/** The campaign, account and seat that an action began in. */
export interface SeatContext extends ActionContext {
  /** The room's code, or `device` outside a room. */
  readonly code: string
  readonly seatId: string
  readonly sessionId: string
}

/** The seat's secret at that moment stays beside the record, which may travel further. */
const tokens = new WeakMap<ActionContext, string>()

export function captureSeatContext(): SeatContext {
  const seat = readRoomSeat()
  const context = Object.freeze({
    ...captureActionContext(),
    code: seat?.code ?? 'device',
    seatId: seat?.seatId ?? '',
    sessionId: seat?.sessionId ?? '',
  })
  tokens.set(context, seat?.token ?? '')
  return context
}

/** Stops an action that would end in another campaign, account or seat than it began in. */
export function assertSeatContext(captured: ActionContext | SeatContext): void {
  const now = captureSeatContext()
  const parts = Object.entries(captured) as [keyof SeatContext, unknown][]
  must(
    // An action that began before the play session did may end in it.
    parts.every(([part, value]) => value === now[part] || (part === 'sessionId' && value === '')),
    'The campaign or seat changed before this action could finish. Your draft is retained; reopen its original campaign before trying again.',
  )
  const token = tokens.get(captured)
  must(
    token === undefined || token === tokens.get(now),
    'The campaign session changed before this action could finish. Your draft is retained; review the current session before trying again.',
  )
}
