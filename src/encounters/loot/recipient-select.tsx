import type { ComponentPropsWithRef, ReactNode } from 'react'
import type { Purse } from '#model/records/characters/purse.ts'
import { Select } from '#ui/controls/select.tsx'
import { FormEntry } from '../form-entry.tsx'

/** Stands for the treasure pool where a purse could be chosen. */
export const toPool = '__treasure_pool__'

interface RecipientSelectProps extends Omit<ComponentPropsWithRef<'select'>, 'onChange'> {
  label: ReactNode
  purses: readonly Purse[]
  /** The fund of the treasure pool; null where there is none yet. Without it, nothing can go into the pool. */
  poolFund?: string | null
  value: string
  onChange: (value: string) => void
}

/** Who receives something. */
export function RecipientSelect({
  label,
  purses,
  poolFund,
  value,
  onChange,
  className,
  ...rest
}: RecipientSelectProps) {
  const isKnown = value === toPool || purses.some(({ id }) => id === value)
  return (
    <FormEntry label={label} className={className ?? ''}>
      <Select {...rest} value={isKnown ? value : ''} onChange={({ currentTarget }) => onChange(currentTarget.value)}>
        <option value="">Choose recipient</option>
        {poolFund !== undefined && (
          <option value={toPool} disabled={poolFund === null}>
            {poolFund === null ? 'Treasure pool (add a party fund first)' : `Treasure pool · ${poolFund}`}
          </option>
        )}
        <RecipientOptions purses={purses} />
      </Select>
    </FormEntry>
  )
}

export function RecipientOptions({ purses }: { purses: readonly Purse[] }) {
  return purses.map(({ id, name, kind }) => (
    <option key={id} value={id}>
      {name}
      {kind === 'party' && ' · party inventory'}
    </option>
  ))
}
