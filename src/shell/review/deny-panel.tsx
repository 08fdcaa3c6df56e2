/*
 * Asks for the reason of a denial inside a request's card. The text lives in the card: typing and
 * pressing a saved reason both go out through the same callback and come back as a prop. Nothing
 * is sent from here, since the card's own deny button does that with whatever the text is by then.
 */
import { X } from 'lucide-react'
import { type ReactNode, useEffect, useId, useRef } from 'react'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import type { DenyReasons } from './use-deny-reasons.ts'

interface DenyPanelProps {
  who: string
  label: string
  /**
   * Because the card keeps it, closing the panel and opening it again brings back what was typed.
   */
  reason: string
  onChange: (reason: string) => void
  onClose: () => void
  savedReasons: DenyReasons
  children: ReactNode
}

/** Asks why, and offers what was said before. */
export function DenyPanel({ who, label, reason, onChange, onClose, savedReasons, children }: DenyPanelProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const id = useId()
  // The card mounts the panel anew for each denial, so this runs at every opening but not at every
  // keystroke.
  useEffect(() => field.current?.focus(), [])
  return (
    <div role="group" aria-label={`Deny ${who}`} className="review-deny">
      <label className="label" htmlFor={id}>
        {label}
      </label>
      <TextArea
        ref={field}
        id={id}
        rows={2}
        maxLength={500}
        value={reason}
        onChange={onChange}
        onKeyDown={(event) => {
          if (event.key !== 'Escape') return
          // It closes the question, not the dialog around it.
          event.stopPropagation()
          onClose()
        }}
      />
      {savedReasons.list.length > 0 && (
        <ul className="review-reasons">
          {savedReasons.list.map((saved) => (
            <li key={saved}>
              <Button variant="outline" onClick={() => onChange(saved)}>
                {saved}
              </Button>
              <IconButton label={`Forget saved reason: ${saved}`} onClick={() => savedReasons.forget(saved)}>
                <X className="ico" aria-hidden />
              </IconButton>
            </li>
          ))}
        </ul>
      )}
      {children}
    </div>
  )
}
