/*
 * Turns a property's record into the strings that a form edits, and back again. On the way out,
 * missing values become empty strings; on the way back, text is trimmed, checked, and left out of
 * the record where it is empty. The checks run in order and the first one that fails throws, so
 * one message is shown at a time.
 */
import { readNumber } from '#model/base/money/read-number.ts'
import { must } from '#model/base/refusal.ts'
import { splitAtCommas } from '#model/base/text.ts'
import type {
  PropertyCondition,
  PropertyParticulars,
  PropertyType,
} from '#model/records/property/property-particulars.ts'

/** A property's particulars as they are typed. */
export interface ParticularsDraft {
  type: PropertyType
  condition: PropertyCondition | ''
  rooms: string
  size: string
  address: string
  seller: string
  /** Separated by commas. */
  features: string
  /** Up to three; an empty one keeps its place until the draft is saved. */
  images: readonly string[]
}

export function draftFromParticulars(particulars: PropertyParticulars | undefined): ParticularsDraft {
  const { type = 'other', condition = '', rooms, size = '', address = '', seller = '' } = particulars ?? {}
  return {
    type,
    condition,
    rooms: rooms === undefined ? '' : String(rooms),
    size,
    address,
    seller,
    features: (particulars?.features ?? []).join(', '),
    images: particulars?.images ?? [],
  }
}

/** Refuses what breaks a limit, and says which field it is. */
export function particularsFromDraft(draft: ParticularsDraft): PropertyParticulars {
  const { type, condition } = draft
  const [rooms, size, address, seller] = [draft.rooms, draft.size, draft.address, draft.seller].map((text) =>
    text.trim(),
  )
  // The set keeps the first of equal features and runs before the count, so repeats use up none of
  // the 12.
  const features = [...new Set(splitAtCommas(draft.features))]
  const long = features.find((feature) => feature.length > 80)
  // An empty field stays undefined without being read, while '0' is a non-empty string and is read
  // as zero rooms.
  const count = rooms ? readNumber(rooms, { max: 10_000 }).number : undefined
  // Text without a number means that reading failed, as for '2.5' or 'many'.
  must(!rooms || count !== undefined, 'Rooms: a whole number from 0 to 10,000.')
  must(!size || size.length <= 100, 'Size or grounds: at most 100 characters.')
  must(!address || address.length <= 160, 'Street or landmark: at most 160 characters.')
  must(!seller || seller.length <= 160, 'Seller or steward: at most 160 characters.')
  must(features.length <= 12, 'Use at most 12 features.')
  // The message is built even when no feature is too long, hence the `?.`.
  must(!long, `A feature has at most 80 characters: “${long?.slice(0, 40)}…” is longer.`)
  // Spreading an empty string adds no key. Rooms are compared with undefined instead, because a
  // count of 0 has to be kept.
  return {
    type,
    ...(condition && { condition }),
    ...(count !== undefined && { rooms: count }),
    ...(size && { size }),
    ...(address && { address }),
    ...(seller && { seller }),
    features,
    images: draft.images.filter(Boolean),
  }
}
