import { cutText } from '#model/base/text.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { LinkButton } from '#ui/controls/text-button.tsx'

/** Longer notes begin with this much of them. */
const shownNotes = 90
export const isLong = (notes: string) => notes.trim().length > shownNotes * 1.3

export interface NotesProps {
  holding: Holding
  isUnfolded: boolean
  onUnfold: () => void
}

/** Short notes, or the beginning of long ones and the way to their end: a letter may be among somebody's goods. */
export function NotesBegin({ holding: { name, notes }, isUnfolded, onUnfold }: NotesProps) {
  const text = notes.trim()
  if (!isLong(notes)) return `${text} `
  return (
    <>
      {!isUnfolded && `${cutText(text, shownNotes).trimEnd()}… `}
      <LinkButton aria-expanded={isUnfolded} onClick={onUnfold}>
        {isUnfolded ? 'less' : 'more'}
        <span className="read-aloud"> about {name}</span>
      </LinkButton>
    </>
  )
}
