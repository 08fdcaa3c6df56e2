/*
 * Turns stored market data of unknown shape into listings. Each entry has its text and numbers
 * mended first, and is then judged by the listing schema. An entry without a usable id, name,
 * kind, price or quantity is skipped, while one that passes those checks but breaks the schema
 * throws.
 */
import { parseOrRefuse } from '../../base/refusal.ts'
import { type Listing, listingSchema } from '../trade/listing.ts'
import { firstOfEach, listIn, type StoredFields, textOf, trimmedText } from './stored-list.ts'

/**
 * The market's listings, mended field by field. One that says what no listing can refuses them all: dropping it would
 * take a property off the market unseen.
 */
export function readListingRecords(stored: unknown): Listing[] {
  // Duplicates go last, so an unreadable entry can't take the id of a readable one after it.
  return firstOfEach(
    listIn(stored, 'listings').flatMap((entry) => readListing(entry) ?? []),
    'id',
  )
}

function readListing(stored: StoredFields): Listing | undefined {
  const { id, kind, locationId, property, status, estateTemplateKey, estateAttachments } = stored
  const name = trimmedText(stored['name'])
  const copper = Math.round(Number(stored['copper']))
  const quantity = readQuantity(stored['quantity'])
  const isListing = textOf(id) && name && (kind === 'item' || kind === 'property')
  if (!isListing || !Number.isFinite(copper) || copper < 0 || quantity === undefined) return undefined
  const listing = {
    id,
    name,
    kind,
    copper,
    quantity,
    notes: trimmedText(stored['notes']),
    locationId,
    property,
    status,
  }
  // Estate fields that spoil the parse are given up together; only the second attempt, without
  // them, may throw.
  const templates = listingSchema.safeParse(given({ ...listing, estateTemplateKey, estateAttachments }))
  return templates.data ?? parseOrRefuse(listingSchema, given(listing))
}

/** Null: it never sells out. */
function readQuantity(value: unknown): number | null | undefined {
  // Tested before Number, which would turn null into 0 and an endless stock into an empty one.
  if (value === undefined || value === null) return null
  const quantity = Math.floor(Number(value))
  return Number.isFinite(quantity) ? Math.max(0, quantity) : undefined
}

function given(fields: StoredFields): StoredFields {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))
}
