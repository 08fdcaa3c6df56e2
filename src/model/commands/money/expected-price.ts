import { refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { copper } from '../../records/fields.ts'

/** What the buyer or seller was shown. */
export const buyExpectation = z.strictObject({ unit: copper, name: z.string().max(2000) })
export const sellExpectation = z.strictObject({ unit: copper })

/** Nobody pays a price, or for an item, that the screen didn't show. */
export function checkExpectedPrice(
  expect: { unit?: number; name?: string } | undefined,
  unit: number | undefined,
  name?: string,
): void {
  const otherUnit = unit !== undefined && expect?.unit !== undefined && expect.unit !== unit
  const otherName = name !== undefined && expect?.name !== undefined && expect.name !== name
  if (otherUnit || otherName) refuse('The price changed. Review it again; nothing was charged.')
}
