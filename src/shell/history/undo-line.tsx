import { useLedgerActions } from '#ledger/ledger-actions.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { askConfirm } from '#platform/dialogs.ts'

interface UndoLineProps {
  line: LedgerLine
  /** It is taken back, now or before. */
  onDone?: () => void
}

/** The DM's way back from a recorded movement, beside its line: this evening's, or that of one that has ended. */
export function UndoLine({ line, onDone }: UndoLineProps) {
  const { voidLine } = useLedgerActions()
  const ask = async () => {
    const isSure = await askConfirm({
      title: 'Undo this transaction?',
      body: `${line.summary}\n\nThe money goes back, and what was bought returns to where it came from. Both lines stay in the ledger.`,
      confirmLabel: 'Undo',
    })
    if (isSure && (await voidLine(line))) onDone?.()
  }
  return (
    <button type="button" className="link" aria-label={`Undo: ${line.summary}`} onClick={() => void ask()}>
      Undo
    </button>
  )
}
