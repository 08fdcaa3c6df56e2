import { seatHeader } from '#contract/call-server.ts'
import type { RoomResponse, SeatCredential } from '#contract/rooms/room-answers.ts'
import { sha256Hex } from '#contract/cryptography.ts'
import {
  changeMapImages,
  isRoomImageData,
  roomImageFingerprint,
  roomImageRef,
  roomImageRefs,
} from '#contract/rooms/room-images.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { isPlainRecord } from '#storage/device/room/answer-checks.ts'
import {
  adjustRoomImageLoads,
  readCachedRoomImages,
  roomImageCache,
  type RoomImageOwner,
  storeRoomImages,
} from '#storage/device/room/room-images.ts'
import { expectRoomSeat, roomSeatKey } from '#storage/device/room/room-seat.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import { shareUnchanged } from '#storage/rules/share-unchanged.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { readRoomWithImages, sendToRoom } from './ask-room.ts'

/*
 * A room's table only names its map pictures. On the DM's device they are put in their places before anything else sees the
 * table: its copy and its backups know nothing of references. A player's window keeps nothing, and gets a picture when
 * somebody looks at it: whoever joins would wait for those of sixty maps.
 */

type ImageContext = RoomImageOwner & SeatCredential

/** The answer with its map pictures; where one can't be had, the room is read anew with all of them in it. */
export async function inlineAnswerImages(answer: unknown): Promise<unknown> {
  if (!isPlainRecord(answer) || isGuestSession()) return answer
  const { code, token } = expectRoomSeat()
  const begun = captureSeatContext()
  let whole: unknown
  try {
    const context = { campaignKey: roomSeatKey(), code, token }
    const { table } = answer as unknown as RoomResponse
    whole = { ...answer, table: await inlineRoomImages(table as CampaignTable, context) }
  } catch {
    whole = await readRoomWithImages({ code, token })
  }
  assertSeatContext(begun)
  return whole
}

/** The last table with its pictures: what is the same in the next one is the very same, and nothing looks at it again. */
let latest: CampaignTable | undefined

async function inlineRoomImages(table: CampaignTable, context: ImageContext): Promise<CampaignTable> {
  const refs = roomImageRefs(table)
  const cache = roomImageCache(context)
  const missing = () => refs.filter((ref) => !cache.has(ref))
  const unused = [...cache.keys()].filter((ref) => !refs.includes(ref))
  for (const ref of unused) cache.delete(ref)
  if (missing().length + unused.length > 0) {
    for (const [ref, picture] of await readCachedRoomImages(context, missing())) cache.set(ref, picture)
    try {
      if (missing().length > 0) await findOnDevice(cache)
      await fetchRoomImages(context, missing(), cache)
    } finally {
      // What came before a failure needn't come again.
      void storeRoomImages(context, cache, refs)
    }
  }
  if (refs.length === 0) return table
  const whole = changeMapImages(table, (image) => cache.get(image) ?? image)
  latest = shareUnchanged(latest, whole)
  return latest as CampaignTable
}

/** Looks in this device's copy of the campaign: what the DM puts online from here needn't come back. */
async function findOnDevice(cache: Map<string, string>): Promise<void> {
  const { journal } = await readCampaign()
  const known = new Set(cache.values())
  for (const { image } of journal.world?.maps ?? [])
    if (!known.has(image) && isRoomImageData(image)) cache.set(roomImageRef(await sha256Hex(image)), image)
}

/** Browsers let no more through to one server; the others would wait, and seem to be lost. */
const mostAtOnce = 6

async function fetchRoomImages(
  seat: SeatCredential,
  refs: readonly string[],
  cache: Map<string, string>,
): Promise<void> {
  const left = [...refs]
  const fetchNext = async (): Promise<void> => {
    const ref = left.shift()
    if (ref === undefined) return
    cache.set(ref, await fetchRoomImage(seat, ref))
    await fetchNext()
  }
  adjustRoomImageLoads(refs.length)
  try {
    await Promise.all(Array.from({ length: mostAtOnce }, fetchNext))
  } finally {
    // Nobody waits for the rest any more when one has failed.
    left.length = 0
    adjustRoomImageLoads(-refs.length)
  }
}

/** The picture that a player looks at. */
export async function loadRoomImage(ref: string): Promise<string> {
  const seat = expectRoomSeat()
  const cache = roomImageCache({ campaignKey: roomSeatKey(), code: seat.code })
  const picture = cache.get(ref) ?? (await fetchRoomImage(seat, ref))
  cache.set(ref, picture)
  return picture
}

/** Gets a picture from the room, and proves that it is the one that the table names. */
export async function fetchRoomImage({ code, token }: SeatCredential, ref: string): Promise<string> {
  const fingerprint = roomImageFingerprint(ref)
  const response = await sendToRoom(`/api/room-image/${encodeURIComponent(code)}/${fingerprint}`, {
    headers: { [seatHeader]: token },
    credentials: 'same-origin',
  })
  must(response.ok, 'Shared map artwork could not load.')
  const picture = await response.text()
  must(
    isRoomImageData(picture) && (await sha256Hex(picture)) === fingerprint,
    'Shared map artwork did not match its reference.',
  )
  return picture
}
