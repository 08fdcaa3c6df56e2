import { findById } from '../../base/index-of-id.ts'
import { sameParts } from '../../base/same-parts.ts'
import { isSameList } from '../../base/settled.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { type Combatant, newCustomEnemy } from '../../records/encounters/combatant.ts'
import type { Encounter } from '../../records/encounters/encounter.ts'
import type { DeviceEncounter } from '../../records/encounters/kept-encounter.ts'
import { characterCombatant } from './party-combatants.ts'

type Kept = Pick<DeviceEncounter, 'body' | 'status'>
export type Characters = Pick<CampaignTable, 'purses' | 'sheets'>

/** Many a fight is played without being started: the first turn begins it, too. */
const isPrepared = ({ body, status }: Kept) => status === 'draft' && body.activeId === ''

/**
 * An encounter with its characters as they are in the campaign today, but for what the DM typed: always by their names and
 * with their armor class, which a shield or another form changes in a fight, and until that begins by all that their sheets
 * say, which players often fill in after it was prepared.
 */
export function encounterOfToday(kept: Kept, characters: Characters | undefined): Encounter {
  const { body } = kept
  if (!characters) return body
  const combatants = body.combatants.map((combatant) => {
    const purse = combatant.joinedAs === undefined ? undefined : findById(characters.purses, combatant.id)
    if (!purse) return combatant
    const character = characterCombatant(characters, purse)
    const named = withNameAndArmor(character, combatant)
    const now = isPrepared(kept) ? withSheetOf(character, named) : named
    return sameParts(now, combatant) ? combatant : now
  })
  return isSameList(combatants, body.combatants) ? body : { ...body, combatants }
}

type Character = ReturnType<typeof characterCombatant>

/** Those who joined before their sheets were remembered had an empty one if they look like it. */
const empty = newCustomEnemy('')

function withNameAndArmor({ name, joinedAs, ac, sheetAc }: Character, combatant: Combatant): Combatant {
  const isTyped = combatant.name !== combatant.joinedAs || name === ''
  const { sheetAc: lastAc = empty.ac } = combatant
  return { ...combatant, joinedAs, sheetAc, ...(!isTyped && { name }), ...(combatant.ac === lastAc && { ac }) }
}

function withSheetOf(character: Character, combatant: Combatant): Combatant {
  const { hp, maxHp, initiativeBonus, sheetHp, sheetMaxHp, sheetInitiative } = character
  const {
    sheetHp: lastHp = empty.hp,
    sheetMaxHp: lastMaxHp = empty.maxHp,
    sheetInitiative: lastInitiative = empty.initiativeBonus,
  } = combatant
  return {
    ...combatant,
    sheetHp,
    sheetMaxHp,
    sheetInitiative,
    ...(combatant.hp === lastHp && combatant.maxHp === lastMaxHp && { hp, maxHp }),
    ...(combatant.initiativeBonus === lastInitiative && { initiativeBonus }),
  }
}

/**
 * Changes an encounter as the DM sees it today. What they left alone stays as it was kept, and goes on following the
 * characters; with the first turn, everybody has what they came with.
 */
export function changeOfToday(
  kept: Kept,
  characters: Characters | undefined,
  change: (encounter: Encounter) => Encounter,
): Encounter {
  const { body } = kept
  const seen = encounterOfToday(kept, characters)
  const changed = change(seen)
  if (changed === seen) return body
  const begins = isPrepared(kept) && changed.activeId !== ''
  if (seen === body || begins) return changed
  const combatants = changed.combatants.map((combatant) => {
    const before = findById(body.combatants, combatant.id)
    const shown = findById(seen.combatants, combatant.id)
    return before && shown && before !== shown ? withKept(before, shown, combatant) : combatant
  })
  return { ...changed, combatants }
}

function withKept(kept: Combatant, shown: Combatant, changed: Combatant): Combatant {
  if (changed === shown) return kept
  const isLeft = (...fields: (keyof Combatant)[]) => fields.every((field) => changed[field] === shown[field])
  const { name, joinedAs, hp, maxHp, sheetHp, sheetMaxHp, ac, sheetAc, initiativeBonus, sheetInitiative } = kept
  return {
    ...changed,
    ...(isLeft('name') && { name, joinedAs }),
    ...(isLeft('hp', 'maxHp') && { hp, maxHp, sheetHp, sheetMaxHp }),
    ...(isLeft('ac') && { ac, sheetAc }),
    ...(isLeft('initiativeBonus') && { initiativeBonus, sheetInitiative }),
  }
}
