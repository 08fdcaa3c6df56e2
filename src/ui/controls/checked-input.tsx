import { useId } from 'react'
import { clsx } from 'clsx'
import { asTyped } from './as-typed.ts'
import { reportFault } from './report-fault.ts'
import { TextInput, type TextInputProps } from './text-input.tsx'

export interface CheckedInputProps extends Omit<TextInputProps, 'ref' | 'value' | 'onChange'> {
  value: string
  onChange: (text: string) => void
  /** What is wrong with the text, in a sentence. */
  fault?: string | false | undefined
  /** Nobody has typed yet: what is wrong is told when the form is sent. */
  isFresh?: boolean
}

/** A field that leaves its text as it was typed, and says below it what is wrong with it. */
export function CheckedInput({ fault, isFresh = false, ...rest }: CheckedInputProps) {
  const id = useId()
  const shown = !isFresh && fault
  return (
    <>
      <TextInput
        {...asTyped}
        {...rest}
        aria-invalid={Boolean(shown) || rest['aria-invalid']}
        aria-describedby={clsx(shown && id, rest['aria-describedby']) || undefined}
        ref={(input) => {
          input?.setCustomValidity(fault || '')
          // The browser says it when the form is sent; where the form has words of its own for what is missing, we do.
          const { form } = input ?? {}
          const hold = (event: Event) => {
            if (!form?.noValidate || !reportFault(form)) return
            event.preventDefault()
            event.stopImmediatePropagation()
          }
          form?.addEventListener('submit', hold)
          return () => form?.removeEventListener('submit', hold)
        }}
      />
      {shown && (
        // The field's name has its own words; this is read after them. Each key has it wait anew.
        <span key={rest.value} id={id} aria-hidden className="input-fault">
          {shown}
        </span>
      )}
    </>
  )
}
