/**
 * Freezes a value with all that it holds. Parts that are frozen already are taken to be frozen throughout. The first
 * screen needs this and no drafts: those load with the rules.
 */
export function deepFreeze<T>(value: T): T {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value) || ArrayBuffer.isView(value)) return value
  Object.freeze(value)
  for (const part of Object.values(value)) deepFreeze(part)
  return value
}
