/*
 * Edits the size of one city or town, and what new shops there start with. The stored profile
 * becomes text fields through `fieldsOf`; on saving, `profileFrom` turns them into a profile, null
 * to clear the size, or a sentence that is shown instead of sending. Blank fields mean "as the
 * size says" or "not set" and leave no key in the profile. Unsaved input is reported to the
 * parent, which asks before closing.
 */
import { useEffect, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper, formatGoldDecimal } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { ownField } from '#model/base/own-field.ts'
import { optionLabel, rarityOptions, wealthOptions } from '#model/records/option-lists.ts'
import type { MarketLocation } from '#model/records/places/market-location.ts'
import type { SettlementProfile } from '#model/records/places/settlements.ts'
import type { ShopWealth } from '#model/records/shops/shop.ts'
import type { Rarity } from '#model/records/shops/stock-line.ts'
import { ladderTiers } from '#model/rules/settlements/settlement-ladders.ts'
import { tierMaxRarity, tierSaleLimit } from '#model/rules/settlements/settlement-limits.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { MoneyInput } from '#ui/money/money-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

interface SizeFields {
  /**
   * The id of a tier on the ladder, or empty for no size.
   */
  tier: string
  population: string
  /** Empty: from the size. */
  wealth: ShopWealth | ''
  /** In gold pieces, as typed. */
  purse: string
  refill: string
  /**
   * Empty: the limit of the size applies.
   */
  saleLimit: string
  maxRarity: Rarity | ''
}

/**
 * Without a profile the choices start out empty, which the selects show as their `none` option.
 */
const fieldsOf = (profile: SettlementProfile | null): SizeFields => ({
  tier: profile?.tier ?? '',
  population: profile?.population ?? '',
  wealth: profile?.wealth ?? '',
  purse: formatGoldDecimal(profile?.purse),
  refill: formatGoldDecimal(profile?.refill),
  saleLimit: formatGoldDecimal(profile?.saleLimit),
  maxRarity: profile?.maxRarity ?? '',
})

interface SettlementSizeFormProps {
  /** A city or town. */
  location: MarketLocation
  /** Whether what was typed would be lost. */
  onDirty: (isDirty: boolean) => void
}

/** How big a city or town is, and what new shops there start with. */
export function SettlementSizeForm({ location, onDirty }: SettlementSizeFormProps) {
  const settlements = useLedgerValue(({ journal }) => journal.settlements) ?? { places: {} }
  // Null means that no size is stored, and is sent as `before` in that case.
  const stored = ownField(settlements.places, location.id) ?? null
  // The location's id is part of the form's name, so each place has a draft of its own.
  const edit = useDraft({ form: `size/${location.id}`, subject: 'settlement size', stored: fieldsOf(stored) })
  const { draft: fields, isDirty } = edit
  const isSavable = isDirty && !edit.isClashing
  const { isBusy, error, notice, send } = useLocationCommand(
    `settlement-profile|${location.id}|${JSON.stringify(stored)}|${JSON.stringify(fields)}`,
  )
  const [fault, setFault] = useState('')
  // Tells the parent on mounting and whenever the state flips, so it can ask before the form is
  // closed.
  useEffect(() => onDirty(isDirty), [onDirty, isDirty])

  const tiers = ladderTiers(settlements)
  // Undefined without a size, or when the ladder has no tier of that id. The fields below are then
  // not rendered, as their hints need the tier's values.
  const tier = tiers.find(({ id }) => id === fields.tier)
  // Reads the amounts only now, so a half-typed one is not complained about. Null passes the
  // string check and is sent, which clears the size.
  const save = async () => {
    const profile = profileFrom(fields)
    setFault(typeof profile === 'string' ? profile : '')
    if (typeof profile === 'string') return
    const done = profile ? 'Settlement size saved.' : 'Settlement size cleared.'
    // A failed send keeps the draft, so the user can try again.
    if (await send({ kind: 'settlement-profile', locationId: location.id, before: stored, profile }, done))
      edit.settle()
  }
  // The three amounts share one control and differ only in the field they are bound to.
  const money = (name: 'purse' | 'refill' | 'saleLimit') => <MoneyInput {...edit.field(name)} />

  const title = `Size of ${location.name}`
  return (
    <Form aria-label={title} className="places-form" onSend={() => isSavable && save()}>
      <div>
        <h3 className="subheading">{title}</h3>
        <p className="small hint">
          Its areas share it. Players who can see this {location.kind} see its size and population; the new-shop
          defaults are yours.
        </p>
      </div>
      <fieldset disabled={isBusy} className="places-fields">
        <SelectField label="Size" none="No size set" options={tiers} {...edit.field('tier')} />
        {tier && (
          <>
            <TextField
              label="Population (optional, players see it)"
              maxLength={60}
              placeholder="about 2,000"
              {...edit.field('population')}
            />
            <SelectField
              label="New shops' wealth"
              none={`From the size (${optionLabel(wealthOptions, tier.wealth)})`}
              options={wealthOptions}
              {...edit.field('wealth')}
            />
            <FormField label="New shops' merchant purse, gp (blank: unlimited)">{money('purse')}</FormField>
            <FormField label="Refill on restock, gp (optional)">{money('refill')}</FormField>
            <FormField
              label={`Most a shop here pays for one item, gp (blank: ${formatCopper(tierSaleLimit(settlements, tier))} from the size${settlements.limits?.sale ? '' : '; the sale cap is off'})`}
            >
              {money('saleLimit')}
            </FormField>
            <SelectField
              label={`Rarest generated stock${settlements.limits?.rarityOff ? ' (the rarity cap is off)' : ''}`}
              none={`From the size (${optionLabel(rarityOptions, tierMaxRarity(settlements, tier))})`}
              options={rarityOptions}
              {...edit.field('maxRarity')}
            />
          </>
        )}
      </fieldset>
      <ErrorLine>{fault}</ErrorLine>
      <Button type="submit" variant="secondary" className="justify-self-start" disabled={isBusy || !isSavable}>
        {isBusy ? 'Saving…' : fields.tier ? 'Save size' : 'Clear size'}
      </Button>
      {stored?.purse !== undefined && (
        <p className="small hint">
          New shops here start with a {formatCopper(stored.purse)} purse
          {stored.refill !== undefined && `, refilled to ${formatCopper(stored.refill)}`}.
        </p>
      )}
      <DraftNotice of={edit} />
      <FormMessages error={error} notice={notice} />
    </Form>
  )
}

/** Null clears the size; a sentence tells what can't be read. */
function profileFrom(fields: SizeFields): SettlementProfile | null | string {
  const { tier, population, wealth, maxRarity } = fields
  // Comes first, so clearing a size works even if an amount that is no longer shown can't be read.
  // Everything else typed is dropped with it.
  if (!tier) return null
  // A blank text becomes undefined and a read one an object, which keeps "not set" apart from an
  // amount of zero.
  const [purse, refill, saleLimit] = [fields.purse, fields.refill, fields.saleLimit].map((text) =>
    text.trim() ? readMoney(text, 'gp') : undefined,
  )
  // Reports one fault at a time, in the order of the fields.
  const fault = purse?.fault ?? refill?.fault ?? saleLimit?.fault
  if (fault) return fault
  // A blank purse is unlimited, so there would be nothing to refill.
  if (refill && !purse) return 'Set a merchant purse before its refill.'
  if (saleLimit?.copper === 0) return 'The most paid for one item is at least 1 cp (0.01), or blank.'
  // Spreading an empty string or undefined adds no key, so only what was set is stored. "2.5",
  // "10" and a blank limit for a village give `{ tier: 'village', purse: 250, refill: 1000 }`. The
  // amounts are tested as objects, so a purse of 0 is kept as 0 and doesn't turn into an unlimited
  // one.
  return {
    tier,
    ...(population.trim() && { population: population.trim() }),
    ...(wealth && { wealth }),
    ...(purse && { purse: purse.copper }),
    ...(refill && { refill: refill.copper }),
    ...(saleLimit && { saleLimit: saleLimit.copper }),
    ...(maxRarity && { maxRarity }),
  }
}
