/*
 * Turns the campaign, the maps and the chosen group into the plain props and callbacks of the
 * "Here" panel. What a row does depends on where its record lies: a record placed on the open map
 * is shown there, another one is opened in the side panel or reached by a link to its own map. The
 * helpers below the component find the group's map, word its state at sea and tell a player where
 * the own token is. Callbacks that make no sense at the moment are passed as undefined, which
 * takes their buttons out of the panel.
 */
import { useRouter } from '@tanstack/react-router'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { type RecordReference, sameRecordReference } from '#model/records/world/record-reference.ts'
import { type MapPlaceRecord, pinKinds } from '#model/rules/maps/map-record-entries.ts'
import { isOwnToken } from '#model/rules/maps/movement.ts'
import { mapRecordName } from '#model/rules/maps/placed-records.ts'
import { mapRecordLink, recordSpots } from '#model/rules/maps/record-spots.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { isNowhere } from '#model/rules/party/group-members.ts'
import { groupPlaceLabel, groupShipName } from '#model/rules/party/group-summaries.ts'
import { groupPlace, isApart, isPartySplit } from '#model/rules/party/party-groups.ts'
import { nextOpenObjective } from '#model/rules/quests/quest-lists.ts'
import { questsAtLocation } from '#model/rules/quests/quest-map.ts'
import { GroupBadge } from '#party/groups/group-marks.tsx'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { withReturnParam } from '#shell/links/app-paths.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { SidePanelsProps } from '../view/side-panels.tsx'
import { nearestMap } from '../workspace/usual-map.ts'
import { HerePanel } from './here-panel.tsx'

type HereOnMapProps = Pick<
  SidePanelsProps,
  'props' | 'seat' | 'camera' | 'panels' | 'travel' | 'actions' | 'here' | 'placed'
> & { onClose: () => void }

/** "Here", with the ways from it over the maps. */
export function HereOnMap({ props, seat, camera, panels, travel, actions, here, placed, onClose }: HereOnMapProps) {
  const router = useRouter()
  const { map, maps, table, party, groupPins } = props
  const { sheet, groups, groupId } = here
  // More than one group to choose from counts as divided too, even if the table itself does not
  // say so.
  const isSplit = isPartySplit(table) || groups.length > 1
  // Compares references by what they point to, not by object identity, and gives undefined for a
  // record without a place on the open map.
  const onThisMap = (reference: RecordReference) =>
    placed.find((record) => sameRecordReference(record.reference, reference))
  const open = (reference: RecordReference, label: string) => {
    const found = onThisMap(reference)
    if (found) return actions.showRecord(found)
    // It has no spot of its own here: the map stays where it is.
    const { x, y } = camera.centre()
    // Made up for the panel alone and set at the camera's centre, so that opening it gives no
    // reason to move the view.
    const record: MapPlaceRecord = {
      id: reference.id,
      label,
      kind: pinKinds[reference.kind],
      reference,
      point: { x, y },
    }
    return panels.showRecords([record])
  }
  // Can differ from the open map, and is undefined when the group's place is on none of the maps.
  const partyMap = mapOfGroup(table, maps, seat, groupId)
  // Undefined when the group's map is already open or cannot be found, which leaves out the way
  // back.
  const backToParty = partyMap && partyMap.id !== map.id ? () => props.selectMap(partyMap.id) : undefined
  // The group's own pin comes first. The common party pin stands in only while the party is
  // undivided, as it would say nothing about one group of several. With no point at all, showing
  // the party falls back to switching to its map.
  const point = groupPins.find(({ id }) => id === groupId)?.point ?? (isSplit ? undefined : party)
  // A journey that is merely planned has no progress to show yet.
  const isOnTheWay = travel.journey !== undefined && travel.journey.status !== 'planned'
  return (
    <HerePanel
      sheet={sheet}
      dm={seat.role === 'dm'}
      close={onClose}
      open={({ reference, label }) => open(reference, mapRecordName(table, reference) ?? label)}
      canLocate={(reference) => !!onThisMap(reference) || recordSpots(table, reference, seat, maps).length > 0}
      locate={(reference) => {
        // The same order as in `open`: a spot on this map wins, and only otherwise does the router
        // leave for the map that the link names.
        const found = onThisMap(reference)
        if (found) actions.showRecord(found)
        else navigateTo(router, mapRecordLink(undefined, reference))
      }}
      backToParty={backToParty}
      showParty={point ? () => actions.lookAt(point) : backToParty}
      planJourney={
        sheet.mode === 'here' && !isApart(groupId) ? () => actions.startRoute(undefined, groupId) : undefined
      }
      showJourney={isOnTheWay ? () => panels.show('journey') : undefined}
      groupSwitch={
        groups.length > 1 && (
          <WhosePlaceSwitch table={table} groups={groups} value={groupId ?? ''} onChange={here.chooseGroup} />
        )
      }
      atSea={atSeaLabel(table, groupId)}
      partyName={isApart(groupId) ? 'Your character' : isSplit ? groupBadge(table, groupId).name : undefined}
      quests={questsAtLocation(table, seat, groupId).map((quest) => ({
        id: quest.id,
        title: quest.title,
        detail: nextOpenObjective(quest)?.text ?? (quest.main ? 'Main quest' : 'Quest'),
      }))}
      openQuest={(questId) => {
        // The id is encoded because it becomes part of a query string, where a character such as &
        // would cut it short.
        const href = `/features/quests?quest=${encodeURIComponent(questId)}`
        const { pathname, search } = withReturnParam(href, router.state.location.href, true)
        navigateTo(router, pathname + search)
      }}
      tokenLine={tokenLineOf(table, maps, seat)}
    />
  )
}

/**
 * Gives undefined for a group that is somewhere, and when no group is chosen. The panel then uses
 * its own words.
 */
function atSeaLabel(table: CampaignTable, groupId: string | undefined): string | undefined {
  if (!groupId || !isNowhere(table, groupId)) return undefined
  // Being nowhere does not imply a ship: without a ship's name the group is simply away, with one
  // its place label is used.
  return groupShipName(table, groupId) === undefined ? 'Away from the party' : groupPlaceLabel(table, groupId)
}

/** The map on which a group travels, or the one of its place. */
function mapOfGroup(table: CampaignTable, maps: readonly MapRecord[], seat: Seat, groupId: string | undefined) {
  // An exact position goes before the named place, so a travelling group leads to the map it is
  // moving over and not to the one of a location.
  const { locationId, position } = groupPlace(table, groupId)
  if (position) return findById(maps, position.mapId ?? '')
  if (!locationId) return undefined
  // The nearest map for the location is tried first; failing that, the first map on which the
  // location has a spot that this seat gets.
  const ofPlace = nearestMap(readMarket(table.journal.market), maps, locationId)
  return ofPlace ?? recordSpots(table, { kind: 'location', id: locationId }, seat, maps)[0]?.map
}

/** Where a player's own token waits. */
function tokenLineOf({ journal }: CampaignTable, maps: readonly MapRecord[], seat: Seat): string | undefined {
  // Gives false for the DM and undefined for a player without a token, and both end at the next
  // line. With tokens on several maps, the first map in the list is named.
  const own = seat.role === 'player' && maps.find(({ tokens }) => tokens?.some((token) => isOwnToken(token, seat)))
  if (!own) return undefined
  // The map may belong to no known location; the line then names the map alone, without the part
  // in brackets.
  const place = findById(readMarket(journal.market).locations, own.locationId ?? '')
  return `Your token is on ${own.name}${place ? ` (${place.name})` : ''}`
}

interface WhosePlaceSwitchProps {
  table: CampaignTable
  /** The groups' ids. */
  groups: readonly string[]
  /**
   * The id of the group shown now; the chip with the same id appears pressed.
   */
  value: string
  onChange: (groupId: string) => void
}

/** Whose surroundings are shown while the party is divided. */
function WhosePlaceSwitch({ table, groups, value, onChange }: WhosePlaceSwitchProps) {
  return (
    <div role="group" aria-label="Whose place" className="flex flex-wrap gap-2">
      {groups.map((id) => {
        const { name, letter, colour } = groupBadge(table, id)
        return (
          <button key={id} type="button" className="chip" aria-pressed={id === value} onClick={() => onChange(id)}>
            <GroupBadge letter={letter} colour={colour} />
            {name}
          </button>
        )
      })}
    </div>
  )
}
