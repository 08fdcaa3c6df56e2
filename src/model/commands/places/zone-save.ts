import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { allDistinct } from '../../records/fields.ts'
import { splitRuleSchema } from '../../records/party/split-rule.ts'
import { type Zone, zoneSchema } from '../../records/party/zone.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { zonesFingerprint } from '../../rules/world/place-travel.ts'
import { defineCommand } from '../define-command.ts'
import { draftWorld } from '../groups/draft-group.ts'

/** The DM says which maps and locations are one place, and what happens when somebody leaves the others. */
export const zoneSave = defineCommand({
  kind: 'zone-save',
  onlyDm: 'Only the DM can edit zones.',
  schema: z.object({
    /** The zones as the DM saw them. */
    before: z.string().max(400_000),
    zones: z.array(zoneSchema).max(200),
    splitRule: splitRuleSchema.nullable(),
  }),
  describe: () => 'Change zones',
  terms: 'Zones changed. Refresh before saving; your draft is retained.',
  run(context, { zones: sent, splitRule }) {
    const { maps, zones: stored = [] } = readWorld(context.before.journal.world)
    // A map that was removed stays behind in its zone, where nobody could take it out.
    const isGone = (mapId: string) => !findById(maps, mapId) && stored.some(({ mapIds }) => mapIds.includes(mapId))
    const zones = sent.map(({ mapIds, settings, ...zone }) => ({
      ...zone,
      mapIds: mapIds.filter((mapId) => !isGone(mapId)),
      settings: withCurrentKeys(settings, sent),
    }))

    const mapIds = zones.flatMap((zone) => zone.mapIds)
    must(allDistinct(zones.map(({ id }) => id)), 'Each zone needs its own ID.')
    must(allDistinct(mapIds), 'A map can be in only one zone.')
    must(
      mapIds.every((mapId) => findById(maps, mapId)),
      'Choose existing maps for zones.',
    )
    must(allDistinct(zones.flatMap(({ locationIds }) => locationIds)), 'A location can be in only one zone.')
    must(
      zones.every(({ id, parentZoneId }) => parentZoneId !== `zone:${id}`),
      "A zone can't be inside itself.",
    )
    const world = draftWorld(context)
    if (zones.length > 0) world.zones = zones
    else delete world.zones
    if (splitRule) world.splitRule = splitRule
    else delete world.splitRule
    context.writeEvent({ summary: 'Zones updated' })
    return zonesFingerprint(context.before)
  },
})

/** A place that was made into a zone has another key: what was said of it under the old one still holds. */
function withCurrentKeys({ adjacent, notAdjacent, ...settings }: Zone['settings'], zones: readonly Zone[]) {
  const current = (keys: readonly string[]) => [...new Set(keys.map((key) => zoneMadeOf(key, zones) ?? key))]
  return {
    ...settings,
    ...(adjacent && { adjacent: current(adjacent) }),
    ...(notAdjacent && { notAdjacent: current(notAdjacent) }),
  }
}

function zoneMadeOf(key: string, zones: readonly Zone[]): string | undefined {
  const zone = zones.find(
    ({ derivedFrom, mapIds }) => derivedFrom === key || (mapIds.length === 1 && key === `map:${mapIds[0]}`),
  )
  return zone && `zone:${zone.id}`
}
