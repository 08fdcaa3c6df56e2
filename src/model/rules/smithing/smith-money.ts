/*
 * Rounds smith prices up to whole copper and refuses results out of range, multiplying exactly
 * before it rounds.
 */
import { ceilCopper, Exact } from '../../base/money/exact.ts'

const outOfRange = 'Smith price or value exceeds the supported copper range.'

export function smithCopper(amount: number): number {
  return ceilCopper(amount, outOfRange)
}

export function smithMultiply(copper: number, factor: number): number {
  return ceilCopper(Exact.of(copper).times(factor), outOfRange)
}
