import { useLedgerActions } from '#ledger/ledger-actions.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { askConfirm } from '#platform/dialogs.ts'

interface UndoLineProps {
  line: LedgerLine
  /** Whose money it was: several people do the same on one evening. */
  account: string
  /** It is taken back, now or before. */
  onDone?: () => void
}

/** The DM's way back from a recorded movement, beside its line: this evening's, or that of one that has ended. */
export function UndoLine({ line, account, onDone }: UndoLineProps) {
  const { voidLine } = useLedgerActions()
  const what = `${line.summary} · ${account}`
  const isTrade = line.transactionType === 'purchase' || line.transactionType === 'sale'
  const goods = isTrade ? ', and what was bought returns to where it came from' : ''
  const ask = async () => {
    const isSure = await askConfirm({
      title: 'Undo this transaction?',
      body: `${what}\n\nThe money goes back${goods}. Both lines stay in the ledger.`,
      confirmLabel: 'Undo',
    })
    if (isSure && (await voidLine(line))) onDone?.()
  }
  return (
    <button type="button" className="link" aria-label={`Undo: ${what}`} onClick={() => void ask()}>
      Undo
    </button>
  )
}
