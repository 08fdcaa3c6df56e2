/*
 * Draws random commands for what the DM edits in the world: places, the party's whereabouts,
 * shops, the black market, properties and reference books. Makers pick a record from the table,
 * send it or a few of its fields as `before`, and add a changed version or null. New places get
 * the "place-" prefix, by which ownPlaces finds them for the makers here and for those of maps,
 * markets and openings. The helper at the end builds the small book that the import command
 * carries.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import { type MarketLocation, marketLocationKinds } from '../../records/places/market-location.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { referencePolicyOrDefault } from '../../records/library/reference-policy.ts'
import { resourceLibraryFingerprint } from '../../records/library/resource-library.ts'
import { markupModeSchema } from '../../records/shops/markup-mode.ts'
import { blackMarketMarkupMode } from '../../rules/prices/black-market.ts'
import type { CommandMaker } from './command-maker.ts'

/** Places made here: others may be secret, and going there would tell of them. */
export const ownPlaces = ({ journal }: CampaignTable) =>
  readMarket(journal.market).locations.filter(({ id }) => id.startsWith('place-'))

/**
 * The shops that commands here and in the market makers may change; others on the table are left
 * alone by them.
 */
export const openShops = ['shop', 'smith'] as const

/** What the DM edits in the world: places, shops, properties and books. */
export const randomPlaceCommands = [
  (table, chance) => {
    const known = chance.pick(ownPlaces(table))
    if (known && chance.below(2)) {
      // A known place is renamed or, as often, removed by a null `after`.
      const after = chance.below(2) ? { ...known, name: `Place ${chance.below(99)}` } : null
      return { kind: 'market-location', locationId: known.id, before: known, after }
    }
    const locationId = `place-${chance.below(1_000_000)}`
    const kind = chance.pick(marketLocationKinds) ?? 'region'
    // Which kinds may be the parent: an area lies in a city or town, a region in nothing, and any
    // other kind in a region. For a region the filter below therefore finds nothing and parentId
    // is null.
    const above: MarketLocation['kind'][] = kind === 'area' ? ['city', 'town'] : kind === 'region' ? [] : ['region']
    const parent = chance.pick(ownPlaces(table).filter((location) => above.includes(location.kind)))
    const after = { id: locationId, kind, parentId: parent?.id ?? null, name: `New ${kind}`, description: '' }
    return { kind: 'market-location', locationId, before: null, after }
  },
  (table, chance) => {
    const before = readMarket(table.journal.market).currentLocationId
    // Without a place made here the party is sent to where it already is.
    return { kind: 'party-location', before, locationId: chance.pick(ownPlaces(table))?.id ?? before }
  },
  (table, chance) => {
    const shop = table.shops.find(({ id }) => id === chance.pick(openShops))
    const before = { locationId: shop?.locationId ?? null, image: shop?.image ?? null }
    // Three times in four the shop is tied to no place; the rest get one made here, if there is
    // any.
    const locationId = chance.below(4) ? null : (chance.pick(ownPlaces(table))?.id ?? null)
    return { kind: 'shop-location', shopId: shop?.id, before, locationId, image: null }
  },
  (_, chance) => ({
    kind: 'shop-schedule',
    shopId: chance.pick(openShops),
    schedule:
      chance.below(2) === 0
        ? null
        : {
            cycleDays: 7,
            openDays: chance.below(4) ? [0, 1, 3, 4, 6] : [5],
            restockEveryDays: 0,
            restockQuantity: 1,
            lastRestockDay: 0,
          },
  }),
  (table, chance) => {
    const shop = table.shops.find(({ id }) => id === 'smith')
    // A shop that has never had these fields counts as not hidden, with a premium of 1.5.
    const before = { hidden: shop?.blackMarket ?? false, premium: shop?.blackMarketPremium ?? 1.5 }
    return { kind: 'shop-black-market', shopId: shop?.id, before, hidden: chance.below(3) === 0, premium: 2 }
  },
  ({ journal }, chance) => {
    const before = journal.world?.blackMarketActive ?? false
    return { kind: 'black-market', before, active: chance.below(2) === 0 }
  },
  ({ journal }, chance) => ({
    kind: 'black-market-markup',
    before: blackMarketMarkupMode(journal),
    display: chance.pick(markupModeSchema.options),
  }),
  ({ shops }, chance) => {
    const before = shops.find(({ id }) => id === chance.pick(openShops))
    const after = { ...before, notes: `Closed ${chance.below(9)} days a year` }
    return { kind: 'patch', changes: [{ store: 'shops', id: before?.id, before, after }] }
  },
  ({ listings }, chance) => {
    const before = listings.find(({ id }) => id === 'farm')
    // The price is 500 to 1399 copper, and the quantity is put back to 3 each time.
    const after = { ...before, copper: 500 + chance.below(900), quantity: 3 }
    return { kind: 'listing-edit', listingId: 'farm', before, after }
  },
  (table, chance) => {
    // Spreading the pick into an object lets the destructuring work when there is no property: the
    // fields are then simply undefined.
    const {
      id: holdingId,
      locationId,
      property,
      name,
      notes,
    } = {
      ...chance.pick(table.holdings.filter(({ kind }) => kind === 'property')),
    }
    // Half the commands change only the name and send the notes back as they were; the others
    // change place and type.
    if (chance.below(2))
      return { kind: 'property-details', holdingId, before: { name, notes }, name: `Farm ${chance.below(9)}`, notes }
    // Missing values are told as null, not left undefined.
    const before = { locationId: locationId ?? null, property: property ?? null }
    const place = chance.pick(ownPlaces(table))?.id ?? null
    return { kind: 'property-profile', holdingId, before, locationId: place, property: { type: 'homestead' } }
  },
  ({ journal }, chance) => {
    const before = referencePolicyOrDefault(journal.referenceAccess)
    // Only the switch is drawn; the rest of the policy in force, or of the default one, is kept.
    return { kind: 'reference-policy', before, policy: { ...before, enabled: chance.below(2) === 0 } }
  },
  ({ journal }, chance) => ({
    kind: 'resource-pack-import',
    before: resourceLibraryFingerprint(journal.resourceLibrary),
    pack: resourcePack({ revision: String(chance.below(9)) }),
  }),
  (_table, chance) => ({ kind: 'resource-pack-remove', packId: 'book', revision: String(chance.below(9)) }),
] as const satisfies readonly CommandMaker[]

/** A book with one entry. */
export function resourcePack(fields: object = {}) {
  const sources = [{ book: 'Bestiary', pdfPage: 7, printedPage: null }]
  const entry = { id: 'orc', name: 'Orc', text: 'Green.', kind: 'reference' as const, sources, warnings: [], tags: [] }
  const about = { id: 'book', revision: '1', title: 'Bestiary', description: '', attribution: '' }
  // The given fields come last and win: { revision: '4' } replaces the '1' above. The import and
  // remove commands both draw revisions 0 to 8 of 'book', so a removal can name one that was
  // imported.
  return { format: 'coinreckon.resource-pack' as const, version: 1 as const, ...about, entries: [entry], ...fields }
}
