/*
 * Edits the descriptive parts of one holding in a draft and stores them through updateHolding.
 * useDraft supplies the fields, sending passes the draft to readItemForm, and only a successful
 * save settles the draft and closes the editor. A faulty form or a failed save leaves it open with
 * a message at its foot, which the next change clears.
 */
import { useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useAction } from '#shell/use-action.ts'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { useInventoryCategory } from '../inventory/use-inventory-category.ts'
import { ItemDetailsFields } from './item-details-fields.tsx'
import { type ItemForm, itemForm, readItemForm, weightRange } from './item-form.ts'
import { ItemFormFoot } from './item-form-foot.tsx'

export const notSaved = 'Not saved. Your changes are still here.'

interface ItemFormProps {
  holding: Holding
  onClose: () => void
}

/** What an item is called and can do. How many there are and what they cost changes in ways that leave a receipt. */
export function HoldingEditor({ holding, onClose }: ItemFormProps) {
  const { categoryOf } = useInventoryCategory()
  // The id in the key gives each holding a draft of its own. The category handed to itemForm comes
  // from categoryOf, so it is a derived one when the holding has none itself.
  const edit = useDraft<ItemForm>({
    form: `item/${holding.id}`,
    subject: 'item',
    stored: itemForm(holding, categoryOf(holding)),
  })
  const { draft: form } = edit
  const [fault, setFault] = useState('')
  const { isBusy: isSaving, whileBusy } = useAction()
  const { updateHolding } = useLedgerActions()

  const submit = async () => {
    // A second send during a save is ignored, and so is a send while the draft clashes.
    if (isSaving || edit.isClashing) return
    const edited = readItemForm(holding, form)
    // A string is the message about a faulty form, anything else the edited holding.
    if (typeof edited === 'string') return setFault(edited)
    // The holding as it was goes along with the edited one. The draft is settled only after
    // success, because it must outlast a failed save for the words of notSaved to hold.
    if (await whileBusy(() => updateHolding(edited, holding))) {
      edit.settle()
      toast.success(`Saved ${edited.name}.`)
      onClose()
    } else setFault(notSaved)
  }
  return (
    <Form className="grid gap-4" onChange={() => setFault('')} onSend={submit}>
      <TextField label="Name" {...edit.field('name')} maxLength={200} />
      <TextField
        label="Inventory category"
        hint="Groups and filters use it."
        {...edit.field('category')}
        maxLength={80}
      />
      <LongTextField
        label="Notes & source"
        hint="Players read them, unless the item is unidentified."
        rows={3}
        {...edit.field('notes')}
      />
      {holding.kind === 'item' && (
        <FormField label="Weight" hint="Of one, in pounds. Ships and stores with limited room ask for it.">
          <NumberText {...weightRange} {...edit.field('weight')} />
        </FormField>
      )}
      {holding.kind === 'item' && (
        <ItemDetailsFields identification={false} itemName={form.name} held={holding} {...edit.field('details')} />
      )}
      <p className="small hint">
        Quantity and value change through Give, Sell, the treasure pool or the character sheet, so every change has a
        receipt.
      </p>
      <ItemFormFoot edit={edit} fault={fault} isSaving={isSaving} saveLabel="Save" onCancel={onClose} />
    </Form>
  )
}
