/*
 * Sums up a prepared downtime receipt for display: totals, journeys, properties and changed
 * balances. DaysInAll takes the stored quote as worked out and looks into the campaign table for
 * names, journeys, estate movements and wounds, so nothing here changes the campaign. The helpers
 * drop what comes to zero, and the component leaves out a block whose list is empty. Text about
 * the quote thus follows the receipt, while names and wounds follow the table as it stands at the
 * time of rendering.
 */
import { removedPurse } from '#model/records/characters/purse.ts'
import { Fragment } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { PropertyOperationsQuote } from '#model/records/estates/property-operations-quote.ts'
import type { DowntimeQuote, DowntimeQuoteLine } from '#model/records/finance/downtime-quote.ts'
import type { DowntimeReceipt } from '#model/records/finance/downtime-receipt.ts'
import type { JourneyQuote } from '#model/records/party/journey-quote.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { hasDied } from '#model/rules/characters/rest.ts'
import { estateMovements, quotedJourneys } from '#model/rules/finance/pending-downtime.ts'
import { isInParty } from '#model/rules/party/character-placement.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { seasonName } from '#model/rules/prices/realm-conditions.ts'
import { journeyPlaceName, journeysOf } from '#model/rules/travel/journeys.ts'
import { AccountPicture } from '#ui/icons/account-picture.tsx'
import { WorthPair } from '#ui/money/worth-pair.tsx'
import { columnsFor, Worth } from '#ui/money/worth.tsx'
import './session.css'

interface DaysInAllProps {
  table: CampaignTable
  receipt: DowntimeReceipt
}

/** What prepared days bring and cost in all, and what everybody has afterwards. */
export function DaysInAll({ table, receipt }: DaysInAllProps) {
  const { name, days, fromDay, quote } = receipt
  // Holds only sums above zero. The list is drawn only if one is left, which also keeps Math.max
  // from running on no arguments and giving -Infinity as the width to lay out for.
  const sums = sumsOf(table, quote)
  const travelling = quotedJourneys(quote).map(({ journeyId }) => journeyId)
  // Journeys still planned that these days don't take along. They get a line of their own, so that
  // the DM sees that time passes without them; active and arrived ones are left out by their
  // status.
  const staying = journeysOf(table).filter(({ id, status }) => status === 'planned' && !travelling.includes(id))
  // An account whose balance ends where it began is dropped, even if money went in and out of it
  // in between.
  const balances = quote.balances.filter(({ before, after }) => before !== after)
  // Needs a character sheet, hit points below the maximum, a living character and a place in the
  // party, all in the same purse: 7 of 12 counts, 12 of 12 doesn't. A purse without a sheet is
  // passed over before its hit points are read.
  const isHurt = table.purses.some(
    (purse) => purse.sheet && purse.sheet.hp < purse.sheet.maxHp && !hasDied(purse.sheet) && isInParty(table, purse),
  )
  return (
    <div className="days-in-all">
      <header>
        <p className="caps">{name}</p>
        <p className="title">{countOf(days, 'day')}</p>
        <p className="figure font-semibold">
          Day {fromDay} <span className="arrow">→</span> {fromDay + days}
        </p>
        {quote.tradeSeason && <p className="small">New market season: {seasonName(quote.tradeSeason.season)}</p>}
      </header>
      {isQuiet(quote) && (
        <p className="small hint py-2">No active financial agreements; approval advances only in-game time.</p>
      )}
      {isHurt && <p className="small py-2">Wounds stay as they are: give a long rest in Session Time once you play.</p>}
      {quote.propertyOperations && <EstatesInShort quote={quote.propertyOperations} />}
      {quotedJourneys(quote).map((stretch) => (
        <OnTheRoad key={stretch.journeyId} table={table} stretch={stretch} />
      ))}
      {staying.map((journey) => (
        <p key={journey.id} className="small py-2">
          {groupBadge(table, journey.groupId).name}: doesn’t set out for {destination(table, journey)} yet
        </p>
      ))}
      {sums.length > 0 && (
        <dl
          aria-label={`Preview only: ${countOf(days, 'in-game day')}`}
          style={columnsFor(Math.max(...sums.map(({ copper }) => copper)))}
        >
          {sums.map(({ label, copper, isShort }) => (
            <div key={label} className={isShort ? 'loss' : undefined}>
              <dt>{label}</dt>
              <dd>
                <Worth copper={copper} ruled />
              </dd>
            </div>
          ))}
        </dl>
      )}
      {balances.length > 0 && (
        <ul style={columnsFor(Math.max(...balances.flatMap(({ before, after }) => [before, after])))}>
          {balances.map(({ purseId, before, after }) => {
            // The quote keeps purse ids only, so the purse may be gone from the table by now. The
            // row stays nevertheless, under the name for removed purses, since its balance is part
            // of the result.
            const purse = findById(table.purses, purseId)
            return (
              <li key={purseId}>
                <AccountPicture account={purse} small />
                <strong>{purse?.name ?? removedPurse}</strong>
                <WorthPair before={before} now={after} />
              </li>
            )
          })}
        </ul>
      )}
    </div>
  )
}

/**
 * Tells how far one journey gets by the end of the days. An arrival is looked at first, so the
 * share is worked out only for those still on the way: 1440 of 2880 minutes gives 50%. Whatever
 * holds the journey up is added below in either case.
 */
function OnTheRoad({ table, stretch }: { table: CampaignTable; stretch: JourneyQuote }) {
  const { journeyId, toMinutes, durationMinutes, arrived, held } = stretch
  const journey = findById(journeysOf(table), journeyId)
  const place = destination(table, journey)
  return (
    <p className="small py-2">
      {groupBadge(table, journey?.groupId).name}:{' '}
      {arrived ? `arrives at ${place}` : `${Math.round((toMinutes / durationMinutes) * 100)}% of the way to ${place}`}
      {held && <strong className="loss block">{held}</strong>}
    </p>
  )
}

/**
 * Takes a journey that may not be found. The fallback uses || and not ??, so an empty place name
 * is replaced as well as a missing one.
 */
function destination(table: CampaignTable, journey: Journey | undefined): string {
  return journeyPlaceName(table, journey?.destinationLocationId) || 'a point on the map'
}

/** "1 completed · 2 under way · 1 blocked". */
function EstatesInShort({ quote: { jobs, notices } }: { quote: PropertyOperationsQuote }) {
  const jobsThat = (status: string) => jobs.filter((job) => job.status === status).length
  // The first three count jobs by status, the last counts notices, so the numbers needn't add up
  // to the number of jobs. Zeros are dropped before the separators are placed: 1 completed, 2
  // active and nothing else reads "1 completed · 2 under way".
  const counts = [
    { text: 'completed', count: jobsThat('completed') },
    { text: 'under way', count: jobsThat('active') },
    { text: 'blocked', count: jobsThat('blocked'), isFault: true },
    { text: 'held up', count: notices.filter(({ isHeld }) => isHeld).length, isFault: true },
  ].filter(({ count }) => count > 0)
  // Without this the words "At properties:" would stand there with nothing after them.
  if (counts.length === 0) return null
  return (
    <p className="small py-2">
      At properties:{' '}
      {counts.map(({ text, count, isFault }, place) => (
        <Fragment key={text}>
          <strong className={isFault ? 'loss' : undefined}>
            {count} {text}
          </strong>
          {place < counts.length - 1 && ' · '}
        </Fragment>
      ))}
    </p>
  )
}

/**
 * Lists the totals in the order they are shown, without those at zero. The labels serve as React
 * keys in DaysInAll, so each has to be different.
 */
function sumsOf(table: CampaignTable, quote: DowntimeQuote): { label: string; copper: number; isShort?: boolean }[] {
  // Adds up what was really paid for one kind of line. What stayed unpaid goes to a row of its own
  // and mustn't be counted here too.
  const paid = (kind: DowntimeQuoteLine['kind']) =>
    quote.lines.reduce((sum, line) => sum + (line.kind === kind ? line.paid : 0), 0)
  const travel = quotedJourneys(quote).flatMap(({ lines }) => lines)
  const movements = estateMovements(table, quote)
  // Splits signed movements into costs and proceeds before adding them up. With 500 and -200, side
  // 1 gives 500 and side -1 gives 200; a plain sum would give 300 and hide the sale.
  const moved = (side: 1 | -1) => movements.reduce((sum, { copper }) => sum + Math.max(0, copper * side), 0)
  return [
    { label: 'Revenue', copper: paid('income') },
    { label: 'Loan installments paid', copper: paid('loan') },
    { label: 'Interest added', copper: quote.lines.reduce((sum, { interest }) => sum + interest, 0) },
    { label: 'Expenses paid', copper: paid('expense') },
    { label: 'Property costs', copper: moved(1) },
    { label: 'Stored goods sold', copper: moved(-1) },
    { label: 'Journey costs', copper: travel.reduce((sum, { copper }) => sum + copper, 0) },
    { label: 'Unpaid obligations', copper: quote.lines.reduce((sum, { unpaid }) => sum + unpaid, 0), isShort: true },
    { label: 'Unpaid ship expenses', copper: quote.propertyOperations?.unpaidCopper ?? 0, isShort: true },
  ].filter(({ copper }) => copper > 0)
}

/**
 * Quiet means that the quote has no lines, no market changes and none of the named sections. A
 * section counts by being there, whatever it holds: property operations without a single job still
 * keep the quiet message away.
 */
function isQuiet({ lines, market = [], ...work }: DowntimeQuote): boolean {
  const { blacksmith, services, journey, tradeSeason, propertyOperations } = work
  const isIdle = !blacksmith && !services && !journey && !tradeSeason && !propertyOperations
  return isIdle && lines.length === 0 && market.length === 0
}
