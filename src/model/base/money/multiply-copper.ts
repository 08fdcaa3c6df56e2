import { must } from '../refusal.ts'
import { maxCopper } from './coins.ts'

/** Whole copper, rounded up; `sentence` refuses what is no price. */
export function ceilCopper(amount: number, sentence: string): number {
  const copper = Math.ceil(amount)
  must(copper >= 0 && copper <= maxCopper, sentence)
  // Rounding up a little less than nothing gives a negative nought, which JSON can't tell.
  return copper || 0
}

/** Copper times a decimal factor as people write it: 300 × 0.07 is 21, not the 22 that floating point rounds up to. */
export function multiplyCopper(copper: number, factor: number, sentence: string): number {
  if (!Number.isSafeInteger(copper) || copper < 0 || !Number.isFinite(factor) || factor < 0)
    return ceilCopper(copper * factor, sentence)
  const [digits = '0', exponent = '0'] = String(factor).split('e')
  const [whole = '0', fraction = ''] = digits.split('.')
  const product = BigInt(copper) * BigInt(whole + fraction)
  const scale = Number(exponent) - fraction.length
  if (scale >= 0) return ceilCopper(Number(product * 10n ** BigInt(scale)), sentence)
  const divisor = 10n ** BigInt(-scale)
  return ceilCopper(Number((product + divisor - 1n) / divisor), sentence)
}
