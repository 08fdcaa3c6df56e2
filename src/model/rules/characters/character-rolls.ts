import { must, parseOrRefuse } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import { z } from '../../base/schema.ts'
import { type CharacterRoll, type RollRequest, rollRequestSchema } from '../../records/characters/character-roll.ts'
import type { CharacterSheet } from '../../records/characters/character-sheet.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { firstOfEach, listIn } from '../../records/lists/stored-list.ts'
import type { Random32 } from '../dice/roll-die.ts'
import { parseDiceFormula, rollFormula } from '../dice/roll-formula.ts'
import { sheetRollFormula } from '../dice/sheet-roll-formula.ts'

interface Roller {
  purse: Pick<Purse, 'id' | 'sheetRevision'>
  /** The sheet as screens show it. */
  sheet: CharacterSheet
  /** Who rolls. */
  actor: string
  source: 'device' | 'server'
  /** Whether totals of dice on the table may be typed in. */
  manualAllowed: boolean
  random: Random32
}

export const unseenChange = 'Reload your character before rolling.'

/** Rolls what was asked for, from the sheet that the roller saw. The log gives the roll its place and time. */
export function rollForCharacter(asked: RollRequest, roller: Roller): Omit<CharacterRoll, 'seq' | 'at'> {
  const { purse, sheet, actor, source, manualAllowed, random } = roller
  const request = parseOrRefuse(rollRequestSchema, asked)
  must((purse.sheetRevision ?? 0) === request.revision, unseenChange)
  const { requestKey: id, kind, key = '', label = '', formula = '', manual, total, mode } = request
  const spec =
    kind === 'custom'
      ? { label: label || 'Custom roll', formula, typed: true as const }
      : sheetRollFormula(sheet, kind, key)
  const roll = { id, characterId: purse.id, character: sheet.name, actor, ...spec }
  if (!manual) return { ...roll, ...rollFormula(spec.formula, random, mode), source }
  must(manualAllowed, 'The DM has disabled manual rolls for this campaign.')
  must(total !== undefined, 'Enter a whole-number manual total.')
  return { ...roll, ...parseDiceFormula(spec.formula), dice: [], mode: 'manual', total, source: 'manual' }
}

const text = z.string()
const whole = z.int()

const rollSchema: z.ZodType<CharacterRoll> = z.object({
  id: text,
  seq: whole,
  at: z.number(),
  characterId: text,
  character: text,
  actor: text,
  label: text,
  formula: text,
  count: whole,
  sides: whole,
  modifier: whole,
  dice: z.array(whole),
  mode: z.enum(['normal', 'advantage', 'disadvantage', 'manual']),
  total: whole,
  source: z.enum(['device', 'server', 'manual']),
})
const isRoll = remembered((record: object) => rollSchema.safeParse(record).success)

/** A character's rolls as its purse keeps them, oldest first. No check of the campaign looks into them. */
export function rollsOf({ rolls }: Pick<Purse, 'rolls'>): CharacterRoll[] {
  return listIn(rolls, 'rolls').filter(isRoll) as unknown as CharacterRoll[]
}

/** What two devices rolled for one character, in the order in which it happened. */
export function joinedRolls(...purses: readonly Pick<Purse, 'rolls'>[]): CharacterRoll[] {
  const rolls = firstOfEach(purses.flatMap(rollsOf), 'id')
  return rolls.toSorted((a, b) => a.at - b.at).map((roll, index) => ({ ...roll, seq: index + 1 }))
}

/** How many rolls a log gives at a time. */
export const rollPageLength = 50

/** The newest rolls of a log before a certain one, the newest first. */
export function rollLogPage<Roll extends { seq: number }>(log: readonly Roll[], before = Infinity) {
  const older = log.filter(({ seq }) => seq < before)
  return { rolls: older.slice(-rollPageLength).toReversed(), more: older.length > rollPageLength }
}
