import { sameCanonical } from '../../base/canonical-json.ts'
import { must, parseOrRefuse, refuse } from '../../base/refusal.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import {
  type AbilityKey,
  abilityKeys,
  abilityModifier,
  byAbility,
  isSkillName,
  skillAbilities,
} from '../../records/characters/abilities.ts'
import {
  type CharacterSheet,
  characterSheetSchema,
  type TrainingEntry,
} from '../../records/characters/character-sheet.ts'
import { type ImportedSheet, type SheetReading, sheetTextFields } from '../../records/characters/imported-sheet.ts'
import { fieldsInReading } from '../sheet-import/fields-in-reading.ts'
import { notesWith } from '../sheet-import/notes-with.ts'
import { boundedIntegerText, sheetFromReading } from '../sheet-import/sheet-from-reading.ts'
import { characterSheetView, importedSheetOf, sheetWithoutPossessions } from './character-sheet-view.ts'
import { mayEditSheetField } from './may-edit-sheet-field.ts'
import { controlledCharacter } from './save-character.ts'
import { assertSheetUnlocked } from './sheet-locks.ts'
import { entryWithBonus, trainedBonus } from './trained-bonus.ts'

const changedElsewhere = 'This character changed elsewhere. Reload before editing.'

/** A text of the imported sheet, and the fields of the structured one that follow it. */
const followers: readonly (readonly [source: keyof SheetReading, fields: readonly (keyof CharacterSheet)[]])[] = [
  ['name', ['name']],
  ['race', ['species']],
  ['classLevel', ['classes']],
  ['background', ['background']],
  ['features', ['features']],
  ['speed', ['speed']],
  ['hitDice', ['hitDice']],
]

/** The same for numbers. What stands for a text that isn't understood, or was left out, is no reason to forget them. */
const numberFollowers: typeof followers = [
  ['classLevel', ['level']],
  ['proficiency', ['proficiency']],
  ['initiative', ['initiative']],
  ['armorClass', ['ac']],
  ['hitPoints', ['hp', 'maxHp', 'tempHp']],
]

/** Texts that a sheet keeps among its notes. */
const notedTexts = ['attacks', 'equipment', 'spells', 'proficiencies', 'other'] as const

/** An imported sheet on its way into the character's own. */
interface Taking {
  sent: SheetReading
  /** As its sender had it. */
  before: SheetReading | undefined
  /** What counts as having been there before. */
  baseline: SheetReading | undefined
  current: CharacterSheet
  /** What `sent` and `before` amount to. */
  incoming: CharacterSheet
  old: CharacterSheet | undefined
  /** The sheet under change. */
  next: CharacterSheet
}

/** Takes over what changed in a character's imported sheet, and leaves alone what was changed elsewhere meanwhile. */
export function saveImportedSheet(
  table: CampaignTable,
  draft: TableDraft,
  actor: Actor,
  form: ImportedSheet,
  before: ImportedSheet | undefined,
): void {
  const purse = controlledCharacter(table, actor, form.purseId)
  must(actor.role !== 'dm' || !purse.sheetReadOnlyForDm, 'Only the profile owner can edit this character sheet.')
  must(!before || before.purseId === purse.id, 'Invalid character baseline.')
  const stored = importedSheetOf(table, purse.id)
  const sent = before && stored ? withFilledMeanwhile(form, before, stored) : form
  const locked = (field: keyof CharacterSheet) => actor.role !== 'dm' && !mayEditSheetField(purse, field)
  must(
    !locked('level') || sent.experience.trim() === (stored?.experience ?? '').trim(),
    'Only the DM can award XP or milestones. Ask the DM to change Experience.',
  )

  // What is stored counts, where there is any: a client can't pass a change off as having been there before.
  const baseline = stored ?? before
  const current = sheetWithoutPossessions(characterSheetView(purse, [], stored))
  const incoming = sheetFromReading(sent, sent.name || purse.name)
  const old = before && sheetFromReading(before, before.name || purse.name)
  const next = structuredCopy(current)
  const taking: Taking = { sent, before, baseline, current, incoming, old, next }
  const isChanged = (source: keyof SheetReading) => !sameCanonical(baseline?.[source] ?? '', sent[source])
  const take = <F extends keyof CharacterSheet>(field: F) => {
    must(!old || sameCanonical(current[field], old[field]), changedElsewhere)
    next[field] = incoming[field]
  }

  for (const [source, fields] of followers) if (isChanged(source)) for (const field of fields) take(field)
  const understood = new Set(fieldsInReading(sent))
  for (const [source, fields] of numberFollowers)
    if (isChanged(source)) for (const field of fields) if (understood.has(field)) take(field)
  // What is trained builds on the scores.
  for (const ability of abilityKeys)
    if (understood.has(`scores.${ability}`)) takeScore(taking, ability, locked('scores'))
  for (const ability of abilityKeys) if (understood.has(`saves.${ability}`)) takeSave(taking, ability)
  if (isChanged('skills')) takeSkills(taking)

  if ((['traits', 'ideals', 'bonds', 'flaws'] as const).some(isChanged)) take('description')
  if (isChanged('attacks') && incoming.attacks.length > 0) take('attacks')
  if (isChanged('spells') && incoming.spells.length > 0) take('spells')
  if (isChanged('features') && incoming.resources.length > 0) take('resources')
  for (const source of notedTexts) if (isChanged(source)) next.notes = notesWith(next.notes, sent[source])
  assertSheetUnlocked(purse, actor, current, next)

  const saved =
    draft.purses.find((candidate) => candidate.id === purse.id) ?? refuse('You do not control this character.')
  saved.sheet = parseOrRefuse(characterSheetSchema, next)
  if (next.name !== current.name) saved.name = next.name
  saved.sheetRevision = (purse.sheetRevision ?? 0) + 1
  draft.sheets = [...table.sheets.filter((sheet) => sheet.purseId !== purse.id), sent]
}

/** What a form found blank and left blank says nothing about what was filled in since, such as by the field before it. */
function withFilledMeanwhile(sent: ImportedSheet, before: ImportedSheet, stored: ImportedSheet): ImportedSheet {
  const latest = (read: (sheet: ImportedSheet) => string) => read(sent) || (read(before) ? '' : read(stored))
  return {
    ...sent,
    ...Object.fromEntries(sheetTextFields.map((field) => [field, latest((sheet) => sheet[field])])),
    abilities: byAbility((key) => ({
      score: latest(({ abilities }) => abilities[key].score),
      modifier: latest(({ abilities }) => abilities[key].modifier),
    })),
    saves: byAbility((key) => latest(({ saves }) => saves[key])),
  }
}

function takeScore(taking: Taking, ability: AbilityKey, isLocked: boolean): void {
  const { sent, baseline, current, incoming, old, next } = taking
  if (baseline?.abilities[ability].score === sent.abilities[ability].score) return
  must(!isLocked || incoming.scores[ability] === current.scores[ability], 'Ask the DM to change ability scores.')
  must(!old || old.scores[ability] === current.scores[ability], changedElsewhere)
  next.scores[ability] = incoming.scores[ability]
  if (baseline) keepToldBonuses(next, current, baseline, ability)
}

function takeSave({ sent, baseline, current, incoming, old, next }: Taking, ability: AbilityKey): void {
  if (baseline?.saves[ability] === sent.saves[ability]) return
  const shown = (sheet: CharacterSheet) => trainedBonus(sheet, sheet.saves[ability], ability)
  must(!old || shown(old) === shown(current), changedElsewhere)
  next.saves[ability] = entryWithBonus(next, next.saves[ability], ability, shown(incoming))
}

/** A bonus that came without its ability's score was whole already: the score only explains a part of it. */
function keepToldBonuses(
  next: CharacterSheet,
  current: CharacterSheet,
  baseline: SheetReading,
  ability: AbilityKey,
): void {
  const told = new Set(fieldsInReading(baseline))
  if (told.has(`scores.${ability}`)) return
  const keep = (entry: TrainingEntry) => entryWithBonus(next, entry, ability, trainedBonus(current, entry, ability))
  if (told.has(`saves.${ability}`)) next.saves[ability] = keep(current.saves[ability])
  for (const [skill, entry] of Object.entries(current.skills))
    if (isSkillName(skill) && skillAbilities[skill] === ability && told.has(`skills.${skill}`))
      next.skills[skill] = keep(entry)
  if (ability === 'dex' && told.has('initiative'))
    next.initiative += abilityModifier(current.scores.dex) - abilityModifier(next.scores.dex)
}

/** Skills are imported by their whole bonus; the rank stays, and what it doesn't explain becomes the extra. */
function takeSkills({ sent, before, baseline, current, next }: Taking): void {
  for (const { name, bonus: text } of sent.skills) {
    const bonus = boundedIntegerText(text, -100, 100)
    const known = baseline?.skills.find((skill) => skill.name === name)?.bonus
    if (!isSkillName(name) || bonus === undefined || known === text) continue
    const ability = skillAbilities[name]
    const entry = current.skills[name] ?? { rank: 0, extra: 0 }
    const seen =
      before && boundedIntegerText(before.skills.find((skill) => skill.name === name)?.bonus ?? '', -100, 100)
    must(seen === undefined || trainedBonus(current, entry, ability) === seen, changedElsewhere)
    next.skills[name] = entryWithBonus(next, entry, ability, bonus)
  }
}

function structuredCopy(sheet: CharacterSheet): CharacterSheet {
  return { ...sheet, scores: { ...sheet.scores }, saves: { ...sheet.saves }, skills: { ...sheet.skills } }
}
