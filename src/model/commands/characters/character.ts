import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { type CharacterSheet, characterSheetSchema } from '../../records/characters/character-sheet.ts'
import { type ImportedSheet, normalizeImportedSheet } from '../../records/characters/imported-sheet.ts'
import { id } from '../../records/fields.ts'
import { earnedText } from '../../rules/characters/experience.ts'
import { isClash, withoutElsewhere } from '../../rules/characters/merge-sheet.ts'
import { applyRest, lastRestsSchema, restMeanwhile } from '../../rules/characters/rest.ts'
import { applyCharacterCommand } from '../../rules/characters/save-character.ts'
import { saveImportedSheet } from '../../rules/characters/save-imported-sheet.ts'
import { spentText } from '../../rules/characters/sheet-changes.ts'
import { isLockFault } from '../../rules/characters/sheet-locks.ts'
import { changedFields, namedInSheet, writtenInSheet } from '../../rules/characters/written-in-sheet.ts'
import { canViewSheet, isSheetClosed } from '../../rules/party/can-view-sheet.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import { tellOwners } from '../write-news.ts'

export const character = defineCommand({
  kind: 'character',
  forPlayers: true,
  schema: z.object({
    purseId: id,
    before: characterSheetSchema,
    sheet: characterSheetSchema,
    /** Where somebody else changed the same number or name, theirs stands. */
    prefer: z.literal('theirs').optional(),
    /** What the DM has locked stays as it is. */
    leavesLocked: z.literal(true).optional(),
    /** The hit points are those of a fight, no difference: where others have changed them on the sheet, theirs stand. */
    fromFight: z.literal(true).optional(),
    /** How the character had rested, as far as the device knew: a rest meanwhile gives back what was used up before it. */
    rests: lastRestsSchema.optional(),
  }),
  describe: ({ purseId }) => `Character sheet change · ${purseId}`,
  written: ({ before, sheet }) => [writtenInSheet(before, sheet)].filter(Boolean),
  yielding(command, fault) {
    const { before, sheet, prefer, leavesLocked } = command
    const isLocked = isLockFault(fault)
    if (isLocked ? leavesLocked : (prefer ?? !isClash(fault))) return undefined
    // Of what the user took away, nothing is left.
    const left = namedInSheet(before, sheet, fault)
    const why = isLocked
      ? `The DM has locked a part of ${before.name}’s sheet. It stays as it was,`
      : `${withoutElsewhere(fault)} Theirs stands,`
    const had = isLocked ? ' Ask them to allow character editing, then enter again what you had:' : ' You had:'
    const told = `${why} and everything else you changed is kept.${left && had}`
    const yielded = isLocked ? { leavesLocked: true as const } : { prefer: 'theirs' as const }
    return { command: { ...command, ...yielded }, told, left: left || before.name }
  },
  joined(waiting, command) {
    const earlier = waiting.findLast(({ purseId }) => purseId === command.purseId)
    if (earlier?.fromFight !== command.fromFight || !earlier) return undefined
    if (![earlier, command].every(({ before, sheet }) => changedFields(before, sheet).every(isFought))) return undefined
    // Healing ends at the maximum: a hit that comes after it counts by itself.
    const isNext =
      isHit(earlier) === isHit(command) &&
      [...foughtFields, 'maxHp' as const].every((field) => earlier.sheet[field] === command.before[field])
    if (!isNext) return undefined
    const begun = Object.fromEntries(foughtFields.map((field) => [field, earlier.before[field]]))
    return { ...command, id: earlier.id, before: { ...command.before, ...begun } }
  },
  run(context, { id: changeId, purseId, before, sheet, prefer, leavesLocked, fromFight, rests }) {
    if (context.actor.role === 'player') {
      const purse = context.shownPurse(purseId)
      const isOpen = purse && (purse.control !== 'npc' || canViewSheet(context.before, purse, context.actor))
      must(isOpen, 'This character sheet is unavailable.')
    }
    const stored = findById(context.before.purses, purseId)
    if (fromFight && stored?.sheet && stored.sheet.hp !== before.hp) return nothingChanged
    const rest = rests && restMeanwhile(context.before, purseId, rests, context.now)
    const sent = [before, sheet].map((one) => (rest ? applyRest(one, rest) : one)) as [CharacterSheet, CharacterSheet]
    // Counted without a line before a fight's hit points were written, hits are those of the fight: the lower count stands.
    // Healing counts by itself, as the fight may know nothing of a potion.
    const { fought } = stored ?? {}
    const isOfFight = !fromFight && sheet.hp < before.hp && fought && context.now < fought.at
    const most = isOfFight ? fought.hp : Infinity
    const [from, to] = sent.map((one) => (one.hp > most ? { ...one, hp: most } : one)) as typeof sent
    const save = { purseId, before: from, sheet: to, changeId, prefer, leavesLocked, at: context.now }
    const [old, now] = applyCharacterCommand(context.before, context.draft, context.actor, save)
    const purse = context.find('purses', purseId)
    if (fromFight && purse?.sheet) purse.fought = { hp: purse.sheet.hp, at: context.now }
    const earned = !context.isNpc(purseId) && earnedText(stored?.sheet, purse?.sheet)
    if (earned) {
      context.writeEvent({ summary: `Experience changed: ${purse?.name} ${earned}`, purseId, earnedBy: [purseId] })
      tellOwners(context, purseId, `${purse?.name} ${earned}`, { experience: true })
    } else {
      // Whoever plays a companion reads its history, though not always its sheet.
      const spent = purse && !isSheetClosed(context.before, purse) && spentText(old, now)
      context.writeEvent({ summary: `Character sheet updated: ${purse?.name}${spent ? ` · ${spent}` : ''}`, purseId })
    }
  },
})

/** What a fight changes blow by blow. */
const foughtFields = ['hp', 'tempHp', 'deathSuccesses', 'deathFailures'] as const
const isHit = ({ before, sheet }: Record<'before' | 'sheet', CharacterSheet>) =>
  sheet.hp + sheet.tempHp < before.hp + before.tempHp
const isFought = (field: keyof CharacterSheet) => foughtFields.some((name) => name === field)

/** As texts, that is a hundred pages. */
const longestReading = 300_000

/** A sheet that came as a file, as texts. */
export const importedSheet = defineCommand({
  kind: 'sheet',
  forPlayers: true,
  schema: z.object({ sheet: z.unknown(), before: z.unknown().optional() }),
  describe: () => 'Import a character sheet',
  run(context, { sheet, before }) {
    const sent: ImportedSheet = normalizeImportedSheet(sheet) ?? refuse('Invalid character sheet.')
    must(JSON.stringify(sent).length <= longestReading, 'This character sheet is too long. Shorten its texts.')
    const baseline =
      before === undefined ? undefined : (normalizeImportedSheet(before) ?? refuse('Invalid character baseline.'))
    saveImportedSheet(context.before, context.draft, context.actor, sent, baseline)
  },
})
