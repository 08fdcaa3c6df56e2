import type { ComponentPropsWithoutRef } from 'react'
import { classNames } from '../class-names.ts'
import type { Tone } from '../tone.ts'

export function TextArea({ tone, className, ...rest }: ComponentPropsWithoutRef<'textarea'> & { tone?: Tone }) {
  return <textarea data-tone={tone} className={classNames('input', className)} {...rest} />
}
