/*
 * Paints rows of strokes on a block with a dark surround and checks that printDark flips the
 * colours where strokes are lighter than the block, and otherwise changes no pixel.
 */
import { expect, test } from 'vitest'
import { printDark } from './print-dark.ts'

const [dark, light] = [0xff_14_14_0b, 0xff_ef_ed_e9] as const

test.each([
  ['light letters on a dark screen are turned', dark, light, true],
  ['dark ones on paper stay, also where that lies on a dark table', light, dark, false],
])('%s', (_, page, ink, isTurned) => {
  const [width, height] = [480, 240]
  const pixels = new Uint32Array(width * height).fill(dark)
  for (let y = 60; y < 180; y += 1) pixels.fill(page, y * width + 100, y * width + 380)
  for (let y = 80; y < 160; y += 1)
    for (let x = 120; x < 360; x += 12) if (y % 20 < 14) pixels.fill(ink, y * width + x, y * width + x + 3)
  const before = [...pixels]
  printDark({ width, height, data: new Uint8ClampedArray(pixels.buffer) })
  // XOR yields a signed number, negative here because the top byte is 0xff; the shift makes it
  // unsigned again, like the array's values.
  expect([...pixels]).toEqual(isTurned ? before.map((pixel) => (pixel ^ 0xff_ff_ff) >>> 0) : before)
})
