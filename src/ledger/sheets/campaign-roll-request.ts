import type { CharacterRoll, RollLogPage, RollRequest } from '#model/records/characters/character-roll.ts'
import { loadRoomClient } from '#rooms/resume-room.ts'
import { readDeviceRolls, rollOnDevice } from '#storage/ops/character-rolls.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { publishTable } from '../snapshot.ts'

/** Rolls for a character of the open campaign: the room does, where there is one, else this device. */
export async function rollForSheet(purseId: string, request: RollRequest): Promise<CharacterRoll> {
  if (roomLink().joined) return (await loadRoomClient()).requestCampaignRoll({ ...request, purseId })
  const { roll, table } = await rollOnDevice(purseId, request)
  publishTable(table)
  return roll
}

export async function readSheetLog(purseId: string, before?: number): Promise<RollLogPage> {
  return roomLink().joined ? readRoomLog({ purseId, before }) : readDeviceRolls(purseId, before)
}

/** What everybody whom this seat knows has rolled in the shared campaign. */
export async function readCampaignLog(before?: number): Promise<RollLogPage> {
  assertNotPreviewing()
  return readRoomLog({ before })
}

async function readRoomLog({
  purseId,
  before,
}: {
  purseId?: string
  before?: number | undefined
}): Promise<RollLogPage> {
  const { requestCampaignRoll } = await loadRoomClient()
  return requestCampaignRoll({ log: true, ...(purseId && { purseId }), ...(before !== undefined && { before }) })
}
