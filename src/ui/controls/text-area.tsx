import type { ComponentPropsWithRef } from 'react'
import { clsx } from 'clsx'
import type { Tone } from '../tone.ts'
import { toldInvalid, useFieldNames } from './use-field-names.ts'
import { visibleText } from './visible-text.ts'

type TextAreaProps = ComponentPropsWithRef<'textarea'> & { tone?: Tone }

export function TextArea({ tone, className, onChange, ...rest }: TextAreaProps) {
  const names = useFieldNames(rest)
  return (
    <textarea
      data-tone={tone}
      className={clsx('input', className)}
      onChange={visibleText(onChange)}
      {...rest}
      {...names}
      aria-invalid={toldInvalid(rest)}
    />
  )
}
