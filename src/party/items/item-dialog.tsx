/*
 * Shows one of four forms about an item in a dialog, picked by its id. Editing and the cover bring
 * their own saving; recharging and using up share `useItemForm`, which runs the action, closes on
 * success and shows a fault on refusal. The dialog is open for as long as it is drawn, so
 * `onClose` has to make the caller stop drawing it.
 */
import { useState } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { useAction } from '#shell/use-action.ts'
import { Form } from '#ui/controls/form.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { HoldingEditor } from './holding-editor.tsx'
import { IdentityCoverForm } from './identity-cover-form.tsx'
import { ItemFormFoot } from './item-form-foot.tsx'

export type ItemFormId = 'edit' | 'cover' | 'recharge' | 'use-up'

interface ItemDialogProps {
  form: ItemFormId
  /** The item as it is now. */
  holding: Holding
  onClose: () => void
}

/**
 * The last two are declared further down; function declarations are hoisted, so they can already
 * be named here. Each form takes just the item and `onClose`, which lets one element serve them
 * all.
 */
const forms = { edit: HoldingEditor, cover: IdentityCoverForm, recharge: RechargeForm, 'use-up': UseUpForm }

/**
 * The key is the item's id: another item gets a fresh form, while news about the same item leaves
 * what was typed in place.
 */
export function ItemDialog({ form, holding, onClose }: ItemDialogProps) {
  const Form = forms[form]
  return (
    <ThemedDialog open onOpenChange={onClose} title={titleOf(form, holding)}>
      <Form key={holding.id} holding={holding} onClose={onClose} />
    </ThemedDialog>
  )
}

/**
 * The cover form is what remains after the three tests, so a new form id needs a line of its own
 * or it gets the cover's title.
 */
function titleOf(form: ItemFormId, { name, unidentified }: Holding): string {
  if (form === 'edit') return name ? `Edit ${name}` : 'Edit item'
  if (form === 'recharge') return `Recharge ${name}`
  if (form === 'use-up') return `Use up ${name}`
  return unidentified ? `What players see: ${name}` : `Mark ${name} unidentified`
}

/** Sends a form about an item's uses: it closes once that worked, and else says so with another id. */
function useItemForm(onClose: () => void, refused: string) {
  const [fault, setFault] = useState('')
  const { isBusy: isSaving, whileBusy } = useAction()
  const { commandId, renew } = useCommandId()
  // The id is renewed only on refusal, so the next press goes out as a new command. The cover form
  // does the opposite and keeps its id after a failure.
  const send = async (action: (once: { commandId: string }) => Promise<boolean>) => {
    if (await whileBusy(() => action({ commandId }))) return onClose()
    renew()
    setFault(refused)
  }
  return { fault, setFault, isSaving, send }
}

/** Refills an item's charges. */
function RechargeForm({ holding, onClose }: { holding: Holding; onClose: () => void }) {
  // An item without uses reads as 0 of 0; submitting then stops at the “already has” fault and
  // sends nothing.
  const { name, quantity, uses = { current: 0, max: 0 } } = holding
  // Begins at the maximum, so submitting at once refills the item: 2 of 5 becomes 5 of 5. A lower
  // number is possible as well.
  const [next, setNext] = useState(uses.max)
  const { fault, setFault, isSaving, send } = useItemForm(onClose, 'Not recharged. Check the item and try again.')
  const { rechargeItem } = useLedgerActions()

  const submit = async () => {
    if (isSaving) return
    // Setting the number it already has would change nothing, so it is answered here without a
    // command.
    if (next === uses.current) return setFault(`${name} already has ${next} of ${uses.max} uses.`)
    await send((once) => rechargeItem(holding, next, once))
  }
  return (
    <Form className="grid gap-4" onChange={() => setFault('')} onSend={submit}>
      <p>
        Now {uses.current} of {uses.max} uses
        {quantity > 1 &&
          ` on the current item (${quantity === 2 ? 'the other is' : `the other ${quantity - 1} are`} full)`}
        .
      </p>
      <NumberField
        label="Uses left"
        hint={`0 to ${uses.max}. Activity records the change.`}
        data-autofocus
        max={uses.max}
        value={next}
        onChange={setNext}
      />
      <ItemFormFoot fault={fault} isSaving={isSaving} saveLabel="Recharge" onCancel={onClose} />
    </Form>
  )
}

/** Takes away several at once, such as the arrows of a fight. */
function UseUpForm({ holding, onClose }: { holding: Holding; onClose: () => void }) {
  const [units, setUnits] = useState(1)
  const { fault, setFault, isSaving, send } = useItemForm(onClose, 'Not used. Check the item and try again.')
  const { spendItemUse } = useLedgerActions()

  // A press during a send is ignored. `units` travels beside the command id, so the whole amount
  // is one command and not one for each unit.
  const submit = async () => {
    if (!isSaving) await send((once) => spendItemUse(holding, { ...once, units }))
  }
  return (
    <Form className="grid gap-4" onChange={() => setFault('')} onSend={submit}>
      <NumberField
        label="How many?"
        hint={`1 to ${holding.quantity}.`}
        data-autofocus
        min={1}
        max={holding.quantity}
        value={units}
        onChange={setUnits}
      />
      <ItemFormFoot fault={fault} isSaving={isSaving} saveLabel="Use up" onCancel={onClose} />
    </Form>
  )
}
