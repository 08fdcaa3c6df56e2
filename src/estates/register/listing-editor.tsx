/*
 * Lets the DM write, change or remove a property listing, and make an operations template on the
 * way. What is typed lives in a draft apart from the stored listing; saving reads it into a whole
 * listing and sends that together with the one it replaces. While a preset is chosen, the template
 * form takes the place of the listing form and the draft waits. What is unsaved or still running
 * is reported to the dialog around it, which decides from that whether it may close.
 */
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { useEffect, useRef, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { isImportedPropertyId } from '#model/rules/estates/properties-awaiting-setup.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { MoneyField } from '#ui/money/money-input.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SelectField } from '#ui/controls/select.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { PropertyParticularsFieldset } from '../particulars/particulars-fieldset.tsx'
import { draftOf, type ListingDraft, listingOf, mergedListing } from './listing-draft.ts'
import { ListingTemplateField } from './listing-template-field.tsx'
import './listing-editor.css'

const TemplateReview = lazyPart(
  async () => (await import('../workshop/template-review.tsx')).TemplateReview,
  'Loading…',
)

/**
 * The dialog doesn't close at all while busy, and asks first while dirty.
 */
export interface ListingEditorState {
  dirty: boolean
  busy: boolean
}

interface ListingEditorProps {
  /** None for a new one. */
  listing: Listing | undefined
  /** Told what to say of it, once it is saved or removed. */
  onSaved: (told: ToldOutcome) => void
  onState: (state: ListingEditorState) => void
}

/** The DM's form for a property that is for sale. */
export function ListingEditor({ listing, onSaved, onState }: ListingEditorProps) {
  // Drawn once and kept for as long as the editor is mounted, so that sending again after a
  // failure names the same listing and not another new one.
  const [newId] = useState(randomId)
  const id = listing?.id ?? newId
  const market = useLedgerValue(({ journal }) => readMarket(journal.market))
  // Read from the ledger and not from the prop, so it follows changes made elsewhere. It is null
  // for a new listing, but also for one that was removed while the form was open; the prop tells
  // the two apart.
  const before = useLedgerValue(({ listings }) => findById(listings, id)) ?? null
  const { locked, reason } = useFinanceReadiness()
  /** The preset of which a template is being made. */
  const [preset, setPreset] = useState('')
  // The draft of a new listing is named 'new' and not by its id, since that id is a different one
  // each time the editor is opened.
  const edit = useDraft({
    form: `listing/${listing?.id ?? 'new'}`,
    subject: 'property listing or template',
    stored: before ? draftOf(before) : undefined,
    // If the stored listing is gone, the form can still start from the one it was opened with.
    // Only a new listing takes the party's current location.
    blank: () => draftOf(listing ?? null, market?.currentLocationId),
    merge: mergedListing,
    isHolding: preset !== '',
  })
  const { draft, isDirty } = edit
  const [isImageBusy, setImageBusy] = useState(false)
  const [isTemplateBusy, setTemplateBusy] = useState(false)
  const [template, setTemplate] = useState<ToldOutcome>()
  const templateNotice = useOutcomeText(template)
  const form = useRef<HTMLFormElement>(null)
  /** How far the dialog was scrolled when its form gave way to the template. */
  const leftAt = useRef<number>(undefined)
  const { isBusy, error, send, hush } = useCommandForm({
    done: 'Property listing saved.',
    failed: 'Could not save listing. Your draft is retained.',
  })

  // Waiting locks the fields, while busy also counts an image or a template under way. A finance
  // lock therefore stops typing and saving, but doesn't keep the dialog open.
  const isWaiting = isBusy || locked
  const busy = isBusy || isImageBusy || isTemplateBusy
  // A template in the making can be lost too, even if nothing in the listing itself was changed.
  const isAtStake = isDirty || preset !== ''
  useEffect(() => onState({ dirty: isAtStake, busy }), [onState, isAtStake, busy])
  // This has to stay below the hooks, which must run in the same order at each render.
  if (!market) return null

  const change = (changes: Partial<ListingDraft>) => {
    hush()
    edit.change(changes)
  }
  // Holds for removing as well as for saving. A draft that clashes with the stored listing has to
  // be settled first.
  const canSave = !busy && !locked && !edit.isClashing
  // The draft is read inside the function given to send, so a refusal thrown by listingOf arises
  // there and not while the form is rendered.
  const save = () =>
    send(
      () => ({ kind: 'listing-edit', listingId: id, before, after: listingOf(draft, id, before) }),
      (told) => {
        // Settled first, because the register closes the dialog in answer to onSaved and this form
        // goes with it.
        edit.settle()
        onSaved(told)
      },
    )
  const remove = async () => {
    const isSure = await askConfirm({
      title: `Remove ${before?.name} from the property register?`,
      body: 'Owned deeds and receipts will be retained.',
      tone: 'danger',
      copy: ledgerActions.download,
      confirmLabel: 'Remove property listing',
    })
    // Nothing after null is typed here: an edit whose result is null stands for the removal, and
    // the third argument below gives it a message of its own.
    if (!isSure) return
    await send(
      () => ({ kind: 'listing-edit', listingId: id, before, after: null }),
      (told) => onSaved(told),
      'Property listing removed. Owned deeds and receipts are retained.',
    )
  }
  const reload = async () => {
    if (await edit.reload('Discard your unsaved listing draft?', 'Current details reload.')) hush()
  }

  const makeTemplate = (from: string) => {
    // Measured before the preset is set, since the next render takes the form away. A form that
    // wasn't scrolled gives 0, which still counts as having been left.
    leftAt.current = form.current?.closest('.modal-body')?.scrollTop ?? 0
    setTemplate(undefined)
    setPreset(from)
  }
  /** After a template was made, the form is again as it was left. */
  const comeBack = (field: HTMLElement | null) => {
    // As a ref this is called with null when the field goes, and may be called again at a later
    // render, being a new function each time. Only a return from a template finds a position here;
    // it is cleared at the end so that typing elsewhere doesn't lose the focus.
    if (!field || leftAt.current === undefined) return
    field.closest('.modal-body')?.scrollTo(0, leftAt.current)
    // Without preventScroll the browser could move the dialog away from the position just
    // restored.
    field.querySelector('input')?.focus({ preventScroll: true })
    leftAt.current = undefined
  }

  if (preset)
    return (
      <TemplateReview
        preset={preset}
        purpose="listing"
        onBusy={setTemplateBusy}
        onLeave={(saved) => {
          setPreset('')
          setTemplateBusy(false)
          // Leaving without a saved template keeps whatever key the draft had before.
          if (!saved) return
          // The key goes into the draft only, so the listing still has to be saved.
          change({ estateTemplateKey: saved.template.key })
          setTemplate(saved.told)
        }}
      />
    )
  const { field } = inputsFor(draft, change)
  return (
    <Form
      ref={form}
      aria-label="Property listing editor"
      className="property-listing-editor"
      onSend={() => canSave && save()}
    >
      <fieldset disabled={isWaiting} className="listing-terms">
        <div className="is-wide">
          <TextField
            label="Listing name"
            required
            maxLength={160}
            placeholder="The Lantern & Oak Inn"
            {...field('name')}
          />
        </div>
        <MoneyField label="Listing asking price" required placeholder="750 gp" {...field('price')} />
        <SelectField
          label="Listing status"
          options={{ available: 'For sale', reserved: 'Reserved', withdrawn: 'Withdrawn' }}
          {...field('status')}
        />
        <FormField label="Listing quantity" hint="Leave blank for unlimited.">
          <NumberText min={0} step={1} {...field('quantity')} />
        </FormField>
        <div className="is-wide">
          <LongTextField
            label="Listing description"
            maxLength={4000}
            placeholder="Describe the rooms, grounds and any quirks an adventurer should know."
            {...field('notes')}
          />
        </div>
        <ListingTemplateField
          ref={comeBack}
          templateKey={draft.estateTemplateKey}
          onChange={(estateTemplateKey) => {
            // The notice speaks of the template just made and no longer fits once another choice
            // is made by hand.
            setTemplate(undefined)
            change({ estateTemplateKey })
          }}
          onPreset={makeTemplate}
          notice={templateNotice}
          isMissed={before !== null && !draft.estateTemplateKey && isImportedPropertyId(id)}
          disabled={isImageBusy}
        />
      </fieldset>
      <PropertyParticularsFieldset
        draft={draft.particulars}
        onChange={(particulars) => change({ particulars })}
        locationId={draft.locationId}
        onLocationChange={(locationId) => change({ locationId })}
        market={market}
        disabled={isWaiting || isImageBusy}
        onImageBusy={setImageBusy}
      />
      <DialogFoot>
        {reason && (
          <p role="status" className="small listing-editor-note">
            {reason}
          </p>
        )}
        {listing && !before && (
          <p role="status" className="small listing-editor-note">
            This listing was removed elsewhere. Your draft is retained.
          </p>
        )}
        <DraftNotice of={edit} />
        <ErrorLine>{error}</ErrorLine>
        {before && (
          <>
            <Button variant="danger" disabled={!canSave} onClick={() => void remove()}>
              Remove property listing
            </Button>
            <Button variant="ghost" disabled={busy} onClick={() => void reload()}>
              Reload listing
            </Button>
          </>
        )}
        <Button type="submit" variant="primary" disabled={!canSave || (before !== null && !isDirty)}>
          Save property listing
        </Button>
      </DialogFoot>
    </Form>
  )
}
