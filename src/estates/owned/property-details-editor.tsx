import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { DeedSeal } from '../deed-seal.tsx'
import { useStoredDraft } from '../use-stored-draft.ts'

/** On the folded deed, its owner names the property and writes about it. */
export function PropertyDetailsEditor({ holding }: { holding: Holding }) {
  const { id, name, notes, quantity, unitCopper, deed } = holding
  const stored = { name, notes }
  const draft = useStoredDraft(stored, stored)
  const form = useCommandForm({ done: 'Property details saved.', failed: 'Could not save property.' })
  const { joined, viewOnly } = useRoomLink()
  const { role } = useSeat()
  const isResting = joined && viewOnly === true && role === 'player'
  useDraftGuard(draft.isDirty, 'property')

  const reload = async () => {
    if (await draft.reload('Discard unsaved property description changes?', 'Current details reload.')) form.hush()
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
      <form
        aria-label={`Details of ${name}`}
        onSubmit={(event) => {
          event.preventDefault()
          if (!draft.isStale)
            void form.send(
              () => ({ kind: 'property-details', holdingId: id, before: draft.source, ...draft.draft }),
              draft.release,
            )
        }}
      >
        {isResting && (
          <p role="status" className="small">
            This room is view-only until the DM resumes play. Your draft is kept in this view.
          </p>
        )}
        <fieldset disabled={isResting || form.isBusy} className="grid gap-3">
          <FormField label="Property name">
            <TextInput
              required
              maxLength={160}
              value={draft.draft.name}
              onChange={({ currentTarget }) => draft.change({ name: currentTarget.value })}
            />
          </FormField>
          <FormField label="Description & notes">
            <TextArea
              maxLength={4000}
              value={draft.draft.notes}
              onChange={({ currentTarget }) => draft.change({ notes: currentTarget.value })}
            />
          </FormField>
        </fieldset>
        {draft.isStale && (
          <p role="status" className="small">
            Stored details changed. Your draft is retained. Reload to compare before saving.
          </p>
        )}
        <FormMessages error={form.error} notice={form.notice} />
        <div className="owned-acts">
          <Button
            type="submit"
            variant={draft.isDirty ? 'primary' : 'secondary'}
            disabled={form.isBusy || !draft.isDirty || isResting || draft.isStale}
          >
            Save property details
          </Button>
          <Button variant="ghost" disabled={form.isBusy} onClick={() => void reload()}>
            Reload details
          </Button>
        </div>
      </form>
    </Disclosure>
  )
}
