import { type KeyboardEvent, useEffect, useEffectEvent, useState } from 'react'
import { asTotal, type ReadNumber } from '#model/base/money/read-number.ts'
import { CheckedInput, type CheckedInputProps } from './checked-input.tsx'
import { selectOnArrival } from './select-on-arrival.ts'

/** How figures of a kind are read and shown: plain numbers, money, coins. */
export interface FigureKind {
  read: (text: string) => ReadNumber
  show: (figure: number) => string
  /** What an arrow key adds. */
  step: number
}

export interface FigureTextProps extends CheckedInputProps {
  kind: FigureKind
}

/**
 * What all fields for numbers and for money have in common. The text stays as it is typed; what can't be read is told, and
 * counts as nothing else. This one is for forms that keep the text, and read it as the field does.
 */
export function FigureText({ kind, fault, value, onChange, ...rest }: FigureTextProps) {
  const isBlank = value.trim() === ''
  const read = isBlank ? undefined : kind.read(value)
  const count = (event: KeyboardEvent<HTMLInputElement>) => {
    const by = { ArrowUp: kind.step, ArrowDown: -kind.step }[event.key]
    if (!by || read?.fault !== undefined) return
    event.preventDefault()
    const next = kind.show(Number(((read?.number ?? 0) + by).toPrecision(15)))
    if (kind.read(next).fault === undefined) onChange(next)
  }
  return (
    <CheckedInput
      onKeyDown={count}
      {...rest}
      {...selectOnArrival(rest)}
      fault={fault || read?.fault}
      value={value}
      onChange={onChange}
    />
  )
}

/** For forms that hold a number; with `nullable`, an emptied field is none, and not nought. */
export type FigureValue =
  | { nullable?: false; value: number; onChange: (value: number) => void }
  | { nullable: true; value: number | undefined; onChange: (value: number | undefined) => void }

export interface FigureMeaning {
  /** Something that people add to, such as hit points: "+5" could be five more. */
  isTotal?: boolean
  /** Emptied and left, it is what it was: nobody falls because a field was cleared. */
  isVital?: boolean
}

/** All that a field for figures takes besides its value and its kind. */
export type FigureAttributes = Omit<CheckedInputProps, 'value' | 'onChange' | 'onBlur' | 'fault' | 'isFresh' | 'type'>

interface Typed {
  text: string
  value: number | undefined
  before: number | undefined
}

/**
 * While something that can't be read stands in the field, the number from before the typing holds. Once it is left, it shows
 * how it was read.
 */
export function FigureInput(props: FigureAttributes & FigureValue & FigureMeaning & { kind: FigureKind }) {
  const { value, onChange, nullable = false, isTotal = false, isVital = false, ...rest } = props
  const { show } = rest.kind
  const [typed, setTyped] = useState<Typed>()
  // Another value than the typed one came from elsewhere.
  const current = typed?.value === value ? typed : undefined
  const read = (text: string) => {
    const found = rest.kind.read(text)
    return isTotal ? asTotal(found, text, current ? current.before : value) : found
  }
  const set = (text: string, next: number | undefined) => {
    setTyped({ text, value: next, before: current ? current.before : value })
    // Nothing but an nullable field gives none.
    if (next !== value) (onChange as (value: number | undefined) => void)(next)
  }
  const text = current?.text ?? (value === undefined ? '' : show(value))
  // What was too much fits once a limit beside it is raised: nothing is wrong with it any more, so it has to count.
  const fitting = current && read(text).number
  const countFitting = useEffectEvent(() => {
    if (fitting !== undefined && fitting !== value) onChange(fitting)
  })
  useEffect(() => countFitting(), [fitting])
  return (
    <FigureText
      // A form that is sent from the emptied field would take what stood there before.
      required={!nullable}
      {...rest}
      aria-invalid={(!nullable && text.trim() === '') || rest['aria-invalid']}
      kind={{ ...rest.kind, read }}
      isFresh={!current}
      onFocus={(event) => {
        // What holds now is what stays if the next typing comes to nothing.
        if (current) setTyped({ ...current, before: value })
        rest.onFocus?.(event)
      }}
      value={text}
      onChange={(next) => {
        const before = current ? current.before : value
        set(next, next.trim() === '' && nullable ? undefined : (read(next).number ?? before))
      }}
      onBlur={() => {
        const isBlank = text.trim() === ''
        // What can't be read waits to be mended.
        if (isBlank ? nullable : read(text).fault !== undefined) return
        const left = isBlank && !isVital ? (read(show(0)).number ?? value) : value
        setTyped(undefined)
        if (left !== value) (onChange as (value: number | undefined) => void)(left)
      }}
    />
  )
}
