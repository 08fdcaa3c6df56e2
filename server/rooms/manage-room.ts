import { randomUUID } from 'node:crypto'
import type { RoomResponse } from '#contract/rooms/room-answers.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { admitSeat, seatIn } from './admit-seat.ts'
import { assertNoDrafts, setDraftAside } from './drafts.ts'
import { type AnswerWish, roomAnswer } from './room-answer.ts'
import type { RoomService } from './room-service.ts'
import { assertDm } from './seats.ts'
import type { RoomChange } from './store/open-rooms.ts'
import { passTurn, seatOnTurn } from './turns.ts'

/** Changes the room for its DM, and answers with it. */
async function manage(
  service: RoomService,
  input: AnswerWish & { code: string; token: string },
  change: RoomChange,
): Promise<RoomResponse> {
  const caller = await admitSeat(service, input)
  const room = await service.rooms.change(caller.code, (before, transaction) => {
    assertDm(seatIn(before, caller))
    return change(before, transaction)
  })
  return roomAnswer(service, room, seatIn(room, caller), input)
}

/** Lets everybody act at once, or one after the other from the DM on. Between sessions this resumes play. */
export function setRoomMode(service: RoomService, input: RoomInput<'mode'>): Promise<RoomResponse> {
  const live = input.live ? 1 : 0
  return manage(service, input, (room) => {
    if (room.live === live && !room.viewOnly) return room
    assertNoDrafts(room)
    const dm = room.seats.find(({ role }) => role === 'dm')
    return {
      ...room,
      live,
      ...(room.live && !live && dm && { turnSeatId: dm.id, interruptedSeatId: '' }),
      ...(room.viewOnly && { viewOnly: 0, playSession: randomUUID(), sessionId: randomUUID() }),
    }
  })
}

export function renameRoom(service: RoomService, input: RoomInput<'rename'>): Promise<RoomResponse> {
  const { campaignName } = input
  return manage(service, input, (room) => (room.campaignName === campaignName ? room : { ...room, campaignName }))
}

/** Ends the turn of somebody who doesn't. Where the DM saw another turn, or has it, the player was faster. */
export function skipTurn(service: RoomService, input: RoomInput<'skip'>): Promise<RoomResponse> {
  return manage(service, input, async (room, transaction) => {
    const player = seatOnTurn(room)
    const { turn = room.turn } = input
    if (room.live || player?.role !== 'player' || turn !== room.turn) return room
    return passTurn(transaction, await setDraftAside(transaction, room, player))
  })
}
