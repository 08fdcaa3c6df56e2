import { useState } from 'react'
import type { MarketState } from '#model/records/places/market-state.ts'
import { Button } from '#ui/controls/button.tsx'
import { dialogOnPress } from '#ui/dialogs/dialog-on-press.tsx'

const NameImportDialog = dialogOnPress(async () => (await import('./name-import-dialog.tsx')).NameImportDialog)

/** Adds many places and shops at once, out of a list of names. */
export function NameImport({ market, disabled }: { market: MarketState; disabled: boolean }) {
  /** Undefined until it is first opened; closed, it keeps what was pasted. */
  const [isOpen, setOpen] = useState<boolean>()
  return (
    <>
      <Button variant="secondary" disabled={disabled} onClick={() => setOpen(true)}>
        Import names
      </Button>
      {isOpen !== undefined && (
        <NameImportDialog market={market} open={isOpen} onOpenChange={setOpen} onClose={() => setOpen(undefined)} />
      )}
    </>
  )
}
