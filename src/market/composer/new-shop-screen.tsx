/*
 * Shows the new-shop page to the DM alone, and stands in with the page's head until the ledger is
 * ready and the form's code has loaded.
 */
import { Suspense } from 'react'
import { useLedgerState, useSeat } from '#ledger/use-ledger.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { DmOnlyNotice } from '#shell/frame/dm-only-notice.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { NewShopHead } from './new-shop-head.tsx'

const CreateShopPanel = lazyPart(async () => (await import('./create-shop-panel.tsx')).CreateShopPanel)

/** A shop that opens with goods on its shelves. */
export function NewShopScreen() {
  const isDm = useSeat().role === 'dm'
  const { ready, fault } = useLedgerState()
  if (!isDm) return <DmOnlyNotice />
  // Serves both waits, so the head stays the same when one follows the other; a ledger fault takes
  // the place of the reading line.
  const arriving = (
    <>
      <NewShopHead />
      <div className="content">
        {fault ? <ErrorLine>{fault}</ErrorLine> : <p role="status">Reading the catalog…</p>}
      </div>
    </>
  )
  return (
    <AppShell>
      {ready ? (
        <Suspense fallback={arriving}>
          <CreateShopPanel />
        </Suspense>
      ) : (
        arriving
      )}
    </AppShell>
  )
}
