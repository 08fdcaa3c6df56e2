/*
 * Draws lines of text under uneven light in a canvas of the given page and returns the PNG as
 * bytes.
 */
import type { Page } from 'playwright-core'

/** A picture of text by the light of a lamp, drawn by the browser. */
export async function photographed(page: Page, lines: string[], isUpsideDown = false): Promise<Buffer> {
  // The function is sent to the browser and sees nothing of this module, so both values arrive as
  // one argument.
  const draw = ([texts, isTurned]: [string[], boolean]) => {
    const canvas = document.createElement('canvas')
    canvas.width = 900
    canvas.height = 80 + 60 * texts.length
    const drawing = canvas.getContext('2d')
    if (!drawing) throw new Error('Nothing can be drawn.')
    const light = drawing.createRadialGradient(600, canvas.height / 2, 0, 600, canvas.height / 2, 700)
    light.addColorStop(0, '#fff0c8')
    light.addColorStop(1, '#4a3420')
    drawing.fillStyle = light
    drawing.fillRect(0, 0, canvas.width, canvas.height)
    // A point (x, y) lands at (width − x, height − y), which is half a turn. The light is painted
    // before, so only the text is upside down.
    if (isTurned) drawing.setTransform(-1, 0, 0, -1, canvas.width, canvas.height)
    drawing.fillStyle = 'black'
    drawing.font = '32px serif'
    for (const [index, text] of texts.entries()) drawing.fillText(text, 60, 80 + 60 * index)
    return canvas.toDataURL('image/png')
  }
  const picture = await page.evaluate(draw, [lines, isUpsideDown] as [string[], boolean])
  // Everything up to the comma is the data URL's header; the rest is the picture in base64.
  return Buffer.from(picture.replace(/^.*,/, ''), 'base64')
}
