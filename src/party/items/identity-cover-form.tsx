/*
 * Keeps a draft of an item's cover and turns it into one of two ledger commands: one stores the
 * cover, the other lifts it. Submitting reads the draft, may ask about earlier Activity records
 * and then sends; identifying asks first and sends without reading the draft. Both end in `send`,
 * which closes the form on success and otherwise leaves it open with a fault. Whether the item
 * already has a cover decides the save label, the history question and whether Identify is
 * offered.
 */
import { useAction } from '#shell/use-action.ts'
import { Form } from '#ui/controls/form.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { weightRange } from './item-form.ts'
import { useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { MoneyInput } from '#ui/money/money-input.tsx'
import { type CoverForm, coverForm, readCoverForm } from './cover-form.ts'
import { notSaved } from './holding-editor.tsx'
import { ItemFormFoot } from './item-form-foot.tsx'

/**
 * The three excluded keys have controls of their own in the form, so a spec here can't draw one of
 * them a second time.
 */
interface TextFieldSpec {
  key: Exclude<keyof CoverForm, 'name' | 'description' | 'value'>
  label: string
  hint: string
  placeholder?: string
  maxLength?: number
}

const fields: readonly TextFieldSpec[] = [
  {
    key: 'category',
    label: 'Category players see (optional)',
    hint: 'Shops buy it by this category. Empty: “general”.',
    placeholder: 'general',
    maxLength: 80,
  },
  {
    key: 'requiresAttunement',
    label: 'Attunement players see (optional)',
    hint: "Such as Requires attunement. Empty: players can't attune it until it is identified.",
    maxLength: 200,
  },
]

/** What everybody but the DM believes an item to be, until the DM identifies it. */
export function IdentityCoverForm({ holding, onClose }: { holding: Holding; onClose: () => void }) {
  // No cover means that the item is still known to all: saving then marks it unidentified, while
  // with a cover saving only changes what is shown.
  const { id, name, unidentified: cover } = holding
  const edit = useDraft<CoverForm>({
    form: `item-cover/${id}`,
    subject: 'unidentified item',
    stored: coverForm(cover),
  })
  const { draft: form } = edit
  const [fault, setFault] = useState('')
  const { isBusy: isSaving, whileBusy } = useAction()
  // The text holds the item and every form value, so editing any field changes it. The reveal
  // below depends on the item alone, because nothing typed is part of that command.
  const save = useCommandId([id, ...Object.values(form)].join('|'))
  const reveal = useCommandId(`${id}|reveal`)
  const ledger = useLedgerValue((table) => table.ledger)
  const { itemIdentity } = useLedgerActions()

  // `id` is spread last, so the command id wins over one in `command`. The id is renewed only
  // after success: a failed send keeps it, and pressing again repeats the same attempt instead of
  // starting a second one.
  const send = async ({ commandId, renew }: typeof save, command: Parameters<typeof itemIdentity>[0]) => {
    if (await whileBusy(() => itemIdentity({ ...command, id: commandId }))) {
      renew()
      edit.settle()
      onClose()
    } else setFault(notSaved)
  }
  const submit = async () => {
    // A string is what is wrong with the form and is shown as the fault; anything else is the
    // cover to send.
    const unidentified = readCoverForm(form)
    if (typeof unidentified === 'string') return setFault(unidentified)
    // Records matter only when an item is first marked: with a cover the count is 0 and no
    // question comes. A ledger that isn't there yet counts as empty.
    const records = cover ? 0 : (ledger ?? []).filter((line) => tellsOf(line, id)).length
    // `isSaving` is tested first, so a second press during a send opens no question. Declining
    // leaves the draft and the form as they are.
    if (isSaving || (records > 0 && !(await confirmHistory(name, records)))) return
    await send(save, { kind: 'item-unidentify', holdingId: id, before: cover ?? null, unidentified })
  }
  // `before` is the stored cover, not the draft, so unsaved edits play no part in the reveal;
  // success settles them along with it.
  const identify = async () => {
    const body = `Everyone who can see it will see ${name}, its notes and its value. Activity logs the reveal once.`
    if (cover && (await askConfirm({ title: `Identify ${name}?`, body, confirmLabel: 'Identify' })))
      await send(reveal, { kind: 'item-identify', holdingId: id, before: cover })
  }
  return (
    <Form className="grid gap-4" onChange={() => setFault('')} onSend={submit}>
      <p className="small hint">
        Until you identify it, everyone else sees this name, description and value instead of the true item, in
        inventories, sheets, Activity, receipts and on the player display. It sells at this value; without one, nobody
        can sell it.
      </p>
      <TextField
        label="Name players see"
        data-autofocus
        {...edit.field('name')}
        maxLength={160}
        placeholder="Plain brass ring"
      />
      <LongTextField
        label="Description players see (optional)"
        rows={3}
        {...edit.field('description')}
        maxLength={4000}
      />
      <FormField label="Value players see (optional)" hint="Empty: players see “unknown value”.">
        <MoneyInput placeholder="25 gp" {...edit.field('value')} />
      </FormField>
      {fields.map(({ key, label, hint, ...rest }) => (
        <TextField key={key} label={label} hint={hint} {...rest} {...edit.field(key)} />
      ))}
      <FormField label="Weight players see (optional)" hint="Empty: the item's own weight, which the holder can feel.">
        <NumberText {...weightRange} {...edit.field('weight')} />
      </FormField>
      <ItemFormFoot
        edit={edit}
        fault={fault}
        isSaving={isSaving}
        saveLabel={cover ? 'Save' : 'Mark unidentified'}
        onCancel={onClose}
      >
        {cover && (
          <Button variant="secondary" disabled={isSaving} onClick={() => void identify()}>
            Identify
          </Button>
        )}
      </ItemFormFoot>
    </Form>
  )
}

/**
 * A part that the line lacks gives undefined, which never equals an id. One line counts once, even
 * if two of its parts name the item.
 */
function tellsOf({ award, loot, purchase, listingPurchase }: LedgerLine, holdingId: string): boolean {
  return [award?.holdingId, loot?.holdingId, purchase?.holding?.id, listingPurchase?.holding.id].includes(holdingId)
}

function confirmHistory(name: string, count: number): Promise<boolean> {
  return askConfirm({
    title: `Mark ${name} unidentified?`,
    body: `This item already has ${countOf(count, 'record')} in Activity (such as its award). Earlier records keep the name and value they recorded; players who could read them still can. Only what happens from now on uses what players see.`,
    confirmLabel: 'Mark unidentified',
  })
}
