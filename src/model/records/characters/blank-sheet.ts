import { emptyCoins } from '../../base/money/coins.ts'
import { byAbility, skillNames } from './abilities.ts'
import { type CharacterSheet, characterSheetSchema } from './character-sheet.ts'

/** What somebody is called whom nobody has named yet. */
export const unnamedCharacter = 'New adventurer'

/** The sheet a new character starts from. */
export function blankCharacterSheet(): CharacterSheet {
  const untrained = () => ({ rank: 0, extra: 0 })
  return characterSheetSchema.parse({
    version: 1,
    name: unnamedCharacter,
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
