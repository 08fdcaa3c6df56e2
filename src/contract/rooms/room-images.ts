import { isRecord } from '#model/base/is-record.ts'
import { isPictureData } from '#model/records/fields.ts'

/*
 * The map pictures of a room are too large to travel in every answer: its table names them by their fingerprint, and
 * each device fetches a picture once.
 */

const reference = /^\/art\/room-image-[\da-f]{64}\.webp$/

export function isRoomImageRef(value: unknown): value is string {
  return typeof value === 'string' && reference.test(value)
}

/** Whether a text is a picture that may be shown. */
export function isRoomImageData(value: unknown): value is string {
  return typeof value === 'string' && isPictureData(value)
}

/** What a table calls a picture; the fingerprint is the SHA-256 of its data URL in hexadecimal digits. */
export function roomImageRef(fingerprint: string): string {
  return `/art/room-image-${fingerprint}.webp`
}

export function roomImageFingerprint(ref: string): string {
  return ref.slice('/art/room-image-'.length, -'.webp'.length)
}

const eachRecord = Symbol('each record of a list')

/** Where a campaign has its map pictures. */
const way = ['journal', 'world', 'maps', eachRecord, 'image'] as const

type Step = string | typeof eachRecord

/**
 * A campaign with other texts for its map pictures; whatever holds none that changes is the very same object. Of a part
 * of a campaign, `path` tells where it stands.
 */
export function changeMapImages<T>(
  value: T,
  change: (image: string) => string,
  path: readonly (string | { id: string })[] = [],
): T {
  const leadsThere = path.every((step, index) => (typeof step === 'string' ? step : eachRecord) === way[index])
  return leadsThere ? (changeAlong(way.slice(path.length), value, change) as T) : value
}

function changeAlong([step, ...rest]: readonly Step[], value: unknown, change: (image: string) => string): unknown {
  if (step === undefined) return typeof value === 'string' ? change(value) : value
  if (typeof step === 'symbol') {
    if (!Array.isArray(value)) return value
    const list = value.map((entry: unknown) => changeAlong(rest, entry, change))
    return list.every((entry, index) => entry === value[index]) ? value : list
  }
  if (!isRecord(value)) return value
  const { [step]: before } = value
  const after = changeAlong(rest, before, change)
  return after === before ? value : { ...value, [step]: after }
}

interface WithMaps {
  journal?: { world?: { maps: readonly { image: string }[] } }
}

/** The pictures that a table's maps name, each once. */
export function roomImageRefs({ journal }: WithMaps): string[] {
  const images = journal?.world?.maps.map(({ image }) => image) ?? []
  return [...new Set(images.filter(isRoomImageRef))]
}
