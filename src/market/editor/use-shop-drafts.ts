import { useEffect, useState } from 'react'
import { failureText, tellOutcome } from '#ledger/run.ts'
import { type FormDraft, useFormDraft } from '#ledger/use-form-draft.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { must } from '#model/base/refusal.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { shopBlackMarketPremium } from '#model/rules/prices/black-market.ts'
import { type CommandOutcome, editOutcome } from '#rooms/command-outcome.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { usePurseDraft } from './merchant-purse-form.tsx'

const parts = {
  details: 'Shop details',
  place: 'Location and image',
  rules: 'Black-market rules',
  purse: 'Merchant purse',
} as const

type Part = keyof typeof parts

const fallbacks: Record<Part, string> = {
  details: 'Shop details could not be saved.',
  place: 'The shop could not be saved.',
  rules: 'The rules could not be saved.',
  purse: 'Merchant purse settings were not saved.',
}

const fieldNames = {
  name: 'name',
  keeper: 'shopkeeper',
  place: 'location',
  locationId: 'availability',
  image: 'image',
  hidden: 'black-market vendor',
  premium: 'price premium',
} as const

type Drafts = Readonly<Record<string, Pick<FormDraft<unknown>, 'dirty' | 'settle'>>>

const isTyped = (drafts: Drafts) => Object.values(drafts).some(({ dirty }) => dirty)

function settle(drafts: Drafts): void {
  for (const draft of Object.values(drafts)) draft.settle()
}

/** What is typed about a shop and waits for "Save changes". Each part is saved for itself, all with one press. */
export function useShopDrafts(shop: Shop) {
  const { command, updateShop } = useLedgerActions()
  // Each field for itself: what another window changes beside it stays.
  const details = { name: useFormDraft(shop.name), keeper: useFormDraft(shop.keeper), place: useFormDraft(shop.place) }
  const whereabouts = { locationId: useFormDraft(shop.locationId ?? null), image: useFormDraft(shop.image ?? null) }
  const stored = { hidden: shop.blackMarket ?? false, premium: shopBlackMarketPremium(shop) }
  const rules = { hidden: useFormDraft(stored.hidden), premium: useFormDraft(String(stored.premium)) }
  const purse = usePurseDraft(shop)
  const [isSaving, setSaving] = useState(false)
  const [isImageBusy, setImageBusy] = useState(false)
  const [faults, setFaults] = useState<readonly string[]>([])
  const [saved, setSaved] = useState<ToldOutcome>()
  const keepFocus = useKeptFocus(isSaving)

  const isOpen: Record<Part, boolean> = {
    details: isTyped(details),
    place: isTyped(whereabouts),
    rules: isTyped(rules),
    purse: purse.isDirty,
  }
  const open = (Object.keys(parts) as Part[]).filter((part) => isOpen[part])
  const isDirty = open.length > 0 || isImageBusy
  const fields = { ...details, ...whereabouts, ...rules }
  // What is being saved stands in the shop before it counts as saved here: nobody else wrote it.
  const clashing = isSaving
    ? []
    : (Object.keys(fields) as (keyof typeof fields)[]).filter((name) => fields[name].isClashing)
  useDraftGuard(!isSaving && (isImageBusy || open.some((part) => part !== 'purse')), 'shop edits')

  const savers: Record<Part, () => Promise<CommandOutcome>> = {
    details: async () => {
      const { name, keeper, place } = details
      const texts: Record<keyof typeof details, string> = {
        name: name.value.trim() || shop.name,
        keeper: keeper.value.trim(),
        place: place.value.trim(),
      }
      // The action tells itself what went wrong.
      must(await updateShop({ ...shop, ...texts }, shop), fallbacks.details)
      for (const field of Object.keys(details) as (keyof typeof details)[]) details[field].set(texts[field])
      settle(details)
      return editOutcome()
    },
    place: async () => {
      // Who moved the shop meanwhile isn't overruled by somebody who didn't see it.
      const before = { locationId: whereabouts.locationId.base, image: whereabouts.image.base }
      const after = { locationId: whereabouts.locationId.value, image: whereabouts.image.value }
      const outcome = await command({ kind: 'shop-location', shopId: shop.id, before, ...after })
      settle(whereabouts)
      return outcome
    },
    rules: async () => {
      const premium = Number(rules.premium.value)
      must(premium >= 1.01 && premium <= 100, 'Price premium multiplier: enter a number from 1.01 to 100.')
      const change = { before: stored, hidden: rules.hidden.value, premium }
      const outcome = await command({ kind: 'shop-black-market', shopId: shop.id, ...change })
      // As it is stored now: what was typed as 1.50 would later pass for somebody else's change.
      rules.premium.set(String(premium))
      settle(rules)
      return outcome
    },
    purse: async () => {
      await purse.save()
      return editOutcome()
    },
  }
  const save = async () => {
    if (isSaving || isImageBusy || clashing.length > 0 || open.length === 0) return
    keepFocus()
    setSaving(true)
    const told: string[] = []
    const failed: string[] = []
    let last: CommandOutcome = { status: 'committed' }
    for (const part of open) {
      try {
        const outcome = await savers[part]()
        if (outcome.status === 'pending') last = outcome
        told.push(`${parts[part]}: Saved.`)
      } catch (error) {
        failed.push(`${parts[part]}: ${failureText(error, fallbacks[part])}`)
      }
    }
    if (told.length > 0) setSaved({ ...last, text: told.join(' ') })
    setFaults(failed)
    setSaving(false)
  }
  const savedText = useOutcomeText(saved)
  const hasArrived = saved !== undefined && savedText === saved.text
  useEffect(() => {
    if (hasArrived) tellOutcome({ status: 'committed' }, saved.text)
  }, [hasArrived, saved])
  return {
    details,
    whereabouts,
    rules,
    purse,
    isSaving,
    isImageBusy,
    setImageBusy,
    isDirty,
    /** What another window changed while the same was edited here, by name. */
    clashing: clashing.map((name) => fieldNames[name]),
    decide: (prefer: 'mine' | 'theirs') => {
      for (const name of clashing) fields[name].decide(prefer)
      setFaults([])
    },
    /** What isn't saved, by name. */
    unsaved: open.map((part) => parts[part]),
    faults: isDirty ? faults : [],
    /** What to say of a save for as long as it waits for the room. */
    waiting: hasArrived ? '' : savedText,
    save,
  }
}

export type ShopDrafts = ReturnType<typeof useShopDrafts>
