import { type SubmitEvent, useEffect, useState } from 'react'
import { failureText } from '#ledger/run.ts'
import { useFormDraft } from '#ledger/use-form-draft.ts'
import { useLedgerActions, useLedgerValue } from '#ledger/use-ledger.ts'
import { must } from '#model/base/refusal.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { shopBlackMarketPremium } from '#model/rules/prices/black-market.ts'
import { outcomeMessage } from '#rooms/command-outcome.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { LocationImageField } from '#shell/location-image-field.tsx'
import { LocationOptions } from '#shell/location-options.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { MarkupPreview } from './markup-preview.tsx'
import { ShopPricesForm } from './shop-prices-form.tsx'

const parts = { details: 'Shop details', place: 'Location and image', rules: 'Black-market rules' } as const

type Part = keyof typeof parts

/** How one part of a save went. */
interface Result {
  part: Part
  isSaved: boolean
  message: string
}

/** Who keeps the shop, where it is, and whether it hides. Each part is saved for itself, all with one button. */
export function ShopSections({ shop, onDirty }: { shop: Shop; onDirty: (dirty: boolean) => void }) {
  const { command, updateShop } = useLedgerActions()
  const market = useLedgerValue(({ journal }) => readMarket(journal.market))
  const details = useFormDraft({ name: shop.name, keeper: shop.keeper, place: shop.place })
  const place = useFormDraft({ locationId: shop.locationId ?? null, image: shop.image ?? null })
  const stored = { hidden: shop.blackMarket ?? false, premium: shopBlackMarketPremium(shop) }
  const rules = useFormDraft({ hidden: stored.hidden, premium: String(stored.premium) })
  const [isSaving, setSaving] = useState(false)
  const [isImageBusy, setImageBusy] = useState(false)
  const [results, setResults] = useState<readonly Result[]>([])

  const drafts = { details, place, rules }
  const open = (Object.keys(parts) as Part[]).filter((part) => drafts[part].dirty)
  const isDirty = open.length > 0 || isImageBusy
  useDraftGuard(isDirty && !isSaving, 'shop edits')
  useEffect(() => onDirty(isDirty), [isDirty, onDirty])

  const save: Record<Part, () => Promise<string>> = {
    details: async () => {
      const { name, keeper, place: address } = details.value
      const texts = { name: name.trim() || shop.name, keeper: keeper.trim(), place: address.trim() }
      // The action tells itself what went wrong.
      must(await updateShop({ ...shop, ...texts }, shop), 'Shop details could not be saved.')
      details.set(texts)
      return 'Saved.'
    },
    place: async () => {
      const before = { locationId: shop.locationId ?? null, image: shop.image ?? null }
      return outcomeMessage(await command({ kind: 'shop-location', shopId: shop.id, before, ...place.value }), 'Saved.')
    },
    rules: async () => {
      const { hidden, premium } = rules.value
      const change = { before: stored, hidden, premium: Number(premium) }
      return outcomeMessage(await command({ kind: 'shop-black-market', shopId: shop.id, ...change }), 'Saved.')
    },
  }
  const fallbacks: Record<Part, string> = {
    details: 'Shop details could not be saved.',
    place: 'The shop could not be saved.',
    rules: 'The rules could not be saved.',
  }
  const submit = async (event: SubmitEvent) => {
    event.preventDefault()
    if (isSaving || isImageBusy || open.length === 0) return
    setSaving(true)
    const told: Result[] = []
    for (const part of open) {
      try {
        told.push({ part, isSaved: true, message: await save[part]() })
        drafts[part].settle()
      } catch (error) {
        told.push({ part, isSaved: false, message: failureText(error, fallbacks[part]) })
      }
    }
    setResults(told)
    setSaving(false)
  }
  const faultOf = (part: Part) => results.find((result) => result.part === part && !result.isSaved)?.message
  const state = isSaving
    ? 'Saving…'
    : isImageBusy
      ? 'Preparing the image…'
      : open.length > 0
        ? `Unsaved: ${open.map((part) => parts[part]).join(', ')}`
        : 'All changes saved'

  return (
    // The browser can't point at a field in a folded section: the rules themselves say what is wrong.
    <form noValidate className="shop-sections" onSubmit={(event) => void submit(event)}>
      <fieldset disabled={isSaving} className="shop-section">
        <legend className="caps">Shop details</legend>
        {(['name', 'keeper', 'place'] as const).map((field) => (
          <FormField key={field} label={{ name: 'Shop name', keeper: 'Shopkeeper', place: 'Shop location' }[field]}>
            <TextInput
              value={details.value[field]}
              onChange={({ currentTarget }) => details.set({ ...details.value, [field]: currentTarget.value })}
            />
          </FormField>
        ))}
        <ErrorLine>{faultOf('details')}</ErrorLine>
      </fieldset>
      <ShopPricesForm shop={shop} />
      <fieldset disabled={isSaving} className="shop-section">
        <legend className="caps">Shop location and image</legend>
        <FormField
          label="Shop availability"
          hint="A shop assigned to a region, city or town is also available in its areas. Its address, stock and trading rules stay configured here."
        >
          <Select
            value={place.value.locationId ?? ''}
            onChange={({ currentTarget }) => place.set({ ...place.value, locationId: currentTarget.value || null })}
          >
            <option value="">Campaignwide · available everywhere</option>
            {market && <LocationOptions market={market} />}
          </Select>
        </FormField>
        <LocationImageField
          label="Shop image"
          value={place.value.image ?? undefined}
          onChange={(image) => place.set((now) => ({ ...now, image: image ?? null }))}
          onBusyChange={setImageBusy}
          disabled={isSaving}
        />
        <ErrorLine>{faultOf('place')}</ErrorLine>
      </fieldset>
      <FoldSection title="Black-market vendor rules" hint={stored.hidden ? 'Normally hidden.' : 'An ordinary shop.'}>
        <fieldset disabled={isSaving} className="grid gap-3">
          <CheckboxRow
            label="Normally hidden black-market vendor"
            checked={rules.value.hidden}
            onChange={(hidden) => rules.set({ ...rules.value, hidden })}
          />
          <FormField label="Price premium multiplier">
            <TextInput
              type="number"
              min={1.01}
              max={100}
              step={0.01}
              value={rules.value.premium}
              onChange={({ currentTarget }) => rules.set({ ...rules.value, premium: currentTarget.value })}
            />
          </FormField>
          <MarkupPreview premium={rules.value.premium} />
          <p className="small hint">
            The multiplier applies to the existing shop asking price before the usual Charisma adjustment. The DM's live
            toggle controls visibility; closed vendors and location rules still apply.
          </p>
          <ErrorLine>{faultOf('rules')}</ErrorLine>
        </fieldset>
      </FoldSection>
      <div className="shop-save">
        <p role="status" className="small">
          {state}
          {open.length === 0 &&
            results.map(({ part, message, isSaved }) => (
              <span key={part} className={isSaved ? 'gain block' : 'text-alarm block'}>
                {parts[part]}: {message}
              </span>
            ))}
        </p>
        <Button type="submit" disabled={isSaving || isImageBusy || open.length === 0}>
          Save changes
        </Button>
      </div>
    </form>
  )
}
