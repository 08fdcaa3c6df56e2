import { canonicalJson } from './canonical-json.ts'

/**
 * 64 bits as 16 hexadecimal digits, from two FNV-1a hashes. It tells that something changed since somebody saw it, and
 * keeps no secret. Every client has to come to the same.
 */
export function hashText(text: string): string {
  let a = 2_166_136_261
  let b = 16_777_619 ^ text.length
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index)
    // Plain products of such numbers lose their last digits.
    a = Math.imul(a ^ unit, 16_777_619)
    b = Math.imul(b ^ (unit + index), 16_777_619)
  }
  return hexDigits(a) + hexDigits(b)
}

/** The hash of a value, whatever the order of its fields. */
export function canonicalHash(value: unknown): string {
  return hashText(canonicalJson(value))
}

/** 32 bits as 8 hexadecimal digits. */
export function hexDigits(bits: number): string {
  return (bits >>> 0).toString(16).padStart(8, '0')
}
