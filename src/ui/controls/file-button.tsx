import { type ReactNode, useRef } from 'react'
import { Button, type ButtonVariant } from './button.tsx'

interface FileButtonProps {
  /** What the browser's own field is called. */
  label: string
  accept: string
  disabled: boolean
  variant?: ButtonVariant
  /** Whether several can be chosen at once. */
  multiple?: boolean
  onChoose: (file: File, all: readonly File[]) => void
  className?: string
  children: ReactNode
  /** Marks where the user of a dialog begins. */
  'data-autofocus'?: boolean
}

export function FileButton(props: FileButtonProps) {
  const { label, accept, disabled, variant = 'secondary', multiple, onChoose, children, ...marks } = props
  const field = useRef<HTMLInputElement>(null)
  return (
    <>
      <Button {...marks} variant={variant} disabled={disabled} onClick={() => field.current?.click()}>
        {children}
      </Button>
      <input
        ref={field}
        type="file"
        hidden
        aria-label={label}
        accept={accept}
        multiple={multiple}
        onChange={({ currentTarget }) => {
          const files = [...(currentTarget.files ?? [])]
          if (files[0]) onChoose(files[0], files)
          // So that the same file can be chosen again.
          currentTarget.value = ''
        }}
      />
    </>
  )
}
