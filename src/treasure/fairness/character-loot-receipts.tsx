/*
 * Shows how one character's loot total came about in a chosen period. The head gives the sum with
 * its average and gap, then come the counted receipts grouped by period, each group with its own
 * subtotal. Lines that don't count follow in a separate fold when the rules hand them over. Every
 * receipt and line ends in a link whose target depends on who is looking and on whether the period
 * is closed; `receiptLink` decides that for both lists.
 */
import { clsx } from 'clsx'
import { Coins, Gem, type LucideIcon, Minus, RotateCcw, Swords } from 'lucide-react'
import { countOf, firstName } from '#model/base/text.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { toldSummary } from '#model/rules/ledger/told-summary.ts'
import { betweenSessions, type LootPeriod, type PeriodReceipt } from '#model/rules/treasure/fairness/loot-periods.ts'
import {
  averageOf,
  characterLootReceipts,
  type CharacterReceipts,
  type FairnessRow,
  type FairnessStanding,
  type FairnessViewer,
} from '#model/rules/treasure/fairness/standing.ts'
import { formatDay } from '#platform/format-moment.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Person } from '#ui/icons/person.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { GreatWorth } from '#ui/money/worth.tsx'
import { fairnessLink, fairnessPeriodLabel } from './fairness-link.ts'
import { FairnessPeriodSelect } from './fairness-period-select.tsx'
import { gapText } from './fairness-table.tsx'
import { LootLines } from './loot-lines.tsx'
import { WhatCounts } from './what-counts.tsx'

/**
 * Typed as a full `Record`, so a new kind of receipt fails to compile until it has an icon here.
 */
const icons: Record<PeriodReceipt['kind'], LucideIcon> = {
  'fund-split': Coins,
  'encounter-split': Swords,
  'encounter-coins': Swords,
  'encounter-item': Swords,
  pool: Gem,
}

interface CharacterLootReceiptsProps {
  table: CampaignTable
  viewer: FairnessViewer
  standing: FairnessStanding
  /**
   * Has to belong to `standing`: the total comes from this row, while the receipts below are
   * looked up with its purse and the standing's period.
   */
  row: FairnessRow
  onPeriod: (key: string) => void
}

/** Every receipt behind a character's total, session by session. */
export function CharacterLootReceipts({ table, viewer, standing, row, onPeriod }: CharacterLootReceiptsProps) {
  // `gap` may be missing. The average and the gap line show only when there is a gap and the
  // standing is `compared`.
  const { purseId, name, coins, items, total, gap, mine } = row
  const { period, periods, compared } = standing
  // `others` may be absent as well as empty, and both leave out the section of uncounted lines.
  // `viewer` goes into the lookup, so what this viewer gets is settled there and not in the
  // markup.
  const { groups, others } = characterLootReceipts(table, viewer, purseId, period)
  // True only if the chosen key belongs to a numbered session. Any other choice, such as a period
  // whose number is null, labels the average as the party's.
  const isSession = periods.some(({ key, number }) => key === period && number !== null)
  return (
    <>
      <TextLink href={fairnessLink(period)} className="back">
        <span className="arrow arrow--back">←</span> Fairness
      </TextLink>
      <section className="fairness-sum sheet" data-tone="paper" aria-labelledby="fairness-of">
        <div>
          <p className="caps">Loot received · {fairnessPeriodLabel(periods, period)}</p>
          <h2 className="heading flex items-center gap-2.5 py-1" id="fairness-of">
            <Person name={name} portrait={findById(table.purses, purseId)?.portrait} /> {name}
          </h2>
          <p className="summed">
            <GreatWorth copper={total} />
          </p>
        </div>
        <LootLines
          coins={coins}
          items={items}
          average={
            compared && gap && { label: isSession ? 'Session average' : 'Party average', copper: averageOf(standing) }
          }
        />
        {compared && gap && (
          <dl className="lines fairness-say">
            <FactRow label="Gap">{gapText(gap).replace(/^level.*/, 'level')}</FactRow>
          </dl>
        )}
      </section>
      <div className="toolbar">
        <FairnessPeriodSelect standing={standing} onPeriod={onPeriod} />
      </div>
      {groups.length === 0 && <p className="hint py-4">No counted receipts for {name} in this period.</p>}
      {groups.map((group) => (
        <ReceiptGroup key={group.period.key} {...group} isDm={viewer.dm} />
      ))}
      {groups.length > 0 && (
        <p className="small py-3">
          Total of the receipts above: {formatCopper(coins)} in coins + {formatCopper(items)} in items ={' '}
          <strong>{formatCopper(total)}</strong>. It matches the Fairness tab because both read the same lines.
        </p>
      )}
      {others && others.length > 0 && (
        <NotCounted lines={others} name={firstName(name, table.purses)} periods={periods} isDm={viewer.dm} />
      )}
      {!viewer.dm && !mine && (
        <p className="small hint py-3">
          You see {firstName(name, table.purses)}'s counted receipts because you both travel with the party. Their
          purchases, gifts and wages are not listed here.
        </p>
      )}
      <WhatCounts details />
    </>
  )
}

function ReceiptGroup({ period, receipts, isDm }: CharacterReceipts['groups'][number] & { isDm: boolean }) {
  // Coins and items are summed from the very receipts listed below, so heading and subtotal agree
  // with the rows. The heading shows both together: receipts of 300 and 200 copper in coins and
  // one of 50 in items give 550 there, and 500 and 50 in the subtotal.
  const coins = receipts.reduce((sum, receipt) => sum + receipt.coins, 0)
  const items = receipts.reduce((sum, receipt) => sum + receipt.items, 0)
  return (
    <Disclosure
      open
      summary={
        <span className="fairness-fold">
          {period.label}
          <span className="small hint">
            {period.live && 'In progress · '}
            {formatCopper(coins + items)}
          </span>
        </span>
      }
    >
      <ul>
        {receipts.map((receipt) => {
          // A receipt that reverses another shows the reversal icon whatever its kind. One that
          // was itself reversed keeps its own icon, but both get the `is-reversed` look.
          const Icon = receipt.reversalOf ? RotateCcw : icons[receipt.kind]
          // Tells an item without a recorded value from no item at all: the first reads "value not
          // recorded · 0 cp", the second a dash. As soon as some items have a value, their sum is
          // shown and the unvalued ones aren't mentioned in the row.
          const isUnvalued = receipt.unvalued !== 0 && receipt.items === 0
          return (
            <li
              key={receipt.lineId}
              className={clsx('fairness-receipt', (receipt.reversalOf ?? receipt.reversedBy) && 'is-reversed')}
            >
              <Icon className="ico" aria-hidden />
              <div>
                <p className="font-semibold">{receipt.label}</p>
                <p className="small hint">
                  {formatDay(receipt.at)} · {receipt.detail}
                </p>
                <ReceiptLink receipt={receipt} period={period} isDm={isDm} />
              </div>
              <Part label="Coins" text={receipt.coins === 0 ? '—' : formatCopper(receipt.coins)} />
              <Part
                label="Items"
                text={
                  isUnvalued ? 'value not recorded · 0 cp' : receipt.items === 0 ? '—' : formatCopper(receipt.items)
                }
              />
            </li>
          )
        })}
        <li className="fairness-receipt fairness-subtotal">
          <span />
          <strong>Subtotal</strong>
          <Part label="Coins" text={formatCopper(coins)} />
          <Part label="Items" text={formatCopper(items)} />
        </li>
      </ul>
    </Disclosure>
  )
}

interface NotCountedProps {
  /**
   * The type strips the absent case, so the caller has to check `others` before rendering this.
   */
  lines: NonNullable<CharacterReceipts['others']>
  name: string
  periods: readonly LootPeriod[]
  isDm: boolean
}

function NotCounted({ lines, name, periods, isDm }: NotCountedProps) {
  return (
    <Disclosure
      open
      summary={
        <span className="fairness-fold">
          Also on {name}'s ledger, not counted <span className="small hint">{countOf(lines.length, 'line')}</span>
        </span>
      }
    >
      <ul>
        {lines.map((line) => {
          // Finds nothing if the line's period isn't among those listed; the line is then dated by
          // its day and linked as if it had no period.
          const period = periods.find(({ key }) => key === line.period)
          // Only a numbered session gives its name. Without a period, or with a number of null,
          // the day stands in.
          const when = period?.number ? `Session ${period.number}` : formatDay(line.at)
          return (
            <li key={line.id} className="fairness-receipt">
              <Minus className="ico" aria-hidden />
              <div>
                <p className="font-semibold">{toldSummary(line.summary)}</p>
                <p className="small hint">
                  {when} · {line.reason}
                </p>
                <ReceiptLink period={period} isDm={isDm} />
              </div>
              <Part label="Coins" text={line.copper === 0 ? '—' : formatCopper(line.copper)} />
              <Part label="Items" text="—" />
            </li>
          )
        })}
      </ul>
      <p className="small hint pt-3">
        Shown to the DM and to {name}'s own player only. Other party members see the counted receipts above.
      </p>
    </Disclosure>
  )
}

/**
 * The label is part of the text, so an amount still says what it is when read aloud or when the
 * columns wrap.
 */
function Part({ label, text }: { label: string; text: string }) {
  return (
    <p className="fairness-part">
      <span className="small hint">{label}</span> {text}
    </p>
  )
}

interface ReceiptLinkProps {
  /**
   * Left out for lines that don't count. Their link can then lead to a page but not to a
   * particular receipt on it.
   */
  receipt?: Pick<PeriodReceipt, 'kind' | 'receiptId'>
  period: LootPeriod | undefined
  isDm: boolean
}

/** Leads to where a receipt was written. */
function ReceiptLink(props: ReceiptLinkProps) {
  const { href, label } = receiptLink(props)
  return (
    <ArrowLink href={href} className="small">
      {label}
    </ArrowLink>
  )
}

function receiptLink({ receipt, period, isDm }: ReceiptLinkProps): { href: string; label: string } {
  // A closed session has a report, so everything from it leads there: the DM to the reports, a
  // player to the journal. A session still in progress, the time between sessions and an unknown
  // period fall through to the activity links below.
  if (period && !period.live && period.key !== betweenSessions) {
    const label = period.number === null ? 'Open in its session report' : `Open in Session ${period.number} report`
    return { href: isDm ? '/features/reports' : '/features/journal', label }
  }
  const label = 'Open in Activity'
  // Two kinds of anchor exist: "loot" for a pool and "split" for the kinds ending in "-split".
  // Other kinds give false and a missing receipt gives undefined; either way no anchor is added to
  // the link.
  const anchor = receipt?.kind === 'pool' ? 'loot' : receipt?.kind.endsWith('-split') && 'split'
  // A fund split with the receipt id "r7" leads the DM to `/features/reports#split-r7`. Without an
  // id there is nothing to point at, and the plain page is used.
  if (isDm && anchor && receipt?.receiptId) return { href: `/features/reports#${anchor}-${receipt.receiptId}`, label }
  // Players come here whatever the receipt, since the anchored links are for the DM alone.
  return { href: isDm ? '/features/reports' : '/features/finances', label }
}
