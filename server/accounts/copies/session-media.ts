import type { MapAssetAnswer } from '#contract/rooms/room-answers.ts'
import type { MapAssetRequest } from '#contract/rooms/room-inputs.ts'
import { remembered } from '#model/base/remembered.ts'
import { refuse } from '#model/base/refusal.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { readSession } from '../../rooms/read-history.ts'
import type { RoomService } from '../../rooms/room-service.ts'
import { findRecord, type FoundRecord } from '../reports/records.ts'
import { sharedWork } from '../../thread-time.ts'
import { readMedia } from './account-media.ts'
import { namedMedia } from './named-media.ts'

/** Gives the file of a map in an ended session, as far as the account may read it. */
export async function answerSessionMedia(
  rooms: RoomService,
  userId: string,
  session: { code: string; id: string },
  request: MapAssetRequest,
): Promise<MapAssetAnswer> {
  if (!('mapId' in request)) refuse('The maps of an ended session can only be read.')
  const named = await mediaIn(rooms, await findRecord(rooms, userId, session))
  return named.has(request.assetId) ? readMedia(rooms.db, session.code, request) : {}
}

/** By seat, the files that it finds in an ended session: one is fetched in many requests, each session a whole campaign. */
const readings = remembered((_report: CampaignReport) => new Map<string, Promise<ReadonlySet<string>>>())

async function mediaIn({ db }: RoomService, { room, seat, report }: FoundRecord): Promise<ReadonlySet<string>> {
  const bySeat = readings(report)
  const read = async () => {
    const reports = [await readSession(db, { room, seat, report })]
    return new Set(namedMedia({ journal: { reports } }).map(({ id }) => id))
  }
  const reading = bySeat.get(seat.id) ?? read()
  bySeat.set(seat.id, reading)
  try {
    return await sharedWork(reading)
  } catch (error) {
    bySeat.delete(seat.id)
    throw error
  }
}
