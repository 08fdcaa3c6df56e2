/*
 * Sells units of a market listing to a purse. The run checks reach, status and stock against the
 * table as it was, then takes the price, lowers the stock and puts a new holding into the draft; a
 * property also gets a deed and its further setup. Finally a ledger line keeps what was bought,
 * which is also what the search for an equal earlier purchase reads. Ids of the holding and the
 * deed derive from the command's.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { id, quantity } from '../../records/fields.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import type { Holding } from '../../records/items/holding.ts'
import { locationPathLabel } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { Deed } from '../../records/property/deed.ts'
import { type Listing, listingSchema } from '../../records/trade/listing.ts'
import { setupPurchasedProperty } from '../../rules/estates/setup-purchased-property.ts'
import { atGroupLocation } from '../../rules/party/reach.ts'
import { listingPriceBreakdown } from '../../rules/prices/listing-price.ts'
import { charismaScore } from '../../rules/prices/negotiator.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { inCoins } from '../terms.ts'
import { assertInReach, sameTrade, soldOut } from './shop-trade.ts'

/**
 * Stock and status are left out on purpose: when somebody else buys a unit in the meantime, the
 * listing doesn't count as changed, and the run checks both itself.
 */
const asBought = ({ kind, name, notes, locationId, property }: Listing) => ({ kind, name, notes, locationId, property })

/** Buys what the DM offers on the market: goods, or a property with its deed. */
export const buyListing = defineCommand({
  kind: 'listing',
  forPlayers: true,
  ringsCoins: true,
  schema: z.object({ listingId: id, purseId: id, quantity, before: listingSchema.optional() }),
  describe: ({ quantity: units, purseId }) => `Buy ${countOf(units, 'listed unit')} · character ${purseId}`,
  alikeForPlayers: true,
  alike: (table, { id: commandId, listingId, purseId, quantity: units }) =>
    sameTrade(table, { commandId, purseId }, ({ listingPurchase: bought }) => {
      return bought?.listingId === listingId && bought.quantity === units
    }),
  // A command without the listing as the buyer saw it has nothing to compare, so no terms apply.
  terms: (_, { before: seen }, listing: Listing) =>
    seen && {
      'This listing changed. Review its current price and details before buying.': inCoins(
        listing.copper,
        seen.copper,
        asBought(listing),
        asBought(seen),
      ),
    },
  run(context, { id: commandId, listingId, purseId, quantity: units, before }) {
    const buyer = context.ownPurse(purseId)
    // Two records of the same listing: this one stays as it was before the command and serves the
    // checks and the price, while the offer below is the one whose stock is lowered.
    const listing = findById(context.before.listings, listingId)
    const offer = context.find('listings', listingId)
    // A withdrawn listing is treated like a missing one.
    const isOffered = listing !== undefined && listing.status !== 'withdrawn'
    assertInReach(context, purseId, before?.kind === 'item' ? 'This item' : 'This property', (groups) => {
      const isHere = isOffered && atGroupLocation(listing, context.before, groups)
      // A player's copy loses what is sold out: whoever saw it here isn't at the wrong place.
      must(isHere || !before || !atGroupLocation(before, context.before, groups), 'This is no longer for sale.')
      return isHere
    })
    if (!listing || !offer) refuse('Listing no longer exists.')
    // A property without a status counts as available. Other goods aren't held to this, only to
    // not being withdrawn.
    must(
      listing.kind !== 'property' || (listing.status ?? 'available') === 'available',
      'This property is not currently for sale.',
    )
    // A quantity of null means unlimited stock: it passes both checks and isn't lowered later.
    // Zero gets its own sentence, apart from a stock that is merely too small.
    must(listing.quantity !== 0, soldOut)
    must(listing.quantity === null || listing.quantity >= units, 'Not enough listing stock.')

    // The total is worked out here from the listing, the buyer's charisma and the units; the
    // command carries no total of its own.
    const { total } = listingPriceBreakdown(listing.copper, charismaScore(buyer, context.before.sheets), units)
    context.changeCoins(purseId, -total)
    if (offer.quantity !== null) offer.quantity -= units
    const holding = boughtHolding(listing, derivedId(commandId, '-item'), purseId, units)
    // The deed is added before the holding enters the draft, so the setup below gets a property
    // that already has it.
    if (listing.kind === 'property')
      holding.deed = newDeed(context, listing, { commandId, buyer: { id: purseId, name: buyer.name }, units, total })
    context.draft.holdings.push(holding)
    if (listing.kind === 'property') setupPurchasedProperty(context.draft, holding, listing)
    // The kept holding is copied after the setup of a property, and only the copy in the ledger
    // loses its pictures.
    context.writeLedgerLine({
      purseId,
      summary: `Bought ${units} ${listing.name} from the market`,
      copper: -total,
      transactionType: 'purchase',
      listingPurchase: { listingId, quantity: units, holding: withoutPictures(holding) },
    })
    return listing
  },
})

/**
 * The unit price is the listed one, even where the buyer paid another total. The property's first
 * picture also becomes that of the holding, and absent details are left out rather than set to
 * undefined.
 */
function boughtHolding(listing: Listing, holdingId: string, purseId: string, units: number): Holding {
  const { name, kind, copper, notes, locationId, property } = listing
  const image = property?.images?.[0]
  return {
    id: holdingId,
    purseId,
    name,
    kind,
    quantity: units,
    unitCopper: copper,
    notes,
    ...(locationId && { locationId }),
    ...(property && { property }),
    ...(image && { image }),
  }
}

/** The ledger goes into every backup, archive and room: a house's pictures there would be most of it. */
function withoutPictures({ image: _, property, ...holding }: Holding): Holding {
  if (!property) return holding
  // Takes the pictures out of a copy, so the buyer's own holding keeps them.
  const { images: _images, ...particulars } = property
  return { ...holding, property: particulars }
}

interface Purchase {
  commandId: string
  buyer: { id: string; name: string }
  units: number
  total: number
}

function newDeed(
  { before, now }: CommandContext,
  listing: Listing,
  { commandId, buyer, units, total }: Purchase,
): Deed {
  // The buyer starts as the owner, too. The unit price here is what was really paid: a total of
  // 900 for 2 units gives 450, whatever the listing said.
  return {
    id: derivedId(commandId, '-deed'),
    transactionId: commandId,
    listingId: listing.id,
    propertyName: listing.name,
    location: locationPathLabel(readMarket(before.journal.market), listing.locationId),
    buyerId: buyer.id,
    buyerName: buyer.name,
    ownerId: buyer.id,
    ownerName: buyer.name,
    purchasedAt: now,
    campaignDay: parseFinance(before.journal.finance).day,
    unitCopper: total / units,
    totalCopper: total,
    purchasedQuantity: units,
  }
}
