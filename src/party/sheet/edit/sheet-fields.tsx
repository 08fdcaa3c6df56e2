import type { ClipboardEventHandler, KeyboardEvent } from 'react'
import { FormField } from '#ui/controls/form-field.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'

/** Ties inputs to the sheet, or to a row in it, each to one field. What may not be changed is closed. */
export function sheetInputs<T extends object>(
  values: T,
  change: (fields: Partial<NoInfer<T>>) => void,
  mayChange: (name: keyof T) => boolean,
) {
  const { field, tick } = inputsFor(values, change)
  return {
    field: <Name extends keyof T>(name: Name) => ({ ...field(name), disabled: !mayChange(name) }),
    tick: <Name extends keyof T>(name: Name) => ({ ...tick(name), disabled: !mayChange(name) }),
  }
}

interface FieldProps<Value> {
  label: string
  /** Whose field it is, where the row already shows that: it is only read aloud, before the label. */
  of?: string
  value: Value
  onChange: (value: Value) => void
  disabled: boolean
}

export function FieldLabel({ of, label }: { of?: string | undefined; label: string }) {
  if (of === undefined) return label
  return (
    <>
      <span className="read-aloud">{of} </span>
      <span className="capital">{label}</span>
    </>
  )
}

interface SheetNumberProps extends FieldProps<number> {
  min?: number
  max?: number
  step?: number | 'any'
  isTotal?: boolean
  isVital?: boolean
  onFocus?: () => void
  /** Stands in a row that tells what it is: the label is only read aloud. */
  bare?: boolean
}

export function SheetNumber({ label, of, bare = false, ...rest }: SheetNumberProps) {
  const input = <NumberInput {...rest} {...(bare && { 'aria-label': label })} className="edit-number" />
  return bare ? input : <FormField label={<FieldLabel of={of} label={label} />}>{input}</FormField>
}

interface SheetTextProps extends FieldProps<string> {
  /** What stands there only waits to be written over. */
  isAwaited?: boolean
  onFocus?: () => void
  onBlur?: () => void
  onPaste?: ClipboardEventHandler | undefined
  /** The key with which a phone's keyboard offers to go on. */
  onEnter?: ((event: KeyboardEvent<HTMLElement>) => void) | undefined
}

export function SheetText({ label, of, isAwaited = false, onEnter, ...rest }: SheetTextProps) {
  return (
    <TextField
      label={<FieldLabel of={of} label={label} />}
      maxLength={120}
      // oxlint-disable-next-line jsx-a11y/no-autofocus -- it is the next thing that everybody does here
      autoFocus={isAwaited}
      onFocus={({ currentTarget }) => isAwaited && currentTarget.select()}
      {...(onEnter && {
        enterKeyHint: 'next',
        onKeyDown: (event: KeyboardEvent<HTMLElement>) => event.key === 'Enter' && onEnter(event),
      })}
      {...rest}
    />
  )
}

interface SheetLongTextProps extends FieldProps<string> {
  /** Begins as one line. */
  small?: boolean
}

/** What is read at the table stands there whole: a phone shows little through a field that scrolls. */
export function SheetLongText({ label, of, small = false, ...rest }: SheetLongTextProps) {
  return (
    <LongTextField
      label={<FieldLabel of={of} label={label} />}
      grows
      rows={small ? 1 : 4}
      className={small ? 'edit-small-text' : ''}
      maxLength={12_000}
      {...rest}
    />
  )
}
