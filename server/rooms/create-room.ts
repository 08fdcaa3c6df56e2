import { createHash, randomInt, randomUUID } from 'node:crypto'
import type { Transaction } from 'kysely'
import { encounterIdIn, givenEncounterId } from '#contract/encounters/encounter-id.ts'
import type { CreatedRoom } from '#contract/rooms/room-answers.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { deviceEncounterSchema } from '#model/records/encounters/kept-encounter.ts'
import { withoutReaders } from '#model/rules/journal/keep-talk.ts'
import { type RoomEncounter, withEncounterIds } from '#model/rules/encounters/room-encounter.ts'
import { validateTable } from '../campaign-work.ts'
import type { Schema } from '../database/schema.ts'
import { briefly } from '../thread-time.ts'
import type { Account } from '../accounts/read-account.ts'
import { broughtAlong } from './archives.ts'
import { moveRolls } from './character-rolls.ts'
import { seatToken } from './credentials.ts'
import { writeEncounters } from './kept-encounters.ts'
import { assertMayHost, assertSpaceForRoom, lockAccount, saveMembership } from './memberships.ts'
import type { Room, Seat } from './room.ts'
import type { RoomService } from './room-service.ts'
import { newSeat } from './seats.ts'
import { makeRoom } from './store/new-rooms.ts'

/** Without letters and digits that are taken for each other. */
const codeLetters = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
const codeLength = 8

/**
 * Puts a device's campaign online. When the answer was lost, the device sends the same campaign again and gets the same
 * room, as long as nobody used it.
 */
export async function createRoom(
  { db, hash }: RoomService,
  account: Account,
  { name, table: sent, campaignName = '', live = false, encounters: prepared = [] }: RoomInput<'create'>,
  testSetup = '',
): Promise<CreatedRoom> {
  const table = validateTable(sent) ?? refuse("This campaign isn't whole, so it can't be shared. Nothing was changed.")
  await assertSpaceForRoom(db, account.id)
  const origin = briefly(() => digest(canonicalJson(withoutTexts(table))))
  const credential = (dm: Seat, sessionId: string): CreatedRoom => ({
    code: dm.code,
    token: seatToken(hash, dm),
    seatId: dm.id,
    sessionId,
    userId: account.id,
  })
  /** Gives the room that this campaign has already, and otherwise makes sure that it may have one. */
  const findLost = async (transaction: Transaction<Schema>) => {
    await lockAccount(transaction, account.id)
    const lost = await transaction
      .selectFrom('seat')
      .innerJoin('room', 'room.code', 'seat.code')
      .selectAll('seat')
      .select('room.sessionId')
      .where('seat.userId', '=', account.id)
      .where('seat.role', '=', 'dm')
      .where('seat.called', '=', 0)
      .where('room.origin', '=', origin)
      .where('room.closed', '=', 0)
      .executeTakeFirst()
    if (lost) return credential(lost, lost.sessionId)
    await assertMayHost(transaction, account)
    return undefined
  }
  const known = await db.transaction().execute(findLost)
  if (known) return known

  const code = newCode()
  const dm = newSeat({ code, place: 0, role: 'dm', name, userId: account.id })
  const { encounters, ids } = await broughtInEncounters(code, prepared)
  const room: Room = {
    ...newRoom(dm, withEncounterIds(table, ids)),
    campaignName,
    origin,
    live: live ? 1 : 0,
    testSetup,
  }
  return makeRoom(db, room, (save) =>
    db.transaction().execute(async (transaction) => {
      // The device may have sent it a second time meanwhile.
      const made = await findLost(transaction)
      if (made) return made
      await save(transaction)
      await moveRolls(transaction, dm, table)
      await writeEncounters(transaction, code, encounters)
      await saveMembership(transaction, { userId: account.id, code })
      return credential(dm, room.sessionId)
    }),
  )
}

/** The encounters of a device by their ids in the room. What this version can't read stays on the device. */
async function broughtInEncounters(code: string, prepared: readonly unknown[]) {
  const ids = new Map<string, string>()
  const encounters: RoomEncounter[] = []
  for (const sent of prepared) {
    const { data } = deviceEncounterSchema.safeParse(sent)
    if (!data || ids.has(data.id)) continue
    const { id: deviceId, updated_at: updatedAt, body, revision, status, award, rolls } = data
    const id = await encounterIdIn(code, givenEncounterId(deviceId))
    ids.set(deviceId, id)
    const logged = rolls.map(({ seq, ...roll }) => ({ seq, requestKey: roll.requestKey, roll }))
    encounters.push({ id, updatedAt, revision, status, award, body, name: body.name, rolls: logged })
  }
  return { encounters, ids }
}

function digest(text: string): string {
  return createHash('sha256').update(text).digest('base64url')
}

/** What tells a campaign from another one: writing years of ended sessions anew would hold up everybody. */
function withoutTexts({ journal, ...lists }: CampaignTable): object {
  const reports = journal.reports?.map((report) => ({ ...report, snapshot: digest(report.snapshot) }))
  return { ...lists, journal: { ...journal, reports } }
}

export function newCode(): string {
  return Array.from({ length: codeLength }, () => codeLetters[randomInt(codeLetters.length)]).join('')
}

/** Play begins by turns, with the DM's, unless somebody chose otherwise. */
export function newRoom(dm: Seat, table: CampaignTable): Omit<Room, 'campaignName' | 'origin'> {
  const { journal, purses, notes } = table
  const { lastTalk } = journal
  const reports = journal.reports && broughtAlong(journal.reports, dm.id)
  // Nobody has a mark here of what they read in earlier sessions: all of it would be news again.
  const isLast = ({ reportId }: { reportId?: string | undefined }) => !reportId || reportId === lastTalk?.reportId
  const lastNotes = lastTalk?.notes.filter(isLast) ?? []
  return {
    code: dm.code,
    revision: 1,
    live: 0,
    viewOnly: 0,
    closed: 0,
    turn: 0,
    turnSeatId: dm.id,
    interruptedSeatId: '',
    sessionId: randomUUID(),
    playSession: randomUUID(),
    playedSince: 0,
    cleanedAt: 0,
    closedBytes: 0,
    manualRolls: 1,
    testSetup: '',
    seats: [dm],
    drafts: new Map(),
    table: deepFreeze({
      ...table,
      purses: purses.map(({ rolls: _, ...purse }) => purse),
      notes: notes.map((note) => withoutReaders(note, dm.id)),
      journal: {
        ...journal,
        ...(reports && { reports }),
        ...(lastTalk && {
          lastTalk: { ...lastTalk, notes: lastNotes.map((note) => withoutReaders(note, dm.id)) },
        }),
      },
    }),
  }
}
