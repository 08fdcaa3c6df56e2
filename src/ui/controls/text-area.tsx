import type { ComponentPropsWithRef } from 'react'
import { clsx } from 'clsx'
import type { Tone } from '../tone.ts'

export function TextArea({ tone, className, ...rest }: ComponentPropsWithRef<'textarea'> & { tone?: Tone }) {
  return <textarea data-tone={tone} className={clsx('input', className)} {...rest} />
}
