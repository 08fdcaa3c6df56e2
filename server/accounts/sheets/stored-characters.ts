import { randomUUID } from 'node:crypto'
import type { Kysely, Selectable, Transaction } from 'kysely'
import type { SheetInput } from '#contract/accounts/sheets.ts'
import { isShowable } from '#model/base/picture-size.ts'
import { must, parseOrRefuse } from '#model/base/refusal.ts'
import type { CharacterRoll, RollLogPage, RollRequest } from '#model/records/characters/character-roll.ts'
import { type CharacterSheet, characterSheetSchema } from '#model/records/characters/character-sheet.ts'
import { rollForCharacter, rollPageLength } from '#model/rules/characters/character-rolls.ts'
import { changedElsewhere, mergeSheet, newItemId } from '#model/rules/characters/merge-sheet.ts'
import { assertSpace, forgetOldest } from '../../database/growth.ts'
import type { Schema } from '../../database/schema.ts'
import { HttpRefusal } from '../../http-refusal.ts'
import { random32 } from '../../rooms/character-rolls.ts'
import { lockAccount } from '../../rooms/memberships.ts'
import { readRoll } from '../../rooms/roll-log.ts'
import type { Account } from '../read-account.ts'
import { requestedId } from '../requested-id.ts'

/*
 * Characters that an account keeps outside of campaigns. Each has one revision: a change that began from an older one is
 * refused, and a repeated request changes nothing more.
 */

export type StoredCharacter = Selectable<Schema['accountCharacter']>

/** A picture and a book of spells fit in; without a limit, one account could fill the server's disk. */
const longestSheet = 1_500_000

/** `kept`: the picture that is there already, which keeps nobody from saving the rest. */
function writtenSheet(sheet: CharacterSheet, kept = ''): { name: string; sheet: string } {
  must(sheet.portrait === kept || isShowable(sheet.portrait), 'This picture is too large.')
  const text = JSON.stringify(sheet)
  must(text.length <= longestSheet, 'This character sheet is too large to keep. Shorten its texts or its portrait.')
  return { name: sheet.name, sheet: text }
}

/** Unknown ids and those of others get the same answer. */
export function refuseSheet(): never {
  throw new HttpRefusal(404, 'This character is neither in your account nor in your campaigns. Refresh the list.')
}

export async function storedCharacter(db: Kysely<Schema>, userId: string, id: string): Promise<StoredCharacter> {
  const found = await db
    .selectFrom('accountCharacter')
    .selectAll()
    .where('id', '=', id)
    .where('userId', '=', userId)
    .executeTakeFirst()
  return found ?? refuseSheet()
}

/** The same, held until the transaction ends: two changes at once come one after the other. */
export async function lockedCharacter(
  transaction: Transaction<Schema>,
  userId: string,
  id: string,
): Promise<StoredCharacter> {
  const found = await transaction
    .updateTable('accountCharacter')
    .set((value) => ({ rolls: value.ref('rolls') }))
    .where('id', '=', id)
    .where('userId', '=', userId)
    .returningAll()
    .executeTakeFirst()
  return found ?? refuseSheet()
}

/** Items that came with a new character get the ids by which later saves know them. */
export function readSheet({ id, sheet }: Pick<StoredCharacter, 'id' | 'sheet'>): CharacterSheet {
  const stored = JSON.parse(sheet) as CharacterSheet
  const equipment = stored.equipment.map((line, index) => ({ ...line, id: line.id ?? newItemId(id, index) }))
  return { ...stored, equipment }
}

/** A new character, or the one that the same request made before. */
export async function createCharacter(
  db: Kysely<Schema>,
  { id: userId }: Account,
  { sheet, requestKey }: SheetInput<'save'>,
): Promise<StoredCharacter> {
  const id = requestedId(userId, requestKey)
  return db.transaction().execute(async (transaction) => {
    // Many at once can't slip past the limit.
    await lockAccount(transaction, userId)
    const owned = transaction.selectFrom('accountCharacter').where('userId', '=', userId)
    const known = await owned.selectAll().where('id', '=', id).executeTakeFirst()
    if (known) return known
    await assertSpace(transaction, 'accountCharacter', { userId })
    const empty = { revision: 0, code: '', purseId: '', rolls: 0, createdAt: Date.now() }
    const character = { id, userId, ...empty, ...writtenSheet(sheet) }
    await transaction.insertInto('accountCharacter').values(character).execute()
    return character
  })
}

/** Saves a character that plays in no campaign; gives its new revision. */
export function saveCharacterSheet(
  db: Kysely<Schema>,
  { id: userId }: Account,
  { id = '', sheet, before, revision, requestKey = randomUUID() }: SheetInput<'save'>,
): Promise<number> {
  return db.transaction().execute(async (transaction) => {
    const stored = await lockedCharacter(transaction, userId, id)
    const done = await changeMadeBy(transaction, id, requestKey)
    if (done) return done.revision
    must((before || stored.revision === revision) && !stored.code, changedElsewhere)
    const merged = before ? mergeSheet(readSheet(stored), { before, sheet, changeId: requestKey }) : sheet
    const saved = parseOrRefuse(characterSheetSchema, merged)
    return writeCharacter(transaction, stored, requestKey, writtenSheet(saved, readSheet(stored).portrait))
  })
}

/** What a request has done already, if its answer was lost. */
export function changeMadeBy(
  db: Kysely<Schema>,
  characterId: string,
  requestKey: string,
): Promise<{ revision: number } | undefined> {
  return db
    .selectFrom('accountChange')
    .select('revision')
    .where('characterId', '=', characterId)
    .where('requestKey', '=', requestKey)
    .executeTakeFirst()
}

/** Changes a locked character; gives its new revision. */
export async function writeCharacter(
  transaction: Transaction<Schema>,
  { id, revision }: Pick<StoredCharacter, 'id' | 'revision'>,
  requestKey: string,
  changes: Partial<Pick<StoredCharacter, 'name' | 'sheet' | 'code' | 'purseId'>>,
): Promise<number> {
  const next = revision + 1
  await transaction
    .updateTable('accountCharacter')
    .set({ ...changes, revision: next })
    .where('id', '=', id)
    .execute()
  await transaction.insertInto('accountChange').values({ characterId: id, requestKey, revision: next }).execute()
  await forgetOldest(transaction, 'accountChange', { characterId: id })
  return next
}

/** Rolls for a character that plays in no campaign. Only its owner sees the log. */
export function rollPrivately(
  db: Kysely<Schema>,
  { id: userId, name }: Account,
  id: string,
  request: RollRequest,
): Promise<CharacterRoll> {
  return db.transaction().execute(async (transaction) => {
    const character = await lockedCharacter(transaction, userId, id)
    const known = await transaction
      .selectFrom('accountRoll')
      .select(['roll', 'seq'])
      .where('characterId', '=', id)
      .where('requestKey', '=', request.requestKey)
      .executeTakeFirst()
    if (known) return readRoll(known)
    must(!character.code, 'Reload your character before rolling.')
    const rolled = rollForCharacter(request, {
      purse: { id, sheetRevision: character.revision },
      sheet: readSheet(character),
      actor: name,
      source: 'server',
      manualAllowed: true,
      random: random32,
    })
    const seq = character.rolls + 1
    const roll = { ...rolled, at: Date.now() }
    await transaction
      .insertInto('accountRoll')
      .values({ characterId: id, seq, requestKey: request.requestKey, roll: JSON.stringify(roll) })
      .execute()
    await forgetOldest(transaction, 'accountRoll', { characterId: id })
    await transaction.updateTable('accountCharacter').set({ rolls: seq }).where('id', '=', id).execute()
    return { ...roll, seq }
  })
}

export async function readPrivateLog(
  db: Kysely<Schema>,
  characterId: string,
  before: number | undefined,
): Promise<RollLogPage> {
  const log = db.selectFrom('accountRoll').select(['roll', 'seq']).where('characterId', '=', characterId)
  const rows = await (before === undefined ? log : log.where('seq', '<', before))
    .orderBy('seq', 'desc')
    .limit(rollPageLength + 1)
    .execute()
  return { rolls: rows.slice(0, rollPageLength).map(readRoll), more: rows.length > rollPageLength }
}
