/*
 * Lets the DM look over a recorded trade and send a command that takes it back. The receipt comes
 * in as a prop, while names of purse, property and exchange are looked up in the ledger as it is
 * now, with wording for those that are gone. The typed reason lives in a draft, and the command
 * form reports whether sending is under way and what came of it. A blocker, an existing reversal
 * or an empty reason keeps the command from being sent.
 */
import { removedPurse } from '#model/records/characters/purse.ts'
import { useState } from 'react'
import { useLedgerValue, useRoomLink } from '#ledger/use-ledger.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import type { TradeReceipt } from '#model/records/trade/trade-receipt.ts'
import { tradeReversalBlocker, tradeReversalGroup } from '#model/rules/trade/trade-reversal.ts'
import { unitsText } from '#model/rules/trade/exchange-offer.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'

interface ReversalReviewProps {
  original: TradeReceipt
  /**
   * Once this is set the trade already has its reversal: sending stops, the draft counts as over
   * and a status banner appears.
   */
  reversal: TradeReceipt | undefined
  onClose: () => void
}

/** Shows what taking a trade back undoes, and does it. */
export function ReversalReview({ original, reversal, onClose }: ReversalReviewProps) {
  // May be undefined, which is why the receipts and exchanges below fall back to empty lists.
  const economy = useLedgerValue(({ journal }) => readTradeEconomy(journal.tradeEconomy))
  // What the DM reviews stays as it was when the dialog opened.
  const [group] = useState(() => tradeReversalGroup(economy?.receipts ?? [], original))
  // The receipt's id is part of the draft's name, so a reason begun for one trade does not turn up
  // under another.
  const edit = useTextDraft({
    form: `trade-reversal/${original.id}`,
    subject: 'trade reversal',
    isOver: reversal !== undefined,
  })
  const { text: reason } = edit
  const { joined } = useRoomLink()
  // Receipts can outlive the purse they name. The name is then undefined and the text below uses
  // removedPurse instead.
  const account = useLedgerValue(({ purses }) => findById(purses, original.purseId)?.name)
  // A trade without a property has no id to look up. The storage line is left out for it, whereas
  // an id that is no longer found reads "Property unavailable".
  const property = useLedgerValue(({ holdings }) => findById(holdings, original.propertyId ?? '')?.name)
  const exchange = findById(economy?.exchanges ?? [], original.exchangeId)?.name
  // One blocked receipt holds back the whole group, and only the first reason found is shown. The
  // group is the one fixed at opening, so receipts added later do not enter into it.
  const blocker = group.map(tradeReversalBlocker).find(Boolean)
  // A reason of spaces alone counts as empty, although the command carries the text as typed. The
  // same flag disables the button and is tested again in onSend.
  const isBlocked = blocker !== undefined || reversal !== undefined || reason.trim() === ''
  const form = useCommandForm()
  // Names only the original receipt, even when the group lists several. The canonical text of that
  // receipt goes along as before, the state that was on screen when the reversal was asked for. It
  // is a function, so the reason and receipt are read when the command is built and not while
  // rendering.
  const command = (): DeviceCommand => ({
    kind: 'ledger-void',
    target: { kind: 'trade', id: original.id },
    before: canonicalJson(original),
    reason,
  })
  return (
    <ThemedDialog open onOpenChange={onClose} title="Review trade reversal">
      <Form
        aria-label="Reverse trade"
        className="grid gap-3"
        onInput={form.hush}
        onSend={() => !isBlocked && form.send(command)}
      >
        {group.length > 1 && (
          <section aria-label="Manager operation receipts">
            <p>This manager operation includes {countOf(group.length, 'receipt')} and is reversed as one action.</p>
            <ul className="lines small">
              {group.map((receipt) => (
                <li key={receipt.id}>
                  {receipt.direction === 'buy' ? 'Bought' : 'Sold'} {goodsOf(receipt)}
                </li>
              ))}
            </ul>
          </section>
        )}
        <div>
          <p>
            <strong>
              {original.direction === 'buy' ? 'Purchase' : 'Sale'}: {goodsOf(original)}
            </strong>
          </p>
          <p className="small hint">
            Purse: {account ?? removedPurse} · Original season {original.epoch}
          </p>
          <p className="small hint">
            Exchange: {exchange ?? 'Exchange unavailable'}
            {original.propertyId && ` · Property storage: ${property ?? 'Property unavailable'}`}
          </p>
        </div>
        <p className="small">
          Reverse the recorded goods and related payments together. The campaign checks current funds, stock and custody
          before committing. A correction affects the current season; earlier settlements and rolls stay recorded.
        </p>
        {original.origin === 'manager' && (
          <p className="small">
            Review manager budget usage and order timing separately in Property Management. The campaign day stays as
            recorded.
          </p>
        )}
        {blocker && <p className="small hint">{blocker}</p>}
        {reversal && (
          <p role="status" className="banner">
            A reversal receipt is present for this trade.
            {joined && ' Check the room sync status for any pending submission.'}
          </p>
        )}
        <LongTextField
          label="Reason for trade reversal"
          required
          rows={3}
          maxLength={2000}
          disabled={form.isBusy}
          value={reason}
          onChange={edit.write}
        />
        <DraftNotice of={edit} />
        <FormMessages {...form} />
        <DialogFoot>
          <Button variant="ghost" onClick={onClose}>
            Close reversal review
          </Button>
          <Button type="submit" disabled={isBlocked || form.isBusy}>
            {form.isBusy ? 'Saving…' : 'Reverse trade'}
          </Button>
        </DialogFoot>
      </Form>
    </ThemedDialog>
  )
}

/**
 * Shared by the heading and the group's list, so both word a receipt alike: quantity with unit,
 * name, then the copper recorded on the receipt and not a price of today.
 */
function goodsOf({ quantity, unit, name, copper }: TradeReceipt): string {
  return `${unitsText(quantity, unit)} of ${name} · ${formatCopper(copper)}`
}
