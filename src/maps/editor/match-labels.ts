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

/**
 * Anchors for the places whose names stand in a map's picture. Beside a name, a town's dot or a road is often read as
 * letters: the line that says least else is the name's own. A name that two places share tells of neither.
 */
export function matchMapLabelsToLocations(
  lines: readonly PictureLine[],
  picture: { width: number; height: number },
  { journal }: { readonly journal: Pick<Journal, 'market'> },
): MapAnchor[] {
  const places = readMarket(journal.market).locations.flatMap(({ id, name }) => {
    const letters = plainLetters(name)
    return letters ? [{ id, letters }] : []
  })
  const anchors = new Map<string, MapAnchor>()
  const labels = lines.map((line) => ({ ...line, label: plainLetters(line.text) }))
  for (const { label, x, y, width, size } of labels.toSorted((a, b) => a.label.length - b.label.length)) {
    const fitting = places.filter(
      ({ letters }) => label.startsWith(`${letters} `) || ` ${label}`.endsWith(` ${letters}`),
    )
    // "New Ashford" isn't Ashford.
    const [place, ...others] = fitting.filter(
      (one) => !fitting.some((other) => other !== one && ` ${other.letters} `.includes(` ${one.letters} `)),
    )
    if (!place || others.length > 0 || anchors.has(place.id)) continue
    const toMiddle = place.letters.length / label.length / 2
    const middle = label.startsWith(place.letters) ? toMiddle : 1 - toMiddle
    anchors.set(place.id, {
      locationId: place.id,
      x: clamp((x + width * middle) / picture.width, 0, 1),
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
