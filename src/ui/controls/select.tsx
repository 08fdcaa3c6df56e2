import { type ComponentPropsWithRef, useState } from 'react'
import { clsx } from 'clsx'
import { aroundNames } from '#model/base/text.ts'
import type { Tone } from '../tone.ts'
import { inField } from './form-field.tsx'
import { isList } from './option.ts'
import { toldInvalid, useFieldNames } from './use-field-names.ts'

/** Stands where something was chosen that isn't among the choices: it was deleted, or its list is still on its way. */
export const notAvailable = 'Not available'

type ChoiceValue = string | number | boolean

export interface Choice<Value extends ChoiceValue = string> {
  readonly value: Value
  readonly label: string
  readonly disabled?: boolean
}

/** A word or number that is its own label, a record by its name, or both said outright. What is `false` is left out. */
type Listed<Value extends ChoiceValue> =
  | (Value & (string | number))
  | { readonly id: Value; readonly name: string }
  | Choice<Value>
  | false

interface ChoiceGroup<Value extends ChoiceValue> {
  readonly group: string
  readonly options: readonly Listed<Value>[]
}

/** In their order, or the labels by their values. */
export type Choices<Value extends ChoiceValue> =
  | readonly (Listed<Value> | ChoiceGroup<Value>)[]
  | Readonly<Record<Value & string, string>>

interface SelectProps<Value extends ChoiceValue, None extends string | undefined> extends Omit<
  ComponentPropsWithRef<'select'>,
  'value' | 'defaultValue' | 'onChange' | 'children'
> {
  options: Choices<Value>
  value?: Value | '' | null
  /** For a form that is read when it is sent. */
  defaultValue?: Value
  onChange?: (value: Value | (None extends string ? '' : never)) => void
  /** Stands first and chooses nothing, which is `''`. */
  none?: None
  /** Where something has to be chosen: stands there until then. */
  prompt?: string
  tone?: Tone
}

/**
 * A native select, and the only place with an `<option>`: one without a `value` takes its text for it, and browsers that
 * translate the page change that. Where the chosen one is missing, browsers show the first, and the form would hold
 * something else than its box says. Here the box tells that it is missing, until its list has it or somebody chooses anew.
 */
export function Select<Value extends ChoiceValue, None extends string | undefined = undefined>(
  props: SelectProps<Value, None>,
) {
  const { options, value, defaultValue, onChange, none, prompt = 'Choose…', tone, className, ...rest } = props
  const names = useFieldNames(rest)
  const entries = entriesOf(options)
  const choices = entries.flatMap((entry) => ('group' in entry ? entry.options : entry))
  const current = value ?? ''
  const chosen = choices.find((choice) => choice.value === current)
  const [last, setLast] = useState(chosen)
  if (chosen && (chosen.value !== last?.value || chosen.label !== last.label)) setLast(chosen)

  const isEmpty = !chosen && current === ''
  const isComing = choices.length === 0 && none === undefined
  const missing = last && last.value === value ? `${last.label} · not available` : notAvailable
  /** Chosen as long as no choice is. A form that requires one isn't sent with it. */
  const standIn = isEmpty ? (none === undefined ? prompt : '') : chosen || isComing ? '' : missing
  const control = onChange && {
    value: chosen ? String(chosen.value) : '',
    onChange: ({ currentTarget }: { currentTarget: HTMLSelectElement }) => {
      const next = choices.find((choice) => String(choice.value) === currentTarget.value)
      onChange(next ? next.value : ('' as Parameters<typeof onChange>[0]))
    },
  }
  return (
    // The caller's class has the whole box, or the second text would stand where the field doesn't.
    <span
      className={clsx('select', className)}
      data-tone={tone}
      // For large text, which the sheet lets go on in the next line.
      data-chosen={control && (chosen?.label ?? (standIn || none))}
    >
      <select
        className="input"
        defaultValue={defaultValue === undefined ? undefined : String(defaultValue)}
        {...control}
        {...rest}
        {...names}
        aria-invalid={toldInvalid(rest)}
      >
        {control && standIn && <option value="">{standIn}</option>}
        {none !== undefined && <option value="">{none}</option>}
        {entries.map((entry) =>
          'group' in entry ? (
            <optgroup key={entry.group} label={entry.group}>
              {entry.options.map(optionFor)}
            </optgroup>
          ) : (
            optionFor(entry)
          ),
        )}
      </select>
    </span>
  )
}

export const SelectField = inField(Select)

/** Whoever types the first letter of a name finds it only where no sign stands before it. */
const optionText = (label: string) => aroundNames(label).replace(/^\u2067([^\u2069]*)\u2069/, '$1\u200E')

const optionFor = ({ value, label, disabled }: Choice<ChoiceValue>) => (
  <option key={String(value)} value={String(value)} disabled={disabled}>
    {optionText(label)}
  </option>
)

function entriesOf<Value extends ChoiceValue>(options: Choices<Value>) {
  if (!isList(options))
    return Object.entries<string>(options).map(([value, label]) => ({ value, label }) as Choice<Value>)
  return options.flatMap((entry) => {
    if (typeof entry !== 'object' || !('group' in entry)) return choiceOf(entry)
    const listed = entry.options.flatMap(choiceOf)
    return listed.length > 0 ? { group: entry.group, options: listed } : []
  })
}

function choiceOf<Value extends ChoiceValue>(listed: Listed<Value>): Choice<Value> | [] {
  if (listed === false) return []
  if (typeof listed !== 'object') return { value: listed, label: String(listed) }
  // First, since a record may well have a value of its own.
  return 'id' in listed ? { value: listed.id, label: listed.name } : listed
}
