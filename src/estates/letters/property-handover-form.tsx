/*
 * Records that a property passes to another purse, with the reason for it. The new owner is
 * component state and the reason is a text draft; the command joins both when the form is sent.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { PurseField } from '../operations/purse-field.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import './letters.css'

/** The DM gives a property with all that goes on there to somebody else. */
export function PropertyHandoverForm({ holding }: { holding: Holding }) {
  const { id: propertyId, purseId } = holding
  // The present owner is left out, so a property can't be handed to the purse it already belongs
  // to.
  const others = useLedgerValue((table) => pursesToChoose(table).filter(({ id }) => id !== purseId)) ?? []
  const [chosenId, setOwner] = useState('')
  // The property's id is part of the draft's name, which keeps the reasons for two properties
  // apart.
  const edit = useTextDraft({ form: `handover/${propertyId}`, subject: 'property handover' })
  // Worked out on each render instead of being stored, so it follows the list of purses. It is
  // empty when nobody comes of the choice.
  const toId = chosenOrOnly(others, chosenId)?.id ?? ''
  // Once the handover is recorded the choice is cleared, as the purse chosen is then the owner and
  // drops out of the list.
  return (
    <div className="work-wide handover">
      <PropertyCommandForm
        title="Record an operational property handover"
        look="columns"
        variant="secondary"
        command={() => ({ kind: 'estate-handover', propertyId, toId, reason: edit.text })}
        edit={edit}
        onRecorded={() => setOwner('')}
      >
        <PurseField label="New campaign owner" value={toId} purses={others} onChange={setOwner} />
        <LongTextField
          label="Handover terms / DM reason"
          hint="Players read it."
          required
          rows={2}
          maxLength={1000}
          value={edit.text}
          onChange={edit.write}
        />
        <p className="small hint work-wide">
          This keeps the parcel, deed, goods and financial obligations. The old owner’s stored goods transfer; other
          owners’ goods retain their ownership. Orders pause for review. Use ordinary Give only once operational
          obligations are resolved.
        </p>
      </PropertyCommandForm>
    </div>
  )
}
