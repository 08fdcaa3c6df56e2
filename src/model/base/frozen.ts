import { freeze } from 'immer'

export function isFrozen(value: object): boolean {
  return Object.isFrozen(value)
}

/** Freezes a value with all that it holds. Parts that are frozen already are taken to be frozen throughout. */
export function deepFreeze<T>(value: T): T {
  return freeze(value, true)
}
