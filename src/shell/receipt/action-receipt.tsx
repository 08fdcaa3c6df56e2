/*
 * Shows what a single action left behind, in a dialog that is open for as long as it is rendered:
 * the ledger lines chained to its command, and the holding it concerned. The receipt carries just
 * a title and ids, and everything else is looked up in the current ledger, holdings and purses, so
 * the dialog describes the table as it is now and not as it was when the action ran. The dialog,
 * the button and the inventory link all close it through closeReceipt.
 */
import { aroundNames } from '#model/base/text.ts'
import { removedPurse } from '#model/records/characters/purse.ts'
import { useMemo } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { closeReceipt, ledgerChain, type Receipt, receiptHolding } from '#platform/receipts.ts'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { SignedAmount } from '#ui/money/signed-amount.tsx'
import { holdingAnchorId } from '../links/anchors.ts'
import { AppLink } from '../links/app-link.tsx'

/** What one action booked and brought, for whoever wants to see it in black and white. */
export function ActionReceipt({ receipt: { title, commandId, holdingId } }: { receipt: Receipt }) {
  const ledger = useLedgerValue((table) => table.ledger)
  const holdings = useLedgerValue((table) => table.holdings)
  const purses = useLedgerValue((table) => table.purses)
  // A purse that isn't in the list, or a list that isn't there yet, gives the removedPurse text,
  // so a line never starts with "undefined".
  const nameOf = (id: string) => purses?.find((purse) => purse.id === id)?.name ?? removedPurse
  // Without a ledger or a command id the list is empty; if there is no item either, the paragraph
  // about syncing shows instead. Changes to holdings or purses don't run the chain again.
  const lines = useMemo(() => (ledger && commandId ? ledgerChain(ledger, commandId) : []), [ledger, commandId])
  // Quantity and price come from the holding as it stands: 3 pieces at 50 copper show the text for
  // 150.
  const item = holdings && receiptHolding(holdings, holdingId)
  return (
    <ThemedDialog open onOpenChange={closeReceipt} title={title}>
      <div className="slip" data-tone="paper">
        {lines.length > 0 && (
          <ul className="lines" aria-label="Recorded lines">
            {lines.map(({ id, purseId, summary, at, copper }) => (
              <li key={id} className="py-2">
                <span className="min-w-0">
                  {aroundNames(`${nameOf(purseId)} · ${summary}`)}
                  <small className="block hint">{formatMoment(at)}</small>
                </span>
                <SignedAmount copper={copper} label={formatCopper(Math.abs(copper))} />
              </li>
            ))}
          </ul>
        )}
        {item && (
          <p className="py-2">
            {aroundNames(item.name)} ×{item.quantity} · {aroundNames(nameOf(item.purseId))} ·{' '}
            {formatCopper(item.unitCopper * item.quantity)}
          </p>
        )}
        {lines.length === 0 && !item && (
          <p className="py-2">
            Nothing from this action is on this screen: it may still be waiting to sync, or it has changed since.
            Activity and the campaign journal keep the full history.
          </p>
        )}
      </div>
      <DialogFoot>
        {item && (
          <AppLink
            href={`/party?section=funds#${holdingAnchorId(item.id)}`}
            className={buttonClass('primary')}
            onClick={closeReceipt}
          >
            Show in inventory
          </AppLink>
        )}
        <Button variant="secondary" onClick={closeReceipt}>
          Close receipt
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}
