import { clsx } from 'clsx'
import { memo, type MouseEvent } from 'react'
import { groupBy } from '#model/base/group-by.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapPlaceRecord, MapRecordKind } from '#model/rules/maps/map-record-entries.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import { usePlaceAt } from '../camera/map-layers.tsx'
import '#party/groups/groups.css'
import { recordPortrait } from '../place/record-pin.ts'
import type { GroupOnMap } from './party-on-map.ts'

export interface RecordIcon {
  kind: MapRecordKind
  records: readonly MapPlaceRecord[]
}

interface RecordGroup {
  key: string
  point: MapPoint
  icons: readonly RecordIcon[]
}

/** The records that stand on exactly the same point, by kind; both in the order in which they come. */
export function groupRecordsByPoint(
  records: readonly MapPlaceRecord[],
  shown: ReadonlySet<MapRecordKind>,
): RecordGroup[] {
  const isShown = records.filter(({ kind }) => shown.has(kind))
  const spots = groupBy(isShown, ({ point: { x, y } }) => `${x}:${y}`)
  return Array.from(spots, ([key, here]) => ({
    key,
    point: here[0]?.point ?? { x: 0, y: 0 },
    icons: Array.from(
      groupBy(here, ({ kind }) => kind),
      ([kind, ofKind]) => ({ kind, records: ofKind }),
    ),
  }))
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
  NPC: 'Character',
  Character: 'Character',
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
  table: CampaignTable
  groupPins: readonly GroupOnMap[]
  selected: readonly MapPlaceRecord[]
  onPress: (icon: RecordIcon, point: MapPoint, event: MouseEvent) => void
}

const isSame = (a: MapPlaceRecord, b: MapPlaceRecord) => a.id === b.id && a.kind === b.kind

/** What stands on one point of the map: a square for each kind of thing. */
export const RecordIcons = memo(function RecordIcons({ group, table, groupPins, selected, onPress }: RecordIconsProps) {
  const place = usePlaceAt<HTMLDivElement>(group.point)
  return (
    <div ref={place} className="map-icons">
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
      <img src={portrait} alt="" draggable={false} className="map-icon-thing map-icon-portrait" />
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
