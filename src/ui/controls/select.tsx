import type { ComponentPropsWithRef } from 'react'
import { clsx } from 'clsx'
import type { Tone } from '../tone.ts'

/** A native select: the caller brings its options. */
export function Select({ tone, className, ...rest }: ComponentPropsWithRef<'select'> & { tone?: Tone }) {
  return (
    <span className="select" data-tone={tone}>
      <select className={clsx('input', className)} {...rest} />
    </span>
  )
}
