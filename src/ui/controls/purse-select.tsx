import type { ComponentPropsWithRef } from 'react'
import { Select } from './select.tsx'

interface NamedPurse {
  id: string
  name: string
}

interface PurseSelectProps<P extends NamedPurse> extends Omit<ComponentPropsWithRef<'select'>, 'value' | 'onChange'> {
  purses: readonly P[]
  value: string | undefined
  onChange: (purseId: string) => void
  /** Stands there while nobody is chosen. */
  prompt?: string
  /** What an entry says; the name without it. */
  describe?: (purse: P) => string
}

/** Who pays, gives or gets something. While nobody is chosen, the browser says so instead of sending the form. */
export function PurseSelect<P extends NamedPurse>(props: PurseSelectProps<P>) {
  const { purses, value = '', onChange, prompt = 'Choose…', describe, children, ...rest } = props
  return (
    <Select required {...rest} value={value} onChange={({ currentTarget }) => onChange(currentTarget.value)}>
      {value === '' && <option value="">{prompt}</option>}
      <PurseOptions purses={purses} describe={describe} />
      {children}
    </Select>
  )
}

/** The entries of a select that chooses among purses. */
export function PurseOptions<P extends NamedPurse>({
  purses,
  describe,
}: Pick<PurseSelectProps<P>, 'purses' | 'describe'>) {
  return purses.map((purse) => (
    <option key={purse.id} value={purse.id}>
      {describe?.(purse) ?? purse.name}
    </option>
  ))
}
