/*
 * Renders the dialog in which a recipient is picked for the selected entries, and hands the ones
 * that can be given to its parent through onGive. The plan is worked out again on each render from
 * the selection and the current recipient, so the summary, the count on the button and what is
 * handed over agree. No command is sent from here. Without recipients, the roster's error or a
 * plain sentence takes the place of the form.
 */
import { useState } from 'react'
import type { Holding } from '#model/records/items/holding.ts'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { type Recipient, useGiveRecipients } from '../../give-recipients.ts'
import { planBulk } from './bulk-run.ts'
import { bulkSummary } from './confirm-bulk.ts'
import { countOfEntries } from './run-bulk-action.ts'

interface BulkGiveDialogProps {
  holdings: readonly Holding[]
  /** What the list shows. */
  shown: readonly Holding[]
  onClose: () => void
  onGive: (holdings: readonly Holding[], to: Recipient) => void
}

/** Asks who gets what was selected. */
export function BulkGiveDialog({ holdings, shown, onClose, onGive }: BulkGiveDialogProps) {
  const { recipients, rosterError } = useGiveRecipients()
  const [chosenId, setChosenId] = useState('')
  const to = chosenOrOnly(recipients, chosenId)
  // Until there is a recipient, toId is undefined and matches no purse. Once Ben is chosen,
  // entries that Ben already holds move from ok to skipped.
  const plan = planBulk('give', holdings, { toId: to?.id })
  return (
    <ThemedDialog open onOpenChange={onClose} title="Give selected items">
      {recipients.length > 0 ? (
        <Form
          className="grid gap-3"
          onSend={() => {
            if (!to) return
            // The plan of this render is still at hand after closing. Only plan.ok is passed on,
            // so skipped entries don't get into the run.
            onClose()
            onGive(plan.ok, to)
          }}
        >
          <SelectField
            label="Give to"
            required
            aria-label="Give selected items to"
            data-autofocus
            options={recipients}
            value={to?.id}
            onChange={setChosenId}
          />
          <p className="small hint whitespace-pre-line">
            {bulkSummary(plan, 'The whole quantity of each entry moves. The party chat shows each transfer.', shown)}
          </p>
          <DialogFoot>
            <Button type="submit" disabled={plan.ok.length === 0}>
              Give {countOfEntries(plan.ok.length)}
            </Button>
          </DialogFoot>
        </Form>
      ) : (
        <>{rosterError ? <ErrorLine>{rosterError}</ErrorLine> : <p>There is no one else to give to.</p>}</>
      )}
    </ThemedDialog>
  )
}
