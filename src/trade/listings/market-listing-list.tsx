/*
 * Shows what is for sale and lets players buy items with their own coins, while the DM gets a form
 * to post listings and a button to remove items. The listings come from the campaign table through
 * `visibleListings`, so the seat's role decides which rows appear and which controls each row
 * carries. Properties take a different path from items: their row links to the properties feature,
 * and buying happens there. The row reads its purses and actions from the ledger itself and gets
 * the table and the role from the list.
 */
import { ChevronRight, Plus } from 'lucide-react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { PropertyEmblem } from '#ui/icons/property-emblem.tsx'
import { useDollarEstimate } from '#ui/money/use-dollar-estimate.ts'
import { columnsFor, Worth } from '#ui/money/worth.tsx'
import { ListingBuyForm } from './listing-buy-form.tsx'
import { ListingPostForm } from './listing-post-form.tsx'
import { visibleListings } from './visible-listings.ts'
import './listings.css'

/**
 * The query is already begun here, so an entry appends its own id with `&listing=`. The `from`
 * value is the encoded path `/market`.
 */
const propertyHref = '/features/properties?list=sale&from=%2Fmarket'

/** Holdings and places that the DM offers; players buy them from here. */
export function MarketListingList() {
  const table = useTable()
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const { addListing } = useLedgerActions()
  // Stands below the hooks above, since React needs the same hooks to run on each render, with or
  // without a table.
  if (!table) return null
  // Both the empty text and the DM's form go by this filtered list: with no rows the form starts
  // unfolded. The widest price is taken in the branch with rows, because `Math.max()` of nothing
  // is `-Infinity`.
  const listings = visibleListings(table, seat)
  return (
    <section className="listings" aria-labelledby="market-listings">
      <h2 id="market-listings" className="read-aloud">
        Holdings and property
      </h2>
      <p className="small hint">
        Items and places for sale, apart from the shops.
        {!isDm && ' Buy an item or a property with your own coins. The dungeon master sees the purchase.'}
      </p>
      {/* The first of the rows: thirty listings don't push it away. */}
      {isDm && (
        <FoldSection
          look="line"
          title={
            <span className="listing-new">
              <Plus className="ico" aria-hidden /> Post a listing
            </span>
          }
          hint="A player pays, and it becomes theirs."
          defaultOpen={listings.length === 0}
        >
          <ListingPostForm onAdd={addListing} />
        </FoldSection>
      )}
      {listings.length === 0 ? (
        <p className="hint">Nothing is listed.</p>
      ) : (
        <ul style={columnsFor(Math.max(...listings.map(({ copper }) => copper)))}>
          {listings.map((listing) => (
            <ListingEntry key={listing.id} listing={listing} table={table} isDm={isDm} />
          ))}
        </ul>
      )}
    </section>
  )
}

interface ListingEntryProps {
  listing: Listing
  table: CampaignTable
  isDm: boolean
}

function ListingEntry({ listing, table, isDm }: ListingEntryProps) {
  const { id, name, kind, copper, quantity, notes } = listing
  // A player's buying form offers the purses of the table whose ids are in this seat's list, not
  // the purses of the whole campaign.
  const { purseIds } = useSeat()
  // The buying call sends the listing as it was rendered in `before`, next to the units wanted and
  // the form's own command id.
  const { buyListing, removeListing } = useLedgerActions()
  // The hook returns a function, which is called at once with the price. An empty result drops the
  // estimate from the meta line together with its separator.
  const dollars = useDollarEstimate()(copper)
  // Decides emblem, label and controls. A property gets the link for both roles; an item gets
  // Remove for the DM or the buying form for a player.
  const isProperty = kind === 'property'
  return (
    <li className="listing">
      {isProperty ? (
        <PropertyEmblem name={name} type={listing.property?.type} size={40} />
      ) : (
        <FantasyIcon entry={{ name, category: 'item' }} size={40} />
      )}
      <div className="listing-about">
        <p className="name">{name}</p>
        <p className="meta">
          {isProperty ? 'Property' : 'Holding'}
          {dollars && ` · ${dollars}`} · {quantity === null ? 'Unlimited' : `${quantity} left`}
          {notes && ` · ${notes}`}
        </p>
      </div>
      <Worth copper={copper} ruled className="cash--folds" />
      {isProperty ? (
        <AppLink
          href={`${propertyHref}&listing=${encodeURIComponent(id)}`}
          className={buttonClass('ghost', 'btn--square')}
          aria-label={`View property listing & purchase: ${name}`}
        >
          <ChevronRight className="ico" aria-hidden />
        </AppLink>
      ) : (
        isDm && (
          <Button variant="remove" aria-label={`Remove ${name}`} onClick={() => void removeListing(id)}>
            Remove
          </Button>
        )
      )}
      {!isProperty && !isDm && (
        <ListingBuyForm
          listing={listing}
          purses={table.purses.filter((purse) => purseIds.includes(purse.id))}
          sheets={table.sheets}
          onBuy={(purseId, units, commandId) =>
            buyListing({ listingId: id, purseId, quantity: units, commandId, before: listing })
          }
        />
      )}
    </li>
  )
}
