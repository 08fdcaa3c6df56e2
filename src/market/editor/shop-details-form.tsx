/*
 * Shows the details of one shop in folded sections, each with a hint that sums it up while closed.
 * Name, place, amounts and vendor rules are read from and changed in a draft that the caller owns,
 * and sending the form calls that draft's `save`. The switches for the purse are the exception, as
 * they save at once. The saved shop still matters beside the draft: it decides what starts open
 * and what the purse hint says. Text and linked location must move together, which is why the
 * address has a handler of its own.
 */
import { useCallback } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { longestShopName, type Shop, unnamedShop } from '#model/records/shops/shop.ts'
import { hasMerchantPurse } from '#model/rules/market/merchant-purse.ts'
import { recordSpots } from '#model/rules/maps/record-spots.ts'
import { onePress } from '#platform/one-press.ts'
import { LocationImageField } from '#shell/location-image-field.tsx'
import { MapRecordStrip } from '#shell/maps/map-record-strip.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { NumberTextField } from '#ui/controls/number-input.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { ShopPlaceField } from '../places/shop-place-field.tsx'
import { locationOfAddress, shopAddress } from '../shop-address.ts'
import { MarkupPreview, premiumRange } from './markup-preview.tsx'
import { MerchantPurseForm } from './merchant-purse-form.tsx'
import type { ShopDrafts } from './use-shop-drafts.ts'

interface ShopDetailsFormProps {
  /** For the button that saves it, which stands elsewhere. */
  id: string
  shop: Shop
  /**
   * Owned by the caller, since the button for saving stands outside this form and has to know the
   * same draft.
   */
  drafts: ShopDrafts
  showsMaps: boolean
}

/**
 * Focuses a field and marks its text, so that typing replaces the placeholder name. It stands
 * outside the component because React calls a ref again whenever it gets a new function: one made
 * during drawing would mark the whole text again after each letter. React may also pass null when
 * the field goes away.
 */
const takeInHand = (field: HTMLInputElement | null) => {
  field?.focus()
  field?.select()
}

/** Who keeps the shop, where it is, what it can pay, and whether it hides. Closed, each part tells what it says now. */
export function ShopDetailsForm({ id, shop, drafts, showsMaps }: ShopDetailsFormProps) {
  const { isSaving, setImageBusy, save } = drafts
  const { draft, change } = drafts.edit
  const seat = useSeat()
  // May be undefined until the ledger is there, so everything below that uses it has a way without
  // it.
  const market = useLedgerValue(({ journal }) => readMarket(journal.market))
  // The same function while somebody types, or all maps would be searched with each letter.
  const isOffMaps = useLedgerValue(
    useCallback(
      (table: CampaignTable) => showsMaps && recordSpots(table, { kind: 'shop', id: shop.id }, seat).length === 0,
      [showsMaps, shop.id, seat],
    ),
  )
  const placeId = draft.locationId
  // The label of the linked location is only looked up when there is both a link and a market to
  // find it in. Otherwise the address rests on the typed text alone.
  const address = shopAddress(draft.place, placeId && market ? locationLabel(market, placeId) : undefined)
  // Typing an address can also change which location the shop is linked to. The text and link from
  // before the change go along with the new text and the location last saved, and both results are
  // put into the draft in one step. Without a market the link stays as it was.
  const changePlace = (place: string) => {
    const last = { place: draft.place, locationId: placeId ?? '' }
    const locationId = market ? locationOfAddress(market, last, place, shop.locationId ?? '') : last.locationId
    // An empty string means no location while comparing, but the draft keeps null for that.
    change({ place, locationId: locationId || null })
  }
  // The text fields differ only in their key, so by default a change goes straight to the draft;
  // the place passes `changePlace` instead. The test for marking the text looks at the saved name:
  // it stays true while a new shop is being named, and the ref doesn't switch off halfway.
  const input = (
    field: 'name' | 'keeper' | 'place',
    label: string,
    onChange = (text: string) => change({ [field]: text }),
  ) => (
    <TextField
      label={label}
      ref={field === 'name' && shop.name === unnamedShop ? takeInHand : undefined}
      maxLength={longestShopName}
      value={draft[field]}
      onChange={onChange}
    />
  )
  // While a save runs, the fieldset locks every field inside it, so nothing can be typed that the
  // running save would miss. The image field reports through `setImageBusy` when it is at work.
  return (
    <Form
      id={id}
      // The browser can't point at a field in a folded section: the rules themselves say what is wrong.
      noValidate
      onSend={() => {
        // The button leaves with what was unsaved: the second half of a hasty press would copy or remove the shop.
        void onePress(save)
      }}
    >
      <fieldset disabled={isSaving} className="min-w-0">
        <FoldSection
          look="line"
          title="Name, keeper and picture"
          hint={[draft.name, draft.keeper].filter(Boolean).join(' · ')}
          defaultOpen={shop.name === unnamedShop}
        >
          {input('name', 'Shop name')}
          {input('keeper', 'Shopkeeper')}
          <LocationImageField
            label="Shop image"
            value={draft.image ?? undefined}
            onChange={(image) => change({ image: image ?? null })}
            onBusyChange={setImageBusy}
            disabled={isSaving}
          />
        </FoldSection>
        <FoldSection
          look="line"
          title="Where it is"
          hint={`${address || 'Campaignwide'}${isOffMaps ? ' · not on any map yet' : ''}`}
        >
          {input('place', 'Shop location', changePlace)}
          <ShopPlaceField
            hint="A shop assigned to a region, city or town is also available in its areas. Its address, stock and trading rules stay configured here."
            value={placeId}
            onChange={(id) => change({ locationId: id || null })}
          />
          {showsMaps && <MapRecordStrip reference={{ kind: 'shop', id: shop.id }} />}
        </FoldSection>
        <FoldSection look="line" title="Merchant purse and buy list" hint={purseText(shop)}>
          <MerchantPurseForm shop={shop} fields={draft} onChange={change} />
        </FoldSection>
        <FoldSection
          look="line"
          title="Black-market vendor rules"
          hint={draft.hidden ? 'Normally hidden.' : 'An ordinary shop.'}
        >
          <CheckboxRow label="Normally hidden black-market vendor" {...drafts.edit.tick('hidden')} />
          <NumberTextField label="Price premium multiplier" {...premiumRange} {...drafts.edit.field('premium')} />
          <MarkupPreview premium={draft.premium} />
          <p className="small hint">
            The multiplier applies to the existing shop asking price before the usual Charisma adjustment. The DM's live
            toggle controls visibility; closed vendors and location rules still apply.
          </p>
        </FoldSection>
      </fieldset>
    </Form>
  )
}

/**
 * Reads the saved shop and not the draft, unlike the hints of the other sections. An amount that
 * is typed but unsaved doesn't show here, while a switch does as soon as it is saved.
 */
function purseText(shop: Shop): string {
  // Comes first because an unlimited shop has no amount to format, and whether players see it has
  // no meaning there.
  if (!hasMerchantPurse(shop)) return 'Can always pay'
  return `${formatCopper(shop.merchantPurse)} · players ${shop.showPurse ? 'see it' : 'don’t see it'}`
}
