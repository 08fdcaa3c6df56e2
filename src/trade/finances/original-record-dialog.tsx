/*
 * Shows a button that opens a dialog on one ledger line. The dialog gives the line's moment, told
 * text and amount, then the purchase details stored in the line itself, if there are any. It looks
 * up no current inventory; a caller with more to say passes it as children, which come last. Each
 * button holds its own open state.
 */
import { type ReactNode, useState } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { toldLine } from '#model/rules/ledger/told-summary.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { TextButton } from '#ui/controls/text-button.tsx'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'

/**
 * The label does double duty as the text of the button and the title of the dialog.
 */
interface OriginalRecordDialogProps {
  record: LedgerLine
  label: string
  /** What else is to be known of it. */
  children?: ReactNode
}

/** Opens a line of the ledger as it was written, whatever became of what it bought. */
export function OriginalRecordDialog({ record, label, children }: OriginalRecordDialogProps) {
  const [isOpen, setOpen] = useState(false)
  const { at, copper, purchase } = record
  // Taken from the record, not from today's holdings, so the details survive a later sale or
  // change. Without a stored holding the whole purchase part is left out, and the line and the
  // children still show.
  const bought = purchase?.holding
  return (
    <>
      <TextButton aria-haspopup="dialog" onClick={() => setOpen(true)}>
        {label}
      </TextButton>
      <ThemedDialog open={isOpen} onOpenChange={setOpen} title={label}>
        <section aria-label="Original financial record" className="grid gap-2">
          <p>
            {formatMoment(at)} · {toldLine(record)} · <strong>{formatCopper(copper)}</strong>
          </p>
          {bought && (
            <>
              <h3 className="subheading pt-2">{bought.name}</h3>
              <p>
                Original holding ID: {bought.id} · {bought.kind} · Quantity {purchase.quantity} · Value each{' '}
                {formatCopper(bought.unitCopper)}
              </p>
              {bought.notes && <p className="whitespace-pre-line">{bought.notes}</p>}
              <p className="small hint">
                These are the stored purchase details. Later inventory changes do not rewrite this record.
              </p>
            </>
          )}
          {children}
        </section>
      </ThemedDialog>
    </>
  )
}
