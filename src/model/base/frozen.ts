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

/**
 * A copy of a frozen list, to go through thousands of records quickly: on the list itself, V8 takes five times as long for
 * `filter`, `find`, `some`, `every`, `flatMap` and `forEach`, and a hundred times for `slice`. The copy costs next to
 * nothing, and `for…of`, `map` and `reduce` don't need it. Never of a draft: each record would become one.
 */
export function unfrozen<T>(list: readonly T[]): readonly T[] {
  return [...list]
}
