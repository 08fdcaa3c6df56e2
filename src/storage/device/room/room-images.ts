import { createListeners } from '#platform/listeners.ts'

/*
 * The map pictures of a room are too large to travel in every answer: its table names them by their fingerprint, and
 * each device fetches a picture once.
 */

const reference = /^\/art\/room-image-[\da-f]{64}\.webp$/
const picture = /^data:image\/(?:png|jpeg|webp);base64,[A-Za-z\d+/]+={0,2}$/

export function isRoomImageRef(value: unknown): value is string {
  return typeof value === 'string' && reference.test(value)
}

/** Whether a text is a picture that may be shown. */
export function isRoomImageData(value: unknown): value is string {
  return typeof value === 'string' && picture.test(value)
}

/** The pictures that a table's maps name, each once. */
export function roomImageRefs({ journal }: { journal: { world?: { maps: readonly { image?: string }[] } } }): string[] {
  const images = journal.world?.maps.map(({ image }) => image) ?? []
  return [...new Set(images.filter(isRoomImageRef))]
}

/** Whose pictures they are: two rooms of a device share none. */
export interface RoomImageOwner {
  /** The key of the campaign's seat. */
  campaignKey: string
  code: string
}

/** The pictures that this device keeps, or null: without a database each window fetches its own. */
export function openRoomImageDb(): Promise<IDBDatabase | null> {
  return new Promise((done) => {
    try {
      const request = indexedDB.open('coinreckon.room-images.v1', 1)
      request.onupgradeneeded = () => request.result.createObjectStore('images')
      let isLate = false
      request.onsuccess = () => (isLate ? request.result.close() : done(request.result))
      request.onerror = () => done(null)
      request.onblocked = () => {
        isLate = true
        done(null)
      }
    } catch {
      done(null)
    }
  })
}

export function roomImageCacheKey({ campaignKey, code }: RoomImageOwner, ref: string): string {
  return [campaignKey, code, ref].join('\0')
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
