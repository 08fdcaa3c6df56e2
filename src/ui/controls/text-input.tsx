import type { ComponentPropsWithRef } from 'react'
import { clsx } from 'clsx'
import type { Tone } from '../tone.ts'
import { toldInvalid, useFieldNames } from './use-field-names.ts'
import { visibleText } from './visible-text.ts'

export function TextInput({ tone, className, onChange, ...rest }: ComponentPropsWithRef<'input'> & { tone?: Tone }) {
  const names = useFieldNames(rest)
  return (
    <input
      data-tone={tone}
      className={clsx('input', className)}
      onChange={visibleText(onChange)}
      {...rest}
      {...names}
      aria-invalid={toldInvalid(rest)}
    />
  )
}
