import type { ReactNode } from 'react'
import { CheckboxRow } from './checkbox-row.tsx'

interface TickRowsProps<Id extends string> {
  rows: readonly { readonly id: Id; readonly name: ReactNode; readonly hint?: ReactNode; readonly disabled?: boolean }[]
  /** By their ids, in the order in which they were ticked. */
  ticked: readonly Id[]
  onTick: (ticked: Id[]) => void
}

/** Of these, any number can be chosen: characters, animals, categories … */
export function TickRows<Id extends string>({ rows, ticked, onTick }: TickRowsProps<Id>) {
  return rows.map(({ id, name, hint, disabled }) => (
    <CheckboxRow
      key={id}
      label={name}
      hint={hint}
      disabled={disabled}
      checked={ticked.includes(id)}
      onChange={(isOn) => onTick(isOn ? [...ticked, id] : ticked.filter((other) => other !== id))}
    />
  ))
}
