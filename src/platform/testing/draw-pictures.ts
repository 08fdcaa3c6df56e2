import { vi } from 'vitest'

/**
 * A browser that draws pictures of this size, and needs so many characters for one in full quality. A guarded one gives back
 * other colours than were drawn.
 */
export function drawPictures({ width = 1600, height = 1200, detail = 10, webp = true, isGuarded = false } = {}) {
  const bitmap = { width, height, close: vi.fn() }
  vi.stubGlobal('createImageBitmap', async (file: File) => {
    if (file.name === 'broken.png') throw new DOMException('The source image could not be decoded.')
    return bitmap
  })
  const getImageData = () => ({ data: isGuarded ? [190, 7, 60, 255] : [40, 90, 160, 255] })
  const drawing = { drawImage: vi.fn(), fillRect: vi.fn(), getImageData }
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(drawing as never)
  vi.spyOn(HTMLCanvasElement.prototype, 'toDataURL').mockImplementation((type = '', quality = 1) => {
    const written = type === 'image/webp' && !webp ? 'image/png' : type
    return `data:${written};base64,${'A'.repeat(Math.round(detail * quality))}`
  })
  return { bitmap, drawing }
}
