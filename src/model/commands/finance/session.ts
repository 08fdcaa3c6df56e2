import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { agreementName } from '../../records/finance/finance-fields.ts'
import { hasPendingDowntime } from '../../rules/finance/pending-downtime.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import { approveDowntime, lastDays } from './approve-downtime.ts'
import { endSession } from './end-session.ts'

/** Starts an evening of play or ends it; a new one ends the one that still goes on. */
export const session = defineCommand({
  kind: 'session',
  batchable: true,
  comesLast: true,
  // Whoever has ended an evening closes the computer. Players would read nothing of it until the next one.
  countsAtOnce: true,
  schema: z.object({
    name: agreementName,
    end: z.boolean(),
    downtimeId: id.optional(),
    /** The session that went on for its user. */
    before: id.nullable().optional(),
  }),
  alike: (table, { downtimeId }) => (downtimeId === undefined ? undefined : lastDays(table)),
  describe: () => 'Start or end a session',
  run(context, { id: sessionId, name, end, downtimeId, before }) {
    must(
      end || downtimeId !== undefined || !hasPendingDowntime(context.before),
      'Review and approve or cancel pending downtime before starting the next session.',
    )
    must(!end || downtimeId === undefined, 'Approve downtime when starting the next session.')
    const ended = endSession(context)
    // The DM ended it on another device already: that is told once.
    if (end && before && ended === undefined) return nothingChanged
    if (end) {
      context.writeEvent({ kind: 'session', summary: `Ended session: ${ended ?? name}` })
      return undefined
    }
    const startLedgerIds = context.draft.ledger.map((line) => line.id)
    context.draft.journal.sessions.push({ id: sessionId, name, startedAt: context.now, startLedgerIds })
    const terms = downtimeId === undefined ? undefined : approveDowntime(context, downtimeId, sessionId)
    if (terms) context.writeEvent({ kind: 'session', summary: 'Applied approved downtime finances once' })
    context.writeEvent({ kind: 'session', summary: `Started session: ${name}` })
    return terms
  },
  // What waited on a device for days must not end the evening that is played by now.
  terms({ journal }, { before }, reviewed) {
    const running = journal.sessions.find((each) => each.endedAt === undefined)
    if (!running || before === undefined) return reviewed
    const told = `“${running.name}” goes on.`
    return { ...reviewed, 'Another session has begun meanwhile.': [running.id, before, { told }] }
  },
})
