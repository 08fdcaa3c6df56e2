import { freeze } from 'immer'

/** Freezes a value with all that it holds. Parts that are frozen already are taken to be frozen throughout. */
export function deepFreeze<T>(value: T): T {
  return freeze(value, true)
}
