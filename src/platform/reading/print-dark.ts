/** In pixels: about as large as a letter. */
const patch = 24
/** Between letters and what is behind them; paper alone has less. */
const leastContrast = 80

/**
 * Turns light letters on a dark page into dark ones on a light page: of a picture that a phone took of its screen at night,
 * the engine reads a few words. Letters cover less than what is behind them, whatever lies around the page.
 */
export function printDark({ width, height, data }: Pick<ImageData, 'width' | 'height' | 'data'>): void {
  let lightLetters = 0
  for (let top = 0; top + patch <= height; top += patch)
    for (let left = 0; left + patch <= width; left += patch) {
      let [darkest, lightest, sum] = [255, 0, 0]
      for (let y = top; y < top + patch; y += 1)
        for (let x = left; x < left + patch; x += 1) {
          const brightness = data[4 * (y * width + x) + 1] ?? 0
          darkest = Math.min(darkest, brightness)
          lightest = Math.max(lightest, brightness)
          sum += brightness
        }
      const middle = (darkest + lightest) / 2
      if (lightest - darkest >= leastContrast) lightLetters += sum / patch ** 2 < middle ? 1 : -1
    }
  if (lightLetters <= 0) return
  const pixels = new Uint32Array(data.buffer)
  // All but how opaque they are.
  for (const [at, colour] of pixels.entries()) pixels[at] = colour ^ 0xff_ff_ff
}
