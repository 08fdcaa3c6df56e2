export const smithSkills = ['apprentice', 'journeyman', 'expert', 'master', 'legendary'] as const

export type SmithSkill = (typeof smithSkills)[number]

interface Forge<Enchantment> {
  skill: SmithSkill
  magicalForge: boolean
  enchantments: readonly Enchantment[]
}

/** What a smith can put on an item: with a magical forge, all that the DM approved and the smith is good enough for. */
export function approvedEnchantments<Enchantment extends { approved: boolean; minimumSkill: SmithSkill }>({
  skill,
  magicalForge,
  enchantments,
}: Forge<Enchantment>): Enchantment[] {
  const level = smithSkills.indexOf(skill)
  return enchantments.filter(
    ({ approved, minimumSkill }) => magicalForge && approved && smithSkills.indexOf(minimumSkill) <= level,
  )
}

export function isOpenCommission({ status }: { status: string }): boolean {
  return status === 'active' || status === 'paused' || status === 'ready'
}

/** "campaign day 12, 09:05". */
export function campaignDayText(day: number, minute = 0): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  return `campaign day ${day}, ${twoDigits(Math.floor(minute / 60))}:${twoDigits(minute % 60)}`
}

interface Commission {
  id: string
  terms: { description: string; makerName: string; shopName: string }
  orderedDay: number
  orderedMinute: number
  completedDay?: number
  completedMinute?: number
}

/** What stands in the notes of a finished item. */
export function commissionNotes(commission: Commission): string {
  const { id, terms, orderedDay, orderedMinute, completedDay = orderedDay, completedMinute } = commission
  return [
    terms.description,
    `Made by ${terms.makerName} at ${terms.shopName}.`,
    `Commissioned ${campaignDayText(orderedDay, orderedMinute)}.`,
    `Completed ${campaignDayText(completedDay, completedMinute)}.`,
    `Commission record: ${id}.`,
  ].join('\n')
}
