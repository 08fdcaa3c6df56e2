/*
 * Draws strokes like those of letters, copies the pixels, adds two lines across and checks that
 * erasing these gives the copy back exactly.
 */
import { expect, test } from 'vitest'
import { eraseRules } from './erase-rules.ts'

test('the lines across a table go, and what stands in it stays', () => {
  const [width, height] = [200, 60]
  const pixels = new Uint32Array(width * height).fill(0xff_f0_f4_f8)
  const draw = (left: number, top: number, right: number, bottom: number) => {
    for (let y = top; y < bottom; y += 1) pixels.fill(0xff_30_30_30, y * width + left, y * width + right)
  }
  const letters = () => {
    // A stroke, a dash, a small "mmmm…" and the line down a table.
    draw(20, 20, 24, 40)
    draw(30, 28, 60, 31)
    // Rows 29 and 30 have paper five rows above and below: only the jump in brightness every two
    // pixels keeps these 100 pixels from counting as one long line.
    for (let x = 70; x < 170; x += 4) draw(x, 26, x + 2, 34)
    draw(180, 0, 183, height)
  }
  letters()
  const plain = [...pixels]
  draw(10, 10, 180, 13)
  draw(10, 48, 180, 50)
  eraseRules({ width, height, data: new Uint8ClampedArray(pixels.buffer) })
  expect([...pixels].findIndex((pixel, at) => pixel !== plain[at])).toBe(-1)
})
