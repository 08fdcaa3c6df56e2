import type { ComponentPropsWithRef } from 'react'
import { clsx } from 'clsx'
import type { Tone } from '../tone.ts'
import { visibleText } from './visible-text.ts'

export function TextInput({ tone, className, onChange, ...rest }: ComponentPropsWithRef<'input'> & { tone?: Tone }) {
  return <input data-tone={tone} className={clsx('input', className)} onChange={visibleText(onChange)} {...rest} />
}
