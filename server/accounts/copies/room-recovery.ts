import { randomUUID } from 'node:crypto'
import type { Kysely, Transaction } from 'kysely'
import type { ImportStatus } from '#contract/accounts/sheets.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterRoll } from '#model/records/characters/character-roll.ts'
import { type RoomEncounter, withEncounterIds } from '#model/rules/encounters/room-encounter.ts'
import type { Schema } from '../../database/schema.ts'
import { addRolls, lockRollCount } from '../../rooms/character-rolls.ts'
import { draftOf } from '../../rooms/drafts.ts'
import { readAllEncounters, writeEncounters } from '../../rooms/kept-encounters.ts'
import type { Seat } from '../../rooms/room.ts'
import { readRoll } from '../../rooms/roll-log.ts'
import type { StoredRoom } from '../../rooms/store/stored-room.ts'
import { keepAside, readUnsentTurns, type UnsentTurn } from '../../rooms/unsent-turns.ts'

/** What a room keeps beside its campaign, for the copy that is left of it when it is deleted. */
export interface RoomRecovery {
  campaignName: string
  /** Earlier copies don't tell it. */
  live?: Schema['room']['live']
  manualRolls: Schema['room']['manualRolls']
  encounters: RoomEncounter[]
  /** The oldest first. */
  rolls: CharacterRoll[]
  importProposals: { status: ImportStatus; purseId: string; createdAt: number; name: string; sheet?: unknown }[]
  accountLinks: { purseId: string; name: string; profileId: string }[]
  /** What the DM did in a turn that never reached the campaign. */
  staged: { takenAt: number; commands: readonly unknown[] }[]
}

export async function readRecovery(
  db: Kysely<Schema>,
  { room, seat }: { room: StoredRoom; seat: Seat },
): Promise<RoomRecovery> {
  const { code, campaignName, live, manualRolls, table } = room
  const rolls = await db
    .selectFrom('characterRoll')
    .select(['seq', 'roll'])
    .where('code', '=', code)
    .orderBy('seq')
    .execute()
  const imports = await db
    .selectFrom('characterImport')
    .innerJoin('accountCharacter', 'accountCharacter.id', 'characterImport.characterId')
    .select(['status', 'characterImport.purseId', 'characterImport.createdAt', 'name', 'sheet'])
    .where('characterImport.code', '=', code)
    .orderBy('characterImport.createdAt')
    .execute()
  const unsent = await allUnsentTurns(db, seat)
  const draft = draftOf(room, seat)
  return {
    campaignName,
    live,
    manualRolls,
    encounters: await readAllEncounters(db, code),
    rolls: rolls.map(readRoll),
    // As long as it waits, the DM sees the whole character.
    importProposals: imports.map(({ sheet, ...proposal }) => ({
      ...proposal,
      ...(proposal.status === 'pending' && { sheet: JSON.parse(sheet) as unknown }),
    })),
    accountLinks: table.purses.flatMap(({ id, name, profileId }) =>
      profileId === undefined ? [] : { purseId: id, name, profileId },
    ),
    staged: [
      ...unsent.map(({ takenAt, commands }) => ({ takenAt, commands })),
      ...(draft.length > 0 ? [{ takenAt: Date.now(), commands: draft }] : []),
    ],
  }
}

async function allUnsentTurns(db: Kysely<Schema>, { id }: Seat): Promise<UnsentTurn[]> {
  let page = await readUnsentTurns(db, { 'seat.id': id })
  const all = page.turns
  while (page.next !== undefined) {
    page = await readUnsentTurns(db, { 'seat.id': id }, page.next)
    all.push(...page.turns)
  }
  return all
}

/** Tells one state of a room's rolls and encounters from another: the room's revision doesn't count them. */
function playMark(rolls: number, encounters: readonly Pick<RoomEncounter, 'id' | 'revision' | 'updatedAt'>[]): string {
  // Rolls in an encounter leave its revision, and set its time.
  const marks = encounters.map(({ id, revision, updatedAt }) => `${id} ${revision} ${updatedAt}`)
  return [rolls, ...marks.toSorted()].join()
}

export function copiedPlayMark({ rolls, encounters }: RoomRecovery): string {
  return playMark(rolls.at(-1)?.seq ?? 0, encounters)
}

/** The mark of what the room has now. Until the transaction ends, nobody rolls there or changes an encounter. */
export async function lockedPlayMark(transaction: Transaction<Schema>, code: string): Promise<string> {
  const encounters = await transaction
    .updateTable('encounter')
    .set((value) => ({ revision: value.ref('revision') }))
    .where('code', '=', code)
    .returning(['id', 'revision', 'updatedAt'])
    .execute()
  return playMark(await lockRollCount(transaction, code), encounters)
}

/**
 * The campaign for a new room: its encounters have new ids there, since the same copy may become several rooms, and no
 * character plays somebody's account character any more.
 */
export function renewed(
  table: CampaignTable,
  { encounters }: RoomRecovery,
): { table: CampaignTable; encounterIds: ReadonlyMap<string, string> } {
  const encounterIds = new Map(encounters.map(({ id }) => [id, randomUUID() as string]))
  const purses = table.purses.map(({ profileId: _, ...purse }) => purse)
  return { table: { ...withEncounterIds(table, encounterIds), purses }, encounterIds }
}

/** Gives a new room what the earlier one kept beside its campaign. */
export async function restoreRecovery(
  transaction: Transaction<Schema>,
  dm: Seat,
  { recovery, encounterIds }: { recovery: RoomRecovery; encounterIds: ReadonlyMap<string, string> },
): Promise<void> {
  const { encounters, rolls, importProposals, accountLinks, staged } = recovery
  await addRolls(transaction, dm, rolls)
  const renamed = encounters.map((each) => ({ ...each, id: encounterIds.get(each.id) ?? randomUUID() }))
  await writeEncounters(transaction, dm.code, renamed)
  // Nobody plays here yet whom these could concern: the DM can read them.
  const records = [
    ...importProposals.map((proposal) => ({ kind: 'import-proposal', ...proposal })),
    ...accountLinks.map((link) => ({ kind: 'account-link', ...link })),
  ]
  const unsent = [...staged, ...(records.length > 0 ? [{ takenAt: Date.now(), commands: records }] : [])]
  for (const { takenAt, commands } of unsent) await keepAside(transaction, dm, commands, takenAt)
}
