/*
 * Turns an unidentified item's cover into text fields and back. coverForm fills absent texts with
 * empty strings, and readCoverForm leaves empty fields out again, or returns a message instead of
 * a cover at the first fault it meets.
 */
import { numberText, readNumber } from '#model/base/money/read-number.ts'
import { weightRange } from './item-form.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import type { UnidentifiedCover } from '#model/records/items/unidentified-cover.ts'

/** What players are told about an unidentified item, as it is typed. */
export interface CoverForm {
  name: string
  description: string
  value: string
  category: string
  requiresAttunement: string
  weight: string
}

export function coverForm(cover: UnidentifiedCover | undefined): CoverForm {
  return {
    name: cover?.name ?? '',
    description: cover?.description ?? '',
    value: cover?.value === undefined ? '' : formatCopper(cover.value),
    category: cover?.category ?? '',
    requiresAttunement: cover?.requiresAttunement ?? '',
    weight: numberText(cover?.weight),
  }
}

/** The cover as the form has it, or what is wrong with the form. */
export function readCoverForm(form: CoverForm): UnidentifiedCover | string {
  const name = form.name.trim()
  if (!name) return 'Enter the name players see.'
  // A blank value is not parsed at all, so copper and fault are both undefined and the cover
  // simply has no value.
  const { copper: value, fault } = form.value.trim() ? readMoney(form.value, 'gp') : {}
  if (fault) return fault
  const { number: weight, fault: doubt } = form.weight.trim() ? readNumber(form.weight, weightRange) : {}
  if (doubt) return "Enter a weight from 0 to 9,999, or leave it empty to keep the item's weight."
  const [description, category, requiresAttunement] = [form.description, form.category, form.requiresAttunement].map(
    (text) => text.trim(),
  )
  // Value and weight are compared with undefined, so a 0 that was read is kept, where the plain
  // truth test used for the texts would drop it.
  return {
    name,
    ...(description && { description }),
    ...(value !== undefined && { value }),
    ...(category && { category }),
    ...(requiresAttunement && { requiresAttunement }),
    ...(weight !== undefined && { weight }),
  }
}
