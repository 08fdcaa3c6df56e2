/*
 * Edits what a merchant can pay, in two ways that are saved differently. The amounts are texts
 * owned by the parent: `purseFieldsOf` makes them from the shop, typing or a preset reports them
 * through `onChange`, and `purseOf` later reads them back into shop fields or refuses. The two
 * switches skip that draft and write to the ledger at once, starting from the saved shop. Whether
 * the purse is limited is therefore read from the shop and not from the typed texts.
 */
import { useState } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { hasMerchantPurse, merchantWealthPresets } from '#model/rules/market/merchant-purse.ts'
import { editOutcome } from '#rooms/command-outcome.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { MoneyField } from '#ui/money/money-input.tsx'

/**
 * Only a missing amount becomes blank. An amount of 0 is still written out, because an empty purse
 * isn't the same as having none.
 */
const amountText = (copper: number | undefined) => (copper === undefined ? '' : formatCopper(copper))
const notSaved = 'Merchant purse settings were not saved.'

/** The copper of an amount that was typed, plain numbers being gold pieces; an empty one is none. */
function amountIn(text: string, label: string): number | undefined {
  if (!text.trim()) return undefined
  const { copper, fault } = readMoney(text, 'gp')
  // An amount of 0 copper passes, since `??` refuses only where nothing could be read. The label
  // tells which of the amounts was wrong.
  return copper ?? refuse(`${label}: ${fault}`)
}

/** A merchant's money as it is typed. */
export interface PurseFields {
  purse: string
  refill: string
  limit: string
  offList: string
}

/**
 * Turns the saved values into the texts the form starts with. A percentage of 0 or none becomes
 * blank, which `purseOf` reads back as none.
 */
export const purseFieldsOf = (shop: Shop): PurseFields => ({
  purse: amountText(shop.merchantPurse),
  refill: amountText(shop.merchantPurseRefill),
  limit: amountText(shop.purchaseLimit),
  offList: shop.offListPercent ? String(shop.offListPercent) : '',
})

/** What was typed, as the shop keeps it; refuses what can't be read. */
export function purseOf(shop: Shop, { purse, refill, limit, offList }: PurseFields, isPurseTyped: boolean) {
  // Decided by the saved shop: while the purse is unlimited, leftover texts for purse and refill
  // are neither read nor able to cause a refusal.
  const isLimited = hasMerchantPurse(shop)
  // Blank counts as 0, and 0 is kept as undefined at the end, so "" and "0" are stored alike while
  // "50" stays 50. Text that can't be read gives undefined here and is refused on the next line.
  const percent = offList.trim() ? readNumber(offList, { max: 100 }).number : 0
  must(percent !== undefined, 'Buys anything else at: enter a whole percentage from 0 to 100.')
  // A field that is left out differs from one that is undefined. Without typing, `merchantPurse`
  // is missing altogether, so spreading the result over a shop keeps its amount. A blank refill is
  // present as undefined and clears the old one. A purse that was typed blank becomes 0, because
  // undefined would not be an amount.
  return {
    // Whoever traded here meanwhile changed what is in the purse: only an amount that was typed replaces it.
    ...(isLimited && isPurseTyped && { merchantPurse: amountIn(purse, 'Purse now') ?? 0 }),
    ...(isLimited && { merchantPurseRefill: amountIn(refill, 'Refill on restock') }),
    purchaseLimit: amountIn(limit, 'Most paid for one item'),
    offListPercent: percent || undefined,
  }
}

interface MerchantPurseFormProps {
  shop: Shop
  fields: PurseFields
  onChange: (fields: Partial<PurseFields>) => void
}

/** What the merchant can pay, for what, and up to how much. The switches count at once. */
export function MerchantPurseForm({ shop, fields, onChange }: MerchantPurseFormProps) {
  const { updateShop } = useLedgerActions()
  const isLimited = hasMerchantPurse(shop)
  const [messages, setMessages] = useState<{ error: string; told?: ToldOutcome }>({ error: '' })
  const doneText = useOutcomeText(messages.told)
  /** What went with the limit when it was turned off: it comes back with it. */
  const [last, setLast] = useState<Partial<Shop>>()

  // Saves a switch at once. The changes are laid over the shop as saved, so amounts that are typed
  // but not yet saved don't go along. A falsy answer from `updateShop` shows the error in place of
  // the notice.
  const change = async (changes: Partial<Shop>, notice: string) => {
    setMessages({ error: '' })
    const isDone = await updateShop({ ...shop, ...changes }, shop)
    setMessages(isDone ? { error: '', told: { ...editOutcome(), text: notice } } : { error: notSaved })
  }
  const limitPurse = (on: boolean) => {
    if (on) {
      // The starting amount follows the shop's wealth, with a fixed sum for a wealth that has no
      // preset.
      const copper = merchantWealthPresets.find(({ wealth }) => wealth === shop.wealth)?.copper ?? 10_000
      // What was remembered wins over the preset. A shop switched off with 300 in the purse and
      // 500 as refill gets exactly these back, along with whether players see them; without a
      // memory both amounts start equal.
      return change(last ?? { merchantPurse: copper, merchantPurseRefill: copper }, 'Limited purse on.')
    }
    const { merchantPurse, merchantPurseRefill, showPurse } = shop
    // Remembered before the change below wipes the three fields. It lives only as long as this
    // form is mounted; after that, the preset applies again.
    setLast({ merchantPurse, merchantPurseRefill, showPurse })
    // The fields are named with undefined on purpose: `change` spreads them over the shop, and a
    // field left out would keep its old value.
    return change(
      { merchantPurse: undefined, merchantPurseRefill: undefined, showPurse: undefined },
      'Unlimited purse.',
    )
  }
  // One amount field. It reports only its own key, so the parent has to merge the change into the
  // other texts.
  const input = (label: string, field: keyof PurseFields, hint: string) => (
    <MoneyField label={label} hint={hint} value={fields[field]} onChange={(text) => onChange({ [field]: text })} />
  )
  return (
    <>
      <SwitchRow
        label="Limited purse: sales to this shop are paid from it"
        checked={isLimited}
        onChange={(on) => void limitPurse(on)}
      />
      {isLimited ? (
        <>
          <SwitchRow
            label="Show the shop's purse to players"
            hint={!shop.showPurse && "Players see only that the merchant can't afford an item, not the amount."}
            checked={shop.showPurse === true}
            onChange={(on) =>
              void change({ showPurse: on || undefined }, on ? 'Players can see the purse.' : 'The purse is DM-only.')
            }
          />
          <div className="shop-amounts">
            {input('Purse now', 'purse', 'Purchases from the shop add to it.')}
            {input('Refill on restock', 'refill', 'Restock tops it up to this; blank never refills.')}
          </div>
          <div role="group" aria-label="Purse presets" className="flex flex-wrap gap-2">
            {merchantWealthPresets.map(({ wealth, label, copper }) => (
              <button
                key={wealth}
                type="button"
                className="chip"
                onClick={() => onChange({ purse: formatCopper(copper), refill: formatCopper(copper) })}
              >
                {label}
              </button>
            ))}
          </div>
          <p className="small hint">
            Presets are Coinreckoner homebrew defaults, not official rules. The purse refills only when the shop
            restocks (its schedule or Restock), never by itself.
          </p>
        </>
      ) : (
        <p className="small hint">Unlimited: the shop can always pay.</p>
      )}
      <div className="shop-amounts">
        {input('Most paid for one item', 'limit', 'Blank: no limit.')}
        <FormField
          label="Buys anything else at (% of its buy rate)"
          hint="Blank or 0: refuses categories it doesn't buy."
        >
          <NumberText max={100} value={fields.offList} onChange={(offList) => onChange({ offList })} />
        </FormField>
      </div>
      <FormMessages error={messages.error} notice={doneText} />
    </>
  )
}
