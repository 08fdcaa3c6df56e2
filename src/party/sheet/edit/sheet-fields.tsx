import { useState } from 'react'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'

interface FieldProps<Value> {
  label: string
  /** Whose field it is, where the row already shows that: it is only read aloud, before the label. */
  of?: string
  value: Value
  onChange: (value: Value) => void
  disabled: boolean
}

function FieldLabel({ of, label }: { of?: string | undefined; label: string }) {
  if (of === undefined) return label
  return (
    <>
      <span className="read-aloud">{of} </span>
      <span className="capital">{label}</span>
    </>
  )
}

interface NumberFieldProps extends FieldProps<number> {
  min?: number
  max?: number
  step?: number | 'any'
  /** Stands in a row that tells what it is: the label is only read aloud. */
  bare?: boolean
}

/** Reports every number while it is typed. What is no number counts as none once the field is left. */
export function NumberField(props: NumberFieldProps) {
  const { label, of, value, onChange, disabled, min = 0, max = 9999, step = 1, bare = false } = props
  const [typed, setTyped] = useState<{ text: string; value: number }>()
  const read = (text: string) => (text.trim() === '' ? NaN : Number(text))
  const input = (
    <TextInput
      type="number"
      // The phone's number pad has no minus.
      {...(min >= 0 && { inputMode: step === 'any' ? 'decimal' : 'numeric' })}
      {...{ min, max, step, disabled }}
      {...(bare && { 'aria-label': label })}
      className="edit-number"
      // Another value than the typed one came from elsewhere.
      value={typed?.value === value ? typed.text : value}
      onChange={({ currentTarget }) => {
        const text = currentTarget.value
        const number = read(text)
        const isNumber = Number.isFinite(number)
        setTyped({ text, value: isNumber ? number : value })
        if (isNumber) onChange(number)
      }}
      onBlur={() => {
        if (typed && !Number.isFinite(read(typed.text))) onChange(0)
        setTyped(undefined)
      }}
      // Scrolling past a field must not change it.
      onWheel={({ currentTarget }) => currentTarget.blur()}
    />
  )
  return bare ? input : <FormField label={<FieldLabel of={of} label={label} />}>{input}</FormField>
}

export function TextField({ label, of, value, onChange, disabled }: FieldProps<string>) {
  return (
    <FormField label={<FieldLabel of={of} label={label} />}>
      <TextInput
        maxLength={120}
        value={value}
        disabled={disabled}
        onChange={({ currentTarget }) => onChange(currentTarget.value)}
      />
    </FormField>
  )
}

interface LongTextFieldProps extends FieldProps<string> {
  /** One line that grows with its text. */
  small?: boolean
}

export function LongTextField({ label, of, value, onChange, disabled, small = false }: LongTextFieldProps) {
  return (
    <FormField label={<FieldLabel of={of} label={label} />}>
      <TextArea
        rows={small ? 1 : 4}
        className={small ? 'edit-small-text' : ''}
        maxLength={12_000}
        value={value}
        disabled={disabled}
        onChange={({ currentTarget }) => onChange(currentTarget.value)}
      />
    </FormField>
  )
}
