import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { ActivityEvent } from '#model/records/journal/activity-event.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { LinkButton } from '#ui/controls/text-button.tsx'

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
  const sum = formatCopper(Math.abs(line.copper))
  // An absent player's share doesn't go to those who were there by itself.
  const shareAnew = line.split ? ' “Split coins” in Party shares it among others.' : ''
  const effect = isTrade
    ? 'The money goes back, and what was bought returns to where it came from.'
    : line.copper > 0
      ? `${account} loses ${sum}, and nobody else gets it.${shareAnew}`
      : `${account} gets ${sum} back.`
  return (
    <UndoButton
      what={what}
      title="Undo this transaction?"
      effect={`${effect} Both lines stay in the ledger.`}
      onUndo={async () => {
        if (await voidLine(line)) onDone?.()
      }}
    />
  )
}

interface UndoAwardProps extends Pick<ActivityEvent, 'id' | 'summary'> {
  /** Its entry in the report of an ended session. */
  ended?: ActivityEvent
}

/** The DM's way back from experience that was given twice, or to the wrong people. */
export function UndoAward({ id, summary, ended }: UndoAwardProps) {
  const { undoAward } = useLedgerActions()
  return (
    <UndoButton
      what={summary}
      title="Undo this award?"
      effect="Each sheet loses what it got. Whoever has levelled up since keeps that level until it is changed on the sheet."
      onUndo={() => undoAward(id, ended)}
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
function UndoButton({ what, title, effect, onUndo }: UndoButtonProps) {
  const ask = async () => {
    const isSure = await askConfirm({ title, body: `${what}\n\n${effect}`, confirmLabel: 'Undo' })
    if (isSure) await onUndo()
  }
  return (
    <LinkButton aria-label={`Undo: ${what}`} onClick={() => void ask()}>
      Undo
    </LinkButton>
  )
}
