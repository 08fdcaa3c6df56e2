import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { travelSettingsSchema } from '../../records/party/travel-settings.ts'
import { sameRecord } from '../../rules/maps/same-map.ts'
import { defineCommand } from '../define-command.ts'
import { draftWorld } from '../groups/draft-group.ts'

/** How fast the party travels, and what its food costs. Journeys that were reviewed keep what they were reviewed with. */
export const saveTravelSettings = defineCommand({
  kind: 'travel-settings',
  schema: z.object({ before: travelSettingsSchema.nullable(), after: travelSettingsSchema.nullable() }),
  describe: () => 'Change the paces of travel',
  run(context, { before: seen, after }) {
    context.assertDm()
    must(
      sameRecord(context.before.journal.world?.travel, seen),
      'Travel settings changed elsewhere. Refresh before saving.',
    )
    const world = draftWorld(context)
    if (after) world.travel = after
    else delete world.travel
    context.writeEvent({ summary: 'Travel settings updated' })
  },
})
