/*
 * Draws the "Here" panel: what a group can use where it stands, or why there is nothing to use.
 * The sheet's `mode` decides the heading and which one of the bodies appears, and `Sheet` gives
 * each body the sheet already narrowed to its mode. All actions go out through the callbacks in
 * the props; the only state kept here is the chosen filter. Bodies with rows share one row
 * component, which is live at the group's own place and merely readable elsewhere.
 */
import { LocateFixed, MapPinHouse } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { RecordReference } from '#model/records/world/record-reference.ts'
import { recordReferenceKey } from '#model/records/world/record-reference.ts'
import type { HereRow, PlaceServiceGroup, PlaceServiceRow } from '#model/rules/here/place-service-row.ts'
import type { PlaceServicesResult } from '#model/rules/here/place-services.ts'
import { Button } from '#ui/controls/button.tsx'
import { ChipButton } from '#ui/controls/chips.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SidePanel } from '../frame/side-panel.tsx'
import './here.css'

/**
 * The group ids are filters in their own right, so a chip's id can be compared directly with a
 * row's group. The two extra values cover everything and the quests, which are no rows.
 */
type Filter = 'all' | 'quests' | PlaceServiceGroup

export interface HerePanelProps {
  /**
   * Its `mode` is one of here, away, road and nowhere, and the other fields on it differ from mode
   * to mode.
   */
  sheet: PlaceServicesResult
  dm: boolean
  close: () => void
  /**
   * Receives the whole row and not only its reference, so the caller also has the label to fall
   * back on.
   */
  open: (row: HereRow) => void
  locate: (reference: RecordReference) => void
  /**
   * Asked for each row while rendering; a no leaves out the button that would call `locate`.
   */
  canLocate: (reference: RecordReference) => boolean
  /** Goes to the map where the party is. */
  backToParty?: (() => void) | undefined
  /** Brings the party into the middle. */
  showParty?: (() => void) | undefined
  /**
   * Absent when no journey can be planned from here, and the block about travelling then goes too.
   */
  planJourney?: (() => void) | undefined
  showJourney?: (() => void) | undefined
  /** While the party is divided. */
  groupSwitch?: ReactNode
  /**
   * Stands at the start of the sentence "… is in …"; "Party" is used when it is missing.
   */
  partyName?: string | undefined
  /** The ship at sea that everybody of the group is aboard, in words. */
  atSea?: string | undefined
  /**
   * Kept apart from the sheet's rows, so each count or check for emptiness has to add both.
   */
  quests: readonly { id: string; title: string; detail: string }[]
  openQuest: (questId: string) => void
  /** Where a player's token is. */
  tokenLine?: string | undefined
}

/**
 * The order here is the order of the filter chips as well as of the sections. `label` heads a
 * section, and `short` keeps the chip small.
 */
const hereGroups: readonly { id: PlaceServiceGroup; label: string; short: string }[] = [
  { id: 'shops', label: 'Shops & trade', short: 'Shops' },
  { id: 'people', label: 'People', short: 'People' },
  { id: 'services', label: 'Services & property', short: 'Services' },
]

/** What the party can use where it stands. */
export function HerePanel(props: HerePanelProps) {
  const { sheet, close, groupSwitch, tokenLine, atSea } = props
  // The heading is worked out before the body, so the panel keeps its title and close button in
  // every mode.
  const [title, line] = headOf(sheet, atSea)
  return (
    <SidePanel id="map-here" title={title} closeLabel="Close Here" onClose={close} className="map-here">
      <p className="flex items-center gap-2 text-sm hint">
        <MapPinHouse className="ico" aria-hidden />
        {line}
      </p>
      {groupSwitch}
      {tokenLine && <p className="small">{tokenLine}</p>}
      {sheet.mode === 'here' && <Here {...props} sheet={sheet} />}
      {sheet.mode === 'away' && <Away {...props} sheet={sheet} />}
      {sheet.mode === 'road' && <Road {...props} sheet={sheet} />}
      {sheet.mode === 'nowhere' && atSea && (
        <Nothing title="Nothing to use for now">Shops, people and services come back at the next place.</Nothing>
      )}
      {sheet.mode === 'nowhere' && !atSea && (
        <Nothing title="Nothing to use here yet">
          {props.dm
            ? "Set the party's location (Move party here) to list what can be used there."
            : "The DM hasn't set where the party is."}
        </Nothing>
      )}
    </SidePanel>
  )
}

/**
 * The default for `atSea` steps in only when it is undefined. In the nowhere mode "At sea · Gull"
 * becomes the line under the title, and without it "No party location" does; in the other modes
 * the value goes unused.
 */
function headOf(sheet: PlaceServicesResult, atSea = 'No party location'): [title: string, line: string] {
  if (sheet.mode === 'away') return [sheet.placeName, 'Viewing another place']
  if (sheet.mode === 'road') return ['Here', 'On the road']
  return ['Here', sheet.mode === 'here' ? "Everything you can use at the party's location" : atSea]
}

/**
 * Picks the one variant of the sheet with this mode, so a body can read fields such as
 * `partyPlace` without checking the mode again.
 */
type Sheet<Mode> = HerePanelProps & { sheet: Extract<PlaceServicesResult, { mode: Mode }> }

function Nothing({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div>
      <p className="name">{title}</p>
      <p className="hint">{children}</p>
    </div>
  )
}

/**
 * The environment is optional and adds its brackets only when known. Each button depends on its
 * own callback, so the row of actions may hold two, one or none.
 */
function Road({ sheet: { environment }, showJourney, showParty }: Sheet<'road'>) {
  return (
    <>
      <Nothing title="Nothing to use on the road">
        The party is travelling{environment && ` (${environment})`}. Shops, people and services come back when the DM
        moves the party to a place.
      </Nothing>
      <div className="map-panel-actions">
        {showJourney && (
          <Button variant="secondary" onClick={showJourney}>
            Journey progress
          </Button>
        )}
        {showParty && (
          <Button variant="secondary" onClick={showParty}>
            Show the party
          </Button>
        )}
      </div>
    </>
  )
}

/**
 * Passes no `onPress` to its rows, and that alone switches off their main buttons. The rest of the
 * props still brings `canLocate` and `locate`, so finding a place on the map keeps working.
 */
function Away({ sheet, backToParty, ...props }: Sheet<'away'>) {
  const { placeName, partyPlace, rows } = sheet
  // "on the road" already reads as a phrase and is kept, while a name gets its preposition: "Port"
  // becomes "in Port".
  const where = partyPlace === 'on the road' ? partyPlace : `in ${partyPlace}`
  return (
    <>
      <p>
        Viewing only. The party is {where}, not {placeName}. Shopping, talking and sending need the party to be there.
      </p>
      <section aria-label={`Marked at ${placeName}`}>
        <h3 className="caps">Marked at {placeName}</h3>
        {rows.length === 0 && <p className="hint">No shared places are marked on this map.</p>}
        <ul>
          {rows.map((row) => (
            <Row key={recordReferenceKey(row.reference)} {...props} row={row} about={row.kind} />
          ))}
        </ul>
      </section>
      <p className="small hint">
        Only names and kinds of shared map pins. No stock, prices, hours or people&apos;s details are shown for places
        the party isn&apos;t at.
      </p>
      {backToParty && (
        <Button variant="secondary" className="justify-self-start" onClick={backToParty}>
          Back to where the party is
        </Button>
      )}
    </>
  )
}

/**
 * Takes out what it treats specially and hands the remaining props on to the rows.
 */
function Here({ sheet, planJourney, partyName = 'Party', quests, ...props }: Sheet<'here'>) {
  const { locationName, rows } = sheet
  const { dm } = props
  // Lives as long as this body stays mounted, also when the sheet or the quests change. If the
  // quests vanish while their filter is chosen, the lists stay empty until another chip is
  // pressed.
  const [filter, setFilter] = useState<Filter>('all')
  // Counts across all rows regardless of the chosen filter, so the numbers on the chips stay put
  // while filtering, and an empty group can be left out as a section.
  const countIn = (group: PlaceServiceGroup) => rows.filter((row) => row.group === group).length
  // With 2 shops, 1 service and 1 quest the chips read All 4, Quests 1, Shops 2, People 0,
  // Services 1. The quest chip goes away at zero, while the group chips stay and show their 0.
  const filters: { id: Filter; label: string; count: number }[] = [
    { id: 'all', label: 'All', count: rows.length + quests.length },
    ...(quests.length > 0 ? [{ id: 'quests' as const, label: 'Quests', count: quests.length }] : []),
    ...hereGroups.map(({ id, short }) => ({ id, label: short, count: countIn(id) })),
  ]
  return (
    <>
      <p>
        {partyName} is in {locationName}
      </p>
      {planJourney && (
        <div className="list-line map-here-row">
          <div>
            <p className="name">Travel from {locationName}</p>
            <p className="small hint">
              {dm ? 'Draw a route; the review turns it into downtime days.' : 'Draw a route and send it to the DM.'}
            </p>
          </div>
          <Button variant="secondary" onClick={planJourney}>
            Plan a journey
          </Button>
        </div>
      )}
      {rows.length + quests.length === 0 ? (
        <Nothing title="Nothing to use here yet">
          {locationName} has no shops, people or services you can use.{!dm && ' The DM may add some later.'}
        </Nothing>
      ) : (
        <>
          <div role="group" aria-label="Filter places" className="map-here-filters">
            {filters.map(({ id, label, count }) => (
              <ChipButton key={id} pressed={filter === id} onClick={() => setFilter(id)}>
                {label} <span className="hint">{count}</span>
              </ChipButton>
            ))}
          </div>
          {quests.length > 0 && (filter === 'all' || filter === 'quests') && (
            <QuestsHere quests={quests} openQuest={props.openQuest} />
          )}
          {hereGroups
            .filter(({ id }) => countIn(id) > 0 && (filter === 'all' || filter === id))
            .map(({ id, label }) => (
              <section key={id} aria-label={label}>
                <h3 className="caps">{label}</h3>
                <ul>
                  {rows
                    .filter(({ group }) => group === id)
                    .map((row) => (
                      <Row
                        key={row.key ?? recordReferenceKey(row.reference)}
                        {...props}
                        row={row}
                        about={row.detail}
                        onPress={() => props.open(row)}
                      />
                    ))}
                </ul>
              </section>
            ))}
          <p className="small hint">
            {dm
              ? 'Players see only what they can use here; rows marked DM only are hidden from them.'
              : "Only what you can use here is listed. Hidden people, DM-only pins and other players' property are never sent to your device."}
          </p>
        </>
      )}
    </>
  )
}

/**
 * Reading a quest needs only its id; the title is repeated in the button's accessible name,
 * because several buttons that just say "Read" could not be told apart.
 */
function QuestsHere({ quests, openQuest }: Pick<HerePanelProps, 'quests' | 'openQuest'>) {
  return (
    <section aria-label="Quests here">
      <h3 className="caps">Quests here</h3>
      <ul>
        {quests.map(({ id, title, detail }) => (
          <li key={id} className="list-line map-here-row">
            <div>
              <p className="name">{title}</p>
              <p className="small hint">{detail}</p>
            </div>
            <Button variant="secondary" aria-label={`Read: ${title}`} onClick={() => openQuest(id)}>
              Read
            </Button>
          </li>
        ))}
      </ul>
      <p className="small hint">
        Quests appear here when an open objective, its giver or the quest itself is at this place.
      </p>
    </section>
  )
}

interface RowProps extends Pick<HerePanelProps, 'canLocate' | 'locate'> {
  row: PlaceServiceRow
  /**
   * The second line of the row: its detail at the group's own place, only its kind when looking at
   * another one.
   */
  about: string
  /** Without it, the party is elsewhere. */
  onPress?: () => void
}

function Row({ row, about, onPress, canLocate, locate }: RowProps) {
  // `disabled` is a reason in words and not a flag. Being defined switches the button off, and the
  // same text serves as its tooltip, so "Closed" both blocks the action and explains it.
  const { reference, label, action, dmOnly, disabled } = row
  return (
    <li className="list-line map-here-row">
      <div>
        <p className="name">{label}</p>
        <p className="small hint">{[about, dmOnly && 'DM only'].filter(Boolean).join(' · ')}</p>
      </div>
      {canLocate(reference) && (
        <IconButton label={`Show ${label} on the map`} title="Show on the map" onClick={() => locate(reference)}>
          <LocateFixed className="ico" aria-hidden />
        </IconButton>
      )}
      <Button
        variant="secondary"
        aria-label={`${action}: ${label}`}
        disabled={!onPress || disabled !== undefined}
        title={disabled}
        onClick={onPress}
      >
        {action}
      </Button>
    </li>
  )
}
