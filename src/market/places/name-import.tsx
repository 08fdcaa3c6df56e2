import { lazy, Suspense, useState } from 'react'
import type { MarketState } from '#model/records/places/market-state.ts'
import { Button } from '#ui/controls/button.tsx'

const NameImportDialog = lazy(async () => ({ default: (await import('./name-import-dialog.tsx')).NameImportDialog }))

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
        <Suspense fallback={null}>
          <NameImportDialog market={market} open={isOpen} onOpenChange={setOpen} />
        </Suspense>
      )}
    </>
  )
}
