import { useState } from 'react'
import { failureText, savedText } from '#ledger/run.ts'
import { useFormDraft } from '#ledger/use-form-draft.ts'
import { useLedgerActions } from '#ledger/use-ledger.ts'
import { maxCopper } from '#model/base/money/coins.ts'
import { formatCopper, parseCoinText } from '#model/base/money/money-text.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { wholeNumberIn } from '#model/base/text.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { hasMerchantPurse, merchantWealthPresets } from '#model/rules/market/merchant-purse.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'

const amountText = (copper: number | undefined) => (copper === undefined ? '' : formatCopper(copper))

/** The copper of an amount that was typed; an empty one is none. */
function amountIn(text: string, label: string): number | undefined {
  if (!text.trim()) return undefined
  const copper = parseCoinText(text)
  if (copper !== null && copper >= 0 && copper <= maxCopper) return copper
  return refuse(`${label}: enter an amount such as 100 gp or 12 gp, 3 sp.`)
}

/** What the merchant can pay, for what, and up to how much. */
export function MerchantPurseForm({ shop }: { shop: Shop }) {
  const { updateShop } = useLedgerActions()
  const isLimited = hasMerchantPurse(shop)
  // Each for itself: somebody who trades here meanwhile changes the purse, and not what is being typed beside it.
  const purse = useFormDraft(amountText(shop.merchantPurse))
  const refill = useFormDraft(amountText(shop.merchantPurseRefill))
  const limit = useFormDraft(amountText(shop.purchaseLimit))
  const offList = useFormDraft(shop.offListPercent ? String(shop.offListPercent) : '')
  const fields = [purse, refill, limit, offList]
  const isDirty = fields.some(({ dirty }) => dirty)
  useDraftGuard(isDirty, 'merchant purse settings')
  const [messages, setMessages] = useState({ error: '', notice: '' })

  const save = async (make: () => Partial<Shop>, notice: string) => {
    setMessages({ error: '', notice: '' })
    try {
      const next = { ...shop, ...make() }
      must(await updateShop(next, shop), 'Merchant purse settings were not saved.')
      setMessages({ error: '', notice: savedText(notice) })
      return true
    } catch (error) {
      setMessages({ error: failureText(error, 'Merchant purse settings were not saved.'), notice: '' })
      return false
    }
  }
  const limitPurse = (on: boolean) => {
    const copper = merchantWealthPresets.find(({ wealth }) => wealth === shop.wealth)?.copper ?? 10_000
    return save(
      () =>
        on
          ? { merchantPurse: copper, merchantPurseRefill: copper }
          : { merchantPurse: undefined, merchantPurseRefill: undefined, showPurse: undefined },
      on ? 'Limited purse on.' : 'Unlimited purse.',
    )
  }
  const apply = async () => {
    const isSaved = await save(() => {
      const percent = offList.value.trim() ? wholeNumberIn(offList.value, 0, 100) : 0
      must(percent !== undefined, 'Buys anything else at: enter a whole percentage from 0 to 100.')
      return {
        // Whoever traded here meanwhile changed what is in the purse: only an amount that was typed replaces it.
        ...(isLimited && purse.dirty && { merchantPurse: amountIn(purse.value, 'Purse now') ?? 0 }),
        ...(isLimited && { merchantPurseRefill: amountIn(refill.value, 'Refill on restock') }),
        purchaseLimit: amountIn(limit.value, 'Most paid for one item'),
        offListPercent: percent || undefined,
      }
    }, 'Merchant purse settings saved.')
    if (isSaved) for (const field of fields) field.settle()
  }
  const input = (label: string, field: typeof purse, hint: string, inputMode?: 'numeric') => (
    <FormField label={label} hint={hint}>
      <TextInput
        value={field.value}
        inputMode={inputMode}
        autoComplete="off"
        onChange={({ currentTarget }) => field.set(currentTarget.value)}
      />
    </FormField>
  )
  return (
    <fieldset className="grid gap-3">
      <legend className="label">Merchant purse and buy list</legend>
      <CheckboxRow
        label="Limited purse: sales to this shop are paid from it"
        checked={isLimited}
        onChange={(on) => void limitPurse(on)}
      />
      {isLimited ? (
        <>
          <div className="shop-amounts">
            {input('Purse now', purse, 'Purchases from the shop add to it.')}
            {input('Refill on restock', refill, 'Restock tops it up to this; blank never refills.')}
          </div>
          <div role="group" aria-label="Purse presets" className="flex flex-wrap gap-2">
            {merchantWealthPresets.map(({ wealth, label, copper }) => (
              <button
                key={wealth}
                type="button"
                className="chip"
                onClick={() => {
                  purse.set(formatCopper(copper))
                  refill.set(formatCopper(copper))
                }}
              >
                {label}
              </button>
            ))}
          </div>
          <p className="small hint">
            Presets are Coinreckoner homebrew defaults, not official rules. The purse refills only when the shop
            restocks (its schedule or Restock), never by itself.
          </p>
          <CheckboxRow
            label="Show the shop's purse to players"
            hint={!shop.showPurse && "Players see only that the merchant can't afford an item, not the amount."}
            checked={shop.showPurse === true}
            onChange={(on) =>
              void save(
                () => ({ showPurse: on || undefined }),
                on ? 'Players can see the purse.' : 'The purse is DM-only.',
              )
            }
          />
        </>
      ) : (
        <p className="small hint">Unlimited: the shop can always pay.</p>
      )}
      <div className="shop-amounts">
        {input('Most paid for one item', limit, 'Blank: no limit.')}
        {input(
          'Buys anything else at (% of its buy rate)',
          offList,
          "Blank or 0: refuses categories it doesn't buy.",
          'numeric',
        )}
      </div>
      <FormMessages {...messages} />
      <Button variant="secondary" className="justify-self-start" disabled={!isDirty} onClick={() => void apply()}>
        Apply purse settings
      </Button>
    </fieldset>
  )
}
