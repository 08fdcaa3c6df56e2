import { useRef, useState } from 'react'
import { confirmDiscard } from '#platform/dialogs.ts'

/** A form that its button opens and closes: it asks before it takes away what was typed. */
export function useFormToggle(subject: string) {
  const [isOpen, setOpen] = useState(false)
  const [isDirty, setDirty] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const close = () => {
    setOpen(false)
    setDirty(false)
    button.current?.focus()
  }
  const toggle = async () => {
    if (!isOpen) setOpen(true)
    else if (!isDirty || (await confirmDiscard([subject]))) close()
  }
  return { isOpen, toggle, close, button, setDirty }
}
