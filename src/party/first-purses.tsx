import { Suspense } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { Button } from '#ui/controls/button.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'

const SheetImport = lazyPart(async () => (await import('./sheet/import/sheet-import.tsx')).SheetImport)

interface FirstPursesProps {
  isLocked: boolean
  onAdd: (kind: Purse['kind']) => Promise<void>
}

/** Where an empty campaign begins. */
export function FirstPurses({ isLocked, onAdd }: FirstPursesProps) {
  const { createCharacter } = useLedgerActions()
  return (
    <EmptyState
      title="Who is at your table?"
      body="Add the characters, and a fund for what the party owns together."
      action={
        <div className="mt-2 flex flex-wrap justify-center gap-2">
          <Button disabled={isLocked} onClick={() => void onAdd('character')}>
            Add character
          </Button>
          <Button variant="secondary" disabled={isLocked} onClick={() => void onAdd('party')}>
            Add party fund
          </Button>
          <Suspense>
            <SheetImport
              label="Import a new character"
              disabled={isLocked}
              onImport={async (sheet) => {
                await createCharacter(sheet)
              }}
            />
          </Suspense>
        </div>
      }
    />
  )
}
