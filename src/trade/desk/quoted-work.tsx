/*
 * Sums up the further results of prepared downtime for whoever decides on it: free hours,
 * returning characters, restocked shops, property work, commissions and the new season. QuotedWork
 * takes the receipt apart and draws a section only where the quote has a part for it. Returning
 * characters and the inn are the exception, as they are worked out from the campaign table. The
 * helpers turn minutes into hours and put people with the same hours on one line.
 */
import { compareNames } from '#model/base/compare-names.ts'
import { removedPurse } from '#model/records/characters/purse.ts'
import { Suspense } from 'react'
import { groupBy } from '#model/base/group-by.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatTenths } from '#model/base/money/money-text.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeWindow } from '#model/records/finance/downtime-activities.ts'
import type { ShopRestockQuote } from '#model/records/finance/downtime-quote.ts'
import type { DowntimeReceipt } from '#model/records/finance/downtime-receipt.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { campaignMinute, minutesOfDay } from '#model/rules/finance/campaign-minute.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { isPlayerCharacter } from '#model/rules/party/character-placement.ts'
import { dueCharacterDowntimes } from '#model/rules/party/due-character-downtimes.ts'
import { seasonBaseline } from '#model/rules/trade/season/season-baseline.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { QuotedEstates } from './quoted-estates.tsx'

/**
 * Loaded only when a season is first shown, so it has to be rendered inside Suspense. That one has
 * no fallback, and its place stays empty until the code is there.
 */
const SeasonReview = lazyPart(async () => (await import('../workshop/season-review.tsx')).SeasonReview)

interface QuotedWorkProps {
  table: CampaignTable
  receipt: DowntimeReceipt
}

/** What else comes of prepared days: who returns, which shops fill up, and what is worked on. */
export function QuotedWork({ table, receipt: { days, quote } }: QuotedWorkProps) {
  // The campaign minute at which the prepared days are over: the present one plus the length of
  // those days. It settles which character downtimes are due.
  const end = campaignMinute(parseFinance(table.journal.finance)) + days * minutesOfDay
  // Asks for one inn among the providers, whether or not anybody stays there. It only decides if
  // the note on prepaid stays is shown.
  const hasInn = readServices(table.journal.services).providers.some(({ kind }) => kind === 'inn')
  return (
    <div className="days-work">
      {quote.downtimeActivities && <ActivityHours table={table} window={quote.downtimeActivities.window} />}
      {dueCharacterDowntimes(table, end).map(({ purseId, downtime }) => (
        <p key={purseId} className="small">
          <strong>{findById(table.purses, purseId)?.name ?? removedPurse}</strong>: completes {downtime.name}; restores
          previous placement.
        </p>
      ))}
      {quote.market?.map((restock) => (
        <Restock key={restock.shopId} table={table} restock={restock} />
      ))}
      {quote.propertyOperations && <QuotedEstates table={table} quote={quote.propertyOperations} />}
      <Commissions quote={quote} />
      {hasInn && (
        <Disclosure variant="inline" summary="Inn stays · nothing recurring">
          <p className="small">Stays are booked and paid up front, so downtime charges nothing here.</p>
        </Disclosure>
      )}
      {quote.tradeSeason && (
        <Suspense>
          {/* Managers trade on these days, and people until then: prices follow, and hold up nothing. */}
          <SeasonReview quote={quote.tradeSeason} baseline={seasonBaseline(table)} />
        </Suspense>
      )}
    </div>
  )
}

/**
 * Six minutes are a tenth of an hour, so 90 minutes become 15 tenths, and 100 minutes round to 17.
 * Whole tenths are what formatTenths is given.
 */
const hoursText = (minutes: number) => formatTenths(Math.round(minutes / 6))

type Budget = DowntimeWindow['budgets'][number]

/**
 * The text is also the key by which ActivityHours groups people, so anything added here that
 * differs from person to person would split the lines up again.
 */
function budgetText({ totalMinutes, committedMinutes }: Budget): string {
  // Committed time is taken off first: 480 minutes with 90 committed leave 390, or 65 tenths of an
  // hour. Because of the rounding, budgets a minute apart can share a line, as 480 and 481 free
  // minutes both give 80 tenths.
  const free = countOf(hoursText(totalMinutes - committedMinutes), 'unallocated hour')
  if (committedMinutes === 0) return free
  return `${free} · ${hoursText(committedMinutes)} committed to property work / away activities`
}

/** The party by name, and a village as a number. */
function peopleIn(table: CampaignTable, budgets: readonly Budget[]): string[] {
  const people = budgets.map(({ purseId }) => {
    const purse = findById(table.purses, purseId)
    return { name: purse?.name ?? removedPurse, isNpc: purse !== undefined && !isPlayerCharacter(table, purse) }
  })
  // Sorts the names it was given into a new list, so the order of the budgets doesn't show within
  // a line.
  const names = (some: typeof people) => some.map(({ name }) => name).toSorted(compareNames)
  const npcs = people.filter(({ isNpc }) => isNpc)
  // Up to three NPCs are named, sorted in among the party.
  if (npcs.length <= 3) return names(people)
  // From four on, they become a single entry at the end: two player characters and five NPCs give
  // three entries, the two names and the count.
  return [...names(people.filter(({ isNpc }) => !isNpc)), countOf(npcs.length, 'NPC')]
}

/** How many hours there are for activities of one's own: a line for all who get the same, since a village has many. */
function ActivityHours({ table, window: { settings, budgets } }: { table: CampaignTable; window: DowntimeWindow }) {
  const { hoursPerDay, trainingHoursPerDay } = settings
  // Those with the most committed time are put first before grouping. toSorted makes a copy, so
  // the array in the quote keeps its order.
  const busyFirst = budgets.toSorted((one, other) => other.committedMinutes - one.committedMinutes)
  return (
    <section aria-label="Hourly activity resources">
      <h3 className="caps">Hourly activity resources</h3>
      <ul className="small">
        {Array.from(groupBy(busyFirst, budgetText), ([text, alike]) => (
          <li key={text}>
            <strong>{text}</strong>: {joinNames(peopleIn(table, alike))}
          </li>
        ))}
      </ul>
      <p className="small hint">
        {countOf(hoursPerDay, 'usable hour')} per character per day. Ship travel consumes no personal hours. Training
        uses {countOf(trainingHoursPerDay, 'hour')} per displayed training day.
      </p>
    </section>
  )
}

function Restock({ table, restock }: { table: CampaignTable; restock: ShopRestockQuote }) {
  const { shopId, closed, stock } = restock
  const shop = findById(table.shops, shopId)
  // Counts the lines that grow. With 3 → 5 and 7 → 7 this is 1, and the second line is marked as
  // retained surplus.
  const filled = stock.filter(({ before, after }) => after > before).length
  // A quantity of null means unlimited stock. These lines are taken from the table and listed
  // after the quoted ones, as unchanged.
  const unlimited = table.stock.filter((line) => line.shopId === shopId && line.quantity === null)
  return (
    <Disclosure
      variant="inline"
      summary={`${shop?.name ?? 'Shop'}: ${closed ? 'closed' : 'open'} after downtime · ${countOf(filled, 'stock line')} topped up.`}
    >
      <ul className="small">
        {stock.map(({ id, before, after }) => (
          <li key={id}>
            {findById(table.stock, id)?.name ?? 'Stock record'}: {before} <span className="arrow">→</span> {after}
            {before === after && ' · surplus retained'}
          </li>
        ))}
        {unlimited.map(({ id, name }) => (
          <li key={id}>{name}: unlimited, unchanged.</li>
        ))}
      </ul>
    </Disclosure>
  )
}

function Commissions({ quote: { blacksmith, services } }: Pick<DowntimeReceipt, 'quote'>) {
  // Left out only if the quote has neither part. With just one of them, the other still gets its
  // heading and the line about no active work.
  if (!blacksmith && !services) return null
  // A part that is missing adds 0, so the summary can read 0 in progress while the section is
  // shown.
  const count = (blacksmith?.notices.length ?? 0) + (services?.notices.length ?? 0)
  // One order with a letter among its terms is enough to add courier letters to the title.
  const hasLetters = services?.state.orders.some(({ terms }) => terms.letter) ?? false
  return (
    <Disclosure variant="inline" summary={`Commissions · ${count} in progress`} open>
      <Notices title="Blacksmith commissions" notices={blacksmith?.notices} idle="smith" />
      <Notices
        title={`Workshop commissions${hasLetters ? ' & courier letters' : ''}`}
        notices={services?.notices}
        idle="workshop"
      />
      <p className="small hint">
        Work advances only when you approve this downtime, never by session hours. Finished work waits where it was
        ordered; a delivered letter lands in the sender&rsquo;s thread with its recipient when you approve, and you
        answer there as the NPC.
      </p>
    </Disclosure>
  )
}

interface NoticesProps {
  title: string
  /**
   * undefined is treated like an empty list, by the default in Notices.
   */
  notices: readonly { orderId: string; summary: string }[] | undefined
  /**
   * The word for the kind of work in the line that replaces an empty list.
   */
  idle: string
}

function Notices({ title, notices = [], idle }: NoticesProps) {
  return (
    <>
      <h4 className="caps">{title}</h4>
      {notices.length === 0 ? (
        <p className="small">No active {idle} work; paused orders keep their progress.</p>
      ) : (
        <ul className="small">
          {notices.map(({ orderId, summary }) => (
            <li key={orderId}>{summary}</li>
          ))}
        </ul>
      )}
    </>
  )
}
