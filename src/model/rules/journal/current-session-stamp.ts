import { parseFinance } from '../../records/finance/finance-state.ts'
import type { Journal } from '../../records/journal/journal.ts'

/** When a new record was made, in the terms of the campaign. What isn't known is left out. */
interface SessionStamp {
  sessionId?: string
  day?: number
}

export function currentSessionStamp({ sessions, finance }: Pick<Journal, 'sessions' | 'finance'>): SessionStamp {
  const open = sessions.findLast((session) => session.endedAt === undefined)
  return { ...(open && { sessionId: open.id }), ...(finance && { day: parseFinance(finance).day }) }
}
