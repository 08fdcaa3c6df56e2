import { readNumber } from '#model/base/money/read-number.ts'
import { premiumRange } from './markup-preview.tsx'
import { useEffect, useState } from 'react'
import { tellOutcome } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { must } from '#model/base/refusal.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { shopBlackMarketPremium } from '#model/rules/prices/black-market.ts'
import { type CommandOutcome, editOutcome } from '#rooms/command-outcome.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { purseFieldsOf, purseOf } from './merchant-purse-form.tsx'

const parts = {
  details: 'Shop details',
  location: 'Location and image',
  rules: 'Black-market rules',
  purse: 'Merchant purse',
} as const

type Part = keyof typeof parts

const fallbacks: Record<Part, string> = {
  details: 'Shop details could not be saved.',
  location: 'The shop could not be saved.',
  rules: 'The rules could not be saved.',
  purse: 'Merchant purse settings were not saved.',
}

/** What each part consists of, by name. */
const fieldNames = {
  details: { name: 'name', keeper: 'shopkeeper', place: 'location' },
  location: { locationId: 'availability', image: 'image' },
  rules: { hidden: 'black-market vendor', premium: 'price premium' },
  purse: { purse: 'purse', refill: 'refill', limit: 'most paid for one item', offList: 'what else it buys' },
} as const satisfies Record<Part, Partial<Record<keyof ShopFields, string>>>

/** All of them. The type check asks here for each new field, which belongs to a part, or nothing would save it. */
const names: Readonly<Record<keyof ShopFields, string>> = {
  ...fieldNames.details,
  ...fieldNames.location,
  ...fieldNames.rules,
  ...fieldNames.purse,
}

/** A shop as its form shows it. */
const fieldsOf = (shop: Shop) => ({
  name: shop.name,
  keeper: shop.keeper,
  place: shop.place,
  locationId: shop.locationId ?? null,
  image: shop.image ?? null,
  hidden: shop.blackMarket ?? false,
  premium: String(shopBlackMarketPremium(shop)),
  ...purseFieldsOf(shop),
})

type ShopFields = ReturnType<typeof fieldsOf>

/** What is typed about a shop and waits for "Save changes". Each part is saved for itself, all with one press. */
export function useShopDrafts(shop: Shop) {
  const { command, updateShop } = useLedgerActions()
  const stored = fieldsOf(shop)
  const [isImageBusy, setImageBusy] = useState(false)
  const edit = useDraft({ form: `shop/${shop.id}`, subject: 'shop edits', stored, isHolding: isImageBusy })
  const { draft, base } = edit
  const [isSaving, setSaving] = useState(false)
  const [faults, setFaults] = useState<readonly string[]>([])
  const [saved, setSaved] = useState<ToldOutcome>()
  const keepFocus = useKeptFocus(isSaving)

  const fieldsIn = (part: Part) => Object.keys(fieldNames[part]) as (keyof ShopFields)[]
  const isEdited = (field: keyof ShopFields) => draft[field] !== base[field]
  const open = (Object.keys(parts) as Part[]).filter((part) => fieldsIn(part).some(isEdited))
  const isDirty = open.length > 0 || isImageBusy
  // What is being saved stands in the shop before it counts as saved here: nobody else wrote it.
  const isClashing = edit.isClashing && !isSaving

  /** Each saves its part, and gives what differs from what was typed. */
  const savers: Record<Part, () => Promise<{ outcome: CommandOutcome; tidied?: Partial<ShopFields> }>> = {
    details: async () => {
      const tidied: Pick<ShopFields, keyof typeof fieldNames.details> = {
        name: draft.name.trim() || shop.name,
        keeper: draft.keeper.trim(),
        place: draft.place.trim(),
      }
      // The action tells itself what went wrong.
      must(await updateShop({ ...shop, ...tidied }, shop), fallbacks.details)
      return { outcome: editOutcome(), tidied }
    },
    location: async () => {
      // Who moved the shop meanwhile isn't overruled by somebody who didn't see it.
      const before = { locationId: base.locationId, image: base.image }
      const after = { locationId: draft.locationId, image: draft.image }
      return { outcome: await command({ kind: 'shop-location', shopId: shop.id, before, ...after }) }
    },
    rules: async () => {
      const { number: premium } = readNumber(draft.premium, premiumRange)
      must(premium !== undefined, 'Price premium multiplier: enter a number from 1.01 to 100.')
      const before = { hidden: stored.hidden, premium: shopBlackMarketPremium(shop) }
      const change = { before, hidden: draft.hidden, premium }
      const outcome = await command({ kind: 'shop-black-market', shopId: shop.id, ...change })
      return { outcome, tidied: { premium: String(premium) } }
    },
    purse: async () => {
      must(await updateShop({ ...shop, ...purseOf(shop, draft, isEdited('purse')) }, shop), fallbacks.purse)
      return { outcome: editOutcome() }
    },
  }
  const save = async () => {
    if (isSaving || isImageBusy || isClashing || open.length === 0) return
    keepFocus()
    setSaving(true)
    const told: string[] = []
    const failed: string[] = []
    let last: CommandOutcome = { status: 'committed' }
    let sent = base
    let tidy = base
    for (const part of open) {
      try {
        const { outcome, tidied } = await savers[part]()
        if (outcome.status === 'pending') last = outcome
        const typed = Object.fromEntries(fieldsIn(part).map((field) => [field, draft[field]]))
        sent = { ...sent, ...typed }
        tidy = { ...tidy, ...typed, ...tidied }
        told.push(`${parts[part]}: Saved.`)
      } catch (error) {
        failed.push(`${parts[part]}: ${failureText(error, fallbacks[part])}`)
      }
    }
    if (told.length > 0) {
      edit.settle(tidy, sent)
      setSaved({ ...last, text: told.join(' ') })
    }
    setFaults(failed)
    setSaving(false)
  }
  const savedText = useOutcomeText(saved)
  const hasArrived = saved !== undefined && savedText === saved.text
  useEffect(() => {
    if (hasArrived) tellOutcome({ status: 'committed' }, saved.text)
  }, [hasArrived, saved])
  const isClashingIn = (field: keyof ShopFields) =>
    isEdited(field) && stored[field] !== base[field] && stored[field] !== draft[field]
  return {
    edit: {
      ...edit,
      isClashing,
      decide: (prefer: 'mine' | 'theirs') => {
        edit.decide(prefer)
        setFaults([])
      },
    },
    isSaving,
    isImageBusy,
    setImageBusy,
    isDirty,
    /** What another window changed while the same was edited here, by name. */
    clashing: (Object.keys(stored) as (keyof ShopFields)[]).filter(isClashingIn).map((field) => names[field]),
    /** What isn't saved, by name. */
    unsaved: open.map((part) => parts[part]),
    faults: isDirty ? faults : [],
    /** What to say of a save for as long as it waits for the room. */
    waiting: hasArrived ? '' : savedText,
    save,
  }
}

export type ShopDrafts = ReturnType<typeof useShopDrafts>
