/*
 * Invites the table to add its first characters and a fund, by showing the usual adding buttons
 * inside an empty state.
 */
import type { Purse } from '#model/records/characters/purse.ts'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { AddPurses } from './purses/add-purses.tsx'

interface FirstPursesProps {
  isLocked: boolean
  onAdd: (kind: Purse['kind']) => Promise<void>
}

/** Where an empty campaign begins. */
export function FirstPurses(props: FirstPursesProps) {
  // The list of purses is empty by definition here; the lock and the handler are passed through
  // unchanged.
  return (
    <EmptyState
      title="Who is at your table?"
      body="Add the characters, and a fund for what the party owns together."
      action={
        <div className="mt-2 flex flex-wrap justify-center gap-2">
          <AddPurses purses={[]} variant="primary" {...props} />
        </div>
      }
    />
  )
}
