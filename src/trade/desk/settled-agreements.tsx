/*
 * Lists what a downtime quote settles, in one table of revenue, payments and unpaid amounts.
 * Agreements, estate movements and journey costs come in different shapes, so three functions turn
 * them into the same kind of row first. SettledAgreements joins these rows, looks up the purse
 * names and marks where a new kind begins. Each row then decides which column its amount belongs
 * in.
 */
import { removedPurse } from '#model/records/characters/purse.ts'
import { clsx } from 'clsx'
import { useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeQuote, DowntimeQuoteLine } from '#model/records/finance/downtime-quote.ts'
import type { JourneyCostLine } from '#model/records/party/journey-quote.ts'
import { estateMovements, isSettled, quotedJourneys } from '#model/rules/finance/pending-downtime.ts'
import { FoldButton } from '#ui/controls/fold-button.tsx'
import { Figure, FigureHead, FigureTable } from '#ui/lists/figure-table.tsx'

interface Settled {
  /**
   * The React key, so it must differ across all three sources, which are joined into one list.
   */
  key: string
  kind: DowntimeQuoteLine['kind'] | 'journey' | 'estate'
  name: string
  purseId: string
  /** Further facts, which a phone shows on demand. */
  terms: readonly string[]
  /**
   * An amount without direction; isIncome tells which way it went.
   */
  paid: number
  unpaid: number
  /**
   * Left out for journey costs, which then count as payments.
   */
  isIncome?: boolean
  held?: string | undefined
}

const costLabels: Record<JourneyCostLine['kind'], string> = {
  fare: 'Coach fare',
  rations: 'Trail rations',
  mounts: 'Mount upkeep',
}

/** Every agreement, property and journey that some days settle. */
export function SettledAgreements({ table, quote }: { table: CampaignTable; quote: DowntimeQuote }) {
  // Paused lines are kept though nothing was settled, so that their reason can be read. The
  // sources stay one after another, because the table compares neighbouring rows to find where a
  // kind begins.
  const rows = [
    ...quote.lines.filter((line) => line.held || isSettled(line)).map(agreement),
    ...estateMovements(table, quote).map(movement),
    ...journeyCosts(quote),
  ]
  if (rows.length === 0) return null
  // With the kinds income, income and loan, only the third row is marked. The first row never is,
  // having none before it.
  return (
    <FigureTable label="Agreements settled in these days" className="days-table">
      <thead>
        <tr>
          <th scope="col">Agreement / purse</th>
          <FigureHead>Revenue</FigureHead>
          <FigureHead>Payment</FigureHead>
          <FigureHead>Unpaid</FigureHead>
        </tr>
      </thead>
      <tbody>
        {rows.map((row, index) => (
          <SettledRow
            key={row.key}
            row={row}
            account={findById(table.purses, row.purseId)?.name ?? removedPurse}
            isNextKind={index > 0 && row.kind !== rows[index - 1]?.kind}
          />
        ))}
      </tbody>
    </FigureTable>
  )
}

/**
 * What isn't picked out here passes through unchanged, such as the amounts and the reason for a
 * pause. Periods, interest and balance become readable terms instead; the two debt texts are used
 * for loans alone.
 */
function agreement({ id, kind, periods, interest, balance, ...line }: DowntimeQuoteLine): Settled {
  const debt = [`Interest added ${formatCopper(interest)}`, `Remaining debt ${formatCopper(balance)}`]
  return {
    ...line,
    key: id,
    kind,
    isIncome: kind === 'income',
    terms: [...(periods > 0 ? [countOf(periods, 'period')] : []), ...(kind === 'loan' ? debt : [])],
  }
}

/**
 * A negative amount is a sale and counts as revenue, a positive one is a payment. Thus -300
 * becomes 300 paid with isIncome set.
 */
function movement({ purseId, copper, summary, times }: ReturnType<typeof estateMovements>[number]): Settled {
  return {
    key: `${purseId} ${summary}`,
    kind: 'estate',
    name: summary,
    purseId,
    terms: [countOf(times, copper < 0 ? 'sale' : 'payment')],
    paid: Math.abs(copper),
    unpaid: 0,
    isIncome: copper < 0,
  }
}

function journeyCosts(quote: DowntimeQuote): Settled[] {
  // One row for each cost of each journey. The journey's id is part of the key because two
  // journeys can both have a fare.
  return quotedJourneys(quote).flatMap(({ journeyId, lines }) =>
    lines.map(({ kind, purseId, copper, short }) => ({
      key: `${journeyId} ${kind}`,
      kind: 'journey',
      name: costLabels[kind],
      purseId,
      terms: short ? ['the payer can’t cover this'] : [],
      paid: copper,
      unpaid: 0,
    })),
  )
}

interface SettledRowProps {
  row: Settled
  account: string
  isNextKind: boolean
}

function SettledRow({ row, account, isNextKind }: SettledRowProps) {
  const { name, terms, paid, unpaid, isIncome, held } = row
  const [isOpen, setOpen] = useState(false)
  // The paid amount stands in one of the first two columns, never in both, and a zero leaves them
  // blank. The terms are always rendered; unfolding only sets a class on them.
  return (
    <tr className={clsx(isNextKind && 'is-next-kind')}>
      <th scope="row">
        <span className="name">{name}</span>
        <span className="meta">
          {account}
          <span className={clsx('days-terms', isOpen && 'is-open')}>{terms.map((term) => ` · ${term}`)}</span>
          {held && <span className="loss"> · paused: {held}</span>}
        </span>
      </th>
      <Figure label="Revenue" copper={isIncome && paid > 0 ? paid : undefined} />
      <Figure label="Payment" copper={isIncome || paid === 0 ? undefined : paid} />
      <Figure label="Unpaid" copper={unpaid > 0 ? unpaid : undefined} className="loss" />
      <td className="days-unfold">
        <FoldButton
          className="btn btn--bare btn--square"
          isOpen={isOpen}
          aria-label={`Terms of ${name}`}
          onFold={setOpen}
        />
      </td>
    </tr>
  )
}
