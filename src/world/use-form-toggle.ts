import { useRef, useState } from 'react'
import { askConfirm, type ConfirmOptions, confirmDiscard } from '#platform/dialogs.ts'

/** A form that a button opens and closes: it asks before it takes away what was typed. */
export function useFormToggle<Opener extends HTMLElement = HTMLButtonElement>(
  subject: string,
  /** Stands in place of the usual question. */
  question?: ConfirmOptions,
) {
  const [isOpen, setOpen] = useState(false)
  const [isDirty, setDirty] = useState(false)
  /** Gets the focus back. */
  const opener = useRef<Opener>(null)
  const close = () => {
    setOpen(false)
    setDirty(false)
    opener.current?.focus()
  }
  const toggle = async () => {
    if (!isOpen) setOpen(true)
    else if (!isDirty || (await (question ? askConfirm(question) : confirmDiscard([subject])))) close()
  }
  return { isOpen, toggle, close, opener, setDirty }
}
