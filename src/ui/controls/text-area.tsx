import { type ComponentPropsWithRef, useEffect, useImperativeHandle, useRef } from 'react'
import { clsx } from 'clsx'
import type { Tone } from '../tone.ts'
import { PrintedText } from './printed-text.tsx'
import { toldInvalid, useFieldNames } from './use-field-names.ts'
import { useVisibleText, type WrittenText } from './visible-text.ts'

interface TextAreaProps extends Omit<ComponentPropsWithRef<'textarea'>, 'onChange'>, WrittenText {
  tone?: Tone
  /** As tall as its text, and at least as its class says. */
  grows?: boolean
}

export function TextArea({ tone, className, onChange, mend, grows = false, ref, ...rest }: TextAreaProps) {
  const names = useFieldNames(rest)
  const { value, ...written } = useVisibleText({ value: rest.value, onChange, mend })
  const field = useRef<HTMLTextAreaElement>(null)
  useImperativeHandle(ref, () => field.current as HTMLTextAreaElement, [])
  const isControlled = rest.value !== undefined
  useEffect(() => {
    if (isControlled && field.current) keepUndoWhole(field.current)
  }, [isControlled])
  // Each text is measured anew.
  useEffect(() => (grows && field.current ? growByHand(field.current) : undefined))
  return (
    <>
      <textarea
        ref={field}
        data-tone={tone}
        className={clsx('input', grows && 'input--grows', className)}
        {...written}
        {...rest}
        {...names}
        value={value}
        aria-invalid={toldInvalid(rest)}
      />
      <PrintedText value={rest.value} className={className} />
    </>
  )
}

/**
 * React writes each new text into the element as its default, too. Chromium then takes back a single letter with each Ctrl+Z,
 * and not what was just written.
 */
function keepUndoWhole(field: HTMLTextAreaElement) {
  Object.defineProperty(field, 'defaultValue', { configurable: true, get: () => field.value, set: () => {} })
}

/** For browsers that don't know `field-sizing`, such as that of an iPhone until lately. */
function growByHand(field: HTMLTextAreaElement) {
  if (typeof CSS === 'undefined' || CSS.supports('field-sizing', 'content')) return undefined
  const { style } = field
  // Also hears when the phone is turned, and when the field comes to be shown.
  const sizes = new ResizeObserver(() => {
    const { offsetHeight, clientHeight } = field
    // Meanwhile the margin keeps its place, or the page would scroll up.
    style.marginBottom = `${offsetHeight}px`
    style.height = '0'
    style.height = `${field.scrollHeight + offsetHeight - clientHeight}px`
    style.marginBottom = ''
  })
  sizes.observe(field)
  return () => sizes.disconnect()
}
