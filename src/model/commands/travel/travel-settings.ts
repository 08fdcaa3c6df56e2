import { z } from '../../base/schema.ts'
import { travelSettingsSchema } from '../../records/party/travel-settings.ts'
import { defineCommand } from '../define-command.ts'
import { draftWorld } from '../groups/draft-group.ts'

/** How fast the party travels, and what its food costs. Journeys that were reviewed keep what they were reviewed with. */
export const saveTravelSettings = defineCommand({
  kind: 'travel-settings',
  schema: z.object({ before: travelSettingsSchema.nullable(), after: travelSettingsSchema.nullable() }),
  describe: () => 'Change the paces of travel',
  terms: 'Travel settings changed elsewhere. Refresh before saving.',
  saves: 'after',
  run(context, { after }) {
    const world = draftWorld(context)
    if (after) world.travel = after
    else delete world.travel
    context.writeEvent({ summary: 'Travel settings updated' })
    return context.before.journal.world?.travel
  },
})
