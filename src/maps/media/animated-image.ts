/** Where a file's chunks begin, and what each has: its name, the length of its content, and what is around that. */
const png = { start: 8, name: 4, length: 0, frame: 12, moving: ['acTL'] }
const webp = { start: 12, name: 0, length: 4, frame: 8, moving: ['ANIM', 'ANMF'] }

/** Whether a PNG or WebP picture moves. */
export function isAnimatedImage(bytes: Uint8Array, type: string): boolean {
  const text = (at: number) => String.fromCharCode(...bytes.subarray(at, at + 4))
  const isWebp = type === 'image/webp' && text(0) === 'RIFF' && text(8) === 'WEBP'
  if (!isWebp && type !== 'image/png') return false
  const { start, frame, moving, ...places } = isWebp ? webp : png
  const data = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  for (let at = start; at + frame <= bytes.length;) {
    const length = data.getUint32(at + places.length, isWebp)
    if (at + frame + length > bytes.length) return false
    if (moving.includes(text(at + places.name))) return true
    at += frame + length + (isWebp ? length % 2 : 0)
  }
  return false
}
