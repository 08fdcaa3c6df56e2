import type { PlaySession } from '../../records/journal/play-session.ts'
import type { CommandContext } from '../command-context.ts'
import { recordEditReports } from './record-edit-reports.ts'

export function openSession({ draft }: CommandContext): PlaySession | undefined {
  return draft.journal.sessions.find((session) => session.endedAt === undefined)
}

/** Ends the play session that goes on, if there is one, and tells its name. */
export function endSession(context: CommandContext): string | undefined {
  const session = openSession(context)
  if (!session) return undefined
  const { id, name } = session
  session.endedAt = context.now
  session.endLedgerIds = context.draft.ledger.map((line) => line.id)
  recordEditReports(context, id, name)
  return name
}
