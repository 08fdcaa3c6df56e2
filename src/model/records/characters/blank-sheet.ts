/*
 * Builds a new character's sheet from fixed defaults and passes them through the sheet schema,
 * which throws if one of them breaks its limits. The name given here is also the one by which an
 * unnamed character is recognised: "New adventurer 2" still counts as unnamed, "New adventurer
 * Bob" doesn't.
 */
import { emptyCoins } from '../../base/money/coins.ts'
import { byAbility, skillNames } from './abilities.ts'
import { type CharacterSheet, characterSheetSchema } from './character-sheet.ts'

const unnamed = 'New adventurer'

/** Whether nobody has named them yet. The second such character of a campaign has a number, too. */
export const isUnnamedCharacter = (name: string) => new RegExp(`^${unnamed}( [0-9]+)?$`).test(name)

/** The sheet a new character starts from. */
export function blankCharacterSheet(): CharacterSheet {
  // A function, so that each save and skill gets an entry of its own instead of sharing one
  // object.
  const untrained = () => ({ rank: 0, extra: 0 })
  return characterSheetSchema.parse({
    version: 1,
    name: unnamed,
    species: '',
    classes: '',
    background: '',
    level: 1,
    edition: '2014',
    description: '',
    portrait: '',
    scores: byAbility(() => 10),
    proficiency: 2,
    saves: byAbility(untrained),
    skills: Object.fromEntries(skillNames.map((skill) => [skill, untrained()])),
    hp: 10,
    maxHp: 10,
    tempHp: 0,
    ac: 10,
    speed: '30 ft',
    initiative: 0,
    inspiration: false,
    deathSuccesses: 0,
    deathFailures: 0,
    conditions: '',
    hitDice: '1d8',
    spellAbility: 'int',
    spellAttackExtra: 0,
    spellDcExtra: 0,
    attacks: [],
    spells: [],
    slots: [],
    resources: [],
    equipment: [],
    coins: emptyCoins(),
    features: '',
    notes: '',
    source: '',
  })
}
