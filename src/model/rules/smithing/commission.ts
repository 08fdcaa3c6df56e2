import { timeOfDay } from '../../base/campaign-time-text.ts'
import type { SmithOrder } from '../../records/smithing/smith-order.ts'
import { type SmithEnchantment, type SmithProfile, smithSkills } from '../../records/smithing/smith-profile.ts'

/** What a smith can put on an item: with a magical forge, all that the DM approved and the smith is good enough for. */
export function approvedEnchantments({ skill, magicalForge, enchantments }: SmithProfile): SmithEnchantment[] {
  const level = smithSkills.indexOf(skill)
  return enchantments.filter(
    ({ approved, minimumSkill }) => magicalForge && approved && smithSkills.indexOf(minimumSkill) <= level,
  )
}

/** "campaign day 12, 09:05". */
export function campaignDayText(day: number, minute = 0): string {
  return `campaign day ${day}, ${timeOfDay(minute)}`
}

type Commission = Pick<
  SmithOrder,
  'id' | 'orderedDay' | 'orderedMinute' | 'completedDay' | 'completedMinute' | 'askedBy'
> & {
  terms: Pick<SmithOrder['terms'], 'description' | 'makerName' | 'shopName'>
}

/** What stands in the notes of a finished item. */
export function commissionNotes(commission: Commission): string {
  const { id, terms, orderedDay, orderedMinute, completedDay = orderedDay, completedMinute, askedBy } = commission
  return [
    terms.description,
    `Made by ${terms.makerName}${askedBy ? '' : ` at ${terms.shopName}`}.`,
    `Commissioned ${campaignDayText(orderedDay, orderedMinute)}.`,
    `Completed ${campaignDayText(completedDay, completedMinute)}.`,
    `Commission record: ${id}.`,
  ].join('\n')
}
