import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import { type FogState, fogShapeSchema, fogStateSchema } from '../../records/world/fog.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { changeFog } from '../../rules/maps/change-fog.ts'
import { defineCommand } from '../define-command.ts'
import type { Term } from '../terms.ts'
import { onlyDm, openMap, storeSettings, writeMapEvent } from './open-map.ts'

/** Tells one state of a fog from the next, without all that was ever painted. */
const topOf = ({ enabled, base, shapes }: FogState) => ({
  enabled,
  base,
  shapes: shapes.length,
  last: shapes.at(-1)?.id ?? '',
})

/** The DM shows and hides parts of a map. */
export const mapFog = defineCommand({
  kind: 'map-fog',
  onlyDm,
  countsAtOnce: true,
  schema: z.strictObject({
    mapId: id,
    /** What a shape is painted on doesn't matter: two devices may paint at once. */
    before: fogStateSchema.optional(),
    action: z.enum(['shape', 'undo', 'redo', 'reveal-all', 'conceal-all', 'enable', 'disable', 'consolidate']),
    shape: fogShapeSchema.optional(),
    continued: z.array(fogShapeSchema).min(1).max(19).optional(),
    result: fogStateSchema.optional(),
    seenRecord: z.object({}).loose().optional(),
  }),
  shown: ({ journal }, { mapId }) =>
    topOf(mapTabletopSettings(findById(readWorld(journal.world).maps, mapId) ?? {}).fog),
  describe: () => 'Change the fog of a map',
  // Each stroke is undone by itself, but the steps before and after it may be one.
  joined: () => undefined,
  run(context, { mapId, before: _, ...change }) {
    const map = openMap(context, mapId)
    const stored = mapTabletopSettings(map)
    must(
      change.result === undefined || change.action === 'consolidate',
      'Only fog consolidation supplies a resulting fog.',
    )
    storeSettings(context, map, changeFog(stored, change))
    writeMapEvent(context, map, 'Map exploration updated')
    return stored.fog
  },
  terms(_, { action, before, shape, seenRecord: seen }, fog, { now, arrivedAt }) {
    // What was uncovered without a connection shows nobody what was covered from another device meanwhile.
    const isLate = seen !== undefined && shape?.reveal === true && now < arrivedAt
    const painted: Term = isLate ? [topOf(fog), seen] : [fog, fog]
    return {
      'Exploration changed. Refresh before revealing or concealing an area.':
        action === 'shape' ? painted : [fog, before],
    }
  },
})
