/*
 * Shows one form for a shop in four parts and saves the edited ones with a single button. Field
 * drafts are compared with the shop to find which parts are open, and that list drives the status
 * text, the button and the loop in submit. Submitting runs the save function of each open part in
 * turn, turns its success or failure into a Result, and shows those results afterwards. A part's
 * drafts are settled after its own save went through, so a failed part keeps what was typed.
 */
import { type SubmitEvent, useEffect, useState } from 'react'
import { failureText } from '#ledger/run.ts'
import { type FormDraft, useFormDraft } from '#ledger/use-form-draft.ts'
import { useLedgerActions, useLedgerValue } from '#ledger/use-ledger.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { must } from '#model/base/refusal.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { longestShopName, type Shop } from '#model/records/shops/shop.ts'
import { shopBlackMarketPremium } from '#model/rules/prices/black-market.ts'
import { type CommandOutcome, editOutcome } from '#rooms/command-outcome.ts'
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
import { usePurseDraft } from './merchant-purse-form.tsx'
import { ShopPricesForm } from './shop-prices-form.tsx'

/**
 * The order of these keys matters: open is filtered from them, so parts are saved and listed in
 * this order, details first and purse last. The texts name a part in the status line and in its
 * result.
 */
const parts = {
  details: 'Shop details',
  place: 'Location and image',
  rules: 'Black-market rules',
  purse: 'Merchant purse',
} as const

/**
 * The records typed by this union must have an entry for each key, so a part added above doesn't
 * compile until it has its dirty check, save function and fallback text.
 */
type Part = keyof typeof parts

/** How one part of a save went. */
interface Result {
  /**
   * A result carries told after a save that went through, or fault after one that failed, never
   * both: submit fills one or the other.
   */
  part: Part
  told?: ToldOutcome
  fault?: string
}

/**
 * Asks for just the two members used below, so drafts of texts, booleans and nullable values can
 * stand in the same record.
 */
type Drafts = Readonly<Record<string, Pick<FormDraft<unknown>, 'dirty' | 'settle'>>>

/**
 * One edited field is enough to open its part, and the part is then saved whole, unedited fields
 * included.
 */
const isTyped = (drafts: Drafts) => Object.values(drafts).some(({ dirty }) => dirty)

/**
 * Call this only after the save was awaited without an error; otherwise typed text would count as
 * stored.
 */
function settle(drafts: Drafts): void {
  for (const draft of Object.values(drafts)) draft.settle()
}

/** Who keeps the shop, where it is, and whether it hides. Each part is saved for itself, all with one button. */
export function ShopSections({ shop, onDirty }: { shop: Shop; onDirty: (dirty: boolean) => void }) {
  const { command, updateShop } = useLedgerActions()
  // The market is needed for the location options alone. Without one, the list still offers the
  // campaignwide choice.
  const market = useLedgerValue(({ journal }) => readMarket(journal.market))
  // Each field for itself: what another window changes beside it stays.
  const details = { name: useFormDraft(shop.name), keeper: useFormDraft(shop.keeper), place: useFormDraft(shop.place) }
  // A missing location or image becomes null here and again in before further down, so that absent
  // has one form in the drafts and in the command.
  const whereabouts = { locationId: useFormDraft(shop.locationId ?? null), image: useFormDraft(shop.image ?? null) }
  // The rules as the shop has them now, with defaults filled in. They start the drafts and also go
  // into the command as before.
  const stored = { hidden: shop.blackMarket ?? false, premium: shopBlackMarketPremium(shop) }
  // The premium is kept as text while it is typed, so that a half-written number can stand in the
  // field; the save turns it into a number.
  const rules = { hidden: useFormDraft(stored.hidden), premium: useFormDraft(String(stored.premium)) }
  // The purse draft lives here although ShopPricesForm gets it too: that way the form's one button
  // can save it and count it among the unsaved parts.
  const purse = usePurseDraft(shop)
  const [isSaving, setSaving] = useState(false)
  // LocationImageField reports this while it prepares an image. The draft may not hold the new
  // image yet, so saving has to wait for it.
  const [isImageBusy, setImageBusy] = useState(false)
  const [results, setResults] = useState<readonly Result[]>([])

  const isOpen: Record<Part, boolean> = {
    details: isTyped(details),
    place: isTyped(whereabouts),
    rules: isTyped(rules),
    purse: purse.isDirty,
  }
  // Worked out anew in each render, so a part drops out of the list once its drafts are no longer
  // dirty.
  const open = (Object.keys(parts) as Part[]).filter((part) => isOpen[part])
  // An image in preparation counts as an unsaved change even before any field differs.
  const isDirty = open.length > 0 || isImageBusy
  // The guard is down during a save, and an edited purse alone doesn't raise it from here. With
  // purse and details both edited, the details do.
  useDraftGuard(!isSaving && (isImageBusy || open.some((part) => part !== 'purse')), 'shop edits')
  // Tells the parent on the first render and on changes after that. A new onDirty function also
  // runs the effect again, so the parent does well to pass a stable one.
  useEffect(() => onDirty(isDirty), [isDirty, onDirty])

  const save: Record<Part, () => Promise<CommandOutcome>> = {
    // An emptied name falls back to the stored one, while keeper and place may become empty. With
    // " Anvil " typed, "Anvil" is sent.
    details: async () => {
      const { name, keeper, place } = details
      const texts: Record<keyof typeof details, string> = {
        name: name.value.trim() || shop.name,
        keeper: keeper.value.trim(),
        place: place.value.trim(),
      }
      // The action tells itself what went wrong.
      must(await updateShop({ ...shop, ...texts }, shop), 'Shop details could not be saved.')
      // Puts the trimmed texts into the fields before settling them, so the form shows what was
      // sent and not the spaces that were typed around it. This line isn't reached when the update
      // was refused.
      for (const field of Object.keys(details) as (keyof typeof details)[]) details[field].set(texts[field])
      settle(details)
      return editOutcome()
    },
    place: async () => {
      // The command carries the values this form last saw beside the wanted ones. Both fields go
      // along even if one of them was edited.
      const before = { locationId: shop.locationId ?? null, image: shop.image ?? null }
      const after = { locationId: whereabouts.locationId.value, image: whereabouts.image.value }
      const outcome = await command({ kind: 'shop-location', shopId: shop.id, before, ...after })
      settle(whereabouts)
      return outcome
    },
    rules: async () => {
      // Builds the new rules from the drafts and sets the stored ones beside them as before. A
      // typed "1.5" becomes the number 1.5.
      const change = { before: stored, hidden: rules.hidden.value, premium: Number(rules.premium.value) }
      const outcome = await command({ kind: 'shop-black-market', shopId: shop.id, ...change })
      settle(rules)
      return outcome
    },
    // The purse draft does its own saving, so nothing is settled here. The outcome is added to
    // give this function the same shape as the others.
    purse: async () => {
      await purse.save()
      return editOutcome()
    },
  }
  // What to say of a failed part when the error brings no text of its own for the user.
  const fallbacks: Record<Part, string> = {
    details: 'Shop details could not be saved.',
    place: 'The shop could not be saved.',
    rules: 'The rules could not be saved.',
    purse: 'Merchant purse settings were not saved.',
  }
  const submit = async (event: SubmitEvent) => {
    event.preventDefault()
    // The same three conditions disable the button. They are repeated here so that no submit gets
    // past them by another way.
    if (isSaving || isImageBusy || open.length === 0) return
    setSaving(true)
    const told: Result[] = []
    // Parts are saved one after another, not at once. The list is the one from the render in which
    // the form was submitted, so drafts settling along the way don't change which parts are tried.
    for (const part of open) {
      try {
        // The text comes after the spread so that it replaces any text of the outcome, while the
        // status of the outcome is kept for useOutcomeText.
        told.push({ part, told: { ...(await save[part]()), text: 'Saved.' } })
      } catch (error) {
        // The error is caught inside the loop, so a failure in the details doesn't keep the rules
        // from being saved.
        told.push({ part, fault: failureText(error, fallbacks[part]) })
      }
    }
    // Replaces the results of the submit before, which clears old faults. Until then a fault stays
    // in view, even while its field is being corrected.
    setResults(told)
    setSaving(false)
  }
  // Undefined for a part that was saved or wasn't tried, which leaves its error line without a
  // text.
  const faultOf = (part: Part) => results.find((result) => result.part === part)?.fault
  // The first case that holds wins: saving, then the image, then unsaved parts. With details and
  // purse edited it reads "Unsaved: Shop details, Merchant purse".
  const state = isSaving
    ? 'Saving…'
    : isImageBusy
      ? 'Preparing the image…'
      : open.length > 0
        ? `Unsaved: ${open.map((part) => parts[part]).join(', ')}`
        : 'All changes saved'

  // The location list can't hold null, so an empty value stands for campaignwide and is turned
  // back into null on change. Result lines appear under the status once no part is open; before
  // that, faults stand in their own sections.
  return (
    // The browser can't point at a field in a folded section: the rules themselves say what is wrong.
    <form noValidate className="shop-sections" onSubmit={(event) => void submit(event)}>
      <fieldset disabled={isSaving} className="shop-section">
        <legend className="caps">Shop details</legend>
        {(['name', 'keeper', 'place'] as const).map((field) => (
          <FormField key={field} label={{ name: 'Shop name', keeper: 'Shopkeeper', place: 'Shop location' }[field]}>
            <TextInput
              maxLength={longestShopName}
              value={details[field].value}
              onChange={({ currentTarget }) => details[field].set(currentTarget.value)}
            />
          </FormField>
        ))}
        <ErrorLine>{faultOf('details')}</ErrorLine>
      </fieldset>
      <ShopPricesForm shop={shop} purse={purse} />
      <fieldset disabled={isSaving} className="shop-section">
        <legend className="caps">Shop location and image</legend>
        <FormField
          label="Shop availability"
          hint="A shop assigned to a region, city or town is also available in its areas. Its address, stock and trading rules stay configured here."
        >
          <Select
            value={whereabouts.locationId.value ?? ''}
            onChange={({ currentTarget }) => whereabouts.locationId.set(currentTarget.value || null)}
          >
            <option value="">Campaignwide · available everywhere</option>
            {market && <LocationOptions market={market} />}
          </Select>
        </FormField>
        <LocationImageField
          label="Shop image"
          value={whereabouts.image.value ?? undefined}
          onChange={(image) => whereabouts.image.set(image ?? null)}
          onBusyChange={setImageBusy}
          disabled={isSaving}
        />
        <ErrorLine>{faultOf('place')}</ErrorLine>
      </fieldset>
      <FoldSection title="Black-market vendor rules" hint={stored.hidden ? 'Normally hidden.' : 'An ordinary shop.'}>
        <fieldset disabled={isSaving} className="grid gap-3">
          <CheckboxRow
            label="Normally hidden black-market vendor"
            checked={rules.hidden.value}
            onChange={rules.hidden.set}
          />
          <FormField label="Price premium multiplier">
            <TextInput
              type="number"
              min={1.01}
              max={100}
              step={0.01}
              value={rules.premium.value}
              onChange={({ currentTarget }) => rules.premium.set(currentTarget.value)}
            />
          </FormField>
          <MarkupPreview premium={rules.premium.value} />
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
          {open.length === 0 && results.map((result) => <ResultLine key={result.part} {...result} />)}
        </p>
        <Button type="submit" disabled={isSaving || isImageBusy || open.length === 0}>
          Save changes
        </Button>
      </div>
    </form>
  )
}

/**
 * A component of its own because useOutcomeText is a hook, and hooks can't be called in a loop
 * over a varying number of results. The hook runs for a failed part too, with told undefined, and
 * the fault is shown instead.
 */
function ResultLine({ part, told, fault }: Result) {
  const text = useOutcomeText(told)
  return (
    <span className={fault ? 'text-alarm block' : 'gain block'}>
      {parts[part]}: {fault ?? text}
    </span>
  )
}
