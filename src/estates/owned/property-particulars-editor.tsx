/*
 * Edits a property's location and descriptive particulars as a draft and sends them as one
 * command. The stored values are turned into draft form for the fieldset and back again on saving,
 * so the two conversions from the particulars draft have to match. The fieldset hands its changes
 * to `change` and reports image work through its busy callback, which holds saving until that
 * ends. Finance readiness can lock the form as well.
 */
import { useState } from 'react'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { draftFromParticulars, particularsFromDraft } from '../particulars/particulars-draft.ts'
import { Form } from '#ui/controls/form.tsx'
import { PropertyParticularsFieldset } from '../particulars/particulars-fieldset.tsx'

interface PropertyParticularsEditorProps {
  holding: Holding
  market: MarketState
}

/** The DM says where an owned property lies and what it is like. */
export function PropertyParticularsEditor({ holding, market }: PropertyParticularsEditorProps) {
  // Absent values become null here, so `before` names them explicitly.
  const { id, name, locationId = null, property = null } = holding
  // The draft holds a missing location as a string rather than null, and `save` turns it back into
  // null.
  const edit = useDraft({
    form: `particulars/${id}`,
    subject: 'property particulars',
    stored: { locationId: locationId ?? '', ...draftFromParticulars(holding.property) },
  })
  const { draft, isDirty, change, settle, reload } = edit
  const [isPreparing, setPreparing] = useState(false)
  const { locked, reason } = useFinanceReadiness()
  const form = useCommandForm({ done: 'Property particulars saved.', failed: 'Could not save property particulars.' })
  const isWaiting = form.isBusy || isPreparing
  // Reloading is stopped only by `isWaiting`, so a clashing draft or a locked form can still be
  // reloaded. The fields also stay open during a clash.
  const isHeld = isWaiting || locked || edit.isClashing

  // Checks nothing itself: onSend lets it run only for a changed draft that isn't held.
  const save = () =>
    form.send(
      () => ({
        kind: 'property-profile',
        holdingId: id,
        before: { locationId, property },
        locationId: draft.locationId || null,
        property: particularsFromDraft(draft),
      }),
      () => settle(),
    )
  const loadAgain = async () => {
    if (await reload('Discard unsaved property particulars?', 'Current details reload.')) form.hush()
  }
  return (
    <Form
      aria-label={`Property particulars for ${name}`}
      className="grid gap-3"
      onSend={() => isDirty && !isHeld && save()}
    >
      <PropertyParticularsFieldset
        draft={draft}
        onChange={change}
        locationId={draft.locationId}
        onLocationChange={(place) => change({ locationId: place })}
        market={market}
        disabled={isWaiting || locked}
        onImageBusy={setPreparing}
      />
      {reason && (
        <p role="status" className="banner">
          {reason}
        </p>
      )}
      <DraftNotice of={edit} />
      <FormMessages error={form.error} notice={form.notice} />
      <div className="owned-acts">
        <Button type="submit" variant={isDirty ? 'primary' : 'secondary'} disabled={!isDirty || isHeld}>
          Save property particulars
        </Button>
        <Button variant="ghost" disabled={isWaiting} onClick={() => void loadAgain()}>
          Reload particulars
        </Button>
        <span className="small hint">Current location: {locationLabel(market, locationId)}</span>
      </div>
    </Form>
  )
}
