/*
 * Renders the session sheet while the shared open flag is set, the seat is the DM's and the ledger
 * is ready.
 */
import { useSyncExternalStore } from 'react'
import { useLedgerState, useSeat } from '#ledger/use-ledger.ts'
import { dialogOnPress } from '#ui/dialogs/dialog-on-press.tsx'
import { useEndOfScreen } from '../back/use-end-of-screen.ts'
import { closeSessionSheet, isSessionSheetOpen, subscribeSessionSheet } from './sheet-state.ts'

const SessionSheet = dialogOnPress(async () => (await import('./session-sheet.tsx')).SessionSheet)

/** Shows the session sheet to the DM, whoever asked for it. */
export function SessionSheetHost() {
  const isOpen = useSyncExternalStore(subscribeSessionSheet, isSessionSheetOpen)
  useEndOfScreen(closeSessionSheet)
  const { role } = useSeat()
  const { ready } = useLedgerState()
  // The flag does not depend on the role, so opening the sheet from another seat sets it but shows
  // nothing.
  if (!isOpen || role !== 'dm' || !ready) return null
  return <SessionSheet onClose={closeSessionSheet} />
}
