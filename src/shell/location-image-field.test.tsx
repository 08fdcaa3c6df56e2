/*
 * Runs the image field inside a small form that holds its value, with the browser's decoding and
 * drawing replaced by drawPictures. A test chooses a file, then waits for the preview or the
 * alert, as the picture is prepared asynchronously. The recorded busy states show that each
 * preparation ends, whether it succeeds or fails.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { drawPictures } from '#platform/testing/draw-pictures.ts'
import { LocationImageField } from './location-image-field.tsx'

/**
 * The returned array goes on filling after the render, so a test reads it once the preview or the
 * alert has appeared.
 */
function open(value?: string) {
  const busy: boolean[] = []
  function Form() {
    const [image, setImage] = useState(value)
    return (
      <LocationImageField
        label="Location image"
        value={image}
        onChange={setImage}
        onBusyChange={(is) => busy.push(is)}
      />
    )
  }
  render(<Form />)
  return busy
}

/**
 * The size is overridden on a file of one byte, so that one of 10,000,001 bytes needn't be built.
 */
const file = (name: string, type = 'image/png', size = 9) => {
  const chosen = new File(['x'], name, { type })
  Object.defineProperty(chosen, 'size', { value: size })
  return chosen
}
const choose = (chosen: File) =>
  fireEvent.change(screen.getByLabelText('Location image', { selector: 'input' }), { target: { files: [chosen] } })
const preview = () => screen.findByAltText<HTMLImageElement>('Location image preview')

test('a picture is drawn as large as a place shows it, and let go', async () => {
  const { bitmap, drawing } = drawPictures()
  const busy = open()
  choose(file('harbour.png'))
  expect((await preview()).src).toMatch(/^data:image\/webp/)
  // 1600 × 1200 has to fit into 768 × 600: the width allows a scale of 0.48 and the height 0.5, so
  // the smaller gives 768 × 576.
  expect(drawing.drawImage).toHaveBeenCalledWith(bitmap, 0, 0, 1600, 1200, 0, 0, 768, 576)
  expect(bitmap.close).toHaveBeenCalledOnce()
  expect(busy).toEqual([true, false])
})

// 60,000 is 300,000 times 0.2, the last and lowest of the qualities that the field offers.
test.each([
  ['that is detailed loses of its quality', { detail: 300_000 }, /^data:image\/webp;base64,A{60000}$/],
  ['is a JPEG where the browser can’t write WebP', { webp: false }, /^data:image\/jpeg/],
])('a picture %s', async (_, browser, source) => {
  drawPictures(browser)
  open()
  choose(file('harbour.png'))
  expect((await preview()).src).toMatch(source)
})

// The form starts with a picture, and its preview must still be there after the alert: a failure
// never reaches onChange.
test.each([
  ['Choose a PNG, JPEG or WebP image.', file('harbour.svg', 'image/svg+xml')],
  ['Choose an image smaller than 10 MB.', file('harbour.png', 'image/png', 10_000_001)],
  ['The image could not be read.', file('broken.png')],
  ['This image is too detailed. Choose a smaller image.', file('harbour.png')],
  ['This browser guards against fingerprinting', file('harbour.png'), true],
])('a picture that can’t be used leaves the old one: %s', async (sentence, chosen, isGuarded = false) => {
  drawPictures({ detail: 600_000, isGuarded })
  const busy = open('/art/inn.webp')
  choose(chosen)
  expect((await screen.findByRole('alert')).textContent).toContain(sentence)
  expect((await preview()).src).toMatch(/inn\.webp$/)
  expect(busy).toEqual([true, false])
})
