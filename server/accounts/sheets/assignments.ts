import { randomUUID } from 'node:crypto'
import { type Kysely, sql, type Transaction } from 'kysely'
import type { CharacterImport, ImportStatus, SheetInput } from '#contract/accounts/sheets.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import { profileImport, profileRelease } from '#model/commands/characters/account-profile.ts'
import { unlinkFirst } from '#model/rules/characters/character-control.ts'
import { changedElsewhere } from '#model/rules/characters/merge-sheet.ts'
import { controlledCharacter } from '#model/rules/characters/save-character.ts'
import { runCommand } from '../../campaign-work.ts'
import { assertSpace, firstThatFit, forgetOldest } from '../../database/growth.ts'
import type { Schema } from '../../database/schema.ts'
import { HttpRefusal } from '../../http-refusal.ts'
import { accountSeat, assignedPurse, findAccountSeat, refuseCampaign } from '../../rooms/account-seat.ts'
import { refuseClosed } from '../../rooms/admit-seat.ts'
import { assignedSheet } from '../../rooms/assigned-sheets.ts'
import type { Room, Seat } from '../../rooms/room.ts'
import type { RoomService } from '../../rooms/room-service.ts'
import { actorOf, assertDm, seated } from '../../rooms/seats.ts'
import type { Account } from '../read-account.ts'
import {
  changeMadeBy,
  lockedCharacter,
  readSheet,
  type StoredCharacter,
  storedCharacter,
  writeCharacter,
} from './stored-characters.ts'

/*
 * An account's character plays in one campaign at a time. There it is the campaign's character: the DM lets it in, and
 * money and items stay as they are.
 */

const seatGone = 'This player no longer plays that campaign character. Deny this request.'

/**
 * Lets a change that leaves the campaign alone be written all the same: with the very same room it would be taken back.
 * The new revision tells every seat how many requests wait now.
 */
const unchanged = (room: Room): Room => ({ ...room })

/** The seat of an account in a room that a change holds. */
function ownSeat(room: Room, userId: string): Seat | undefined {
  return room.closed ? undefined : seated(room).find((seat) => seat.userId === userId)
}

export async function assignCharacter(
  service: RoomService,
  account: Account,
  input: SheetInput<'assign'>,
): Promise<{ pending?: true }> {
  const asked = await service.db
    .selectFrom('characterImport')
    .innerJoin('room', 'room.code', 'characterImport.code')
    .select('room.code')
    .where('characterId', '=', input.id)
    .where('status', '=', 'pending')
    .where('room.code', '!=', input.code)
    .where('room.closed', '=', 0)
    .execute()
  const answer = await assign(service, account, input)
  // What was asked of them is withdrawn now. If one is too busy to hear of it, its next change tells.
  await Promise.allSettled(asked.map(({ code }) => service.rooms.change(code, unchanged)))
  return answer
}

async function assign(
  service: RoomService,
  account: Account,
  input: SheetInput<'assign'>,
): Promise<{ pending?: true }> {
  const { db } = service
  const { id, code, requestKey } = input
  const character = await storedCharacter(db, account.id, id)
  const asked = await db
    .selectFrom('characterImport')
    .select('status')
    .where('characterId', '=', id)
    .where('requestKey', '=', requestKey)
    .executeTakeFirst()
  if (asked) return asked.status === 'pending' ? { pending: true } : {}
  if (await changeMadeBy(db, id, requestKey)) return {}
  if (!code) {
    await freeCharacter(service, account, character, input)
    return {}
  }
  const { seat } = await accountSeat(service, account.id, code)
  if (seat.role === 'player') {
    await askDm(service, account, input)
    return { pending: true }
  }
  await service.rooms.change(code, async (room, transaction) => {
    const dm = ownSeat(room, account.id)
    must(dm?.role === 'dm', changedElsewhere)
    const held = await lockedCharacter(transaction, account.id, id)
    if (await changeMadeBy(transaction, id, requestKey)) return room
    assertFree(held, input.revision)
    controlledCharacter(room.table, actorOf(room, dm), input.purseId)
    return bringIn(transaction, { room, dm, character: held, purseId: input.purseId, requestKey })
  })
  return {}
}

function assertFree({ revision, code }: StoredCharacter, known: number): void {
  must(revision === known, changedElsewhere)
  must(!code, 'A character belongs to one campaign at a time. Choose Standalone character and save first.')
}

/** Notes a player's wish; the DM decides. A character waits for one campaign at a time. */
async function askDm(service: RoomService, { id: userId }: Account, input: SheetInput<'assign'>): Promise<void> {
  const { id, code, purseId, requestKey } = input
  await service.rooms.change(code, async (room, transaction) => {
    const seat = ownSeat(room, userId) ?? refuseCampaign()
    const { sheetRevision: targetRevision = 0 } = controlledCharacter(room.table, actorOf(room, seat), purseId)
    const held = await lockedCharacter(transaction, userId, id)
    assertFree(held, input.revision)
    await assertUnlinked(transaction, room, purseId)
    await withdrawRequests(transaction, id)
    await assertSpace(transaction, 'characterImport', { code, status: 'pending' })
    const request = { id: randomUUID(), characterId: id, requestKey, code, purseId, targetRevision }
    await transaction
      .insertInto('characterImport')
      .values({ ...request, status: 'pending', createdAt: Date.now() })
      // The same request may be under way twice.
      .onConflict((conflict) => conflict.columns(['characterId', 'requestKey']).doUpdateSet({ status: 'pending' }))
      .execute()
    await forgetOldest(transaction, 'characterImport', { characterId: id })
    return unchanged(room)
  })
}

function withdrawRequests(transaction: Transaction<Schema>, characterId: string) {
  return transaction
    .updateTable('characterImport')
    .set({ status: 'withdrawn' })
    .where('characterId', '=', characterId)
    .where('status', '=', 'pending')
    .execute()
}

/** Refuses a campaign's character that plays somebody's already. */
async function assertUnlinked(db: Kysely<Schema>, room: Room, purseId: string): Promise<void> {
  const { profileId } = findById(room.table.purses, purseId) ?? {}
  if (profileId === undefined) return
  const linked = await db
    .selectFrom('accountCharacter')
    .select(['id', 'userId', 'purseId'])
    .where('id', '=', profileId)
    .where('code', '=', room.code)
    .executeTakeFirst()
  must(!linked || !assignedPurse(room, linked), unlinkFirst)
}

interface Arrival {
  room: Room
  dm: Seat
  character: StoredCharacter
  purseId: string
  requestKey: string
}

/** Gives the campaign's character the sheet, and ties both together, in one transaction. */
async function bringIn(transaction: Transaction<Schema>, arrival: Arrival): Promise<Room> {
  const { room, dm, character, purseId, requestKey } = arrival
  await assertUnlinked(transaction, room, purseId)
  await withdrawRequests(transaction, character.id)
  await writeCharacter(transaction, character, requestKey, { code: room.code, purseId })
  const command = { id: randomUUID(), kind: profileImport.kind, purseId, profileId: character.id }
  const sheet = readSheet(character)
  return {
    ...room,
    table: runCommand(room.table, actorOf(room, dm), profileImport, { ...command, sheet }),
    playedSince: 1,
  }
}

/** The character goes on with the sheet that it had in the campaign; a wish that still waits is taken back. */
async function freeCharacter(
  service: RoomService,
  { id: userId }: Account,
  { id, code }: StoredCharacter,
  { requestKey, revision }: SheetInput<'assign'>,
): Promise<void> {
  const free = async (transaction: Transaction<Schema>, room?: Room): Promise<boolean> => {
    const held = await lockedCharacter(transaction, userId, id)
    if (await changeMadeBy(transaction, id, requestKey)) return false
    must(held.revision === revision && held.code === code, changedElsewhere)
    await withdrawRequests(transaction, id)
    const purse = room && assignedPurse(room, held)
    const sheet = purse && assignedSheet(room.table, purse, held.sheet)
    await writeCharacter(transaction, held, requestKey, { code: '', purseId: '', ...sheet })
    return purse !== undefined
  }
  const seat = code ? await findAccountSeat(service, userId, code) : undefined
  if (!seat) {
    await service.db.transaction().execute((transaction) => free(transaction))
    return
  }
  await service.rooms.change(code, async (room, transaction) => {
    const isTied = await free(transaction, room)
    const dm = seated(room).find(({ role }) => role === 'dm')
    if (!isTied || !dm) return unchanged(room)
    const command = { id: randomUUID(), kind: profileRelease.kind, profileId: id }
    return { ...room, table: runCommand(room.table, actorOf(room, dm), profileRelease, command) }
  })
}

/** How many decided requests are told of. */
const mostDecided = 20

/** So much of the characters that wait is told at once: the next ones follow when the first are decided. */
const mostWaitingBytes = 4_000_000

/** The DM sees what everybody asks for, a player the own requests. */
export async function readImports(
  service: RoomService,
  { id: userId }: Account,
  code: string,
): Promise<CharacterImport[]> {
  const { seat } = await accountSeat(service, userId, code)
  const all = service.db
    .selectFrom('characterImport')
    .innerJoin('accountCharacter', 'accountCharacter.id', 'characterImport.characterId')
    .select(['characterImport.id', 'characterImport.purseId', 'characterImport.targetRevision'])
    .select(['accountCharacter.name', 'accountCharacter.revision'])
    .where('characterImport.code', '=', code)
  const shown = seat.role === 'dm' ? all : all.where('accountCharacter.userId', '=', userId)
  const pending = shown
    .where('characterImport.status', '=', 'pending')
    .orderBy('characterImport.createdAt')
    .orderBy('characterImport.id')
  const sizes = await pending.select(sql<number>`octet_length("sheet")`.as('bytes')).execute()
  const waiting = await pending
    .select('accountCharacter.sheet')
    .limit(firstThatFit(sizes, mostWaitingBytes).length)
    .execute()
  const decided = await shown
    .select('characterImport.status')
    .where('characterImport.status', '!=', 'pending')
    .orderBy('characterImport.createdAt', 'desc')
    .limit(mostDecided)
    .execute()
  return [
    ...waiting.map((row) => ({
      // Whoever decides has seen the character as it was at this revision.
      id: `${row.id}.${row.revision}`,
      status: 'pending' as const,
      purse_id: row.purseId,
      body: readSheet(row),
      target_revision: row.targetRevision,
    })),
    ...decided.map(({ id, purseId, name, status }) => ({
      id,
      status: status as Exclude<ImportStatus, 'pending'>,
      purse_id: purseId,
      body: { name },
    })),
  ]
}

/** The DM's answer to a player's wish. What was decided so already stays as it is. */
export async function reviewImport(
  service: RoomService,
  { id: userId }: Account,
  { id: shown, decision }: SheetInput<'review'>,
): Promise<void> {
  const [id = '', seenRevision] = shown.split('.')
  const find = (db: Kysely<Schema>) =>
    db
      .selectFrom('characterImport')
      .innerJoin('accountCharacter', 'accountCharacter.id', 'characterImport.characterId')
      .selectAll('characterImport')
      .select('accountCharacter.userId')
      .where('characterImport.id', '=', id)
      .executeTakeFirst()
  const found = await find(service.db)
  const own = found && (await findAccountSeat(service, userId, found.code))
  if (!found || !own) throw new HttpRefusal(404, 'This request is gone. Refresh the import requests.')
  assertDm(own.seat)
  await service.rooms.change(found.code, async (room, transaction) => {
    const dm = ownSeat(room, userId) ?? refuseClosed()
    assertDm(dm)
    const character = await lockedCharacter(transaction, found.userId, found.characterId)
    const request = await find(transaction)
    if (!request || request.status === decision) return room
    must(request.status === 'pending', 'This request was decided before. Refresh the import requests.')
    const decide = () =>
      transaction.updateTable('characterImport').set({ status: decision }).where('id', '=', id).execute()
    if (decision === 'denied') {
      await decide()
      return unchanged(room)
    }
    const { purseId, targetRevision } = request
    must(
      String(character.revision) === seenRevision,
      'The player changed this character meanwhile. Refresh the import requests and look at it again.',
    )
    const player = ownSeat(room, request.userId)
    must(player && (player.role === 'dm' || player.purseId === purseId), seatGone)
    must(
      (findById(room.table.purses, purseId)?.sheetRevision ?? 0) === targetRevision,
      'This character changed since submission. Deny this request and ask for a fresh import.',
    )
    await decide()
    return bringIn(transaction, { room, dm, character, purseId, requestKey: request.requestKey })
  })
}
