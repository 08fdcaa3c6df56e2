import { findById } from '../../base/index-of-id.ts'
import { isRecord } from '../../base/is-record.ts'
import { mergeUnlessClashing } from '../../base/merge-changes.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { changeMembers } from '../../base/settled.ts'
import { withReplaced } from '../../base/with-replaced.ts'
import { mapOfFight } from '../../checks/world/encounter-scene.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { id } from '../../records/fields.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { isOpenVoyage } from '../../records/fleet/voyage.ts'
import type { ConnectedMap, MapLink } from '../../records/world/connected-map.ts'
import { type MapRecord, mapRecordSchema } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { mapTabletopSettings, type TabletopSettings } from '../../records/world/tabletop-settings.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { earlierMapForms } from '../../rules/maps/earlier-forms.ts'
import { rebaseFogOnSave } from '../../rules/maps/fog.ts'
import { carryMovementSettings } from '../../rules/maps/movement.ts'
import { sameMap, sameRecord, sameSettings } from '../../rules/maps/same-map.ts'
import { crossesWall } from '../../rules/maps/sight.ts'
import { tokenImagePoint, tokenOnOtherGrid } from '../../rules/maps/tokens.ts'
import {
  areaOnNextPicture,
  onNextPicture,
  type PicturePlace,
  picturePlaceSchema,
  wholePicture,
} from '../../rules/maps/picture-place.ts'
import { activeGroups } from '../../rules/party/party-groups.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { draftWorld } from '../groups/draft-group.ts'
import { writeMapEvent } from '../tabletop/open-map.ts'
import { withNewerMapFields } from './earlier-saves.ts'

/** The DM brings a map into the campaign, changes it or takes it away. */
export const mapSave = defineCommand({
  kind: 'map-save',
  countsAtOnce: true,
  schema: z.object({
    mapId: id,
    before: mapRecordSchema.nullable(),
    map: mapRecordSchema.nullable(),
    /** Where `before` had its picture on the one that `map` has: whoever is on the map stays where they are. */
    lastPicture: picturePlaceSchema.optional(),
  }),
  describe: () => 'Change a map',
  run(context, { mapId, before: seen, map: sent, lastPicture }) {
    const { maps } = readWorld(context.before.journal.world)
    const stored = findById(maps, mapId)
    const isOther = stored && seen && !sameMap(stored, seen)
    const isEarlierForm = isOther && earlierMapForms(stored).some((form) => sameMap(form, seen))
    const merged = isOther && !isEarlierForm && sent ? withEdited({ stored, seen, sent }) : undefined
    const isRemovedInPlay = isOther && !sent && isOnlyPlayedOn(stored, seen)
    must(
      isOther ? isEarlierForm || merged || isRemovedInPlay : sameMap(stored, seen),
      'This map changed. Reload before saving; your draft is retained.',
    )
    must(!sent || sent.id === mapId, 'Map identity cannot change.')
    if (!sent) assertRemovable(context.before, mapId)

    const map = merged ?? (sent && isEarlierForm ? withNewerMapFields({ stored, seen, sent }) : sent)
    const world = draftWorld(context)
    const others = lastPicture ? withEntriesInPlace(maps, mapId, lastPicture) : maps
    world.maps = withReplaced(
      others,
      stored,
      map && savedMap(map, stored, merged ? (stored ?? seen) : seen, lastPicture),
    )
    if (lastPicture) keepPlaces(context, mapId, lastPicture)
    const { tabletop } = world
    if (tabletop && !map?.visible) {
      if (tabletop.activeMapId === mapId) tabletop.activeMapId = null
      if (tabletop.camera?.mapId === mapId) tabletop.camera = null
    }
    const told = map ?? stored
    if (told) writeMapEvent(context, told, `Campaign map ${map ? 'saved' : 'removed'}`)
  },
})

/**
 * The map as it is by now, with what was edited in it. Players go on moving while the DM draws, and each step changes their
 * pictures, too; and the DM sets pins on one device while another plays on the map. Where somebody changed what places
 * are counted by, only tokens may have moved meanwhile.
 */
function withEdited({ stored, seen, sent }: Record<'stored' | 'seen' | 'sent', MapRecord>): MapRecord | undefined {
  const isSamePlace = [stored, sent].every(({ image, grid, scale }) =>
    sameRecord([image, grid, scale], [seen.image, seen.grid, seen.scale]),
  )
  if (!isSamePlace && !isOnlyPlayedOn(stored, seen)) return undefined
  const isKept = (settings: TabletopSettings | undefined) => sameSettings(settings, seen.tabletop ?? null)
  if (!isKept(stored.tabletop) && !isKept(sent.tabletop)) return undefined
  const { tabletop } = isKept(stored.tabletop) ? sent : stored
  return mergeUnlessClashing({ ...seen, tabletop }, { ...sent, tabletop }, { ...stored, tabletop })
}

const isOnlyPlayedOn = (stored: MapRecord, seen: MapRecord) => sameMap({ ...stored, tokens: seen.tokens }, seen)

/** A map as it is kept: with the campaign's own bookkeeping, and with what the sender left out. */
function savedMap(
  sent: MapRecord,
  stored: MapRecord | undefined,
  seen: MapRecord | null,
  lastPicture: PicturePlace | undefined,
): MapRecord {
  const map = stored ? withTokensInPlace(sent, stored, lastPicture) : sent
  const { connected = stored?.connected, tabletop: settings, ...rest } = map
  // A fog that was laid on another picture brings its history along.
  const tabletop = savedSettings(settings, stored?.tabletop, lastPicture ? settings : seen?.tabletop)
  return { ...rest, ...(connected && { connected: asTheDmHasIt(connected) }), ...(tabletop && { tabletop }) }
}

/**
 * Walls and fog lie on the picture, tokens on squares. Whoever only lays the squares anew moves nobody: else they would all
 * stand in other rooms, and their players would see those.
 */
function withTokensInPlace(map: MapRecord, { grid: last, tokens }: MapRecord, lastPicture = wholePicture): MapRecord {
  const { grid } = map
  const before = last && areaOnNextPicture(last, lastPicture)
  if (!grid || !before || !tokens?.length || sameRecord(grid, before) || !sameRecord(map.tokens, tokens)) return map
  const { snap, walls } = mapTabletopSettings(map)
  const seat = ({ column, row }: MapToken) => `${column},${row}`
  const seats = tokens.map((token) => [seat(token), tokenOnOtherGrid(token, before, grid, snap)] as const)
  const inPlace = (token: MapToken, place: number) => {
    const [, seated = token] = seats[place] ?? []
    // On large squares several would lie on one, and stay there once the squares are put right.
    const isShared = seats.some(([from, other]) => from !== seat(token) && seat(other) === seat(seated))
    // The middle of a square may lie behind a wall.
    const isElsewhere = crossesWall(tokenImagePoint(before, token), tokenImagePoint(grid, seated), walls)
    return isElsewhere || isShared ? tokenOnOtherGrid(token, before, grid, false) : seated
  }
  return { ...map, tokens: tokens.map(inPlace) }
}

/**
 * What lies on a map's picture without being part of the map names it by `mapId`: the party and its ways, voyages, the areas
 * of quests, coach routes.
 */
function keepPlaces(context: CommandContext, mapId: string, lastPicture: PicturePlace): void {
  const inPlace = (value: unknown): unknown => {
    const isOnIt = isRecord(value) && value['mapId'] === mapId
    return isOnIt ? onNextPicture(value, lastPicture) : changeMembers(value, (member) => inPlace(member))
  }
  const { fleet, quests, services, world } = context.before.journal
  const { partyPosition, groups, journeys, tabletop } = readWorld(world)
  for (const [section, parts] of [
    [context.draft.journal, { fleet, quests, services }],
    [draftWorld(context), { partyPosition, groups, journeys, tabletop }],
  ] as const)
    for (const [name, part] of Object.entries(parts)) {
      const next = inPlace(part)
      if (next !== part) Object.assign(section, { [name]: next })
    }
}

/** Entrances on other maps say which part of this one they open with. */
function withEntriesInPlace(maps: readonly MapRecord[], mapId: string, lastPicture: PicturePlace): MapRecord[] {
  const inPlace = (link: MapLink): MapLink =>
    link.targetMapId === mapId && link.entry ? { ...link, entry: onNextPicture(link.entry, lastPicture) } : link
  return maps.map((map) =>
    map.id !== mapId && map.connected?.links.some((link) => inPlace(link) !== link)
      ? { ...map, connected: { ...map.connected, links: map.connected.links.map(inPlace) } }
      : map,
  )
}

function asTheDmHasIt({ placedRecords: _, ...connected }: ConnectedMap): ConnectedMap {
  return connected
}

function savedSettings(
  settings: TabletopSettings | undefined,
  stored: TabletopSettings | undefined,
  seen: TabletopSettings | undefined,
): TabletopSettings | undefined {
  // Pictures of what players see come from the DM's device alone, and only for the map as the campaign has it.
  if (!stored) return settings && carryMovementSettings({ ...settings, frames: [] }, undefined)
  const { frames, revision, fog } = stored
  const rebased = settings ? rebaseFogOnSave(settings, seen?.fog ?? fog) : stored
  return carryMovementSettings({ ...rebased, frames, revision }, stored)
}

/** Refuses to take away a map on which somebody is, or is on the way. */
function assertRemovable(table: CampaignTable, mapId: string): void {
  const { partyPosition, journeys = [], combat, maps } = readWorld(table.journal.world)
  for (const { id: otherId, name, connected } of maps) {
    if (otherId === mapId) continue
    const entrance = connected?.links.find(({ targetMapId }) => targetMapId === mapId)
    must(!entrance, `“${entrance?.label}” on ${name} leads to this map. Remove that entrance first.`)
    must(connected?.parentMapId !== mapId, `This is the parent map of ${name}. Choose another one there first.`)
  }
  must(combat?.mapId !== mapId && combat?.returnMapId !== mapId, mapOfFight)
  must(partyPosition?.mapId !== mapId, 'Move or clear the free party position before removing this map.')
  must(
    activeGroups(table).every(({ position }) => position?.mapId !== mapId),
    "Move or clear the group's free position before removing this map.",
  )
  must(
    !readFleet(table.journal.fleet).voyages.some((voyage) => voyage.mapRoute?.mapId === mapId && isOpenVoyage(voyage)),
    "Resolve this map's ongoing ship routes before removing it.",
  )
  must(
    !journeys.some((journey) => journey.mapId === mapId && ['planned', 'active', 'arrived'].includes(journey.status)),
    'Finish or stop the journey on this map before removing it.',
  )
}
