import type { ReactNode } from 'react'

/** One choice among several. */
export interface ChoiceOption<Value extends string | number> {
  value: Value
  label: ReactNode
}
