/*
 * Brings the property register together: its filters, the comparison, the cards and the dialogs to
 * view and edit a listing. The listings this seat may see come from the ledger, are prepared for
 * searching, narrowed by the filters and laid out in chunks, of which the later ones wait until
 * they are scrolled near. The filters, the buyer, the compared ids and the open dialogs are state
 * of the register, which the parts below change through callbacks.
 */
import { useLocation } from '@tanstack/react-router'
import { MapPin } from 'lucide-react'
import { type ReactNode, useCallback, useMemo, useState } from 'react'
import { useLedgerState, useLedgerValue, useSeat, useTable } from '#ledger/use-ledger.ts'
import { useMarketHere, usePlacelessLabel } from '#ledger/use-standpoints.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { sameCanonical } from '#model/base/canonical-json.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { TextButton } from '#ui/controls/text-button.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { DeedSeal } from '../deed-seal.tsx'
import { findListings, startingFilters, visibleProperties, withWords } from './find-listings.ts'
import { ListingComparison } from './listing-comparison.tsx'
import { ListingEditorDialog, ListingViewingDialog } from './listing-dialogs.tsx'
import { PropertyCard } from './property-card.tsx'
import { PropertyFilters } from './property-filters.tsx'
import './property-marketplace.css'

/**
 * One shared empty list: a fresh [] at each render would look like a change to the memos below and
 * run them again.
 */
const none: readonly never[] = []

/** Where the DM posts houses and land, and the party looks around and buys. */
export function PropertyMarketplace() {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const table = useTable()
  const market = useMarketHere()
  const placeless = usePlacelessLabel() ?? 'Across the campaign'
  const visible = useLedgerValue((whole) => visibleProperties(whole, seat)) ?? none
  const purses = useLedgerValue((whole) => pursesToChoose(whole, seat)) ?? none
  // Kept apart from the search, so that changing a filter doesn't prepare all the listings anew.
  const listed = useMemo(() => (market ? withWords(visible, market) : none), [visible, market])

  const [filters, setFilters] = useState(() => startingFilters(isDm))
  const [chosenBuyer, setBuyer] = useState('')
  // Ids and not listings, so that the comparison shows each property as it stands now.
  const [compared, setCompared] = useState<readonly string[]>(none)
  // The Market leads to one of its listings.
  const asked = useLocation({ select: ({ search }) => (search as { listing?: string }).listing })
  /** The listing as it was when it was opened: it may be gone by now. */
  const [viewed, setViewed] = useState(() => findById(visible, asked ?? ''))
  // Undefined keeps the editor closed, 'new' opens it empty, and a listing opens it for that one.
  const [edited, setEdited] = useState<Listing | 'new'>()
  const [told, setTold] = useState<ToldOutcome>()
  const saved = useOutcomeText(told)
  const buyer = chosenOrOnly(purses, chosenBuyer)

  const found = useMemo(
    () => (table ? findListings(listed, filters, { table, seat, buyer }) : none),
    [listed, filters, table, seat, buyer],
  )
  // Looked up among all visible listings and not among those found, so a compared property stays
  // while the search hides it. One that is no longer visible drops out, as flatMap adds nothing
  // for an empty list.
  const comparison = compared.flatMap((id) => listed.find(({ listing }) => listing.id === id) ?? [])
  // A second press takes a property out again. Adding one also drops the ids that are no longer
  // visible, which would otherwise come back unasked if their listings did: with a and b compared
  // and b gone, choosing c leaves a and c.
  const compare = useCallback(
    (listingId: string) =>
      setCompared((last) =>
        last.includes(listingId)
          ? last.filter((id) => id !== listingId)
          : [...last.filter((id) => findById(visible, id)), listingId],
      ),
    [visible],
  )
  // Must stay the same function between renders, or the memoised cards would all be drawn again.
  // The message of the last save is cleared as the next edit begins.
  const edit = useCallback((listing: Listing) => {
    setTold(undefined)
    setEdited(listing)
  }, [])
  const start = startingFilters(isDm)
  // Compared by content, as each change makes a new object. A filter put back by hand therefore
  // counts as no search.
  const isSearched = !sameCanonical(filters, start)
  // Stands after the hooks, which have to run at each render whether or not there is a table and a
  // market yet.
  if (!table || !market) return null
  // The opened listing as it is now. Once it is gone the dialog goes on with the one kept from its
  // opening, marked as not available.
  const current = viewed && findById(visible, viewed.id)

  return (
    <section id="property-listings" className="property-marketplace" aria-label="Property listings">
      <RegisterHead
        place={market.currentLocationId ? locationLabel(market, market.currentLocationId) : placeless}
        isDm={isDm}
        onNew={() => {
          setTold(undefined)
          setEdited('new')
        }}
      />
      <PropertyFilters
        filters={filters}
        onChange={(changes) => setFilters((last) => ({ ...last, ...changes }))}
        isDm={isDm}
        market={market}
        purses={purses}
        buyer={buyer}
        onBuyer={setBuyer}
      >
        <div className="property-found">
          <p>
            <FoundCount>{countOf(found.length, 'property', 'properties')} found</FoundCount>
          </p>
          {found.length < visible.length && isSearched && (
            <TextButton onClick={() => setFilters(start)}>Clear property filters</TextButton>
          )}
        </div>
      </PropertyFilters>
      {saved && (
        <p role="status" className="banner">
          {saved}
        </p>
      )}
      {comparison.length > 0 && <ListingComparison compared={comparison} onClear={() => setCompared(none)} />}
      {found.length === 0 ? (
        <NothingFound
          isDm={isDm}
          title={
            visible.length === 0
              ? 'No properties listed yet'
              : isSearched
                ? 'No deeds match your search'
                : 'No property is for sale now'
          }
          // Those that are for sale aren't all.
          {...(visible.length > 0 && { onShowAll: () => setFilters({ ...start, availability: 'all' }) })}
        />
      ) : (
        <div className="property-cards">
          {chunksOf(found).map((chunk, place) => (
            // oxlint-disable-next-line react/no-array-index-key -- what was scrolled near stays near, whatever is found
            <CardsNear key={place} count={chunk.length} isLate={place > 0}>
              {() =>
                chunk.map(({ listing, location }) => (
                  <PropertyCard
                    key={listing.id}
                    listing={listing}
                    location={location}
                    isCompared={compared.includes(listing.id)}
                    isComparisonFull={comparison.length >= 3}
                    onView={setViewed}
                    onCompare={compare}
                    onEdit={isDm ? edit : undefined}
                  />
                ))
              }
            </CardsNear>
          ))}
        </div>
      )}
      {viewed && (
        <ListingViewingDialog
          listing={current ?? viewed}
          initialBuyer={buyer?.id ?? ''}
          purses={purses}
          available={current !== undefined}
          onClose={() => setViewed(undefined)}
        />
      )}
      {edited && (
        <ListingEditorDialog
          listing={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
          onSaved={(change) => {
            // Kept in the register because the editor is gone after the next line, while the
            // banner has to outlast it.
            setTold(change)
            setEdited(undefined)
          }}
        />
      )}
    </section>
  )
}

function RegisterHead({ place, isDm, onNew }: { place: string; isDm: boolean; onNew: () => void }) {
  // Until the ledger is ready, the DM sees the button for a new listing but can't press it.
  const { ready } = useLedgerState()
  return (
    <header className="property-register">
      <DeedSeal />
      <div>
        <p className="caps hint">The adventurer's property register</p>
        <h2 className="heading">Deeds &amp; dwellings</h2>
        <p className="small hint">A hearth to return to. A stronghold to call your own.</p>
      </div>
      <div className="property-register-end">
        <p className="property-here">
          <MapPin className="ico" aria-hidden />
          {place}
        </p>
        <p className="property-register-links">
          {isDm && <ArrowLink href="/market#market-locations">Manage shared locations</ArrowLink>}
          <TextLink href="#owned-properties" returnLink>
            Owned properties <span className="arrow arrow--down">↓</span>
          </TextLink>
        </p>
      </div>
      {isDm && (
        <Button variant="primary" disabled={!ready} aria-haspopup="dialog" onClick={onNew}>
          New property listing
        </Button>
      )}
    </header>
  )
}

interface NothingFoundProps {
  isDm: boolean
  /** There are some, only not for these filters. */
  title: string
  /** While there are others than those sought. */
  onShowAll?: () => void
}

/**
 * The register leaves onShowAll out when this seat sees no listings at all, where the button could
 * only lead back to the same empty state.
 */
function NothingFound({ isDm, title, onShowAll }: NothingFoundProps) {
  return (
    <EmptyState
      title={title}
      body={
        isDm
          ? 'Post a house, an inn or a ship with its asking price, images and place in the campaign.'
          : 'The DM can list properties in this area. Check again as the party travels.'
      }
      action={
        onShowAll && (
          <Button variant="outline" onClick={onShowAll}>
            Show all property matches
          </Button>
        )
      }
    />
  )
}

/** Whole rows, whether three, two or one card stand beside each other. */
const cardsAtOnce = 6

/**
 * Rounding up gives the remainder a chunk of its own: 14 cards become 6, 6 and 2. An empty list
 * gives no chunks.
 */
const chunksOf = <T,>(items: readonly T[]): T[][] =>
  Array.from({ length: Math.ceil(items.length / cardsAtOnce) }, (_, place) =>
    items.slice(place * cardsAtOnce, (place + 1) * cardsAtOnce),
  )

/** Some of the cards. Until they come near, only their room is there: hundreds of pictures would hold up the page. */
function CardsNear({ count, isLate, children }: { count: number; isLate: boolean; children: () => ReactNode }) {
  // Only ever set to true afterwards, so cards that were once shown stay mounted when they are
  // scrolled away. The first chunk isn't late and is drawn at once.
  const [isNear, setNear] = useState(!isLate)
  // With no dependencies the ref stays the same function, so React doesn't take the observer down
  // and build it again at each render.
  const watch = useCallback((room: HTMLElement | null) => {
    if (!room) return undefined
    // The margin stretches the watched area by 800 pixels above and below the window, so the cards
    // are there before their place scrolls into view.
    const observer = new IntersectionObserver(
      (entries) => entries.some((entry) => entry.isIntersecting) && setNear(true),
      { rootMargin: '800px 0px' },
    )
    observer.observe(room)
    // React calls this when the placeholder leaves the page, which is also what happens once the
    // cards replace it.
    return () => observer.disconnect()
  }, [])
  // The children are a function so that the elements of far cards aren't even created before this
  // point.
  if (isNear) return children()
  // The count is passed on because the last chunk may hold fewer than six and needs less room.
  return <div ref={watch} aria-hidden className="property-cards-ahead" style={{ '--cards': count } as object} />
}
