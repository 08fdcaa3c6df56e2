import type { ComponentPropsWithRef, ReactNode } from 'react'
import type { Purse } from '#model/records/characters/purse.ts'
import { type Choice, Select } from '#ui/controls/select.tsx'
import { FormEntry } from '../form-entry.tsx'

/** Stands for the treasure pool where a purse could be chosen. */
export const toPool = '__treasure_pool__'

interface RecipientSelectProps extends Omit<
  ComponentPropsWithRef<'select'>,
  'value' | 'defaultValue' | 'onChange' | 'children'
> {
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
      <Select
        {...rest}
        none="Choose recipient"
        options={[
          poolFund !== undefined && {
            value: toPool,
            label: poolFund === null ? 'Treasure pool (add a party fund first)' : `Treasure pool · ${poolFund}`,
            disabled: poolFund === null,
          },
          ...recipientChoices(purses),
        ]}
        value={isKnown ? value : ''}
        onChange={onChange}
      />
    </FormEntry>
  )
}

export const recipientChoices = (purses: readonly Purse[]): Choice[] =>
  purses.map(({ id, name, kind }) => ({ value: id, label: kind === 'party' ? `${name} · party inventory` : name }))
