import type { ComponentPropsWithRef } from 'react'
import { clsx } from 'clsx'
import type { Tone } from '../tone.ts'

export function TextInput({ tone, className, ...rest }: ComponentPropsWithRef<'input'> & { tone?: Tone }) {
  return <input data-tone={tone} className={clsx('input', className)} {...rest} />
}
