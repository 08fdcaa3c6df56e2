/*
 * Describes one choice and tells a list of options from its alternative, readonly lists included.
 */
import type { ReactNode } from 'react'

/** One choice among several. */
export interface ChoiceOption<Value extends string | number> {
  value: Value
  label: ReactNode
}

export const isList = <Item, Other>(options: readonly Item[] | Other): options is readonly Item[] =>
  Array.isArray(options)
