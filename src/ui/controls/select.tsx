import { type ComponentPropsWithRef, useLayoutEffect, useRef, useState } from 'react'
import { clsx } from 'clsx'
import type { Tone } from '../tone.ts'
import { toldInvalid, useFieldNames } from './use-field-names.ts'

/** Stands where something was chosen that isn't among the choices: it was deleted, or its list is still on its way. */
export const notAvailable = 'Not available'

/**
 * A native select: the caller brings its options. Where the chosen one is missing, browsers show the first, and the form
 * would hold something else than its box says. Here the box tells that it is missing, until its list has it or somebody
 * chooses anew.
 */
export function Select({ tone, className, children, ...rest }: ComponentPropsWithRef<'select'> & { tone?: Tone }) {
  const { value, required = false } = rest
  const names = useFieldNames(rest)
  const box = useRef<HTMLSpanElement>(null)
  const last = useRef({ value, name: '' })
  /** What the box says of it; nothing while it is listed. */
  const [missing, setMissing] = useState('')
  useLayoutEffect(() => {
    if (value === undefined) return
    const select = box.current?.querySelector('select')
    const [shown] = select?.selectedOptions ?? []
    // For large text, which the sheet lets go on in the next line.
    if (box.current) box.current.dataset.chosen = shown?.text ?? ''
    // An empty list is on its way.
    if (!select?.length) return
    const isListed = value === '' || (select.value === String(value) && !shown?.hasAttribute('data-missing'))
    if (isListed) last.current = { value, name: shown?.text ?? '' }
    const { name } = last.current.value === value ? last.current : { name: '' }
    select.setCustomValidity(isListed || !required ? '' : 'Choose again: this is not available.')
    // oxlint-disable-next-line react/set-state-in-effect -- only the drawn page knows its options
    setMissing(isListed ? '' : name ? `${name} · not available` : notAvailable)
  }, [children, value, required, missing])
  return (
    // The caller's class has the whole box, or the second text would stand where the field doesn't.
    <span ref={box} className={clsx('select', className)} data-tone={tone}>
      <select className="input" {...rest} {...names} aria-invalid={toldInvalid(rest)}>
        {children}
        {missing && (
          <option data-missing value={value}>
            {missing}
          </option>
        )}
      </select>
    </span>
  )
}
