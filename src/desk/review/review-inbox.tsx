/*
 * Gathers the requests that wait for a decision and lets them be filtered, searched and decided on
 * one page. The queue is built from the campaign table plus, in a shared room, the number of
 * waiting imports; useReviewRows turns it into rows, and mark records what became of a row.
 * Heading and chips count the queue, while the cards come from the rows, so a card that has just
 * been decided can stay in view after it stopped counting. The chosen type is kept per campaign,
 * the search text only while the page is mounted.
 */
import { useLocation } from '@tanstack/react-router'
import { CheckCheck } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { decidePayment } from '#encounters/journal/decide-payment.ts'
import { FinancialRequests } from '#encounters/journal/financial-requests.tsx'
import { useLedgerState, useRoomLink, useTable } from '#ledger/use-ledger.ts'
import { useWaitingImports } from '#ledger/use-room-state.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import {
  buildReviewQueue,
  decidedOutcome,
  reviewCountsByType,
  reviewTotal,
  sortReviewQueue,
  waitingReviews,
} from '#model/rules/review/review-queue.ts'
import { type ReviewType, reviewTypeLabel, reviewTypes } from '#model/rules/review/review-request.ts'
import { poolLots } from '#model/rules/treasure/pool-lots.ts'
import { readViewFilters, saveViewFilters } from '#platform/view-filters.ts'
import { matcher } from '#model/base/search.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { focusReviewCard } from '#shell/review/review-focus.ts'
import { ReviewList } from '#shell/review/review-list.tsx'
import { useDenyReasons } from '#shell/review/use-deny-reasons.ts'
import { type ReviewRow, useReviewRows } from '#shell/review/use-review-rows.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { choicesKeeper, KeptChoicesContext } from '#treasure/resolution/kept-choices.ts'
import { Button } from '#ui/controls/button.tsx'
import { ChipButton } from '#ui/controls/chips.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { ServiceRequestList } from '#world/services/service-request-list.tsx'
import { BulkPaymentApproval } from './bulk-payment-approval.tsx'
import { CharacterImportsContext, useCharacterImports } from './imports/use-character-imports.ts'
import './review-inbox.css'

/**
 * The loader has to hand over the component itself, so the named export is picked out of the
 * module once the import has resolved.
 */
const LootResolutionPanel = lazyPart(
  async () => (await import('#treasure/resolution/loot-resolution-panel.tsx')).LootResolutionPanel,
  'Loading…',
)

const CharacterImportReview = lazyPart(
  async () => (await import('./imports/character-import-review.tsx')).CharacterImportReview,
  'Loading…',
)

/**
 * 'all' is no review type of its own, so code that compares a request's type with the filter has
 * to handle it first.
 */
type Filter = ReviewType | 'all'

/**
 * Reading and saving must use the same name, or a saved choice would not be found again.
 */
const view = 'review-inbox'
/**
 * Handed to both the read and the save as the state in which nothing is narrowed down.
 */
const everything = { type: 'all' }
/** More than these take a search to find one. */
const searchThreshold = 5

/** Everything that waits for the DM, to be decided in one place. */
export function ReviewInbox() {
  // Inbox mounts only once there is a table, so its hooks can rely on having one.
  const table = useTable()
  // The function is passed, not called: React runs it for the first state and keeps the result.
  // Held up here, the same keeper serves whatever reads the context below, even when a panel
  // unmounts and comes back.
  const [poolChoices] = useState(choicesKeeper)
  return (
    table && (
      <KeptChoicesContext value={poolChoices}>
        <Inbox table={table} />
      </KeptChoicesContext>
    )
  )
}

function Inbox({ table }: { table: CampaignTable }) {
  const { ready } = useLedgerState()
  const { joined, code } = useRoomLink()
  const told = useWaitingImports()
  // Without a joined room there is no code to ask with, so the hook gets undefined.
  const imports = useCharacterImports(joined ? code : undefined, told)
  // The room's own number is there first, and when the requests themselves can't be read.
  const waitingImports = (imports.error ? undefined : imports.waiting?.length) ?? told
  // True only until the first answer: a list that has arrived, even an empty one, ends it. It
  // keeps the page from saying that all is done while requests may still be on their way.
  const isLooking = joined && imports.waiting === undefined && imports.isLoading
  // Imports join the queue only in a shared room and only when at least one waits. The memo
  // compares the table by identity, so a change has to arrive as a new table object to be seen
  // here.
  const queue = useMemo(
    () => (joined && waitingImports > 0 ? buildReviewQueue(table, waitingImports) : waitingReviews(table)),
    [table, joined, waitingImports],
  )
  // The callback looks a request up in the current table, so a decision recorded there can be
  // recognised as well as one passed to mark.
  const { rows, mark } = useReviewRows(queue, (request) => decidedOutcome(table, request))
  const savedReasons = useDenyReasons()
  const list = useRef<HTMLElement>(null)
  const [query, setQuery] = useState('')
  // Counted before type and search narrow anything, so the numbers on the chips don't move while
  // the DM types.
  const counts = reviewCountsByType(queue)
  const total = reviewTotal(queue)
  // An undecided row gives an empty array, which flatMap drops. With rows a (decided) and b (open)
  // the set holds just a.
  const isDecided = new Set(rows.flatMap(({ key, decided }) => (decided ? key : [])))
  // Follows the order of reviewTypes, so chips keep their places; a type without a count, or with
  // 0, is left out.
  const waiting = reviewTypes.filter((type) => counts.get(type))
  // Until the ledger is ready each type passes, or the saved choice would fall back to all before
  // its requests had arrived. Decided rows count too: deciding the last payment doesn't throw the
  // DM out of the payments filter.
  const { filter, setFilter } = useTypeFilter(
    (type) => !ready || waiting.includes(type) || rows.some(({ item, decided }) => decided && item.type === type),
  )

  // With 5 waiting there is no search field, with 6 there is.
  const hasSearch = total > searchThreshold
  // Once the field is gone its text must not filter any more, since nobody could see or clear it.
  // The text itself stays in state and applies again if the field returns.
  const match = matcher(hasSearch ? query : '')
  // A row must pass both tests. The label of its type is searched along with who and what, so
  // typing the name of a type finds its requests.
  const listed = sortRows(rows).filter(
    ({ item: { type, who, what } }) => (filter === 'all' || filter === type) && match(who, what, reviewTypeLabel(type)),
  )
  // A payment marked as decided may still be in the queue until the table catches up; leaving it
  // out keeps it from being offered for approval a second time.
  const payments = queue.filter(({ key, kind }) => kind === 'payment' && !isDecided.has(key))
  // Nobody wants what is in the pool: nothing waits then, but the DM may still hand it out.
  const hasLots = poolLots(table).length > 0
  // Once there, it stays: it shows the receipt of the last one.
  const [hadLots, setHadLots] = useState(hasLots)
  // Setting state during render makes React start this component over before it draws the
  // children. The check on hadLots lets that happen once; without it the render would loop.
  if (hasLots && !hadLots) setHadLots(true)
  // The pool already has its card in the list then, so the panel in the fold below stays away and
  // the lots aren't offered twice.
  const hasPoolCard = rows.some(({ item }) => item.kind === 'pool')
  const hasLotsOnly = hadLots && !hasPoolCard
  // Selecting just the hash spares the inbox a render when another part of the address changes.
  // The router gives it without the leading #, which the pattern for the fold relies on.
  const addressed = useLocation({ select: ({ hash }) => hash })
  // Types named in the closing "nothing else" line. Imports are left out without a shared room,
  // because nothing is known about them then.
  const idle = reviewTypes.filter((type) => !counts.get(type) && (joined || type !== 'imports'))

  // Rows are checked besides the total: after the last decision the total is 0, but the decided
  // cards remain and the heading says so instead of the empty page.
  const isEmpty = total === 0 && rows.length === 0 && !isLooking

  return (
    <section ref={list} tabIndex={-1} className="review-inbox parts">
      <div className="review-head">
        {!isEmpty && (
          <h2 className="heading">
            {total > 0 ? `${total} waiting for you` : isLooking ? 'Looking for requests…' : 'All caught up'}
          </h2>
        )}
        {(filter === 'all' || filter === 'payments') && (
          <BulkPaymentApproval
            rows={payments}
            onApprove={async ({ key, id }) => {
              // The outcome comes after the spread so that it wins over one in the result. If
              // decidePayment throws, mark isn't reached and the payment stays undecided.
              mark(key, { ...(await decidePayment(id, 'approved')), outcome: 'approved' })
            }}
            onDone={() => {
              // Looks for the first open card in page order. When none is left the section itself
              // takes the focus, which its tabIndex of -1 makes possible.
              const next = list.current?.querySelector<HTMLElement>('[data-review-card]:not([data-decided])')
              focusReviewCard(next ?? list.current)
            }}
          />
        )}
      </div>
      {isEmpty && (
        <EmptyState
          icon={<CheckCheck className="ico" />}
          title="All caught up"
          body="Nothing is waiting for your review. New requests from players appear here."
          action={<TextLink href="/?view=home">Back to the Desk</TextLink>}
        />
      )}
      {(waiting.length > 1 || hasSearch) && (
        <div className="review-tools">
          {waiting.length > 1 && (
            <div role="group" aria-label="Show request types" className="review-types">
              <ChipButton pressed={filter === 'all'} onClick={() => setFilter('all')}>
                All · {total}
              </ChipButton>
              {waiting.map((type) => (
                <ChipButton
                  key={type}
                  pressed={filter === type}
                  onClick={() => setFilter(filter === type ? 'all' : type)}
                >
                  {reviewTypeLabel(type)} · {counts.get(type)}
                </ChipButton>
              ))}
            </div>
          )}
          {hasSearch && (
            <SearchField
              label="Search requests"
              placeholder="Find a request, character or note"
              value={query}
              onChange={setQuery}
            />
          )}
        </div>
      )}
      {listed.length > 0 && (
        <CharacterImportsContext value={imports}>
          <ReviewList table={table} rows={listed} mark={mark} savedReasons={savedReasons} />
        </CharacterImportsContext>
      )}
      {rows.length > 0 && listed.length === 0 && (
        <p className="hint">
          No requests match.{' '}
          <Button
            variant="secondary"
            onClick={() => {
              // Both have to go: either one alone can be what hides the rows. This also saves
              // "all" as the choice, except in a guest session.
              setFilter('all')
              setQuery('')
            }}
          >
            Show all
          </Button>
        </p>
      )}
      {total > 0 && (
        <p className="review-keys for-keys small hint">
          Keyboard: focus a card, then <kbd>A</kbd> approve · <kbd>D</kbd> deny · <kbd>J</kbd> / <kbd>K</kbd> next /
          previous.
        </p>
      )}
      {total > 0 && filter === 'all' && idle.length > 0 && (
        <p className="small hint">
          <strong>Nothing else pending</strong> · {idle.map(reviewTypeLabel).join(', ')}
        </p>
      )}
      <FoldSection
        title="Decided requests, history and imports"
        anchorId="review-history-fold"
        reveal={hasLotsOnly && /^(loot-|treasure-pool-claims$)/.test(addressed)}
      >
        {hasLotsOnly && <LootResolutionPanel />}
        {!hadLots && !hasPoolCard && (
          <p className="hint">
            The treasure pool is empty. <ArrowLink href="/party?section=pool">Open the treasure pool</ArrowLink>
          </p>
        )}
        <FinancialRequests reviewOnly>
          <ServiceRequestList decidedOnly />
        </FinancialRequests>
        {!joined && <p className="hint">Open a shared session to review account character imports.</p>}
        {joined && waitingImports === 0 && <CharacterImportReview imports={imports} />}
      </FoldSection>
    </section>
  )
}

/**
 * sortReviewQueue wants the time at the top level, while a row has it under item. Each row is
 * wrapped with its time, sorted and unwrapped, so rows follow the same order as the queue's own
 * rule.
 */
function sortRows(rows: readonly ReviewRow[]): ReviewRow[] {
  return sortReviewQueue(rows.map((row) => ({ row, at: row.item.at }))).map(({ row }) => row)
}

/** Which type is shown; it stays with the campaign on this device. A type with nothing to show gives way to all. */
function useTypeFilter(hasRows: (type: ReviewType) => boolean) {
  // Read once per mount. A stored text that is no known type, or "all" itself, isn't found in the
  // list and ends as 'all'.
  const [chosen, setChosen] = useState<Filter>(() => {
    const { type } = readViewFilters(getActiveCampaignId(), view, everything)
    return reviewTypes.find((known) => known === type) ?? 'all'
  })
  // Changes the state only and not what is saved, so the stored type is tried again on the next
  // mount. It can't loop, because 'all' fails the first test.
  if (chosen !== 'all' && !hasRows(chosen)) setChosen('all')
  return {
    filter: chosen,
    // The one way a choice gets saved. In a guest session it still applies on the page but leaves
    // nothing on the device.
    setFilter: (type: Filter) => {
      setChosen(type)
      if (!isGuestSession()) saveViewFilters(getActiveCampaignId(), view, { type }, everything)
    },
  }
}
