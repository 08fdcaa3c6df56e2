/*
 * Shows a prepared downtime receipt as a slip with totals, changed balances and a foldable list of
 * the entries behind them. The amounts come from the stored quote, whereas names and returning
 * characters are looked up in the present table. Everything is gathered before rendering, because
 * an entirely empty result is replaced by one quiet sentence. The actions are passed in as
 * children and appear in both cases.
 */
import type { ReactNode } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeQuoteLine } from '#model/records/finance/downtime-quote.ts'
import type { DowntimeReceipt } from '#model/records/finance/downtime-receipt.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import type { JourneyCostLine } from '#model/records/party/journey-quote.ts'
import { campaignMinute, minutesOfDay } from '#model/rules/finance/campaign-minute.ts'
import { quotedJourneys } from '#model/rules/finance/pending-downtime.ts'
import { dueCharacterDowntimes } from '#model/rules/party/due-character-downtimes.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { columnsFor, Worth } from '#ui/money/worth.tsx'
import './session.css'

interface DowntimeReviewProps {
  table: CampaignTable
  receipt: DowntimeReceipt
  /** What can be done about it. */
  children: ReactNode
}

/** Prepared days on paper: what they bring and cost, who pays, and what stays unpaid. */
export function DowntimeReview({ table, receipt, children }: DowntimeReviewProps) {
  const { name, days, fromDay, quote } = receipt
  // Purses can be missing from the table though the quote still names them; their entries stay
  // readable under a substitute name.
  const nameOf = (purseId: string) => findById(table.purses, purseId)?.name ?? 'Missing account'
  const sumOf = (kind: DowntimeQuoteLine['kind']) =>
    quote.lines.reduce((sum, line) => sum + (line.kind === kind ? line.paid : 0), 0)
  // Costs of all quoted journeys in one flat list, used for the total as well as for the single
  // entries, so the two agree.
  const journeyLines = quotedJourneys(quote).flatMap(({ lines }) => lines)
  // Rows at zero are dropped, which can leave none at all: a quote with nothing but restocked
  // shops isn't quiet, yet has no sums. That is why the list below starts its Math.max from 0,
  // which would otherwise give -Infinity.
  const sums = [
    { label: 'Revenue', copper: sumOf('income') },
    { label: 'Loan installments paid', copper: sumOf('loan') },
    { label: 'Interest added', copper: quote.lines.reduce((sum, { interest }) => sum + interest, 0) },
    { label: 'Expenses paid', copper: sumOf('expense') },
    { label: 'Journey costs', copper: journeyLines.reduce((sum, { copper }) => sum + copper, 0) },
    { label: 'Unpaid obligations', copper: quote.lines.reduce((sum, { unpaid }) => sum + unpaid, 0), isShort: true },
  ].filter(({ copper }) => copper > 0)
  // Either section may be absent from the quote, and then adds no notices.
  const work = [quote.blacksmith, quote.services].flatMap((section) => section?.notices ?? [])
  const notes = [...returnsDuring(table, receipt), ...restocks(table, receipt)]
  const balances = quote.balances.filter(({ before, after }) => before !== after)
  // Balances aren't asked about here. A new kind of entry in the list below has to be added to
  // this condition, or days with that entry alone would be called quiet.
  const isQuiet = quote.lines.length === 0 && journeyLines.length + notes.length + work.length === 0
  // The tabIndex of -1 lets code move the focus to the slip without making it a stop for the Tab
  // key.
  return (
    <section tabIndex={-1} className="slip downtime-review" data-tone="paper" aria-label="Downtime before this session">
      <header>
        <p className="caps">{name}</p>
        <p className="title">{countOf(days, 'day')}</p>
        <p className="figure font-semibold">
          Day {fromDay} <span className="arrow">→</span> {fromDay + days}
        </p>
      </header>
      {isQuiet ? (
        <p className="small hint py-2">No active financial agreements; approval advances only in-game time.</p>
      ) : (
        <>
          <dl style={columnsFor(Math.max(0, ...sums.map(({ copper }) => copper)))}>
            {sums.map(({ label, copper, isShort }) => (
              <div key={label} className={isShort ? 'loss' : undefined}>
                <dt>{label}</dt>
                <dd>
                  <Worth copper={copper} ruled />
                </dd>
              </div>
            ))}
          </dl>
          {balances.length > 0 && (
            <ul className="downtime-balances">
              {balances.map(({ purseId, before, after }) => (
                <li key={purseId}>
                  <strong>{nameOf(purseId)}</strong>
                  <span className="figure">
                    {formatCopper(before)} <span className="arrow">→</span> {formatCopper(after)}
                  </span>
                </li>
              ))}
            </ul>
          )}
          <Disclosure variant="inline" summary="Review downtime calculations">
            <ul>
              {quote.lines.map((line) => (
                <Entry key={line.id} title={`${line.name} · ${nameOf(line.purseId)}`} unpaid={line.unpaid}>
                  {lineText(line)}
                </Entry>
              ))}
              {journeyLines.map((line, index) => (
                // oxlint-disable-next-line react/no-array-index-key -- two journeys can have the same costs
                <Entry key={index} title={`${costLabels[line.kind]} · ${nameOf(line.purseId)}`}>
                  {formatCopper(line.copper)}
                  {line.short && ' · the payer can’t cover this'}
                </Entry>
              ))}
              {notes.map((note) => (
                <li key={note}>{note}</li>
              ))}
              {work.map(({ orderId, summary }) => (
                <li key={orderId}>{summary}</li>
              ))}
            </ul>
          </Disclosure>
        </>
      )}
      {children}
    </section>
  )
}

/**
 * Typed by the kinds of cost line, so a kind added there fails the type check until it has a label
 * here.
 */
const costLabels: Record<JourneyCostLine['kind'], string> = {
  fare: 'Coach fare',
  rations: 'Trail rations',
  mounts: 'Mount upkeep',
}

/**
 * Unpaid defaults to 0 for the journey costs, which pass none, and the red remark appears only
 * above 0.
 */
function Entry({ title, unpaid = 0, children }: { title: string; unpaid?: number; children: ReactNode }) {
  return (
    <li>
      <strong>{title}</strong>{' '}
      <span>
        {children}
        {unpaid > 0 && <strong className="loss"> · Unpaid {formatCopper(unpaid)}</strong>}
      </span>
    </li>
  )
}

/**
 * Each line starts with periods and the amount paid, called revenue for income and payment for any
 * other kind. Only loans go on with interest and the remaining debt, so a loan over 2 periods has
 * four parts where an expense has two.
 */
function lineText({ kind, periods, paid, interest, balance }: DowntimeQuoteLine): string {
  const moved = `${countOf(periods, 'period')} · ${kind === 'income' ? 'Revenue' : 'Payment'} ${formatCopper(paid)}`
  if (kind !== 'loan') return moved
  return `${moved} · Interest added ${formatCopper(interest)} · Remaining debt ${formatCopper(balance)}`
}

/** Who is back by the end of these days. */
function returnsDuring(table: CampaignTable, { days }: DowntimeReceipt): string[] {
  // Counts from the campaign's present minute, not from the receipt's first day: 3 days add three
  // times minutesOfDay. Whoever is due by that minute is listed.
  const end = campaignMinute(parseFinance(table.journal.finance)) + days * minutesOfDay
  return dueCharacterDowntimes(table, end).map(({ purseId, downtime }) => {
    const name = findById(table.purses, purseId)?.name ?? 'Missing account'
    return `${name}: completes ${downtime.name}; restores previous placement.`
  })
}

/**
 * Gives one note for each shop in the quote, with its state after the days. Only stock that grew
 * is counted: 2 to 5 is topped up, while 5 to 5 and 5 to 3 aren't. A quote without market data
 * gives no notes.
 */
function restocks({ shops }: CampaignTable, { quote: { market = [] } }: DowntimeReceipt): string[] {
  return market.map(({ shopId, closed, stock }) => {
    const filled = stock.filter(({ before, after }) => after > before).length
    const name = findById(shops, shopId)?.name ?? 'Shop'
    return `${name}: ${closed ? 'closed' : 'open'} after downtime · ${countOf(filled, 'stock line')} topped up.`
  })
}
