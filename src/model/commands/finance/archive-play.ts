import { z } from '../../base/schema.ts'
import { agreementName } from '../../records/finance/finance-fields.ts'
import { defineCommand } from '../define-command.ts'
import { endSession } from './end-session.ts'
import { recordEditReports } from './record-edit-reports.ts'

/**
 * Archives the campaign when a shared room stops playing: the session that goes on, or what was played without one. Only
 * the room itself does this.
 */
export const archivePlay = defineCommand({
  kind: 'archive-play',
  schema: z.object({ name: agreementName }),
  describe: () => 'Archive the session’s play',
  run(context, { id, name }) {
    if (endSession(context) === undefined) recordEditReports(context, id, name)
  },
})
