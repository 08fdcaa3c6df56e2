/** The six abilities, in the order in which they stand everywhere. */
export const abilityKeys = ['str', 'dex', 'con', 'int', 'wis', 'cha'] as const

export type AbilityKey = (typeof abilityKeys)[number]

/** A value for each ability. */
export function byAbility<T>(read: (ability: AbilityKey) => T): Record<AbilityKey, T> {
  return { str: read('str'), dex: read('dex'), con: read('con'), int: read('int'), wis: read('wis'), cha: read('cha') }
}

/**
 * `satisfies` checks that each value is an ability yet keeps the literal keys, from which
 * `SkillName` is made. Their order here is also the order of `skillNames`.
 */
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

type SkillName = keyof typeof skillAbilities

export const skillNames = Object.keys(skillAbilities) as SkillName[]

export function isSkillName(name: string): name is SkillName {
  // Looks at own keys only, so "toString" is no skill; spelling and capitals must match exactly.
  return Object.hasOwn(skillAbilities, name)
}

export function abilityModifier(score: number): number {
  // Rounds down, not towards zero: 15 gives 2.5 and so 2, while 9 gives -0.5 and so -1.
  return Math.floor((score - 10) / 2)
}

/** "+3" or "-1", as sheets write a bonus. */
export function signedNumber(number: number): string {
  // Zero gets a plus, "+0"; a negative number brings its own minus.
  return number >= 0 ? `+${number}` : String(number)
}
