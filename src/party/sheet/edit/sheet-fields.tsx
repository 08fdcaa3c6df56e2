import { FormField } from '#ui/controls/form-field.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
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

export function FieldLabel({ of, label }: { of?: string | undefined; label: string }) {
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
  isTotal?: boolean
  onFocus?: () => void
  /** Stands in a row that tells what it is: the label is only read aloud. */
  bare?: boolean
}

export function NumberField({ label, of, bare = false, ...rest }: NumberFieldProps) {
  const input = <NumberInput {...rest} {...(bare && { 'aria-label': label })} className="edit-number" />
  return bare ? input : <FormField label={<FieldLabel of={of} label={label} />}>{input}</FormField>
}

interface TextFieldProps extends FieldProps<string> {
  /** What stands there only waits to be written over. */
  isAwaited?: boolean
}

export function TextField({ label, of, value, onChange, disabled, isAwaited = false }: TextFieldProps) {
  return (
    <FormField label={<FieldLabel of={of} label={label} />}>
      <TextInput
        maxLength={120}
        value={value}
        disabled={disabled}
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- it is the next thing that everybody does here
        autoFocus={isAwaited}
        onFocus={({ currentTarget }) => isAwaited && currentTarget.select()}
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
