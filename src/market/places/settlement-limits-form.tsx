/*
 * Edits the cap on what shops pay for one item and the rarest stock generated for new shops, tier
 * by tier. `fieldsOf` turns the stored limits into a full set of fields, filling gaps from the
 * ladder, and `limitsFrom` goes the other way, keeping only what differs or returning a sentence
 * about an unreadable amount. That result decides whether saving is possible and is what gets
 * sent.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { sameCanonical } from '#model/base/canonical-json.ts'
import { formatGoldDecimal } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { ownField } from '#model/base/own-field.ts'
import { type Option, rarityOptions } from '#model/records/option-lists.ts'
import type { SettlementLimits } from '#model/records/places/settlements.ts'
import type { Rarity } from '#model/records/shops/stock-line.ts'
import { ladderTiers, type SettlementTier } from '#model/rules/settlements/settlement-ladders.ts'
import { settlementLimits } from '#model/rules/settlements/settlement-limits.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useLocationCommand } from '#shell/use-location-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { MoneyField } from '#ui/money/money-input.tsx'

/**
 * `satisfies` checks the values against the sale policies and still keeps their literal types.
 */
const salePolicyOptions = [
  { value: 'off', label: 'Off: shops pay whatever an item is worth' },
  { value: 'refuse', label: "Refuse: a shop won't buy an item above the limit" },
  { value: 'pay-limit', label: 'Pay the limit: a shop pays the limit for that item' },
] as const satisfies readonly Option<SettlementLimits['sale']>[]

interface LimitsFields {
  sale: SettlementLimits['sale']
  /**
   * Whether new shops' generated stock is capped at all; `maxRarity` says where, by tier id.
   */
  rarity: boolean
  /** By tier, in gold pieces as typed. */
  saleLimits: Record<string, string>
  maxRarity: Record<string, Rarity>
}

/** What shops pay at most for one item, and how rare new shops' goods are, by the size of their town. */
export function SettlementLimitsForm() {
  const stored = useLedgerValue(({ journal }) => settlementLimits(journal.settlements ?? {}))
  // The tiers carry the names and suggested values, so the fields need them as much as the stored
  // limits.
  const tiers = useLedgerValue(({ journal }) => ladderTiers(journal.settlements ?? {}))
  return stored && tiers ? <LimitsFields stored={stored} tiers={tiers} /> : null
}

function LimitsFields({ stored, tiers }: { stored: SettlementLimits; tiers: readonly SettlementTier[] }) {
  // The draft has one entry per tier of the current ladder. Another ladder needs a fresh mount,
  // which `PlaceForms` brings about through the key.
  const edit = useDraft({ form: 'settlement-limits', subject: 'settlement limits', stored: fieldsOf(stored, tiers) })
  const { draft: fields, change: set } = edit
  // Worked out on every render, and a string while some amount can't be accepted.
  const after = limitsFrom(fields, tiers)
  // Set only on saving, so no complaint appears while an amount is half typed.
  const [fault, setFault] = useState('')
  // A sentence never equals the stored limits, so the button stays enabled for bad input and
  // pressing it shows what is wrong.
  const isSavable = !sameCanonical(stored, after) && !edit.isClashing
  const { isBusy, error, notice, send } = useLocationCommand(
    `settlement-limits|${JSON.stringify(stored)}|${JSON.stringify(after)}`,
  )
  const save = async () => {
    // Also clears the sentence of an earlier attempt once the amounts can be read.
    setFault(typeof after === 'string' ? after : '')
    if (typeof after === 'string') return
    // Past the check above `after` can only be limits. A failed send leaves the draft as it is.
    if (await send({ kind: 'settlement-limits', before: stored, after }, 'Settlement limits saved.')) edit.settle()
  }
  return (
    <Form aria-label="Settlement limits" className="places-form" onSend={() => isSavable && save()}>
      <p className="small hint">
        Shops in a place with a size can cap what they pay for one item, and new shops' generated stock can stop at a
        rarity. Stock you add by hand is never limited; shops already open keep their stock.
      </p>
      <fieldset disabled={isBusy} className="grid gap-3">
        <SelectField label="Per-item sale cap" options={salePolicyOptions} {...edit.field('sale')} />
        <CheckboxRow label="Cap new shops' generated stock by the place's size" {...edit.tick('rarity')} />
        {tiers.map(({ id, name, saleLimit }) => (
          <fieldset key={id} className="places-tier">
            <legend>{name}</legend>
            <MoneyField
              label="Most paid for one item, gp"
              placeholder={formatGoldDecimal(saleLimit)}
              value={fields.saleLimits[id] ?? ''}
              onChange={(text) => set({ saleLimits: { ...fields.saleLimits, [id]: text } })}
            />
            <SelectField
              label="Rarest generated stock"
              options={rarityOptions}
              value={fields.maxRarity[id]}
              onChange={(value) => set({ maxRarity: { ...fields.maxRarity, [id]: value } })}
            />
          </fieldset>
        ))}
        <p className="small hint">
          Suggested limits are Pathfinder's base values. Players selling to a capped shop see its limit in Why this
          payout?; places without a size, and campaignwide shops, have no cap.
        </p>
      </fieldset>
      <ErrorLine>{fault}</ErrorLine>
      <Button type="submit" variant="secondary" className="justify-self-start" disabled={isBusy || !isSavable}>
        {isBusy ? 'Saving…' : 'Save limits'}
      </Button>
      <DraftNotice of={edit} />
      <FormMessages error={error} notice={notice} />
    </Form>
  )
}

function fieldsOf(
  { sale, rarity, saleLimits, maxRarity }: SettlementLimits,
  tiers: readonly SettlementTier[],
): LimitsFields {
  // The comma in `<Value,>` keeps the type parameter from being read as a JSX tag.
  const byTier = <Value,>(value: (tier: SettlementTier) => Value) =>
    Object.fromEntries(tiers.map((tier) => [tier.id, value(tier)]))
  // Each tier gets its stored value or else the ladder's: with 700 cp stored for a thorp its field
  // shows 7 gp, and the other tiers show their suggested limits.
  return {
    sale,
    rarity,
    saleLimits: byTier((tier) => formatGoldDecimal(ownField(saleLimits, tier.id) ?? tier.saleLimit)),
    maxRarity: byTier((tier) => ownField(maxRarity, tier.id) ?? tier.maxRarity),
  }
}

/** Only what differs from the ladder; or a sentence that tells what can't be read. */
function limitsFrom(fields: LimitsFields, tiers: readonly SettlementTier[]): SettlementLimits | string {
  const { sale, rarity } = fields
  // Starts empty and is filled from `tiers` alone, so the result has no entries for tiers of
  // another ladder.
  const limits: SettlementLimits = { sale, rarity, saleLimits: {}, maxRarity: {} }
  // Stops at the first tier with a fault, so one sentence is shown at a time.
  for (const tier of tiers) {
    const typed = fields.saleLimits[tier.id] ?? ''
    // A blank field counts as the ladder's limit. The default also fills in when reading fails,
    // which is why `fault` is checked before `copper` is used.
    const { copper = tier.saleLimit, fault } = typed.trim() ? readMoney(typed, 'gp') : {}
    if (fault) return `${tier.name}: ${fault}`
    // Zero is refused, not taken as "no limit".
    if (copper === 0) return `${tier.name}: the limit is at least 1 cp (0.01).`
    // With 50 gp as the ladder's limit, "50.00" reads as 5000 cp and is left out, while "7" is
    // kept as 700. Tiers left out follow the ladder.
    if (copper !== tier.saleLimit) limits.saleLimits[tier.id] = copper
    const rarest = fields.maxRarity[tier.id]
    if (rarest && rarest !== tier.maxRarity) limits.maxRarity[tier.id] = rarest
  }
  return limits
}
