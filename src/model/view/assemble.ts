/*
 * Turns one view part per field into a single part for the record, whose inputs are the fields'
 * values in the order of their names.
 */
import { settledWhole } from '../base/settled.ts'
import { viewPart, type ViewPart } from './viewing.ts'

/**
 * Optional fields need a part here too; it gives undefined where the field is absent.
 */
export type PartsOf<T> = { readonly [Name in keyof T]-?: ViewPart<T[Name]> }

/** Puts a record together from its parts, without those that are absent. */
export function assemble<T extends object>(parts: PartsOf<T>): ViewPart<T> {
  const names = Object.keys(parts) as (keyof T)[]
  return viewPart(
    (viewing): readonly unknown[] => names.map((name) => parts[name](viewing)),
    (...values) => {
      // The values arrive in the order of `names`, so the index pairs them up again.
      const present = names.map((name, index) => [name, values[index]] as const)
      return Object.fromEntries(present.filter(([, value]) => value !== undefined)) as T
    },
    settledWhole,
  )
}
