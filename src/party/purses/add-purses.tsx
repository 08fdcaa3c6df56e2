import { useLedgerActions } from '#ledger/ledger-actions.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { Button } from '#ui/controls/button.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'

const SheetImport = lazyPart(async () => (await import('../sheet/import/sheet-import.tsx')).SheetImport, '')

interface AddPursesProps {
  /** Whom the campaign has. */
  purses: readonly Purse[]
  /** Of the first button. */
  id?: string
  variant?: 'primary' | 'secondary'
  isLocked: boolean
  onAdd: (kind: Purse['kind']) => Promise<void>
}

/** All ways to join the party: a whole table moves in with its sheets, one after the other. */
export function AddPurses({ purses, id, variant = 'secondary', isLocked, onAdd }: AddPursesProps) {
  const { createCharacter } = useLedgerActions()
  return (
    <>
      <Button
        id={id}
        variant={variant}
        className="scroll-mt-24"
        disabled={isLocked}
        onClick={() => void onAdd('character')}
      >
        Add character
      </Button>
      <Button variant="secondary" disabled={isLocked} onClick={() => void onAdd('party')}>
        Add party fund
      </Button>
      <SheetImport
        label="Import a new character"
        others={purses}
        disabled={isLocked}
        onImport={async (sheet, _, __, earlier) => {
          await createCharacter(sheet, earlier)
        }}
      />
    </>
  )
}
