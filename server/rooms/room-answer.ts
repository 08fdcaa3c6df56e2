import type { DepartedSeat, RoomResponse } from '#contract/rooms/room-answers.ts'
import { nameAtTable } from '#contract/rooms/seat-in-sentence.ts'
import { briefly } from '../thread-time.ts'
import { invitationTo } from './credentials.ts'
import { draftOf } from './drafts.ts'
import { draftText } from './known-commands.ts'
import { newestCommands } from './receipts.ts'
import type { Seat } from './room.ts'
import type { RoomService } from './room-service.ts'
import { departed, pursesOf, seated } from './seats.ts'
import { recentViewOf } from './seat-view.ts'
import { shownMedia } from './shown-media.ts'
import { mostCampaignBytes, totalBytes } from './store/changed-campaign.ts'
import { snapshotBytes } from './store/ended-sessions.ts'
import type { StoredRoom } from './store/stored-room.ts'
import { mayAct, seatOnTurn } from './turns.ts'
import { sectionsOf } from './view-sections.ts'

/** Up to this size, a campaign with its archived sessions is known to download and to undo as a whole. */
const largeCampaign = 12_000_000

/** From here on, the DM is told how much room is left. */
const nearlyFull = 0.8 * mostCampaignBytes

/** What a device says about the answer that it wants. */
export interface AnswerWish {
  tabletopProtocol: number
  /** `laterField`s: a page from before an update knows fewer of them. */
  fieldsKnown?: number | undefined
  unsectioned?: boolean
  /** The sections that it holds. */
  viewSections?: readonly string[]
}

/** The room as one seat sees it. `done` are commands of the request itself that the room has applied. */
export async function roomAnswer(
  service: RoomService,
  room: StoredRoom,
  seat: Seat,
  wish: AnswerWish,
  done: readonly string[] = [],
): Promise<RoomResponse> {
  const isCut = wish.tabletopProtocol >= 11 && !wish.unsectioned
  const draft = briefly(() => draftText(draftOf(room, seat)))
  const { view, history, sections } = briefly(() => {
    const { table, history: heads } = recentViewOf(room, seat, wish)
    shownMedia(seat, table)
    return { view: table, history: heads, sections: isCut && sectionsOf(seat.id, table, wish.viewSections) }
  })
  const settled = await newestCommands(service.db, room, seat)
  const atTurn = room.live ? undefined : seatOnTurn(room)
  return {
    code: room.code,
    seatId: seat.id,
    revision: room.revision,
    turn: room.turn,
    mine: mayAct(room, seat),
    live: room.live === 1,
    who: atTurn ? nameAtTable(atTurn, seated(room), view.purses) : '',
    purseIds: pursesOf(room, seat),
    shopIds: view.shops.map(({ id }) => id),
    acknowledged: [...new Set([...settled.done, ...done])],
    ...(settled.discarded.length > 0 && { discarded: settled.discarded }),
    seats: seated(room).map(({ id, name, role, allowParty, purseId }) => ({
      id,
      name,
      role,
      pending: room.drafts.get(id)?.length ?? 0,
      allowParty: allowParty === 1,
      ...(purseId && { purseId }),
    })),
    ...(seat.userId !== null && { userId: seat.userId }),
    sessionId: room.sessionId,
    playSession: room.playSession,
    ...(room.campaignName && { campaignName: room.campaignName }),
    viewOnly: room.viewOnly === 1,
    ...(room.testSetup && { testMode: true }),
    encounterActive: room.encounterActive === 1 || (await isFighting(service, room)),
    manualAllowed: room.manualRolls === 1,
    waitingImports: await countImports(service, seat),
    draft,
    ...(seat.role === 'dm' && forDm(service, room)),
    ...(history && { history }),
    ...(sections ? { table: {}, viewSections: sections } : { table: view }),
  }
}

function forDm(
  { hash }: RoomService,
  room: StoredRoom,
): Pick<RoomResponse, 'departed' | 'storageWarning' | 'nearlyFull'> {
  const total = totalBytes(room) + snapshotBytes(room.table)
  return {
    departed: departed(room).map((seat): DepartedSeat => ({
      id: seat.id,
      name: seat.name,
      status: seat.status,
      purseId: seat.purseId,
      ...(seat.invited === 1 && { invitation: invitationTo(hash, seat) }),
    })),
    ...(room.bytes > nearlyFull && { nearlyFull: { bytes: room.bytes, limit: mostCampaignBytes } }),
    ...(total > largeCampaign && { storageWarning: { totalBytes: total, limit: largeCampaign } }),
  }
}

/** How many characters of accounts wait to be let in: of everybody for the DM, of the own account for a player. */
async function countImports({ db }: RoomService, { code, role, userId }: Seat): Promise<number> {
  if (role === 'player' && userId === null) return 0
  const waiting = db
    .selectFrom('characterImport')
    .innerJoin('accountCharacter', 'accountCharacter.id', 'characterImport.characterId')
    .select(({ fn }) => fn.countAll<number | string>().as('count'))
    .where('characterImport.code', '=', code)
    .where('characterImport.status', '=', 'pending')
  const shown = role === 'dm' ? waiting : waiting.where('accountCharacter.userId', '=', userId)
  return Number((await shown.executeTakeFirstOrThrow()).count)
}

/**
 * Whether one of the room's encounters is being played that the DM doesn't keep from the players. They are no part of the
 * campaign, nor of its revision.
 */
async function isFighting({ db }: RoomService, { code, hiddenEncounterId }: StoredRoom): Promise<boolean> {
  const active = db.selectFrom('encounter').select('id').where('code', '=', code).where('status', '=', 'active')
  return (await active.where('id', '!=', hiddenEncounterId).limit(1).executeTakeFirst()) !== undefined
}
