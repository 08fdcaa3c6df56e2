import { refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { copper } from '../../records/fields.ts'

/** What the buyer or seller was shown. */
export const buyExpectation = z.strictObject({ unit: copper, name: z.string().max(2000) })
export const sellExpectation = z.strictObject({ unit: copper })

interface Offer {
  unit?: number
  name?: string
}

/** Nobody pays a price, or for an item, that the screen didn't show. */
export function checkExpectedPrice(shown: Offer | undefined, now: Offer): void {
  const differs = (field: keyof Offer) =>
    shown?.[field] !== undefined && now[field] !== undefined && shown[field] !== now[field]
  if (differs('unit') || differs('name')) refuse('The price changed. Review it again; nothing was charged.')
}
