import type { ComponentPropsWithoutRef } from 'react'
import { classNames } from '../class-names.ts'
import type { Tone } from '../tone.ts'

/** A native select: the caller brings its options. */
export function Select({ tone, className, ...rest }: ComponentPropsWithoutRef<'select'> & { tone?: Tone }) {
  return (
    <span className="select" data-tone={tone}>
      <select className={classNames('input', className)} {...rest} />
    </span>
  )
}
