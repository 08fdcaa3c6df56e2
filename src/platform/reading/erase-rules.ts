/** In pixels: no letter has a stroke as long and as thin. */
const shortest = 80
const thickest = 5

/**
 * Takes the lines across tables out of a page's picture: where they stand, the engine that reads it leaves out half of the
 * columns. The lines down a table stay, and part them.
 */
export function eraseRules({ width, height, data }: Pick<ImageData, 'width' | 'height' | 'data'>): void {
  const pixels = new Uint32Array(data.buffer)
  const away = thickest * width
  const brightness = (at: number) => data[4 * at + 1] ?? 0
  /** In small print, "mmun" is one dark line, too, but now darker, now paler. */
  const isRule = (at: number) =>
    brightness(at) + 15 < Math.min(brightness(at - away), brightness(at + away)) &&
    Math.abs(brightness(at) - brightness(at - 1)) < 40
  /** With its pale edges, which would be read as a part of what stands there. */
  const erase = (at: number) => {
    const paper = brightness(at - away) > brightness(at + away) ? at - away : at + away
    for (let row = -2; row <= 2; row += 1) pixels[at + row * width] = pixels[paper] ?? 0
  }
  for (let y = thickest; y < height - thickest; y += 1) {
    const end = (y + 1) * width
    let length = 0
    for (let at = y * width; at <= end; at += 1) {
      if (at < end && isRule(at)) length += 1
      else {
        // The first one is darker than what is before it.
        if (length >= shortest) for (let back = 1; back <= length + 1; back += 1) erase(at - back)
        length = 0
      }
    }
  }
}
