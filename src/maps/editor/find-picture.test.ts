/*
 * Checks `findPicture` on made-up pictures: parts of a plan must be found where they were cut out,
 * while foreign or repeating pictures must not be found. `drawn` samples one plan of rooms at any
 * size, so the expected place is simply the part it was given.
 */
import { expect, test } from 'vitest'
import type { PicturePlace } from '#model/rules/maps/picture-place.ts'
import { findPicture, type Greys } from './find-picture.ts'

/** Rooms of some light each, drawn at any size. */
function drawn(seed: number, part: PicturePlace, width: number, height: number, light = 1): Greys {
  // The same seed gives the same rooms, so 7 and 7 show one plan and 7 and 8 two different ones.
  let chance = seed
  const next = () => (chance = (chance * 16_807) % 2_147_483_647) / 2_147_483_647
  const rooms = Array.from({ length: 60 }, () => [next(), next(), next() * 0.3, next() * 0.3, next() * 200] as const)
  const greyAt = (x: number, y: number) =>
    rooms.findLast(([left, top, wide, high]) => x >= left && y >= top && x < left + wide && y < top + high)?.[4] ?? 20
  const greys = Array.from(
    { length: width * height },
    (_, place) =>
      light *
      greyAt(
        part.x + (((place % width) + 0.5) / width) * part.width,
        part.y + ((Math.floor(place / width) + 0.5) / height) * part.height,
      ),
  )
  return { width, height, greys }
}

const whole = { x: 0, y: 0, width: 1, height: 1 }

test.each([
  ['all of it, at another size', whole, 150, 150],
  ['a street below it', { x: 0, y: 0, width: 1, height: 0.7 }, 400, 280],
  ['something on every side', { x: 0.2, y: 0.3, width: 0.5, height: 0.4 }, 250, 200],
])('a picture is found on one that shows %s', async (_, part, width, height) => {
  // The larger view is drawn 1.2 times as bright, so a match can't rest on equal greys.
  const found = await findPicture(drawn(7, part, width, height), drawn(7, whole, 200, 200, 1.2))
  for (const side of ['x', 'y', 'width', 'height'] as const) expect(found?.[side]).toBeCloseTo(part[side], 2)
})

test('what is another picture, or repeats itself, is found nowhere', async () => {
  expect(await findPicture(drawn(7, whole, 200, 200), drawn(8, whole, 200, 200))).toBeUndefined()
  // A checkerboard with squares of 10 pixels. Both sizes are multiples of 20, so `place % 20`
  // follows the column, and the small board fits the large one in many places.
  const tiles = (size: number) => {
    const greys = Array.from({ length: size * size }, (_, place) =>
      place % 20 < 10 === (place / size) % 20 < 10 ? 9 : 0,
    )
    return { width: size, height: size, greys }
  }
  expect(await findPicture(tiles(100), tiles(300))).toBeUndefined()
})
