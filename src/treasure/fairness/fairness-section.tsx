/*
 * Shows either everybody's loot totals or the receipts behind one character's total, as the
 * address asks. The section waits until the table can be read, works out one standing from table,
 * viewer and period, and hands that same standing down to the parts it draws. Picking a period
 * only changes the address, and the changed address leads to a new standing. The overview puts the
 * summary before the table and its notes; an explanation takes their place when no loot has been
 * counted at all.
 */
import { useLocation } from '@tanstack/react-router'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { aroundNames, countOf, firstName } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { toldValue } from '#model/rules/items/told-holding.ts'
import { partyFunds } from '#model/rules/party/party-funds.ts'
import { betweenSessions } from '#model/rules/treasure/fairness/loot-periods.ts'
import {
  averageOf,
  computeFairnessStanding,
  type FairnessStanding,
  type FairnessViewer,
  furthestBehind,
  ownStart,
  wholeCampaign,
} from '#model/rules/treasure/fairness/standing.ts'
import { poolLots } from '#model/rules/treasure/pool-lots.ts'
import { CampaignHistoryNote } from '#shell/history/campaign-history-note.tsx'
import { useWholeHistory } from '#shell/history/use-history.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { useChangeSearch } from '#shell/links/use-change-search.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { columnsFor, GreatWorth } from '#ui/money/worth.tsx'
import { CharacterLootReceipts } from './character-loot-receipts.tsx'
import { fairnessLink, fairnessPeriodLabel } from './fairness-link.ts'
import { FairnessPeriodSelect } from './fairness-period-select.tsx'
import { FairnessTable } from './fairness-table.tsx'
import { LootLines } from './loot-lines.tsx'
import { useFairnessTable } from './use-fairness-table.ts'
import { WhatCounts, WhatCountsLink } from './what-counts.tsx'
import './fairness.css'

/** How much loot everybody has received, and who is behind. */
export function FairnessSection() {
  // Undefined until the ledger is ready, a table is there and the archives are read, so no totals
  // are drawn from half of the receipts.
  const fairness = useFairnessTable()
  // No period in the address means the whole campaign, in step with fairnessLink, which leaves
  // that period out.
  const period = useLocation({ select: ({ search }) => (search as { period?: string }).period ?? wholeCampaign })
  const character = useLocation({ select: ({ search }) => (search as { character?: string }).character })
  const changeSearch = useChangeSearch()
  useWholeHistory()
  // Sixty evenings take a while to load, and it tells how far they are.
  const note = <CampaignHistoryNote what="Fairness totals" />
  if (!fairness)
    return (
      <>
        {note}
        <Waits />
      </>
    )

  const { table, viewer } = fairness
  const standing = computeFairnessStanding(table, viewer, period)
  // The whole campaign goes into the address as undefined rather than by its key, matching the
  // default read above.
  const onPeriod = (key: string) =>
    changeSearch({ section: 'fairness', period: key === wholeCampaign ? undefined : key })
  // Characters outside the comparison can be opened too, so both lists are searched. A missing or
  // unknown character finds no row and falls back to the overview.
  const row = [...standing.rows, ...standing.others].find(({ purseId }) => purseId === character)
  return (
    <div id="fairness">
      {note}
      {row ? (
        <CharacterLootReceipts table={table} viewer={viewer} standing={standing} row={row} onPeriod={onPeriod} />
      ) : (
        <Overview table={table} viewer={viewer} standing={standing} onPeriod={onPeriod} />
      )}
    </div>
  )
}

interface OverviewProps {
  table: CampaignTable
  viewer: FairnessViewer
  standing: FairnessStanding
  onPeriod: (key: string) => void
}

function Overview({ table, viewer, standing, onPeriod }: OverviewProps) {
  const { rows, others, unreadable } = standing
  // Stays empty for a player with no character of their own among the rows, and an empty text
  // hides the line wherever it is used.
  const undivided = viewer.dm || rows.some(({ mine }) => mine) ? undividedText(table, viewer) : ''
  // The empty state says that nothing was handed out, so it needs every archive to be readable: an
  // unread one might hold receipts. A campaign without characters is left to the hint further
  // down.
  if (unreadable === 0 && rows.length + others.length > 0 && isNothingCounted(standing, table, viewer)) {
    const start = ownStart(standing, viewer)
    return (
      <>
        <EmptyState
          title={start === null ? 'No loot handed out yet' : 'No loot in your totals yet'}
          body={
            start === null
              ? "Coin splits, encounter awards and treasure-pool results will appear here, with each character's total and the gap to the party average."
              : `Your totals start at Session ${start}, the first session you are part of. What was handed out before isn't in them.`
          }
          action={
            <>
              <WhatCountsLink />
              {undivided && <p className="small">Still undivided: {undivided}</p>}
            </>
          }
        />
        <WhatCounts />
      </>
    )
  }
  // The sign is dropped because reversals subtract and a total may fall below zero: 300 and -1200
  // give 1200. The closing 0 keeps an empty list from giving -Infinity.
  const greatest = Math.max(...[...rows, ...others].map(({ total }) => Math.abs(total)), 0)
  return (
    <>
      <Sum standing={standing} isDm={viewer.dm} undivided={undivided} />
      <section className="fairness" aria-labelledby="fairness-rows" style={columnsFor(greatest)}>
        <div className="toolbar">
          <h2 className="heading" id="fairness-rows">
            Loot received per character
          </h2>
          {viewer.dm && <WhatCountsLink />}
          <FairnessPeriodSelect standing={standing} onPeriod={onPeriod} />
        </div>
        {unreadable > 0 && (
          <p className="banner">
            {countOf(unreadable, 'archived session')} could not be read, so {unreadable === 1 ? 'its' : 'their'}{' '}
            receipts are not in these totals. Keep the original backup for recovery.
          </p>
        )}
        {rows.length + others.length === 0 ? (
          <p className="hint py-4">
            No party characters yet. Totals appear here once characters receive coin splits, encounter awards or
            treasure-pool items.
          </p>
        ) : (
          <FairnessTable standing={standing} isDm={viewer.dm} />
        )}
        {rows.length + others.length > 0 && <Foot standing={standing} isDm={viewer.dm} />}
        <WhatCounts />
      </section>
    </>
  )
}

/**
 * Judges the whole campaign whatever period is shown, so that a single session without loot still
 * gets its table and its period select.
 */
function isNothingCounted(shown: FairnessStanding, table: CampaignTable, viewer: FairnessViewer): boolean {
  const { sum, unvalued, rows, others } =
    shown.period === wholeCampaign ? shown : computeFairnessStanding(table, viewer)
  // A sum of 0 isn't proof enough: items without a recorded value count as 0 cp, and totals above
  // and below zero can cancel out.
  return sum === 0 && unvalued.length === 0 && [...rows, ...others].every(({ total }) => total === 0)
}

/** What the party owns together, and could still share. */
function undividedText(table: CampaignTable, { dm: isDm, purseIds }: FairnessViewer): string {
  const lots = poolLots(table)
  const units = lots.reduce((sum, { quantity }) => sum + quantity, 0)
  // The DM reckons with the lot's unit value, a player with the value told to them, or 0 where
  // none is told. The two may therefore read a different worth for the same pool.
  const valueOf = (lot: (typeof lots)[number]) => (isDm ? lot.unitCopper : (toldValue(lot) ?? 0))
  // Quantity times unit value: 3 pieces at 50 cp and 1 at 200 cp come to 350 cp.
  const worth = lots.reduce((sum, lot) => sum + lot.quantity * valueOf(lot), 0)
  // A player's copy shows an empty fund where its money isn't theirs to know.
  const funds = partyFunds(table).filter(({ id, coins }) => isDm || purseIds.includes(id) || coinsToCopper(coins) > 0)
  // Funds come first and the pool last. Without either the joined text is empty, which Overview
  // and Sum take as nothing to show.
  return [
    ...funds.map(({ name, coins }) => `${name}: ${formatCopper(coinsToCopper(coins))}`),
    ...(lots.length > 0 ? [`${countOf(units, 'pool item')} (${formatCopper(worth)})`] : []),
  ].join(' · ')
}

function averageLabel({ period, n }: FairnessStanding): string {
  // The time between sessions is worded like the whole campaign, since no single session's party
  // belongs to it.
  const name = period === wholeCampaign || period === betweenSessions ? 'Party average' : 'Session average'
  return `${name} (${countOf(n, 'character')})`
}

interface SumProps {
  standing: FairnessStanding
  isDm: boolean
  undivided: string
}

/**
 * Without a comparison LootLines gets no average and skips that line, and a player's heading
 * speaks of their own loot alone.
 */
function Sum({ standing, isDm, undivided }: SumProps) {
  const { compared, sum, coins, items, periods, period } = standing
  const last = furthestBehind(standing)
  return (
    <section className="fairness-sum sheet" data-tone="paper" aria-labelledby="fairness-sum" style={columnsFor(sum)}>
      <div>
        <h2 className="caps" id="fairness-sum">
          {!compared && !isDm ? 'Your loot received' : 'Loot received'} · {fairnessPeriodLabel(periods, period)}
        </h2>
        <p className="summed">
          <GreatWorth copper={sum} />
        </p>
      </div>
      <LootLines
        coins={coins}
        items={items}
        average={compared && { label: averageLabel(standing), copper: averageOf(standing) }}
      />
      <dl className="lines fairness-say">
        {last && (
          <FactRow label="Furthest behind">
            {aroundNames(last.names)} · {formatCopper(last.copper)}
            {!last.isOne && ' each'}
          </FactRow>
        )}
        {undivided && <FactRow label="Still undivided">{undivided}</FactRow>}
      </dl>
    </section>
  )
}

/**
 * Says what the numbers above leave out. The DM reads which items have no value, a player away
 * from the party why the others are missing, and any other player how many of their own items
 * count as 0 cp.
 */
function Foot({ standing, isDm }: Omit<SumProps, 'undivided'>) {
  const { rows, compared, unvalued, fromSession, period, others } = standing
  const units = unvalued.reduce((sum, entry) => sum + entry.units, 0)
  if (isDm) {
    const everybody = [...rows, ...others]
    // Names are looked up in both lists, since an item without a value can belong to somebody
    // outside the comparison.
    const nameOf = (id: string) => firstName(everybody.find(({ purseId }) => purseId === id)?.name ?? '', everybody)
    const [first] = unvalued
    const isOne = units === 1
    return (
      <>
        {first && (
          <p className="banner">
            {countOf(units, 'item')} from older encounter awards {isOne ? 'has' : 'have'} no recorded value and{' '}
            {isOne ? 'counts' : 'count'} as 0 cp (
            {unvalued.map((entry) => `${nameOf(entry.purseId)} ${entry.units}`).join(', ')}). They were awarded before
            values were recorded.{' '}
            <TextLink href={fairnessLink(period, first.purseId)}>
              See them in {nameOf(first.purseId)}'s receipts.
            </TextLink>
          </p>
        )}
        <p className="small hint pt-3">
          Sorted by total, lowest first. Tap a character for the receipts behind their total.{' '}
          <strong>Not counted:</strong> NPCs, party funds and the treasure pool. <Badge>DM only</Badge>
        </p>
      </>
    )
  }
  if (!compared)
    return (
      <p className="banner">
        While you are away from the party you see only your own totals and receipts. The party's totals and the average
        come back when the DM brings you back to the party.
      </p>
    )
  // Negative counts are raised to 0 one by one, so that they can't hide another character's items:
  // 2 and -1 give 2, not 1.
  const mine = rows.filter((row) => row.mine).reduce((sum, row) => sum + Math.max(0, row.unvalued), 0)
  return (
    <p className="small hint pt-3">
      Sorted by total, lowest first. Tap a character for the receipts behind their total. Everyone travelling with the
      party sees these totals.
      {mine > 0 &&
        ` ${countOf(mine, 'of your items has', 'of your items have')} no recorded value and ${mine === 1 ? 'counts' : 'count'} as 0 cp.`}
      {fromSession !== null && ` Your totals start at Session ${fromSession}, the first session you were part of.`}{' '}
      <WhatCountsLink />
    </p>
  )
}
