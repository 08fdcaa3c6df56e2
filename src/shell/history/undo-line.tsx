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
  return (
    <UndoButton
      what={what}
      title="Undo this transaction?"
      effect={`The money goes back${goods}. Both lines stay in the ledger.`}
      onUndo={async () => {
        if (await voidLine(line)) onDone?.()
      }}
    />
  )
}

interface UndoButtonProps {
  /** Whole, as several lines of one evening may be alike. */
  what: string
  title: string
  effect: string
  onUndo: () => Promise<unknown>
}

/** Asks first: it stands close beside others. */
export function UndoButton({ what, title, effect, onUndo }: UndoButtonProps) {
  const ask = async () => {
    const isSure = await askConfirm({ title, body: `${what}\n\n${effect}`, confirmLabel: 'Undo' })
    if (isSure) await onUndo()
  }
  return (
    <button type="button" className="link" aria-label={`Undo: ${what}`} onClick={() => void ask()}>
      Undo
    </button>
  )
}
