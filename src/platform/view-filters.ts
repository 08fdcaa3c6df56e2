import { keepValue, ownersKey, parseValue, readValue } from './device-values.ts'

/*
 * What a screen's filters were last set to, so that they stand as they were when it opens again. The scope is usually a
 * campaign.
 */

type Filters = Readonly<Record<string, string | boolean>>

const keyOf = (scope: string, view: string) => ownersKey`coinreckon.filters.v1.${scope}.${view}`

/** The kept filters; what is missing, or of another type than its default, is as it was at first. */
export function readViewFilters<F extends Filters>(scope: string, view: string, defaults: F): F {
  const stored = parseValue(readValue(keyOf(scope, view)))
  if (typeof stored !== 'object' || stored === null) return defaults
  const known = Object.entries(stored).filter(
    ([name, value]) => Object.hasOwn(defaults, name) && typeof value === typeof defaults[name],
  )
  return { ...defaults, ...Object.fromEntries(known) }
}

/** Keeps the filters; those that are as at first need no place. */
export function saveViewFilters<F extends Filters>(scope: string, view: string, values: F, defaults: F): void {
  const isDefault = Object.keys(defaults).every((name) => values[name] === defaults[name])
  keepValue(keyOf(scope, view), isDefault ? null : JSON.stringify(values))
}
