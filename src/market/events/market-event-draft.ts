/*
 * Translates between a market event and the texts its form holds. One function fills the form from
 * an event or from defaults, the other checks the typed values and builds the event, or returns a
 * sentence for the first problem it finds.
 */
import { numberText, readNumber } from '#model/base/money/read-number.ts'
import { cutText } from '#model/base/text.ts'
import { isMarketCategory } from '#model/records/trade/market-category.ts'
import type { MarketEvent } from '#model/records/trade/market-event.ts'

/** What the form for a market event holds: numbers as they are typed. */
interface MarketEventFormValues {
  name: string
  where: MarketEvent['scope']['kind']
  /**
   * Both ids are kept as texts, empty when not chosen; where decides which of them counts.
   */
  locationId: string
  shopId: string
  /** Empty: all items. */
  category: string
  multiplier: string
  startDay: string
  days: string
  secret: boolean
  note: string
}

/**
 * The form's inputs and the checks below share these limits. The messages spell them out in words,
 * so a new limit needs new wording too.
 */
export const eventRanges = {
  multiplier: { min: 0.1, max: 10, step: 'any' },
  days: { min: 1, max: 3650 },
} as const

/** Null is for a new event. */
export function marketEventFormValues(event: MarketEvent | null, today: number): MarketEventFormValues {
  // For null, every default applies: 1100 permille shows as a multiplier of 1.1, and the start is
  // today.
  const { name = '', scope, category = '', permille = 1100, startDay = today, secret = false, note = '' } = event ?? {}
  return {
    name,
    where: scope?.kind ?? 'realm',
    locationId: scope?.kind === 'location' ? scope.locationId : '',
    shopId: scope?.kind === 'shop' ? scope.shopId : '',
    category,
    multiplier: numberText(permille / 1000),
    startDay: String(startDay),
    days: String(event ? event.endDay - event.startDay : 7),
    secret,
    note,
  }
}

/** The event that a form describes, or the sentence that tells what is missing. */
export function marketEventFromDraft(values: MarketEventFormValues, id: string): MarketEvent | string {
  const { where, locationId, shopId, category, secret } = values
  // Trimmed before the check, so a name of spaces counts as missing.
  const [name, note] = [values.name.trim(), values.note.trim()]
  const { number: multiplier } = readNumber(values.multiplier, eventRanges.multiplier)
  const { number: startDay } = readNumber(values.startDay)
  const { number: days } = readNumber(values.days, eventRanges.days)
  if (!name) return 'Name the event.'
  if (multiplier === undefined) return 'Choose a multiplier from 0.1 to 10.'
  if (startDay === undefined) return 'Choose a start day of 0 or later.'
  if (days === undefined) return 'Choose a length of 1 to 3,650 days.'
  // Only the id that the chosen scope needs is asked for.
  if (where === 'location' && !locationId) return 'Choose a location.'
  if (where === 'shop' && !shopId) return 'Choose a shop.'
  // Picking by where leaves behind an id typed for another scope.
  const scopes = {
    realm: { kind: 'realm' },
    location: { kind: 'location', locationId },
    shop: { kind: 'shop', shopId },
  } as const
  // Optional fields are left out when empty or false. A multiplier of 1.2345 is rounded to 1235
  // permille, and day 4 plus 7 days ends on day 11.
  return {
    id,
    name,
    scope: scopes[where],
    ...(isMarketCategory(category) && { category }),
    permille: Math.round(multiplier * 1000),
    startDay,
    endDay: startDay + days,
    ...(secret && { secret }),
    ...(note && { note: cutText(note, 500) }),
  }
}
