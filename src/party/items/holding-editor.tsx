import { type SubmitEvent, useState } from 'react'
import { toast } from 'sonner'
import { useLedgerActions } from '#ledger/use-ledger.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { maxItemUses } from '#model/records/items/item-uses.ts'
import { toldAttunement } from '#model/rules/items/told-holding.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { useInventoryCategory } from '../inventory/use-inventory-category.ts'
import { type ItemForm, itemForm, readItemForm } from './item-form.ts'
import { ItemFormFoot } from './item-form-foot.tsx'

export const notSaved = 'Not saved. Your changes are still here.'

interface ItemFormProps {
  holding: Holding
  onClose: () => void
}

/** What an item is called and can do. How many there are and what they cost changes in ways that leave a receipt. */
export function HoldingEditor({ holding, onClose }: ItemFormProps) {
  /** The item as it was when the form opened: only what is edited here will change. */
  const [shown] = useState(holding)
  const { categoryOf } = useInventoryCategory()
  const [form, setForm] = useState(() => itemForm(holding, categoryOf(holding)))
  const [fault, setFault] = useState('')
  const [isSaving, setSaving] = useState(false)
  const { updateHolding } = useLedgerActions()
  const change = (part: Partial<ItemForm>) => setForm((last) => ({ ...last, ...part }))

  const submit = async (event: SubmitEvent) => {
    event.preventDefault()
    if (isSaving) return
    const edited = readItemForm(shown, form)
    if (typeof edited === 'string') return setFault(edited)
    setSaving(true)
    if (await updateHolding(edited, shown)) {
      toast.success(`Saved ${edited.name}.`)
      onClose()
    } else setFault(notSaved)
    setSaving(false)
  }
  return (
    <form className="grid gap-4" onSubmit={(event) => void submit(event)}>
      <FormField label="Name">
        <TextInput
          value={form.name}
          maxLength={200}
          onChange={({ currentTarget }) => change({ name: currentTarget.value })}
        />
      </FormField>
      <FormField label="Inventory category" hint="Groups and filters use it.">
        <TextInput
          value={form.category}
          maxLength={80}
          onChange={({ currentTarget }) => change({ category: currentTarget.value })}
        />
      </FormField>
      <FormField label="Notes & source">
        <TextArea
          rows={3}
          value={form.notes}
          onChange={({ currentTarget }) => change({ notes: currentTarget.value })}
        />
      </FormField>
      {shown.kind === 'item' && <AttunementFields shown={shown} form={form} change={change} />}
      {shown.kind === 'item' && <UsesFields shown={shown} form={form} change={change} />}
      <p className="small hint">
        Quantity and value change through Give, Sell, the treasure pool or the character sheet, so every change has a
        receipt.
      </p>
      <ItemFormFoot fault={fault} isSaving={isSaving} saveLabel="Save" onCancel={onClose} />
    </form>
  )
}

interface FieldsProps {
  shown: Holding
  form: ItemForm
  change: (part: Partial<ItemForm>) => void
}

function AttunementFields({ shown, form, change }: FieldsProps) {
  if (shown.attuned)
    return (
      <p className="small">
        {toldAttunement(shown)}. Its character is attuned to it; end the attunement (⋯ menu) before changing this.
      </p>
    )
  return (
    <div className="grid gap-3">
      <SwitchRow
        label="Requires attunement"
        hint="Its character can then attune to it (3 items each unless you change the limit)."
        checked={form.needsAttunement}
        onChange={(needsAttunement) => change({ needsAttunement })}
      />
      {form.needsAttunement && (
        <FormField label="Attunement requirement" hint="For example: Requires attunement: by a wizard.">
          <TextInput
            value={form.requirement}
            maxLength={200}
            onChange={({ currentTarget }) => change({ requirement: currentTarget.value })}
          />
        </FormField>
      )}
    </div>
  )
}

function UsesFields({ shown: { uses }, form, change }: FieldsProps) {
  return (
    <fieldset className="grid gap-3">
      <legend className="caps mb-2">Charges or uses</legend>
      <SwitchRow
        label="Track uses"
        hint="For wands, potions, scrolls and kits: Use spends one, Recharge refills."
        checked={form.tracksUses}
        onChange={(tracksUses) => change({ tracksUses })}
      />
      {form.tracksUses && (
        <>
          <FormField label="Maximum uses" hint={`Whole number, 1 to ${maxItemUses}, for each item.`}>
            <TextInput
              inputMode="numeric"
              value={form.max}
              onChange={({ currentTarget }) => change({ max: currentTarget.value })}
            />
          </FormField>
          {uses ? (
            <p className="small">
              Uses left: {uses.current} of {uses.max}. Change them with Recharge, so the change has a receipt.
            </p>
          ) : (
            <FormField label="Uses left now" hint="Leave empty to start full.">
              <TextInput
                inputMode="numeric"
                value={form.left}
                onChange={({ currentTarget }) => change({ left: currentTarget.value })}
              />
            </FormField>
          )}
          <div className="grid gap-1">
            <p className="label">When the last use is spent</p>
            <SegmentedControl
              label="When the last use is spent"
              value={form.whenEmpty}
              onChange={(whenEmpty) => change({ whenEmpty })}
              options={[
                { value: 'remove', label: 'Remove the item' },
                { value: 'keep', label: 'Keep it at 0' },
              ]}
            />
            <p className="small hint">
              {form.whenEmpty === 'remove'
                ? 'A consumable: the last use removes it (one of a stack; the next starts full).'
                : 'Rechargeable: it stays at 0 uses until you recharge it.'}
            </p>
          </div>
        </>
      )}
    </fieldset>
  )
}
