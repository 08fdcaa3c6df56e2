import { clsx } from 'clsx'
import { type CSSProperties, memo, type MouseEvent, type RefObject, useCallback } from 'react'
import { groupBy } from '#model/base/group-by.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapPlaceRecord, MapRecordKind } from '#model/rules/maps/map-record-entries.ts'
import { recordLocationId } from '#model/rules/maps/record-spots.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import type { Size } from '../camera/camera.ts'
import { usePlace, usePlaceAt } from '../camera/map-layers.tsx'
import { useMapToolLayout } from '../frame/tool-layout.ts'
import '#party/groups/groups.css'
import { recordPortrait } from '../place/record-pin.ts'
import type { GroupOnMap } from './party-on-map.ts'

export interface RecordIcon {
  kind: MapRecordKind
  records: readonly MapPlaceRecord[]
}

/** What stands on one point, as one block: the place's name, and below it a strip with a cell for each kind. */
export interface RecordGroup {
  key: string
  point: MapPoint
  /** Of the place, where all of it belongs to one. */
  name: string | undefined
  icons: readonly RecordIcon[]
}

export const spotKey = ({ x, y }: MapPoint) => `${x}:${y}`

/** How high the block is, for what stands above it. A phone has three cells to a line. */
export function blockSize(group: RecordGroup | undefined): CSSProperties {
  const rows = Math.ceil((group?.icons.length ?? 0) / 3)
  return { '--rows': rows, '--named': group?.name === undefined ? 0 : 1 } as CSSProperties
}

/** The room that a strip takes with the name of its place, in pixels. */
function blockRoom({ icons: { length } }: RecordGroup, isPhone: boolean): Size {
  if (isPhone) return { width: Math.max(96, 48 * Math.min(3, length)), height: 28 + 44 * Math.ceil(length / 3) }
  return { width: Math.max(96, 44 * length), height: 64 }
}

/** The room of the name above it, as far as its letters tell. */
const plateRoom = ({ name = '' }: RecordGroup): Size => ({ width: Math.min(192, 14 + 7.5 * name.length), height: 28 })

/** Whether the rooms of two groups lie over each other on a picture of this size. */
function meets(one: RecordGroup, other: RecordGroup, { width, height }: Size, roomOf: (group: RecordGroup) => Size) {
  const [own, room] = [roomOf(one), roomOf(other)]
  return (
    2 * Math.abs(one.point.x - other.point.x) * width < own.width + room.width &&
    2 * Math.abs(one.point.y - other.point.y) * height < own.height + room.height
  )
}

const lastNames = new WeakMap<readonly RecordGroup[], { width: number; named: ReadonlySet<RecordGroup> }>()

/** The groups whose names have room: of two that would lie over each other, the first one stays. */
function namesWithRoom(groups: readonly RecordGroup[], picture: Size): ReadonlySet<RecordGroup> {
  const last = lastNames.get(groups)
  if (last?.width === picture.width) return last.named
  const named: RecordGroup[] = []
  for (const group of groups)
    if (group.name !== undefined && !named.some((other) => meets(group, other, picture, plateRoom))) named.push(group)
  const found = { width: picture.width, named: new Set(named) }
  lastNames.set(groups, found)
  return found.named
}

/** Marks what belongs to a group that the map's zoom brings so close to another one that it has to make itself small. */
export function useCrowded(
  element: RefObject<HTMLElement | null>,
  group: RecordGroup | undefined,
  groups: readonly RecordGroup[],
): void {
  const isPhone = useMapToolLayout() === 'phone'
  const mark = useCallback(
    (picture: Size) => {
      const isNear = (other: RecordGroup) =>
        group !== undefined && other !== group && meets(group, other, picture, (of) => blockRoom(of, isPhone))
      element.current?.toggleAttribute('data-crowded', groups.some(isNear))
      const hasRoom = group === undefined || namesWithRoom(groups, picture).has(group)
      element.current?.toggleAttribute('data-unnamed', !hasRoom)
    },
    [element, group, groups, isPhone],
  )
  usePlace(mark)
}

/** The party comes in by doors, which have to lie above its sign. */
const isPartyAlone = ({ icons }: RecordGroup) => icons.every(({ kind }) => kind === 'Party')

/** The records that stand on exactly the same point, by kind; both in the order in which they come. */
export function groupRecordsByPoint(
  records: readonly MapPlaceRecord[],
  shown: ReadonlySet<MapRecordKind>,
  table: CampaignTable,
): RecordGroup[] {
  const isShown = records.filter(({ kind }) => shown.has(kind))
  const spots = groupBy(isShown, ({ point }) => spotKey(point))
  const places = new Set(isShown.flatMap(({ kind, reference }) => (kind === 'Location' && reference?.id) || []))
  return Array.from(spots, ([key, here]) => ({
    key,
    point: here[0]?.point ?? { x: 0, y: 0 },
    name: placeName(here, places, table),
    icons: Array.from(
      groupBy(here, ({ kind }) => kind),
      ([kind, ofKind]) => ({ kind, records: ofKind }),
    ),
  })).toSorted((one, other) => Number(isPartyAlone(other)) - Number(isPartyAlone(one)))
}

/** Of the place that stands there, else of the one to which all of it belongs, unless that stands elsewhere on the map. */
function placeName(here: readonly MapPlaceRecord[], places: ReadonlySet<string>, table: CampaignTable) {
  const own = here.find(({ kind }) => kind === 'Location')?.reference?.id
  const around = new Set(here.flatMap(({ reference }) => (reference && recordLocationId(table, reference)) ?? []))
  const [only = ''] = here.length > 1 && around.size === 1 ? around : []
  const id = own ?? (places.has(only) ? '' : only)
  return findById(readMarket(table.journal.market).locations, id)?.name
}

/** Ships fight as icons, too: those that aren't on a voyage are tokens. */
export function shipTokenId({ kind, records }: RecordIcon): string | undefined {
  return kind === 'Ship' ? records.find(({ shipId }) => shipId === undefined)?.id : undefined
}

export const recordEmblems: Record<MapRecordKind, NavigationIcon> = {
  Map: 'Entrance',
  Listing: 'scroll',
  Exchange: 'coins',
  Dock: 'Dock',
  Journal: 'book',
  Handout: 'Handouts',
  Location: 'Place',
  Marker: 'Marker',
  NPC: 'Person',
  Character: 'Hero',
  Shop: 'store',
  'Black market': 'Black market',
  Property: 'House',
  'Post office': 'Post office',
  Party: 'Party',
  Combatant: 'swords',
  Ship: 'Ship',
}

interface RecordIconsProps {
  group: RecordGroup
  /** All that stand on the map. */
  groups: readonly RecordGroup[]
  table: CampaignTable
  groupPins: readonly GroupOnMap[]
  selected: readonly MapPlaceRecord[]
  onPress: (icon: RecordIcon, point: MapPoint, event: MouseEvent) => void
}

const isSame = (a: MapPlaceRecord, b: MapPlaceRecord) => a.id === b.id && a.kind === b.kind

export const RecordIcons = memo(function RecordIcons(props: RecordIconsProps) {
  const { group, groups, table, groupPins, selected, onPress } = props
  const place = usePlaceAt<HTMLDivElement>(group.point)
  useCrowded(place, group, groups)
  const [first] = group.icons
  // A pin without a place tells its own name to whoever points at it or has chosen it.
  const ownName = group.icons.length === 1 && first?.records.length === 1 ? first.records[0]?.label : undefined
  const name = group.name ?? ownName
  return (
    <div ref={place} className="map-icons" style={blockSize(group)}>
      {name !== undefined && (
        <span className={clsx('map-spot-name', group.name === undefined && 'is-shy')} aria-hidden>
          {name}
        </span>
      )}
      <div className="map-block">
        {group.icons.map((icon) => {
          const { kind, records } = icon
          const isPressed =
            records.length === selected.length &&
            records.every((record) => selected.some((other) => isSame(other, record)))
          return (
            <button
              key={kind}
              type="button"
              className={clsx('map-icon', `map-icon--${kind.toLowerCase().replaceAll(' ', '-')}`)}
              data-map-token={shipTokenId(icon)}
              aria-label={`${kind}: ${countOf(records.length, 'record')}`}
              aria-pressed={isPressed}
              title={`${kind}: ${records.map(({ label }) => label).join(', ')}`}
              onClick={(event) => onPress(icon, group.point, event)}
            >
              <RecordFace icon={icon} table={table} groupPins={groupPins} />
              {records.length > 1 && (
                <span className="count" aria-hidden>
                  {records.length}
                </span>
              )}
            </button>
          )
        })}
        {group.icons.length > 1 && (
          <span className="map-icon-more" aria-hidden>
            +{group.icons.slice(1).reduce((sum, { records }) => sum + records.length, 0)}
          </span>
        )}
      </div>
    </div>
  )
})

function RecordFace({
  icon: { kind, records },
  table,
  groupPins,
}: Pick<RecordIconsProps, 'table' | 'groupPins'> & { icon: RecordIcon }) {
  const [only] = records
  // Where several groups are, no letter speaks for all of them.
  const badge =
    kind === 'Party' && records.length === 1 ? groupPins.find(({ id }) => only?.id === `group:${id}`) : undefined
  if (badge) return <span className={clsx('map-icon-thing map-icon-letter', `g-${badge.colour}`)}>{badge.letter}</span>
  if (records.length === 1 && only?.style === 'portrait' && only.reference) {
    const portrait = recordPortrait(table, only.reference)
    return portrait ? (
      <img src={portrait} alt="" className="map-icon-thing map-icon-portrait" />
    ) : (
      <span className="map-icon-thing map-icon-portrait">{Array.from(only.label)[0]}</span>
    )
  }
  return (
    <span className="map-icon-thing">
      <FantasyIcon ui={recordEmblems[kind]} size={22} className="fantasy-icon--plain" />
    </span>
  )
}
