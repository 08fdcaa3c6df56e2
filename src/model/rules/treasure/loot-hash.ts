import { hexDigits } from '../../base/canonical-hash.ts'

/**
 * 64 bits as 16 hexadecimal digits: two multiplying hashes of the text's code units. Devices and the server compare what
 * they know by it, so it never changes. Not for secrets.
 */
export function lootHash(text: string): string {
  let a = 2_166_136_261
  let b = 1_523_705_862
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index)
    a = Math.imul(a ^ unit, 16_777_619)
    b = Math.imul(b ^ unit, 1_540_483_477)
    b ^= b >>> 15
  }
  return hexDigits(a) + hexDigits(b)
}
