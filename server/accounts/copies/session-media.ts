import type { MapAssetAnswer } from '#contract/rooms/room-answers.ts'
import type { MapAssetRequest } from '#contract/rooms/room-inputs.ts'
import { refuse } from '#model/base/refusal.ts'
import { readSession } from '../../rooms/read-history.ts'
import type { RoomService } from '../../rooms/room-service.ts'
import { OneAtATime } from '../../rooms/store/one-at-a-time.ts'
import { readMedia } from './account-media.ts'
import { namedMedia } from './named-media.ts'

interface EndedSession {
  code: string
  id: string
}

/** A file is fetched in many requests, and each session is a whole campaign that has to be read for them. */
const readingTime = 2 * 60_000
const mostRead = 100

/** What ended sessions name, as one account may read them. */
export class SessionMedia {
  readonly #rooms: RoomService
  readonly #read = new Map<string, { ids: ReadonlySet<string>; until: number }>()
  readonly #readings = new OneAtATime()

  constructor(rooms: RoomService) {
    this.#rooms = rooms
  }

  /** Gives the file of a map in an ended session; of any other, nothing tells whether it exists. */
  async answer(userId: string, session: EndedSession, request: MapAssetRequest): Promise<MapAssetAnswer> {
    if (!('mapId' in request)) refuse('The maps of an ended session can only be read.')
    const ids = await this.#idsIn(userId, session)
    return ids.has(request.assetId) ? readMedia(this.#rooms.db, session.code, request) : {}
  }

  #idsIn(userId: string, { code, id }: EndedSession): Promise<ReadonlySet<string>> {
    return this.#readings.run(userId, async () => {
      const { db, rooms } = this.#rooms
      const seats = await db
        .selectFrom('seat')
        .select(['id', 'status'])
        .where('code', '=', code)
        .where('userId', '=', userId)
        .execute()
      if (seats.length === 0 || seats.some(({ status }) => status === 'banned')) return new Set()
      const key = JSON.stringify([userId, code, id])
      const known = this.#read.get(key)
      if (known && known.until > Date.now()) return known.ids

      const room = await rooms.read(code, 0)
      const report = room.table.journal.reports?.find((each) => each.id === id)
      const own = new Set(seats.map((seat) => seat.id))
      const seat = room.seats.findLast((each) => own.has(each.id) && report?.seatIds?.includes(each.id))
      if (!report || !seat) return new Set()
      const reports = [await readSession(db, { room, seat, report })]
      const ids = new Set(namedMedia({ journal: { reports } }).map((file) => file.id))
      if (this.#read.size >= mostRead) this.#read.clear()
      this.#read.set(key, { ids, until: Date.now() + readingTime })
      return ids
    })
  }
}
