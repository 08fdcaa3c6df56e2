/** The six abilities, in the order in which they stand everywhere. */
export const abilityKeys = ['str', 'dex', 'con', 'int', 'wis', 'cha'] as const

export type AbilityKey = (typeof abilityKeys)[number]

export const skillAbilities = {
  Acrobatics: 'dex',
  'Animal Handling': 'wis',
  Arcana: 'int',
  Athletics: 'str',
  Deception: 'cha',
  History: 'int',
  Insight: 'wis',
  Intimidation: 'cha',
  Investigation: 'int',
  Medicine: 'wis',
  Nature: 'int',
  Perception: 'wis',
  Performance: 'cha',
  Persuasion: 'cha',
  Religion: 'int',
  'Sleight of Hand': 'dex',
  Stealth: 'dex',
  Survival: 'wis',
} as const satisfies Record<string, AbilityKey>

export type SkillName = keyof typeof skillAbilities

export const skillNames = Object.keys(skillAbilities) as SkillName[]

export function abilityModifier(score: number): number {
  return Math.floor((score - 10) / 2)
}

/** "+3" or "-1", as sheets write a bonus. */
export function signedNumber(number: number): string {
  return number >= 0 ? `+${number}` : String(number)
}
