import { clamp } from '#model/base/clamp.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapAnchor } from '#model/records/world/map-record.ts'

/** A line of text in a picture, in pixels. A higher line has the larger `y`, up to 0. */
interface PictureLine {
  text: string
  x: number
  y: number
  width: number
  /** The height of its letters. */
  size: number
}

/** Anchors for the places whose names stand in a map's picture. A name that two places share tells of neither. */
export function matchMapLabelsToLocations(
  lines: readonly PictureLine[],
  picture: { width: number; height: number },
  { journal }: { readonly journal: Pick<Journal, 'market'> },
): MapAnchor[] {
  const { locations } = readMarket(journal.market)
  const anchors = new Map<string, MapAnchor>()
  for (const { text, x, y, width, size } of lines) {
    const label = plainLetters(text)
    const named = label === '' ? [] : locations.filter(({ name }) => plainLetters(name) === label)
    const [{ id: locationId } = { id: '' }] = named
    if (named.length !== 1 || anchors.has(locationId)) continue
    anchors.set(locationId, {
      locationId,
      x: clamp((x + width / 2) / picture.width, 0, 1),
      y: clamp((size / 2 - y) / picture.height, 0, 1),
    })
  }
  return [...anchors.values()]
}

/** What a text says in plain letters and digits; nothing of one in another script, which would match every other such. */
function plainLetters(text: string): string {
  return text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()
}
