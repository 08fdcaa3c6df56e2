import type { ComponentPropsWithRef } from 'react'
import { clsx } from 'clsx'
import type { Tone } from '../tone.ts'
import { asTyped } from './as-typed.ts'
import { PrintedText } from './printed-text.tsx'
import { selectOnArrival } from './select-on-arrival.ts'
import { toldInvalid, useFieldNames } from './use-field-names.ts'
import { useVisibleText, type WrittenText } from './visible-text.ts'

export interface TextInputProps extends Omit<ComponentPropsWithRef<'input'>, 'onChange'>, WrittenText {
  /** Browsers make other numbers of what people write: figures have `NumberInput`. */
  type?: 'text' | 'password' | 'email' | 'search' | 'url' | 'date' | 'time' | 'datetime-local'
  tone?: Tone
}

/** A phone puts a blank after each word, which nobody sees, and which no pattern has at its ends. */
const withoutEnds = (text: string) => text.trim()

/** A figure all the same, such as "30 ft". Who comes to "1d20" may want to add something. */
const figure = /^\d[\d.,]*(?: ?[a-z]{1,2}\.?)?$/i

/** A name that stands there until somebody gives one. */
const standIn =
  /^(?:New (?:adventurer|attack|character|encounter|item|offer|party fund|resource|shop|spell|zone)(?: \d+)?|Between sessions|Custom (?:armor|enemy|roll|sword)|Encounter roll|Imported shop|Treasure)$/

export function TextInput({ tone, className, onChange, mend, ...rest }: TextInputProps) {
  const names = useFieldNames(rest)
  const { value, ...written } = useVisibleText({ value: rest.value, onChange, mend: rest.pattern ? withoutEnds : mend })
  const isReplaced = typeof rest.value === 'string' && (figure.test(rest.value) || standIn.test(rest.value))
  return (
    <>
      <input
        data-tone={tone}
        className={clsx('input', className)}
        {...written}
        {...(rest.pattern && asTyped)}
        {...rest}
        {...names}
        value={value}
        {...(isReplaced && selectOnArrival(rest))}
        aria-invalid={toldInvalid(rest)}
      />
      {(rest.type ?? 'text') === 'text' && <PrintedText value={rest.value} className={className} />}
    </>
  )
}
