/*
 * Decides which properties a seat may look at, then searches, filters and sorts them.
 * `visibleProperties` sets the bounds for a player, and the filters can only narrow what it lets
 * through. `withWords` prepares the searchable text, which `findListings` takes as it is, so the
 * two steps must run in that order. Prices are compared in copper throughout.
 */
import { charismaPrice } from '#model/base/money/charisma-price.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { isLocationWithin, locationLabel, locationPathLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { PropertyCondition, PropertyType } from '#model/records/property/property-particulars.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { seatStandpoints, purseStandpoints } from '#model/rules/party/group-members.ts'
import { atGroupLocation } from '#model/rules/party/reach.ts'
import { charismaScore } from '#model/rules/prices/negotiator.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { plainMatcher, plainText } from '#model/base/search.ts'
import type { Seat } from '#storage/device/seat.ts'

export interface ListingFilters {
  search: string
  /** A location's id, or `campaignwide` for listings that have none. */
  locationId: string
  type: PropertyType | ''
  condition: PropertyCondition | ''
  /** The highest asking price, as it is typed. */
  upTo: string
  /**
   * 'sold' is told by the quantity and the others by the status, so a listing can be sold and
   * withdrawn at once.
   */
  availability: 'available' | 'reserved' | 'all' | 'sold' | 'withdrawn'
  isWithinReach: boolean
  isAffordable: boolean
  sort: 'name' | 'low' | 'high'
}

/**
 * An empty string means that the filter is off. Reach starts on for a player and off for the DM.
 */
export const startingFilters = (isDm: boolean): ListingFilters => ({
  search: '',
  locationId: '',
  type: '',
  condition: '',
  upTo: '',
  availability: 'available',
  isWithinReach: !isDm,
  isAffordable: false,
  sort: 'name',
})

/** The properties that somebody may look at. */
export function visibleProperties(table: CampaignTable, seat: Pick<Seat, 'role' | 'purseIds'>): Listing[] {
  const properties = table.listings.filter(({ kind }) => kind === 'property')
  if (seat.role === 'dm') return properties
  const groupIds = seatStandpoints(table, seat)
  // Reserved properties stay visible to a player; sold, withdrawn and distant ones do not.
  return properties.filter(
    (listing) => listing.quantity !== 0 && listing.status !== 'withdrawn' && atGroupLocation(listing, table, groupIds),
  )
}

/** A listing with all that a search finds it by, besides its name, as searches compare it. */
export interface ListedProperty {
  listing: Listing
  location: string
  text: string
}

/**
 * The name is left out of `text` because `findListings` hands it to the matcher separately. The
 * search text gets the whole path of places, so 'dale / town' finds a house in the town, while
 * `location` is the label for display.
 */
export function withWords(listings: readonly Listing[], market: ReturnType<typeof readMarket>): ListedProperty[] {
  return listings.map((listing) => {
    const { notes, locationId, property } = listing
    const path = locationPathLabel(market, locationId)
    const { address = '', seller = '', features = [] } = property ?? {}
    return {
      listing,
      location: locationLabel(market, locationId),
      text: plainText([notes, path, address, seller, ...features].join(' ')),
    }
  })
}

interface Buying {
  table: CampaignTable
  seat: Pick<Seat, 'role' | 'purseIds'>
  /**
   * Without a buyer, reach is measured from the seat and funds count as unlimited.
   */
  buyer: Purse | undefined
}

export function findListings(
  listed: readonly ListedProperty[],
  filters: ListingFilters,
  { table, seat, buyer }: Buying,
): ListedProperty[] {
  const { locationId, type, condition, availability, isWithinReach, isAffordable, sort } = filters
  const market = readMarket(table.journal.market)
  // With a buyer, reach is measured from that purse. A player's own purse ids are passed along,
  // whereas the DM passes none.
  const groupIds = buyer
    ? purseStandpoints(table, buyer.id, seat.role === 'dm' ? undefined : seat.purseIds)
    : seatStandpoints(table, seat)
  // There are three outcomes: blank text sets no limit, readable text gives its copper ('1000 gp'
  // is 100,000), and unreadable text gives undefined, which lets nothing through below.
  const most = filters.upTo.trim() ? readMoney(filters.upTo, 'gp').copper : Number.POSITIVE_INFINITY
  const match = plainMatcher(filters.search)
  const charisma = buyer ? charismaScore(buyer, table.sheets) : null
  const funds = buyer ? coinsToCopper(buyer.coins) : Number.POSITIVE_INFINITY
  const found = listed.filter(({ listing, text }) => {
    const { property, copper } = listing
    if (type && (property?.type ?? 'other') !== type) return false
    if (condition && property?.condition !== condition) return false
    if (!isOffered(listing, availability)) return false
    if (isWithinReach && !atGroupLocation(listing, table, groupIds)) return false
    if (locationId === 'campaignwide' && listing.locationId) return false
    // Takes in places inside the chosen one, so a region also finds what lies in its towns.
    if (locationId && locationId !== 'campaignwide' && !isLocationWithin(market, listing.locationId, locationId))
      return false
    // This limit is held against the asking price, not the price this buyer would pay.
    if (most === undefined || copper > most) return false
    // Here the buyer's charisma is reckoned in first. A price equal to the funds still passes.
    if (isAffordable && charismaPrice(copper, charisma) > funds) return false
    return match(plainText(listing.name), text) > 0
  })
  // Sorting by name multiplies the price difference by 0, so the comparison falls through to the
  // names. Equal prices do the same in either direction.
  const direction = { name: 0, low: 1, high: -1 }[sort]
  return found.toSorted(
    (a, b) => direction * (a.listing.copper - b.listing.copper) || compareNames(a.listing.name, b.listing.name),
  )
}

/**
 * A listing without a status counts as available.
 */
export function isOffered(
  { quantity, status = 'available' }: Listing,
  wanted: ListingFilters['availability'],
): boolean {
  switch (wanted) {
    case 'all':
      return true
    case 'sold':
      return quantity === 0
    case 'withdrawn':
      return status === 'withdrawn'
    default:
      // Needs something left as well as the right status: a reserved listing with quantity 0 is
      // found as sold, not as reserved.
      return status === wanted && quantity !== 0
  }
}
