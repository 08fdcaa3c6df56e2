import { useRef } from 'react'
import { stayInList } from '../stay-in-list.ts'
import { RemoveButton } from './remove-button.tsx'

interface RemoveFromListProps {
  /** What goes. */
  name: string
  /** What kind of thing that is, where others can be removed near it. */
  kind?: string
  /** For users who want to be asked. */
  body: string
  onRemove: () => Promise<unknown>
}

/** Takes a row out of its list; whoever uses the keyboard goes on with the next one's button. */
export function RemoveFromList({ name, kind, body, onRemove }: RemoveFromListProps) {
  const place = useRef<HTMLSpanElement>(null)
  return (
    <span ref={place}>
      <RemoveButton
        label={kind ? `Remove ${kind}: ${name}` : `Remove ${name}`}
        title={`Remove ${name}?`}
        body={body}
        copy={null}
        onRemove={() => void stayInList(place.current?.closest('li'), '.remove-from-list', onRemove)}
        className="remove-from-list"
      >
        Remove
      </RemoveButton>
    </span>
  )
}
