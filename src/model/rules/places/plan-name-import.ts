/*
 * Plans an import of named places and shops without changing the market or the shops it is given.
 * Each row is walked from its outermost place inwards: a step is looked up below the parent that
 * the step before it gave, and created in the plan if it isn't there. What is created is indexed
 * at once beside the existing records, so later steps and rows find it. The plan carries the new
 * records, a review line for each step, and a fingerprint of the names it was based on.
 */
import { must } from '../../base/refusal.ts'
import { cutText } from '../../base/text.ts'
import { locationPathLabel } from '../../records/places/location-chain.ts'
import { fitsInPlace, type MarketLocation } from '../../records/places/market-location.ts'
import type { MarketState } from '../../records/places/market-state.ts'
import type { NameImportRow } from '../../records/places/name-import-row.ts'
import { blankShop, type Shop } from '../../records/shops/shop.ts'
import type { NewShopDefaults } from '../settlements/settlement-profile.ts'
import { nameImportFingerprint } from './name-import-fingerprint.ts'

export interface NameImportPlan {
  /** The names that this was planned against: an import into others is refused. */
  before: string
  locations: MarketLocation[]
  shops: Shop[]
  review: { kind: NameImportRow['kind']; name: string; path: string; status: 'Create' | 'Reuse' }[]
}

interface NameImport {
  market: MarketState
  shops: readonly Shop[]
  rows: readonly NameImportRow[]
  /** Begins the ids of what is created. */
  importId: string
  /** What a new shop at a place starts with. */
  shopDefaults?: (market: MarketState, locationId: string | null) => NewShopDefaults | undefined
}

type Step = Pick<NameImportRow, 'kind' | 'name' | 'description'>

const mostCreated = 1000

/** Finds each named place and shop below its parent, and creates those that aren't there. */
export function planNameImport({ market, shops, rows, importId, shopDefaults }: NameImport): NameImportPlan {
  const plan: NameImportPlan = { before: nameImportFingerprint(market, shops), locations: [], shops: [], review: [] }
  // Holds existing places and, as the plan grows, new ones, so that a place created a step earlier
  // can serve as a parent.
  const places = new Map(market.locations.map((location) => [location.id, location]))
  const shopIds = new Set(shops.map(({ id }) => id))
  // Two indexes, both filled by remember: named finds records by kind, parent and name, and
  // parents finds the parents under which a kind and name occur.
  const named = new Map<string, { id: string; name: string }[]>()
  const parents = new Map<string, (string | null)[]>()
  const remember = (kind: Step['kind'], parentId: string | null, record: { id: string; name: string }) => {
    const key = JSON.stringify([kind, parentId, normalizePlaceName(record.name)])
    named.set(key, [...(named.get(key) ?? []), record])
    const place = placeKey({ kind, name: record.name })
    parents.set(place, [...(parents.get(place) ?? []), parentId])
  }
  /** Nobody has to say where a place lies that is the only one of its name. Shops may as well lie nowhere. */
  const knownParent = (step: Step): string | null => {
    // Two cities called Port, in different regions or in the same one, leave others filled, so the
    // answer is null rather than a guess.
    const [parentId = null, ...others] = step.kind === 'shop' ? [] : (parents.get(placeKey(step)) ?? [])
    return others.length === 0 ? parentId : null
  }
  for (const location of market.locations) remember(location.kind, location.parentId, location)
  for (const shop of shops) remember('shop', shop.locationId ?? null, shop)

  /** As much of the market, with what is new in it, as tells where a place lies. The party may stand elsewhere. */
  const marketAround = (locationId: string | null): MarketState => ({
    locations: ancestors(locationId, places),
    currentLocationId: null,
  })

  const create = ({ kind, name, description = '' }: Step, parentId: string | null): string => {
    const letter = kind === 'shop' ? 's' : 'l'
    // The number counts new places and shops together, so no two ids of a plan clash: with the
    // import id i1, a city and then a shop become names-i1-l-0 and names-i1-s-1.
    const id = `names-${cutText(importId, 80)}-${letter}-${plan.locations.length + plan.shops.length}`
    // Planning again with an import id whose records already exist would give the same ids, and is
    // refused here.
    must(!places.has(id) && !shopIds.has(id), 'This import identifier is already used. Review a new preview.')
    if (kind === 'shop') {
      plan.shops.push(closedShop(id, name, parentId, shopDefaults?.(marketAround(parentId), parentId)))
      shopIds.add(id)
    } else {
      const location = { id, kind, name, parentId, description }
      plan.locations.push(location)
      places.set(id, location)
    }
    // Without this, a second row naming the same new place would create it twice.
    remember(kind, parentId, { id, name })
    return id
  }

  const resolve = (step: Step, toldParentId: string | null): string => {
    // A parent that was told wins. The search by name alone serves the first step of a row that
    // has no selected parent.
    const parentId = toldParentId ?? knownParent(step)
    assertFits(step, parentId, places)
    const found = named.get(JSON.stringify([step.kind, parentId, normalizePlaceName(step.name)])) ?? []
    // Duplicates below one parent can't be told apart by name, so the import stops instead of
    // picking one.
    must(found.length < 2, `"${step.name}" is ambiguous at this location. Rename duplicate entries before importing.`)
    const [known] = found
    const path = locationPathLabel(marketAround(parentId), parentId)
    // Reuse also covers what this plan created earlier: the rows Coast, Port and Coast, Dale give
    // Coast once as Create and once as Reuse. A known record is shown by its stored name, not as
    // typed.
    plan.review.push({ kind: step.kind, name: known?.name ?? step.name, path, status: known ? 'Reuse' : 'Create' })
    return known?.id ?? create(step, parentId)
  }

  for (const { path, parentId, ...place } of rows) {
    must(path.length === 0 || parentId === null, 'Use a full hierarchy or a selected parent, not both.')
    let parent = parentId
    // The path runs from the outside in and the row's own place comes last, so each id found or
    // created is the parent of the next step.
    for (const step of [...path, place]) parent = resolve(step, parent)
    // Counts the whole plan so far, not the row: 1,000 new records pass, one more is refused.
    // Reused ones are free.
    must(
      plan.locations.length + plan.shops.length <= mostCreated,
      'Import up to 1,000 new locations and shops at a time.',
    )
  }
  return plan
}

/**
 * Leaves the parent out, unlike the key in named, because it serves to find that parent.
 */
const placeKey = ({ kind, name }: Step) => `${kind} ${normalizePlaceName(name)}`

/** Names that differ only in capitals, blanks or how an accent is typed are the same place. */
export function normalizePlaceName(name: string): string {
  // NFC joins a letter and a separately typed accent into one character. "  Old   Port " becomes
  // "old port".
  return name.normalize('NFC').trim().replaceAll(/\s+/g, ' ').toLowerCase()
}

type Places = ReadonlyMap<string, MarketLocation>

function assertFits({ kind, name }: Step, parentId: string | null, places: Places): void {
  // Null means that no parent was given, undefined that its id is not among the places. A shop
  // accepts the first and is refused on the second.
  const parentKind = parentId === null ? null : places.get(parentId)?.kind
  if (kind === 'shop') must(parentKind !== undefined, `"${name}": the selected shop location no longer exists.`)
  else
    must(
      fitsInPlace(kind, parentKind),
      `"${name}": choose a region for a city or town, and a city or town for an area. Regions have no parent.`,
    )
}

/** A place and those around it. */
function ancestors(locationId: string | null, places: Places): MarketLocation[] {
  // The outermost place comes first. Null or an unknown id gives an empty list, which also ends
  // the recursion.
  const location = locationId === null ? undefined : places.get(locationId)
  return location ? [...ancestors(location.parentId, places), location] : []
}

/**
 * A new shop starts closed, whatever the defaults say. The spreads at the end add no key for a
 * location or merchant purse that isn't there, instead of writing null or undefined.
 */
function closedShop(id: string, name: string, locationId: string | null, defaults: NewShopDefaults | undefined): Shop {
  const { merchantPurse, merchantPurseRefill } = defaults ?? {}
  return {
    ...blankShop,
    id,
    name,
    buyRate: defaults?.buyRate ?? blankShop.buyRate,
    wealth: defaults?.wealth ?? blankShop.wealth,
    closed: true,
    ...(locationId !== null && { locationId }),
    ...(merchantPurse !== undefined && { merchantPurse }),
    ...(merchantPurseRefill !== undefined && { merchantPurseRefill }),
  }
}
