/*
 * Lets somebody rewrite a property's name and notes inside a fold that shows its quantity and
 * value. useDraft holds the unsaved text and the version it started from; useCommandForm sends it
 * and reports how that went. Both versions go out in one command, and the draft is settled through
 * the callback handed along with it. A clash between the draft and the stored details blocks
 * sending, while reloading stays possible.
 */
import { useRoomLink } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Form } from '#ui/controls/form.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { DeedSeal } from '../deed-seal.tsx'

/** On the folded deed, its owner names the property and writes about it. */
export function PropertyDetailsEditor({ holding }: { holding: Holding }) {
  const { id, name, notes, quantity, unitCopper, deed } = holding
  // The form key carries the holding's id, so drafts of two properties stay apart. Only name and
  // notes are drafted; quantity, value and deed are read straight from the holding.
  const edit = useDraft({ form: `property/${id}`, subject: 'property', stored: { name, notes } })
  const { draft } = edit
  const form = useCommandForm({ done: 'Property details saved.', failed: 'Could not save property.' })
  // Compared with true, so that a room link that doesn't say counts as writable. In a view-only
  // room the fields and the save button are disabled, but reloading isn't.
  const isResting = useRoomLink().viewOnly === true

  // Messages of an earlier save are hushed only once the reload reports that it went ahead; if it
  // was declined, they stay.
  const reload = async () => {
    if (await edit.reload('Discard unsaved property description changes?', 'Current details reload.')) form.hush()
  }
  return (
    <Disclosure
      data-tone="paper"
      className="deed-slip"
      summary={
        <span className="deed-slip-head">
          <DeedSeal small isOpen={!deed} />
          <span>
            <span className="caps" role="heading" aria-level={4}>
              {name}
            </span>
            <span className="small hint">
              Quantity {quantity} · Value each {formatCopper(unitCopper)}
            </span>
          </span>
        </span>
      }
    >
      <Form
        aria-label={`Details of ${name}`}
        onSend={() =>
          !edit.isClashing &&
          form.send(
            () => ({ kind: 'property-details', holdingId: id, before: edit.base, ...draft }),
            () => edit.settle(),
          )
        }
      >
        {isResting && (
          <p role="status" className="small">
            This room is view-only until the DM resumes play. Your draft is kept in this view.
          </p>
        )}
        <fieldset disabled={isResting || form.isBusy} className="grid gap-3">
          <TextField label="Property name" required maxLength={160} {...edit.field('name')} />
          <LongTextField
            label="Description & notes"
            hint="Whoever may use the property reads them, and so does its next owner."
            maxLength={4000}
            {...edit.field('notes')}
          />
        </fieldset>
        <DraftNotice of={edit} />
        <FormMessages error={form.error} notice={form.notice} />
        <div className="owned-acts">
          <Button
            type="submit"
            variant={edit.isDirty ? 'primary' : 'secondary'}
            disabled={form.isBusy || !edit.isDirty || isResting || edit.isClashing}
          >
            Save property details
          </Button>
          <Button variant="ghost" disabled={form.isBusy} onClick={() => void reload()}>
            Reload details
          </Button>
        </div>
      </Form>
    </Disclosure>
  )
}
