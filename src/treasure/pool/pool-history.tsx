/*
 * Derives the story of each pool lot from the journal's activity events and renders one article
 * per holding. The events are first grouped by holding id, oldest first, and the current table
 * then decides whether a lot counts as pooled, resolved or gone. Each event becomes rows according
 * to which loot field it carries: a claim, a move into or out of the pool, or a resolution.
 * Nothing is kept in state, so every render reads the journal and the purses afresh.
 */
import type { ReactNode } from 'react'
import { clsx } from 'clsx'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ActivityEvent } from '#model/records/journal/activity-event.ts'
import type { LootResolution } from '#model/records/treasure/loot-resolution.ts'
import { lootClaimLabels, lootMethodLabels, rollerNames } from '#model/rules/treasure/pool-lots.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { ClaimPill } from './claim-pill.tsx'
import { purseNameOr, shortPurseName } from './pool-texts.ts'
import './pool.css'

type ResolvedLot = LootResolution['lots'][number]

interface LotHistory {
  holdingId: string
  name: string
  /**
   * Stays undefined as long as the events of the lot are claims only, since a claim carries no
   * quantity; the heading then leaves the count out.
   */
  quantity?: number
  isResolved: boolean
  events: ActivityEvent[]
}

/** The history of each thing that was in the pool since the last session ended. */
export function PoolHistory({ table }: { table: CampaignTable }) {
  const lots = lotHistories(table.journal.events)
  if (lots.length === 0)
    return (
      <p className="hint py-4">
        No treasure-pool history in this session yet. Earlier sessions keep theirs in their session reports.
      </p>
    )
  return lots.map(({ holdingId, name, quantity, isResolved, events }) => {
    // The present state of the holding outranks its past: a lot that was once handed out
    // completely but is pooled again reads as still in the pool. A holding that is no longer in
    // the table counts as not pooled.
    const isPooled = findById(table.holdings, holdingId)?.pool !== undefined
    const state = isPooled ? 'still in the pool' : isResolved ? 'resolved' : 'left the pool'
    return (
      <article key={holdingId} className="pool-story">
        <FantasyIcon entry={{ name }} size={40} />
        <div>
          <h3 className="font-semibold">{name}</h3>
          <p className="small hint">
            {quantity !== undefined && `× ${quantity} · `}
            {state}
          </p>
          <ol>
            {events.map((event) => (
              <HistoryRows key={event.id} table={table} event={event} holdingId={holdingId} />
            ))}
            {isPooled && <Row when="open">Waiting for claims</Row>}
          </ol>
        </div>
      </article>
    )
  })
}

/**
 * A Map keeps the order of insertion, so the lots come out in the order of their first event, and
 * events inside each lot run from oldest to newest.
 */
function lotHistories(events: readonly ActivityEvent[]): LotHistory[] {
  const lots = new Map<string, LotHistory>()
  const add = (holdingId: string, name: string, event: ActivityEvent, quantity?: number) => {
    // The name is taken from the earliest event that mentions the holding; a different name in
    // later events is not shown.
    const lot = lots.get(holdingId) ?? { holdingId, name, isResolved: false, events: [] }
    lot.events.push(event)
    // The first known quantity wins. A claim passes undefined, a pool event with 5 then sets 5,
    // and a later resolution with 2 leaves it at 5.
    lot.quantity ??= quantity
    lots.set(holdingId, lot)
    return lot
  }
  // Sorting goes to a copy, because the journal's list is read-only here. Events of the same
  // moment keep their journal order.
  for (const event of events.toSorted((a, b) => a.at - b.at)) {
    const { lootClaim, lootPool, lootResolution } = event
    if (lootClaim) add(lootClaim.holdingId, lootClaim.name, event)
    if (lootPool) add(lootPool.holdingId, lootPool.name, event, lootPool.quantity)
    // One resolution can cover several lots, so its event is added to each of them. The flag stays
    // true once a resolution kept nothing: kept 2 and later kept 0 give false, then true.
    for (const { holdingId, name, poolQuantity, kept } of lootResolution?.lots ?? [])
      add(holdingId, name, event, poolQuantity).isResolved ||= kept === 0
  }
  return [...lots.values()]
}

interface HistoryRowsProps {
  table: CampaignTable
  event: ActivityEvent
  holdingId: string
}

/**
 * The first loot field found decides the row, in the order claim, pool, resolution. The holding id
 * is needed for resolutions, where it picks this lot out of those handed out together; if the lot
 * is not among them, nothing is rendered.
 */
function HistoryRows({ table, event, holdingId }: HistoryRowsProps) {
  const { at, lootClaim, lootPool, lootResolution } = event
  const when = formatMoment(at)
  if (lootClaim) {
    const { purseId, choice, previous, by } = lootClaim
    return (
      <Row when={when}>
        {purseNameOr(table, purseId)} {previous ? `changed ${lootClaimLabels[previous]} → ` : 'marked '}
        <ClaimPill choice={choice} />
        {by === 'dm' && ' (marked by the DM)'}
      </Row>
    )
  }
  if (lootPool) {
    const entry =
      lootPool.source === 'encounter' ? 'Added from an encounter award' : 'Added to the treasure pool by the DM'
    return <Row when={when}>{lootPool.pooled ? entry : 'Taken out of the pool by the DM (kept in the party fund)'}</Row>
  }
  const lot = lootResolution?.lots.find((one) => one.holdingId === holdingId)
  return lot && lootResolution && <ResolutionRows {...{ table, event, resolution: lootResolution, lot }} />
}

interface ResolutionRowsProps {
  table: CampaignTable
  event: ActivityEvent
  resolution: LootResolution
  lot: ResolvedLot
}

function ResolutionRows({ table, event, resolution, lot }: ResolutionRowsProps) {
  const { unmarked, awards, kept, holdingId } = lot
  const [first] = awards
  const nameOf = (purseId: string) => purseNameOr(table, purseId)
  const isOne = awards.length === 1 && first?.quantity === 1
  // The favoured purses are recorded on the event and not on the resolution, which is why this
  // component receives both.
  const behind = event.lootFavour?.lots.find((favoured) => favoured.holdingId === holdingId)?.purseIds ?? []
  // Conditions that don't hold leave false in this list, and the filter before joining drops them.
  // With kept at 0 and nobody favoured, the time, the method and the receipt remain.
  const facts = [
    formatMoment(event.at),
    lootMethodLabels[resolution.method],
    kept > 0 && `${kept} stayed in the pool`,
    behind.length > 0 && `favoured whoever was behind (${behind.map((id) => shortPurseName(table, id)).join(', ')})`,
    `receipt ${resolution.id.slice(0, 8)}`,
  ]
  return (
    <>
      {unmarked.length > 0 && (
        <Row when="at resolution">{unmarked.map(nameOf).join(', ')} did not mark (counted as Pass)</Row>
      )}
      <Row
        isDone={kept === 0}
        when={
          <>
            {facts.filter(Boolean).join(' · ')}
            {lot.rolls.length > 0 && resolution.rolls && (
              <>
                {' · '}
                {rollerNames[resolution.rolls]} rolls: <RollTally rolls={lot.rolls} table={table} />
              </>
            )}
          </>
        }
      >
        <strong>
          {awards
            .map(({ purseId, quantity }) => `${nameOf(purseId)}${quantity > 1 ? ` × ${quantity}` : ''}`)
            .join(', ')}
        </strong>
        {isOne && ' received it'} {first && <ClaimPill choice={first.choice} />}
      </Row>
    </>
  )
}

interface RollTallyProps {
  rolls: ResolvedLot['rolls']
  table: Pick<CampaignTable, 'purses'>
}

/** "Hemi 74/21 · Kaito 74/88", the highest last roll standing out. */
export function RollTally({ rolls, table }: RollTallyProps) {
  // Only the last roll of each purse is compared: 74/21 and 74/88 end in 21 and 88, so the second
  // stands out although both began with 74. Equal last rolls all stand out, and a purse without
  // rolls counts as 0.
  const highest = Math.max(...rolls.map(({ d100 }) => d100.at(-1) ?? 0))
  return rolls.map(({ purseId, d100 }, index) => {
    const text = `${shortPurseName(table, purseId)} ${d100.join('/')}`
    return (
      <span key={purseId}>
        {index > 0 && ' · '}
        {d100.at(-1) === highest ? <strong>{text}</strong> : text}
      </span>
    )
  })
}

function Row({ when, isDone = false, children }: { when: ReactNode; isDone?: boolean; children: ReactNode }) {
  return (
    <li className={clsx(isDone && 'is-done')}>
      <p>{children}</p>
      <p className="small hint">{when}</p>
    </li>
  )
}
