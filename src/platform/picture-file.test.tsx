/*
 * Checks which part of a picture becomes the 256-pixel portrait: a 4000×3000 one loses (4000 −
 * 3000) / 2 = 500 on the left, a 1024×1536 one (1536 − 1024) / 8 = 64 at the top.
 */
import { expect, test } from 'vitest'
import { portraitFromFile } from './picture-file.ts'
import { drawPictures } from './testing/draw-pictures.ts'

test.each([
  ['the middle of a wide picture', { width: 4000, height: 3000 }, [500, 0, 3000, 3000]],
  ['the head of a whole figure', { width: 1024, height: 1536 }, [0, 64, 1024, 1024]],
])('a portrait shows %s', async (_, size, part) => {
  const { bitmap, drawing } = drawPictures(size)
  await portraitFromFile(new File(['x'], 'hero.png'))
  expect(drawing.drawImage).toHaveBeenCalledWith(bitmap, ...part, 0, 0, 256, 256)
})
