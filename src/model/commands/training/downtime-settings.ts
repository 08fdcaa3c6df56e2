import { sameCanonical } from '../../base/canonical-json.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { downtimeSettingsSchema, parseDowntimeActivities } from '../../records/finance/downtime-activities.ts'
import { defineCommand } from '../define-command.ts'
import { assertTrainingDm, draftActivities, writeTrainingEvent } from './training.ts'

/** The DM says how many hours a day of downtime has. Days that were approved before keep theirs. */
export const downtimeSettings = defineCommand({
  kind: 'downtime-settings',
  schema: z.strictObject({ before: downtimeSettingsSchema, settings: downtimeSettingsSchema }),
  describe: () => 'Change the hours for training',
  run(context, { before: seen, settings }) {
    const activities = draftActivities(context)
    assertTrainingDm(context)
    const stored = parseDowntimeActivities(context.before.journal.downtimeActivities).settings
    must(sameCanonical(stored, seen), 'Downtime settings changed. Reload before saving.')
    activities.settings = settings
    writeTrainingEvent(context)
  },
})
