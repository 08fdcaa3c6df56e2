/*
 * Asks for a number of units, previews what each stock line and the merchant's purse would become,
 * and sends one restock command for the shop. The amount lives in a draft as typed text; the
 * number read from it drives the preview, the submit button and the command alike. Closing goes
 * through a question when the amount was changed, whereas a successful restock reports through
 * `onDone` instead. The dialog is rendered open throughout, so the caller has to take it away.
 */
import { aroundNames } from '#model/base/text.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import { type ReactNode, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { hasMerchantPurse, merchantRefillStep } from '#model/rules/market/merchant-purse.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { ScrollBoxContext } from '#ui/lists/scroll-box.ts'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'

/**
 * Text, because the draft holds what is typed, including what is not yet a number.
 */
const usualAmount = '5'
/**
 * Shared by the input and by `readNumber`, so that the field and the command agree on what is
 * allowed.
 */
const amountRange = { min: 1, max: 100_000 }

interface RestockDialogProps {
  shopId: string
  onClose: () => void
  onDone: (told: ToldOutcome) => void
}

/** Adds to everything that can run out in a shop. */
export function RestockDialog({ shopId, onClose, onDone }: RestockDialogProps) {
  // May be undefined, for instance when the shop is gone. The title then falls back, nothing is
  // sent and the button is disabled.
  const shop = useLedgerValue((table) => findById(table.shops, shopId))
  const lines = useLedgerValue((table) => stockOfShop(table.stock, shopId)) ?? []
  // State instead of a ref: setting it renders again, and only then can `closest` find the
  // dialog's scrolling body. The list waits for that, since it would otherwise start without its
  // scroll box.
  const [preview, setPreview] = useState<HTMLElement | null>(null)
  const edit = useDraft({ form: undefined, subject: 'manual restock', blank: () => ({ amount: usualAmount }) })
  const { amount } = edit.draft
  // The key joins the shop and the amount, the two things that the command varies by.
  const { commandId } = useCommandId(`${shopId} ${amount}`)
  const { isBusy, error, send } = useCommandForm({
    done: 'Manual restock recorded.',
    failed: 'Restock failed. Your amount is retained.',
  })
  // Zero stands for an amount that can't be read or is out of range. It blocks sending, and the
  // preview then shows no change: with 3 in stock, "5" gives 3 → 8, and an empty field 3 → 3.
  const added = readNumber(amount, amountRange).number ?? 0

  const close = async () => {
    const question = { title: 'Discard unsaved restock amount?', tone: 'discard' } as const
    // An unchanged amount closes at once. Otherwise a "no" leaves the dialog and the typed amount
    // as they were.
    if (!edit.isDirty || (await askConfirm(question))) onClose()
  }

  return (
    <ThemedDialog open onOpenChange={() => void close()} title={shop ? `Restock ${shop.name}` : 'Restock shop'}>
      <Form
        className="grid gap-3"
        onSend={() =>
          shop &&
          added > 0 &&
          send(
            () => ({ id: commandId, kind: 'restock', shopId, quantity: added }),
            (told) => onDone(told),
          )
        }
      >
        <p className="small hint">
          Manual restock adds units to every finite stock line. Existing prices, custom stock, surplus and unlimited
          stock are preserved. Scheduled restock separately tops up to a target.
        </p>
        <FormField label="Add units to each finite stock line">
          <NumberText {...amountRange} required data-autofocus className="w-28" {...edit.field('amount')} />
        </FormField>
        <Disclosure variant="inline" summary="Manual add-units preview" open>
          <div ref={setPreview}>
            <ScrollBoxContext value={preview?.closest('.modal-body') ?? null}>
              {preview && (
                <LongList items={lines} keyOf={({ id }) => id} rowHeight={20} label="Stock">
                  {({ name, quantity: stock }) => (
                    <span className="small">
                      {aroundNames(name)}:{' '}
                      {stock === null ? 'Unlimited; unchanged' : <Step from={stock} to={stock + added} />}
                    </span>
                  )}
                </LongList>
              )}
            </ScrollBoxContext>
          </div>
        </Disclosure>
        <DialogFoot>
          <div className="grid basis-full gap-2">
            {shop && <PurseLine shop={shop} />}
            <FormMessages error={error} notice="" />
          </div>
          <TextLink href="/features/shops" className="mr-auto">
            Review scheduled top-up settings
          </TextLink>
          <Button type="submit" disabled={isBusy || !shop || added === 0}>
            Add units & restock
          </Button>
        </DialogFoot>
      </Form>
    </ThemedDialog>
  )
}

function Step({ from, to }: { from: ReactNode; to: ReactNode }) {
  return (
    <>
      {from} <span className="arrow">→</span> {to}
    </>
  )
}

/**
 * Previews the purse next to the stock, because a restock can refill it too. Without a step from
 * `merchantRefillStep`, the present amount stands on both sides of the arrow.
 */
function PurseLine({ shop }: { shop: Shop }) {
  if (!hasMerchantPurse(shop)) return null
  const purse = formatCopper(shop.merchantPurse)
  // Compares with undefined, so a refill amount of 0 counts as set and takes the arrow form below.
  if (shop.merchantPurseRefill === undefined)
    return <p className="small">Merchant purse: {purse}; no refill amount set</p>
  return (
    <p className="small">
      Merchant purse: <Step from={purse} to={formatCopper(merchantRefillStep(shop)?.after ?? shop.merchantPurse)} />{' '}
      (tops up to {formatCopper(shop.merchantPurseRefill)}, never reduces)
    </p>
  )
}
