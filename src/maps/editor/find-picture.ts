import { breathe } from '#contract/breathe.ts'
import { refuse } from '#model/base/refusal.ts'
import { type PicturePlace, wholePicture } from '#model/rules/maps/picture-place.ts'

/**
 * Where a map's last picture lies on its next one: all over it (`wholePicture`) for the same view in another size, a part of
 * it where that has more around. Nothing where it isn't found for sure.
 */
export async function placeOfLastPicture(last: string, next: string): Promise<PicturePlace | undefined> {
  try {
    const place = await findPicture(await greysOf(last), await greysOf(next))
    const isSameView =
      place &&
      (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(place[side] - wholePicture[side]) < 0.005)
    return isSameView ? wholePicture : place
  } catch {
    // One of them can't be read here: the DM is told to look.
    return undefined
  }
}

async function greysOf(address: string): Promise<Greys> {
  const picture = new Image()
  picture.src = address
  await picture.decode()
  const canvas = document.createElement('canvas')
  const scale = Math.min(1, longestSide / Math.max(picture.naturalWidth, picture.naturalHeight))
  const width = (canvas.width = Math.round(picture.naturalWidth * scale))
  const height = (canvas.height = Math.round(picture.naturalHeight * scale))
  const drawing = canvas.getContext('2d') ?? refuse('This device could not read the picture.')
  drawing.drawImage(picture, 0, 0, width, height)
  const { data } = drawing.getImageData(0, 0, width, height)
  const bright = (pixel: number) =>
    (data[pixel] ?? 0) * 0.3 + (data[pixel + 1] ?? 0) * 0.6 + (data[pixel + 2] ?? 0) * 0.1
  return { width, height, greys: Float32Array.from({ length: width * height }, (_, place) => bright(place * 4)) }
}

/** How bright each pixel of a picture is, row by row. */
export interface Greys {
  width: number
  height: number
  greys: Readonly<ArrayLike<number>>
}

/** The least that a picture shares with its like; those that have nothing to do with each other share up to 0.5. */
const surelyAlike = 0.85
const almostSame = 0.97
/** Two places that are about as like are a pattern that repeats. */
const clearlyMore = 0.03
/** As long as the small pictures are that maps carry. */
const longestSide = 640
const smallest = 0.2
const largerBy = 1.05
const mostFound = 40
const finest = 80

interface Found {
  place: PicturePlace
  likeness: number
}

/**
 * Where all of a picture stands within another one that has more around it, though its size and its light may differ. It
 * is compared in a few cells everywhere (template matching), then in ever more of them where it was most alike.
 */
export async function findPicture(picture: Greys, within: Greys): Promise<PicturePlace | undefined> {
  const [from, to] = [sumsOf(picture), sumsOf(within)]
  const aspect = picture.width / picture.height / (within.width / within.height)
  const placeOf = (x: number, y: number, width: number): PicturePlace => ({ x, y, width, height: width / aspect })
  const widest = Math.min(1, aspect)
  const likenessIn = (cells: number) => {
    const [columns, rows] = [cells, Math.max(3, Math.round((cells * picture.height) / picture.width))]
    const wanted = evened(cellsOf(from, wholePicture, columns, rows))
    return (place: PicturePlace) => {
      const found = evened(cellsOf(to, place, columns, rows))
      return found.reduce((sum, grey, index) => sum + grey * (wanted[index] ?? 0), 0)
    }
  }

  // Mostly it is the same view, only larger.
  if (Math.abs(aspect - 1) < 0.01) {
    const { place, likeness } = climbed(placeOf(0, 0, widest), likenessIn(finest), 1 / finest, placeOf)
    if (likeness > almostSame) return place
  }

  const coarse = 10
  const roughly = likenessIn(coarse)
  let found: Found[] = []
  for (let width = widest; width >= smallest; width /= largerBy) {
    const { height } = placeOf(0, 0, width)
    const [across, down] = [1 - width, 1 - height].map((room) => Math.ceil(Math.max(0, room) / (width / coarse / 2)))
    for (let row = 0; row <= (down ?? 0); row += 1)
      for (let column = 0; column <= (across ?? 0); column += 1) {
        const place = placeOf(((1 - width) * column) / (across || 1), ((1 - height) * row) / (down || 1), width)
        found.push({ place, likeness: roughly(place) })
      }
    found = found.toSorted((a, b) => b.likeness - a.likeness).slice(0, mostFound)
    await breathe()
  }
  for (const cells of [20, 40, finest]) {
    await breathe()
    const likeness = likenessIn(cells)
    const closer = found.map(({ place }) => climbed(place, likeness, place.width / cells, placeOf))
    const [best] = closer.toSorted((a, b) => b.likeness - a.likeness)
    found = closer.filter((each) => best && each.likeness > best.likeness - 0.2)
  }
  const [best, ...others] = found.toSorted((a, b) => b.likeness - a.likeness)
  if (!best || best.likeness < surelyAlike) return undefined
  const isElsewhere = ({ place }: Found) =>
    Math.max(...(['x', 'y', 'width'] as const).map((side) => Math.abs(place[side] - best.place[side]))) > 0.02
  const isRepeated = others.some((other) => isElsewhere(other) && other.likeness > best.likeness - clearlyMore)
  return isRepeated ? undefined : best.place
}

type Likeness = (place: PicturePlace) => number

/** The best place near one, in ever smaller steps. */
function climbed(
  begin: PicturePlace,
  likeness: Likeness,
  first: number,
  placeOf: (x: number, y: number, width: number) => PicturePlace,
): Found {
  let best: Found = { place: begin, likeness: likeness(begin) }
  for (let step = first; step > first / 9;) {
    const { x, y, width, height } = best.place
    const near = [
      placeOf(x - step, y, width),
      placeOf(x + step, y, width),
      placeOf(x, y - step, width),
      placeOf(x, y + step, width),
      // Larger and smaller around its middle.
      ...[width + step, width - step].map((other) => {
        const grown = placeOf(0, 0, other)
        return placeOf(x + (width - other) / 2, y + (height - grown.height) / 2, other)
      }),
    ].map((place) => ({ place, likeness: likeness(place) }))
    const [next] = near.toSorted((a, b) => b.likeness - a.likeness)
    if (next && next.likeness > best.likeness) best = next
    else step /= 2
  }
  return best
}

interface Sums {
  width: number
  height: number
  /** For each corner of a pixel, the sum of all above and left of it (summed-area table). */
  sums: Float64Array
}

function sumsOf({ width, height, greys }: Greys): Sums {
  const sums = new Float64Array((width + 1) * (height + 1))
  for (let y = 0; y < height; y += 1) {
    let line = 0
    for (let x = 0; x < width; x += 1) {
      line += greys[y * width + x] ?? 0
      sums[(y + 1) * (width + 1) + x + 1] = (sums[y * (width + 1) + x + 1] ?? 0) + line
    }
  }
  return { width, height, sums }
}

/** How bright a part of a picture is in each cell. */
function cellsOf({ width, height, sums }: Sums, place: PicturePlace, columns: number, rows: number): number[] {
  const sumAt = (column: number, row: number) => {
    const x = Math.min(width, Math.max(0, (place.x + (place.width * column) / columns) * width))
    const y = Math.min(height, Math.max(0, (place.y + (place.height * row) / rows) * height))
    const [left, top] = [Math.min(width - 1, Math.floor(x)), Math.min(height - 1, Math.floor(y))]
    const [dx, dy, at] = [x - left, y - top, top * (width + 1) + left]
    const upper = (sums[at] ?? 0) * (1 - dx) + (sums[at + 1] ?? 0) * dx
    const lower = (sums[at + width + 1] ?? 0) * (1 - dx) + (sums[at + width + 2] ?? 0) * dx
    return upper * (1 - dy) + lower * dy
  }
  const corners: number[] = []
  for (let row = 0; row <= rows; row += 1)
    for (let column = 0; column <= columns; column += 1) corners.push(sumAt(column, row))
  const cells: number[] = []
  for (let row = 0; row < rows; row += 1)
    for (let column = 0; column < columns; column += 1) {
      const at = row * (columns + 1) + column
      const below = at + columns + 1
      cells.push((corners[at] ?? 0) - (corners[at + 1] ?? 0) - (corners[below] ?? 0) + (corners[below + 1] ?? 0))
    }
  return cells
}

/** Cells without their light and contrast, so that the product of two tells how like they are: at most 1. */
function evened(cells: readonly number[]): number[] {
  const mean = cells.reduce((sum, grey) => sum + grey, 0) / cells.length
  const length = Math.sqrt(cells.reduce((sum, grey) => sum + (grey - mean) ** 2, 0))
  return cells.map((grey) => (length > 1e-9 ? (grey - mean) / length : 0))
}
