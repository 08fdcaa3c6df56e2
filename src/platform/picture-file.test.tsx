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

test('what was drawn on nothing lies on white, whatever the screen is like', async () => {
  const { drawing } = drawPictures()
  await portraitFromFile(new File(['x'], 'sketch.png'))
  expect(drawing.fillRect).toHaveBeenLastCalledWith(0, 0, 256, 256)
  const [ground = 0, picture = 0] = [drawing.fillRect, drawing.drawImage].map(
    ({ mock }) => mock.invocationCallOrder.at(-1) ?? 0,
  )
  expect(ground).toBeLessThan(picture)
})
