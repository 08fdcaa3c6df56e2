import { must } from '#model/base/refusal.ts'

/** Some browsers only blur the last bit of each colour: nobody sees that. */
const hardlyOff = 8

/**
 * Refuses to make pictures that would be noise: a browser that guards against fingerprinting gives back random pixels until
 * its user allows the site to read them. Asking for them makes the sign appear with which that is done.
 */
export function assertTruePixels(): void {
  const drawing = document.createElement('canvas').getContext('2d')
  if (!drawing) return
  drawing.fillStyle = 'rgb(40 90 160)'
  drawing.fillRect(0, 0, 4, 4)
  const isTrue = drawing
    .getImageData(0, 0, 4, 4)
    .data.every((value, place) => Math.abs(value - ([40, 90, 160, 255][place % 4] ?? 0)) < hardlyOff)
  must(
    isTrue,
    'This browser guards against fingerprinting and gives back random colors instead of pictures. Press the picture sign in its address bar, allow this site to use canvas image data, then try again.',
  )
}
