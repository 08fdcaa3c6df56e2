import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { fogShapeSchema, fogStateSchema } from '../../records/world/fog.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { changeFog } from '../../rules/maps/change-fog.ts'
import { defineCommand } from '../define-command.ts'
import { assertSetsScenes, openMap, storeSettings, writeMapEvent } from './open-map.ts'

/** The DM shows and hides parts of a map. */
export const mapFog = defineCommand({
  kind: 'map-fog',
  schema: z.strictObject({
    mapId: id,
    /** What a shape is painted on doesn't matter: two devices may paint at once. */
    before: fogStateSchema.optional(),
    action: z.enum(['shape', 'undo', 'redo', 'reveal-all', 'conceal-all', 'enable', 'disable', 'consolidate']),
    shape: fogShapeSchema.optional(),
    continued: z.array(fogShapeSchema).min(1).max(19).optional(),
    result: fogStateSchema.optional(),
  }),
  describe: () => 'Change the fog of a map',
  run(context, { mapId, before: _, ...change }) {
    const map = openMap(context, mapId)
    assertSetsScenes(context)
    const stored = mapTabletopSettings(map)
    must(
      change.result === undefined || change.action === 'consolidate',
      'Only fog consolidation supplies a resulting fog.',
    )
    storeSettings(context, map, changeFog(stored, change))
    writeMapEvent(context, map, 'Map exploration updated')
    return stored.fog
  },
  terms: (_, { action, before }, fog) => ({
    'Exploration changed. Refresh before revealing or concealing an area.': [fog, action === 'shape' ? fog : before],
  }),
})
