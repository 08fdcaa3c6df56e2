import { type ComponentProps, useId } from 'react'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

interface AmountFieldProps extends ComponentProps<typeof TextInput> {
  label: string
  hint?: string
  /** What is wrong with the amount; it stands in place of the hint. */
  fault: string | false
  onText: (text: string) => void
}

export const unreadableAmount = 'Enter a valid amount, such as 1 gp 5 sp.'

/** Money as it is said: "1 gp 5 sp". */
export function AmountField({ label, hint, fault, onText, ...rest }: AmountFieldProps) {
  const id = useId()
  return (
    <div className="grid gap-1">
      <FormField label={label} hint={!fault && hint}>
        <TextInput
          aria-invalid={fault !== false}
          aria-describedby={fault ? id : undefined}
          onChange={({ currentTarget }) => onText(currentTarget.value)}
          {...rest}
        />
      </FormField>
      <ErrorLine id={id}>{fault}</ErrorLine>
    </div>
  )
}
