/*
 * Edits the campaign's trade settings and saves them as one `trade-settings` command with a
 * reason. All settings share a single draft that starts from the stored ones, and the numeric
 * fields are drawn from the two tables below. On sending, the whole draft passes the settings
 * schema, so a fault in one field holds back the others too.
 */
import { useState } from 'react'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import { hardshipTypes, type TradeEconomySettings } from '#model/records/trade/trade-economy-settings.ts'
import { tradeEconomySettingsSchema } from '#model/records/trade/trade-economy-settings.ts'
import { parseOrRefuse } from '#model/base/refusal.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { ReasonField } from './economy-fields.tsx'
import './workshop.css'

/**
 * Setting, label and upper limit of each field. The buyback share is in basis points, unlike the
 * percentages above it: 10,000 is the full price and 2,500 a quarter of it. `as const` keeps the
 * names as literal types, which lets `edit.field` check them against the settings.
 */
const percents = [
  ['volatility', 'Seasonal volatility (%)', 100],
  ['hardshipChance', 'Hardship chance (%)', 100],
  ['feedback', 'Transaction influence (%)', 100],
  ['bidRateBps', 'Buyback share (basis points)', 10_000],
] as const

/**
 * Kept apart from the percentages because these are factors, limited to 0.05 up to 10 in steps of
 * 0.05. A maximum of 1.5 stands for one and a half times the base price.
 */
const multipliers = [
  ['minMultiplier', 'Minimum price multiplier'],
  ['maxMultiplier', 'Maximum price multiplier'],
] as const

/** Whether the campaign trades, and how its prices turn with the seasons. */
export function EconomyRulesForm({ economy: { settings: stored } }: { economy: TradeEconomy }) {
  // No blank is given, since the economy always carries settings to start from.
  const edit = useDraft<TradeEconomySettings>({ form: 'economy-rules', subject: 'economy rules', stored })
  const { draft, base, change } = edit
  // Outside the draft, so it starts from this text whenever the form is mounted, and a change to
  // it alone doesn't alter the settings.
  const [reason, setReason] = useState('DM economy configuration')
  return (
    <WorldActionForm
      label="Save economy rules"
      edit={edit}
      submit={() => {
        // Checks the fields together and yields the typed settings that go into the command; the
        // limits on the inputs guide the user but don't replace this.
        const settings = parseOrRefuse(tradeEconomySettingsSchema, draft)
        // `before` holds the settings that the draft started from, which tells the ledger what the
        // user was looking at when changing them.
        return { kind: 'trade-settings', before: base, settings, reason }
      }}
    >
      <CheckboxRow label="Enable campaign trade economy" {...edit.tick('enabled')} />
      <SelectField
        label="Market mode"
        hint="Classic retains the DM's stock, indices and prices. Automatic proposes seasonal values using the campaign's existing economic settings. Every proposal requires DM approval."
        options={{
          classic: 'Classic Mode · full DM control',
          automatic: 'Automatic Mode · seasonal supply & demand',
        }}
        {...edit.field('mode')}
      />
      <div className="workshop-fields">
        {percents.map(([field, label, max]) => (
          <NumberField key={field} label={label} max={max} {...edit.field(field)} />
        ))}
        {multipliers.map(([field, label]) => (
          <NumberField key={field} label={label} min={0.05} max={10} step={0.05} {...edit.field(field)} />
        ))}
      </div>
      <p className="small hint">
        Price bounds apply relative to the existing realm-adjusted base price. Winter adds 10 chance points; each
        war/plague level adds 5. Values are editable campaign rules.
      </p>
      <div className="flex flex-wrap gap-x-6">
        {/* Chance picks by their order, which is the one they were ticked in. */}
        <TickRows
          rows={hardshipTypes.map((type) => ({ id: type, name: `Allow automatic ${type} hardship` }))}
          ticked={draft.hardshipTypes}
          onTick={(ticked) => change({ hardshipTypes: ticked })}
        />
      </div>
      <ReasonField label="Reason for economy change" value={reason} onChange={setReason} />
    </WorldActionForm>
  )
}
