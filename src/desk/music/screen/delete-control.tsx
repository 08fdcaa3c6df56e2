/*
 * Swaps a delete button for a question with a confirm and a cancel button in the same spot, so one
 * press never deletes. One ref serves whichever of the two is on screen, and focus is moved by
 * hand because a swap removes the button that was pressed.
 */
import { type RefObject, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { Button, type ButtonVariant } from '#ui/controls/button.tsx'

interface DeleteControlProps {
  label: string
  variant: ButtonVariant
  question: string
  confirmLabel: string
  /** Says whether it is gone. */
  onConfirm: () => Promise<boolean>
}

/** Asks in its own place, beside what will be gone. */
export function DeleteControl({ label, variant, question, confirmLabel, onConfirm }: DeleteControlProps) {
  const [isAsking, setAsking] = useState(false)
  const place = useRef<HTMLElement>(null)
  const ask = (on: boolean) => {
    // The swap is committed at once, so that the ref already holds the new element when it is
    // focused below.
    flushSync(() => setAsking(on))
    // The button that had the focus is gone.
    place.current?.focus()
  }
  const confirm = async () => {
    // The neighbouring row is looked up before the deletion, because afterwards this row may have
    // left the page and have no siblings.
    const { nextElementSibling, previousElementSibling } = place.current?.closest('li') ?? {}
    const neighbour = (nextElementSibling ?? previousElementSibling)?.querySelector<HTMLElement>('.btn')
    // After a failure the question stays open for another try.
    if (!(await onConfirm())) return
    setAsking(false)
    neighbour?.focus()
  }
  if (!isAsking)
    return (
      <Button ref={place as RefObject<HTMLButtonElement>} variant={variant} onClick={() => ask(true)}>
        {label}
      </Button>
    )
  return (
    <div
      ref={place as RefObject<HTMLDivElement>}
      tabIndex={-1}
      className="music-sure"
      role="group"
      aria-label={question}
    >
      <p>{question}</p>
      <Button variant="danger" onClick={() => void confirm()}>
        {confirmLabel}
      </Button>
      <Button variant="ghost" onClick={() => ask(false)}>
        Cancel
      </Button>
    </div>
  )
}
