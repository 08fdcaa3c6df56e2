import { useRef } from 'react'
import { RemoveButton } from './remove-button.tsx'

interface RemoveFromListProps {
  /** What goes. */
  name: string
  /** What kind of thing that is, where others can be removed near it. */
  kind?: string
  /** For users who want to be asked. */
  body: string
  /** Tells whether it went. */
  onRemove: () => Promise<boolean>
}

/** Takes a row out of its list. */
export function RemoveFromList({ name, kind, body, onRemove }: RemoveFromListProps) {
  const place = useRef<HTMLSpanElement>(null)
  const remove = async () => {
    const { nextElementSibling, previousElementSibling } = place.current?.closest('li') ?? {}
    // The button goes with its row: whoever uses the keyboard goes on with the neighbour.
    const neighbour = nextElementSibling ?? previousElementSibling
    if (await onRemove()) neighbour?.querySelector<HTMLElement>('.remove-from-list')?.focus()
  }
  return (
    <span ref={place}>
      <RemoveButton
        label={kind ? `Remove ${kind}: ${name}` : `Remove ${name}`}
        title={`Remove ${name}?`}
        body={body}
        onRemove={() => void remove()}
        className="remove-from-list"
      >
        Remove
      </RemoveButton>
    </span>
  )
}
