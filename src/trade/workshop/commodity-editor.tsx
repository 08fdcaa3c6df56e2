/*
 * Edits the definition of one good, or starts a new one, and saves it as a `trade-commodity`
 * command. The fields write to a draft kept under the good's id, and the draft passes the
 * commodity schema before it becomes a command. The reason travels with the command but lives
 * outside the draft. A good may be linked to a property material, and choosing the link also sets
 * the unit, so the two fields are not independent.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { parseOrRefuse } from '#model/base/refusal.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { type Commodity, commoditySchema } from '#model/records/trade/commodity.ts'
import { marketCategories } from '#model/records/trade/market-category.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { ReasonField } from './economy-fields.tsx'
import './workshop.css'

/**
 * A function, so each new draft starts from an object of its own. The key and the name are left
 * empty for the user; the other values can be saved as they stand, a base price of 100 copper for
 * one bundle among them.
 */
const newCommodity = (): Commodity => ({
  id: '',
  name: '',
  unit: 'bundle',
  category: 'general',
  baseCopper: 100,
  weight: 1,
  active: true,
  description: '',
})

interface CommodityEditorProps {
  /** None for a new one. */
  current?: Commodity | undefined
  /**
   * Gets the key in the draft, which for a new good is the one the user typed.
   */
  onSaved: (id: string) => void
}

/** What a good is, wherever it is traded. */
export function CommodityEditor({ current, onSaved }: CommodityEditorProps) {
  // Without a ledger value the list is empty, and the select offers nothing but the choice of no
  // link.
  const materials = useLedgerValue(({ journal }) => readPropertyOperations(journal.propertyOperations).materials) ?? []
  // Goods not yet saved share the draft `commodity/new`, so an unfinished one is found again when
  // the editor is opened for another new good.
  const edit = useDraft({
    form: `commodity/${current?.id ?? 'new'}`,
    subject: 'commodity',
    stored: current,
    blank: newCommodity,
  })
  const { draft, base, change } = edit
  const [reason, setReason] = useState('DM commodity definition')
  // The select needs a string, whereas a good without a link has no key at all.
  const { materialKey = '' } = draft
  return (
    <WorldActionForm
      label="Save commodity"
      edit={edit}
      submit={() => {
        // The draft may be half filled while the user types; the schema is applied at this point,
        // when it is sent.
        const commodity = parseOrRefuse(commoditySchema, draft)
        // `before` is the version that the draft started from, not the newest one in `current`. A
        // new good has none and sends `null`. The key field is disabled for an existing good, so
        // both versions carry the same id.
        return { kind: 'trade-commodity', before: current ? base : null, commodity, reason }
      }}
      onDone={() => onSaved(draft.id)}
    >
      <div className="workshop-fields">
        <TextField
          required
          label="Commodity key"
          maxLength={80}
          pattern="[a-z0-9][a-z0-9._\-]{0,79}"
          title="Small letters, digits, dots, hyphens and underscores, with a letter or digit first"
          disabled={current !== undefined}
          {...edit.field('id')}
        />
        <TextField required label="Commodity name" maxLength={160} {...edit.field('name')} />
        <TextField required label="Unit of trade" maxLength={160} {...edit.field('unit')} />
        <SelectField label="Commodity category" options={marketCategories} {...edit.field('category')} />
        <CoinAmountField label="Base price per unit (cp)" min={1} {...edit.field('baseCopper')} />
        <NumberField label="Weight per unit" max={9999} step={0.01} {...edit.field('weight')} />
        <SelectField
          label="Property material"
          none="No construction material link"
          options={materials.map(({ key, name, unit }) => ({ value: key, label: `${name} · ${unit}` }))}
          value={materialKey}
          onChange={(value) => {
            // Nothing is found for the choice of no link, which then clears the key.
            const material = materials.find(({ key }) => key === value)
            // A linked good has to be counted in its material's unit: choosing a material measured
            // in `plank` turns `bundle` into `plank`. Removing the link leaves the unit alone,
            // because spreading `undefined` adds no field.
            change({ materialKey: material?.key, ...(material && { unit: material.unit }) })
          }}
        />
      </div>
      <p className="small hint">
        Keys and units identify goods, regardless of their names. Traded units stay fixed. Reviewed material links let
        produced goods and purchased supplies use existing property recipes.
      </p>
      <LongTextField rows={3} maxLength={4000} label="Commodity description" {...edit.field('description')} />
      <CheckboxRow label="Commodity active" {...edit.tick('active')} />
      <ReasonField label="Reason for commodity change" value={reason} onChange={setReason} />
    </WorldActionForm>
  )
}
