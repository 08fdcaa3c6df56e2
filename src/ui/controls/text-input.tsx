import type { ComponentPropsWithRef } from 'react'
import { classNames } from '../class-names.ts'
import type { Tone } from '../tone.ts'

export function TextInput({ tone, className, ...rest }: ComponentPropsWithRef<'input'> & { tone?: Tone }) {
  return <input data-tone={tone} className={classNames('input', className)} {...rest} />
}
