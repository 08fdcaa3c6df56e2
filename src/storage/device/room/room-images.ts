import { isRoomImageData } from '#contract/rooms/room-images.ts'
import { createListeners } from '#platform/listeners.ts'
import { idbRequest } from '../../db/idb.ts'
import { sideStore } from '../../db/side-store.ts'

/*
 * The map pictures that a room has and this device has fetched: in this window's memory, and for the next one in a
 * database of their own.
 */

/** Whose pictures they are: two rooms of a device share none. */
export interface RoomImageOwner {
  /** The key of the campaign's seat. */
  campaignKey: string
  code: string
}

const withRoomImages = sideStore('coinreckon.room-images.v1', 'images')

function roomImageCacheKey({ campaignKey, code }: RoomImageOwner, ref: string): string {
  return [campaignKey, code, ref].join('\0')
}

/** Those of the pictures that the device has, by what the table calls them. What can't be read is fetched again. */
export async function readCachedRoomImages(
  owner: RoomImageOwner,
  refs: readonly string[],
): Promise<Map<string, string>> {
  const found = new Map<string, string>()
  await withRoomImages('readonly', async (images) => {
    const read = async (ref: string) => {
      const kept = await idbRequest<unknown>(images.get(roomImageCacheKey(owner, ref)))
      if (isRoomImageData(kept)) found.set(ref, kept)
    }
    await Promise.all(refs.map(read))
  })
  return found
}

/** Keeps a room's pictures for the next window: those that are in use, and no others. */
export function storeRoomImages(
  owner: RoomImageOwner,
  pictures: ReadonlyMap<string, string>,
  inUse: readonly string[],
): Promise<void> {
  return withRoomImages('readwrite', async (images) => {
    const ownKeys = roomImageCacheKey(owner, '')
    const unused = new Set((await idbRequest(images.getAllKeys())).map(String).filter((key) => key.startsWith(ownKeys)))
    for (const ref of inUse) {
      const key = roomImageCacheKey(owner, ref)
      if (!unused.delete(key) && pictures.has(ref)) images.put(pictures.get(ref), key)
    }
    for (const key of unused) images.delete(key)
  })
}

const caches = new Map<string, Map<string, string>>()

/** A room's pictures in this window, by what the table calls them. */
export function roomImageCache({ campaignKey, code }: RoomImageOwner): Map<string, string> {
  const key = `${campaignKey}\0${code}`
  const cache = caches.get(key) ?? new Map<string, string>()
  caches.set(key, cache)
  return cache
}

export function clearRoomImageCaches(): void {
  caches.clear()
}

const { subscribe, notify } = createListeners()
let loads = 0

export const subscribeRoomImageLoads = subscribe

/** How many pictures are being fetched. */
export function getRoomImageLoads(): number {
  return loads
}

export function adjustRoomImageLoads(amount: number): void {
  loads = Math.max(0, loads + amount)
  notify()
}
