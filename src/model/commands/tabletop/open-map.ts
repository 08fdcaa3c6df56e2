import { findById, indexOfId } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { tabletopSessionOf } from '../../records/world/tabletop-session.ts'
import type { TabletopSettings } from '../../records/world/tabletop-settings.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { carryMovementSettings, mapOpenToActor } from '../../rules/maps/movement.ts'
import { playerSightTest } from '../../rules/maps/sight.ts'
import type { CommandContext } from '../command-context.ts'

/** A map that somebody may open, as it was before the command. */
export function openMap({ before, actor }: CommandContext, mapId: string): MapRecord {
  const map = findById(readWorld(before.journal.world).maps, mapId)
  return map && mapOpenToActor(before, map, actor) ? map : refuse('This map is unavailable.')
}

/** Players' tokens change maps only where the DM lets them. */
export function assertTokensFollow({ before }: CommandContext): void {
  must(
    tabletopSessionOf(readWorld(before.journal.world)).followView,
    "The DM hasn't turned on tokens following your map view.",
  )
}

export const onlyDm = 'Only the DM can configure tabletop scenes.'

/** The map under change. */
export function draftMap({ before, draft }: CommandContext, mapId: string): MapRecord {
  const index = indexOfId(readWorld(before.journal.world).maps, mapId)
  return draft.journal.world?.maps[index] ?? refuse('This map is unavailable.')
}

export function storeSettings(context: CommandContext, map: MapRecord, settings: TabletopSettings): void {
  draftMap(context, map.id).tabletop = carryMovementSettings(settings, map.tabletop)
}

/** What the actor sees of a map. A copy that was made for a player lacks what hides things: the room has the last word. */
export function sightOn({ before, actor, options }: CommandContext, map: MapRecord): (point: MapPoint) => boolean {
  return options.preview ? () => true : playerSightTest(before, map, actor)
}

/**
 * Tells what happened to a character on a map; players hear nothing of one that they can't open. All else may be about
 * something that they don't see: the map itself shows them what changed.
 */
export function writeMapEvent(context: CommandContext, map: MapRecord, summary: string, purseId?: string): void {
  const isOpen = purseId !== undefined && mapOpenToActor(context.before, map, { role: 'player' })
  context.writeEvent({ summary, ...(purseId !== undefined && { purseId }), ...(!isOpen && { dmOnly: true }) })
}
