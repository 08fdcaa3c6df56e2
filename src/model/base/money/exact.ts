import { must } from '../refusal.ts'
import { maxCopper } from './coins.ts'

type Fraction = readonly [over: bigint, under: bigint]

/** A decimal as people write it: 0.07 is 7/100. */
function fractionOf(value: number): Fraction {
  const [digits = '0', exponent = '0'] = String(value).split('e')
  const [whole = '0', decimals = ''] = digits.split('.')
  const scale = Number(exponent) - decimals.length
  const over = BigInt(whole + decimals)
  return scale < 0 ? [over, 10n ** BigInt(-scale)] : [over * 10n ** BigInt(scale), 1n]
}

/**
 * Copper, or a rate, on its way through other rates. 50 cp at 1.15 are 57.5 here, which rounds up, and not the 57.49999
 * of floating point. Whatever copper is multiplied with or divided by goes this way, and is rounded once, at the end.
 */
export class Exact {
  /** As floating point has it. */
  readonly near: number
  readonly #fraction: () => Fraction

  private constructor(near: number, fraction: () => Fraction) {
    this.near = near
    this.#fraction = fraction
  }

  static of(value: number | Exact): Exact {
    return typeof value === 'number' ? new Exact(value, () => fractionOf(value)) : value
  }

  times(factor: number | Exact): Exact {
    if (factor === 1) return this
    const other = Exact.of(factor)
    return this.#with(other, this.near * other.near, ([a, b], [c, d]) => [a * c, b * d])
  }

  /** By more than nothing. */
  over(divisor: number | Exact): Exact {
    if (divisor === 1) return this
    const other = Exact.of(divisor)
    return this.#with(other, this.near / other.near, ([a, b], [c, d]) => [a * d, b * c])
  }

  plus(addend: number | Exact): Exact {
    const other = Exact.of(addend)
    return this.#with(other, this.near + other.near, ([a, b], [c, d]) => [a * d + c * b, b * d])
  }

  #with(other: Exact, near: number, join: (own: Fraction, others: Fraction) => Fraction): Exact {
    return new Exact(near, () => join(this.#fraction(), other.#fraction()))
  }

  /** The number that is nearest to it, to be kept or sent. */
  value(): number {
    const [over, under] = this.#fraction()
    return Number(`${(over * 10n ** 20n) / under}e-20`)
  }

  floor(): number {
    const { near } = this
    // Only beside a whole number does floating point err, and beyond all money nobody counts single copper.
    const isClear = Math.abs(near - Math.round(near)) > Math.abs(near) * 1e-12
    if (isClear || !(Math.abs(near) < Number.MAX_SAFE_INTEGER)) return Math.floor(near)
    const [over, under] = this.#fraction()
    return Number(over / under) - (over % under < 0n ? 1 : 0)
  }

  ceil(): number {
    return 0 - this.times(-1).floor()
  }

  /** To the nearest whole number, halves upward. */
  round(): number {
    return this.plus(0.5).floor()
  }
}

/** Whole copper, rounded up; `sentence` refuses what is no price. */
export function ceilCopper(amount: number | Exact, sentence: string): number {
  const copper = Exact.of(amount).ceil()
  must(copper >= 0 && copper <= maxCopper, sentence)
  return copper
}
