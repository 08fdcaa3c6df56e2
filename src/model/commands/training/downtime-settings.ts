import { z } from '../../base/schema.ts'
import { downtimeSettingsSchema, parseDowntimeActivities } from '../../records/finance/downtime-activities.ts'
import { defineCommand } from '../define-command.ts'
import { draftActivities, onlyDm, writeTrainingEvent } from './training.ts'

/** The DM says how many hours a day of downtime has. Days that were approved before keep theirs. */
export const downtimeSettings = defineCommand({
  kind: 'downtime-settings',
  onlyDm,
  schema: z.strictObject({ before: downtimeSettingsSchema, settings: downtimeSettingsSchema }),
  describe: () => 'Change the hours for training',
  terms: 'Downtime settings changed. Reload before saving.',
  saves: 'settings',
  run(context, { settings }) {
    const activities = draftActivities(context)
    activities.settings = settings
    writeTrainingEvent(context)
    return parseDowntimeActivities(context.before.journal.downtimeActivities).settings
  },
})
