/*
 * Keeps encounters in the database and applies the rules' changes to them, for an account's own
 * drafts as well as for those of campaigns it runs. Changes run in a transaction that first locks
 * the encounter's row, which also checks that the account may have it, and then refuses if the
 * campaign is closed. Saves and rolls can carry a request key, so a request sent twice takes
 * effect once. Reads take no lock and also work for closed campaigns.
 */
import { randomUUID } from 'node:crypto'
import type { Kysely } from 'kysely'
import { encounterIdIn } from '#contract/encounters/encounter-id.ts'
import type { EncounterInput } from '#contract/encounters/encounter-inputs.ts'
import type { EncounterDetail, EncounterRequests } from '#contract/encounters/encounter-requests.ts'
import { parseOrRefuse } from '#model/base/refusal.ts'
import { encounterSchema, newEncounter } from '#model/records/encounters/encounter.ts'
import type { EncounterRoll } from '#model/records/encounters/kept-encounter.ts'
import { readJournal } from '#model/records/journal/journal.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { rollPageLength } from '#model/rules/characters/character-rolls.ts'
import { campaignXpMode } from '#model/rules/characters/experience.ts'
import {
  assertCreatedBefore,
  concludeEncounter,
  rollForEncounter,
  saveEncounter,
  startEncounter,
} from '#model/rules/encounters/change-encounter.ts'
import { assertSpace, forgetOldest } from '../../database/growth.ts'
import type { Schema } from '../../database/schema.ts'
import { refuseCampaign } from '../../rooms/account-seat.ts'
import { random32 } from '../../rooms/character-rolls.ts'
import { lockAccount } from '../../rooms/memberships.ts'
import { viewOf } from '../../rooms/seat-view.ts'
import type { RoomService } from '../../rooms/room-service.ts'
import type { Account } from '../read-account.ts'
import {
  assertOpen,
  type KeptEncounter,
  keptEncounter,
  lockedEncounter,
  refuseEncounter,
  roomsRunBy,
  writeEncounter,
  writtenBody,
} from './stored-encounters.ts'

type Answer<Path extends keyof EncounterRequests> = Promise<EncounterRequests[Path]['answer']>

/** The place of what an account plans for itself, outside of campaigns. */
const personal = 'personal'

/** All encounters of an account, and where it can keep some. */
export async function listEncounters(db: Kysely<Schema>, { id: userId }: Account): Answer<'encounters'> {
  const rooms = await roomsRunBy(db, userId).execute()
  const codes = rooms.map(({ code }) => code)
  // `hasTurn` is asked of the stored text, so that the list need not load whole bodies. The
  // pattern relies on `writtenBody` storing JSON without spaces. The codes are left out when the
  // account runs no campaign, since Postgres takes no empty `in` list.
  const encounters = await db
    .selectFrom('encounter')
    .select((is) => [
      ...(['id', 'code', 'name', 'status', 'updatedAt'] as const),
      is('body', 'not like', '%"activeId":""%').as('hasTurn'),
    ])
    .where((is) => is.or([is('userId', '=', userId), ...(codes.length > 0 ? [is('code', 'in', codes)] : [])]))
    .orderBy('updatedAt', 'desc')
    .orderBy('id')
    .execute()
  // The account's own name for a campaign goes before the campaign's name. `hasTurn` is made a
  // boolean here because databases differ in what a comparison returns.
  return {
    campaigns: [
      { code: personal, name: 'My account' },
      ...rooms.map(({ code, closed, campaignName, name }) => ({
        code,
        name: name || campaignName || 'Campaign',
        ...(closed && { closed: true }),
      })),
    ],
    encounters: encounters.map(({ code, updatedAt, hasTurn, ...encounter }) => ({
      ...encounter,
      hasTurn: Boolean(hasTurn),
      code: code ?? personal,
      updated_at: updatedAt,
    })),
  }
}

/** A new encounter, or the one that the same request made before. */
export async function createKept(
  db: Kysely<Schema>,
  { id: userId }: Account,
  { code, id: given = randomUUID(), encounter = newEncounter() }: EncounterInput<'create'>,
): Promise<{ id: string }> {
  const body = parseOrRefuse(encounterSchema, encounter)
  const isOwn = code === personal
  // Worked out from the place and the given id, so a repeated request arrives at the same id and
  // finds its encounter.
  const newId = await encounterIdIn(isOwn ? userId : code, given)
  return db.transaction().execute(async (transaction) => {
    // Many at once can't slip past the limit.
    await lockAccount(transaction, userId)
    if (!isOwn) {
      const room = await roomsRunBy(transaction, userId).where('room.code', '=', code).executeTakeFirst()
      assertOpen(room ?? refuseCampaign())
    }
    // Exactly one of the two is set. `keptEncounter` relies on this to tell a draft of the account
    // from an encounter of a campaign.
    const place = isOwn ? { userId, code: null } : { userId: null, code }
    // Looks for both ids, but accepts a row just in the same place: an id in use elsewhere is not
    // given away as this account's.
    const named = transaction.selectFrom('encounter').select(['id', 'userId', 'code']).where('id', 'in', [newId, given])
    const known = (await named.execute()).find((one) => one.userId === place.userId && one.code === place.code)
    // Under the new id the kept encounter is checked against the body sent. One found under the
    // given id is answered as it is.
    if (known?.id === newId) assertCreatedBefore(await keptEncounter(transaction, userId, newId), body)
    // A device that was alone with the campaign has it under the id that it has here.
    if (known) return { id: known.id }
    const written = writtenBody(body)
    await assertSpace(transaction, 'encounter', isOwn ? { userId } : { code }, { bytes: written.body.length })
    const empty = { revision: 0, status: 'draft', award: '', updatedAt: Date.now() } as const
    await transaction
      .insertInto('encounter')
      .values({ id: newId, ...place, ...empty, ...written })
      .execute()
    return { id: newId }
  })
}

/** An encounter with all that its DM decides by: who can receive something, and how the coins can be split. */
export async function readEncounter(
  service: RoomService,
  { id: userId }: Account,
  id: string,
): Promise<EncounterDetail> {
  const { room: own, ...encounter } = await keptEncounter(service.db, userId, id)
  // An encounter outside of campaigns has no purses to receive anything and no table to split
  // coins by.
  if (!own) return { ...encounter, code: personal, purses: [] }
  const { code, revision, closed } = own
  const room = await service.rooms.read(code, revision)
  // An account without a DM's seat in this room gets the same answer as for an unknown id.
  const dm = room.seats.find((seat) => seat.role === 'dm' && seat.userId === userId) ?? refuseEncounter()
  const table = viewOf(room, dm)
  const { coinSplit, tradeEconomy, fleet, world } = table.journal
  const people = world && { characterPositions: world.characterPositions, npcs: world.npcs }
  return {
    ...encounter,
    code,
    purses: table.purses.map(({ id: purseId, name, kind, coins }) => ({ id: purseId, name, kind, coins })),
    xpMode: campaignXpMode(table),
    ...(closed && { readOnly: true }),
    splitTable: {
      purses: table.purses,
      // Who is who: maps and all the rest would be far larger.
      journal: readJournal({ coinSplit, tradeEconomy, fleet, world: people && { ...emptyWorld(), ...people } }),
    },
  }
}

/** Changes an encounter in a transaction of its own; each change makes the next revision. */
async function changeKept(
  db: Kysely<Schema>,
  { id: userId }: Account,
  id: string,
  change: (kept: KeptEncounter) => Pick<KeptEncounter, 'body' | 'status'>,
  requestKey?: string,
): Promise<{ id: string }> {
  // A throw anywhere in here undoes the whole transaction, the request key included, so a refused
  // request can be sent again with the same key.
  await db.transaction().execute(async (transaction) => {
    const kept = await lockedEncounter(transaction, userId, id)
    if (requestKey !== undefined) {
      const save = { encounterId: id, requestKey, revision: kept.revision }
      const known = transaction.selectFrom('encounterSave').select('requestKey').where('encounterId', '=', id)
      // Ends the transaction without a change, and the caller still gets the id. It stands before
      // `assertOpen`, so a repeat is answered even if the campaign was closed in the meantime.
      if (await known.where('requestKey', '=', requestKey).executeTakeFirst()) return
      await transaction.insertInto('encounterSave').values(save).execute()
      await forgetOldest(transaction, 'encounterSave', { encounterId: id })
    }
    assertOpen(kept.room)
    const { body, status } = change(kept)
    // Compares the objects themselves: a change that hands back the same body has left it alone,
    // and neither text nor name is written again.
    const written = body === kept.body ? undefined : writtenBody(body)
    if (written) {
      // No row is added, as the encounter is there already; just the length of its new text
      // counts.
      const addition = { rows: 0, bytes: written.body.length, besides: { id } }
      await assertSpace(transaction, 'encounter', kept.room ? { code: kept.room.code } : { userId }, addition)
    }
    // Moves on to the next revision even if the body stayed the same: from 1 to 2, for example.
    await writeEncounter(transaction, kept, { status, ...written })
  })
  return { id }
}

/** Takes over what the DM changed; a repeated request changes nothing more. */
export function saveKept(db: Kysely<Schema>, account: Account, { id, requestKey, ...request }: EncounterInput<'save'>) {
  // Without a key a repeat is not recognized, and `saveEncounter` judges it by its revision like
  // any other save.
  return changeKept(db, account, id, (kept) => saveEncounter(kept, request), requestKey)
}

export async function startKept(service: RoomService, account: Account, { id, revision }: EncounterInput<'seen'>) {
  // Read before the transaction begins, so the encounter is not locked while the room loads. It is
  // undefined for an account's own draft.
  const table = await campaignOf(service, account, id)
  return changeKept(service.db, account, id, (kept) => startEncounter(kept, revision, table))
}

export async function concludeKept(
  service: RoomService,
  account: Account,
  { id, revision, endedAt }: EncounterInput<'conclude'>,
) {
  const table = await campaignOf(service, account, id)
  return changeKept(service.db, account, id, (kept) => concludeEncounter(kept, revision, table, endedAt))
}

/** The shared campaign that an encounter belongs to. */
async function campaignOf({ db, rooms }: RoomService, { id: userId }: Account, id: string) {
  const { room } = await keptEncounter(db, userId, id)
  if (!room) return undefined
  return (await rooms.read(room.code, room.revision)).table
}

export async function removeKept(db: Kysely<Schema>, { id: userId }: Account, id: string): Promise<void> {
  await db.transaction().execute(async (transaction) => {
    // Must come before the deletion, which goes by the id alone: this is where strangers and
    // closed campaigns are refused.
    assertOpen((await lockedEncounter(transaction, userId, id)).room)
    await transaction.deleteFrom('encounter').where('id', '=', id).execute()
  })
}

/** Rolls for an encounter; the same request gets the same roll. */
export function rollInEncounter(
  db: Kysely<Schema>,
  { id: userId }: Account,
  { id, ...request }: EncounterInput<'roll'>,
): Answer<'encounters/roll'> {
  const { requestKey } = request
  return db.transaction().execute(async (transaction) => {
    // The lock makes a second request with the same key wait, so it finds the first one's roll
    // instead of making another.
    const kept = await lockedEncounter(transaction, userId, id)
    const rolls = transaction.selectFrom('encounterRoll').where('encounterId', '=', id)
    const known = await rolls.select(['seq', 'roll']).where('requestKey', '=', requestKey).executeTakeFirst()
    // Stands before `assertOpen`, so a roll already made can be fetched again from a closed
    // campaign.
    if (known) return readRoll(known)
    assertOpen(kept.room)
    const last = await rolls.select('seq').orderBy('seq', 'desc').limit(1).executeTakeFirst()
    // Numbers start at 1 and go on from the highest: after roll 2 comes 3. Two rolls can't get the
    // same number, as the encounter is locked.
    const seq = (last?.seq ?? 0) + 1
    const roll = { ...rollForEncounter(kept, request, random32), at: Date.now(), requestKey }
    await transaction
      .insertInto('encounterRoll')
      .values({ encounterId: id, seq, requestKey, roll: JSON.stringify(roll) })
      .execute()
    await forgetOldest(transaction, 'encounterRoll', { encounterId: id })
    // It tells which encounter was played last; what the DM typed since the last save stays current.
    await writeEncounter(transaction, kept, { revision: kept.revision })
    return { ...roll, seq }
  })
}

export async function readEncounterLog(
  db: Kysely<Schema>,
  { id: userId }: Account,
  { id, before }: EncounterInput<'log'>,
): Answer<'encounters/log'> {
  // Called for its refusal alone: the log itself is looked up by id, without asking whose it is.
  await keptEncounter(db, userId, id)
  const log = db.selectFrom('encounterRoll').select(['roll', 'seq']).where('encounterId', '=', id)
  // `before` is exclusive, so a device passes the lowest number it has to get the next older page.
  const rows = await (before === undefined ? log : log.where('seq', '<', before))
    .orderBy('seq', 'desc')
    .limit(rollPageLength + 1)
    .execute()
  // One row more than a page was asked for. If it came, there are older rolls, and it is cut off
  // here to lead the next page.
  return { rolls: rows.slice(0, rollPageLength).map(readRoll), more: rows.length > rollPageLength }
}

/**
 * The number has a column of its own and is not in the stored text, so it is put back here.
 */
function readRoll({ roll, seq }: { roll: string; seq: number }): EncounterRoll {
  return { ...(JSON.parse(roll) as Omit<EncounterRoll, 'seq'>), seq }
}
