/*
 * Edits one service provider as a draft and sends the whole of it in a single command.
 * ProviderEditor holds the draft, and its parts hand back only the keys they change, so link,
 * preset, terms, offers and rumours all meet in one `change` callback. Saving passes the draft
 * through `checked`, which either returns a record that fits the schema or refuses with a readable
 * sentence. The provider's kind decides which parts appear. The stored record stays beside the
 * draft, because the command needs both.
 */
import { numberOrRefuse } from '#model/base/money/read-number.ts'
import { useState } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { isLinkProviderKind } from '#model/records/places/service-kinds.ts'
import { type ServiceProvider, serviceProviderSchema } from '#model/records/places/service-provider.ts'
import { applyServicePreset } from '#model/rules/services/presets/apply-preset.ts'
import { newServiceOffer } from '#model/rules/services/presets/new-offer.ts'
import { providerSettlement } from '#model/rules/services/provider-settlement.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { CoinInput } from '#ui/money/money-input.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { CoachRoutesEditor, CourierDestinationsEditor } from './destination-editors.tsx'
import { ProviderLinkEditor } from './link-editor.tsx'
import { mergeProvider } from './merge-provider.ts'
import { OfferEditor } from './offer-editor.tsx'
import { PresetPicker, presetLabels } from './preset-picker.tsx'
import { RumourEditor } from './rumour-editor.tsx'

interface ProviderEditorProps {
  provider: ServiceProvider
  table: CampaignTable
}

/**
 * Only the keys that would read badly in a message are listed. Any other field is told by its own
 * key, so a new field needs an entry here only if its key is not plain English.
 */
const fieldNames: Readonly<Record<string, string>> = { priceCopper: 'price', text: 'full text' }

/** The draft as it can be stored, or a sentence about the first thing that can't. */
function checked(draft: ServiceProvider): ServiceProvider {
  const read = serviceProviderSchema.safeParse(draft)
  // The parser's result is returned, not the draft itself, so what gets stored has the shape the
  // schema gives it.
  if (read.success) return read.data
  // Only the first issue is told. A path such as "offers.0.priceCopper" becomes "the price of
  // offer 1": the record counts from 0, the reader from 1. A deeper path is cut after its first
  // field, and a message without such a path passes through unchanged.
  const message = read.error.issues[0]?.message ?? 'invalid field.'
  // "offers.0.name" is how the record says it.
  const told = message.replace(
    /"(offer|rumour|route|destination)s\.(\d+)\.(\w+)[^"]*"/,
    (_, item: string, index: string, field: string) =>
      `the ${fieldNames[field] ?? field} of ${item} ${numberOrRefuse(index) + 1}`,
  )
  return refuse(`Check the provider: ${told}`)
}

/** All that the DM decides about somebody's services. Nothing counts before it is saved. */
export function ProviderEditor({ provider: stored, table }: ProviderEditorProps) {
  // The form key holds the provider's id, so the drafts of two providers don't share one.
  // `mergeProvider` is the rule for bringing a draft and a stored record together, and
  // `isClashing` blocks saving below.
  const edit = useDraft({ form: `provider/${stored.id}`, subject: 'service provider', stored, merge: mergeProvider })
  const { draft, isDirty, isClashing } = edit
  const { isBusy, error, notice, send, hush } = useCommandForm()
  // All the parts report here with partial changes. A key that is present with the value undefined
  // is meant to clear that field, as `paused` and `settlement` do, so don't filter such keys out
  // on the way.
  const change = (changes: Partial<ServiceProvider>) => {
    hush()
    edit.change(changes)
  }
  const { field } = inputsFor(draft, change)
  // A record may lack the list of rumours. The empty default lets the rumour editor map over it
  // and append to it without a check of its own.
  const { kind, rumours = [] } = draft
  // Link providers show a link editor in place of the offers, and Terms reduces itself to the
  // pause switch by the same test.
  const isLink = isLinkProviderKind(kind)
  const parts = { provider: draft, table }
  // `checked` runs inside the callback given to `send`, so a refusal arises while the command is
  // being built and not in the submit handler. `before` carries the stored record the DM was
  // looking at. The second callback settles the draft and belongs after the sending, since
  // settling earlier would give up edits that are not yet stored.
  const save = () =>
    send(
      () => ({ kind: 'service-provider', providerId: stored.id, before: stored, provider: checked(draft) }),
      () => edit.settle(),
    )
  // A clash is tested in `onSend` as well as on the button, so submitting by another way than the
  // button is held back too. The notice of an earlier save is blanked while the draft is dirty;
  // otherwise it would stand beside edits that it doesn't cover.
  return (
    // The browser's own checks can't point at a field that is folded away.
    <Form noValidate className="service-part" onSend={() => !isClashing && save()}>
      <div className="service-fields">
        <TextField label="Name players see" maxLength={160} {...field('name')} />
        <TextField label="Description" maxLength={1500} {...field('description')} />
      </div>
      {isLink && <ProviderLinkEditor {...parts} onChange={(link) => change({ link })} />}
      {kind === 'stable' && <CoachRoutesEditor {...parts} onChange={(routes) => change({ routes })} />}
      {kind === 'courier' && (
        <CourierDestinationsEditor {...parts} onChange={(destinations) => change({ destinations })} />
      )}
      <PresetChoice draft={draft} onApply={change} />
      <Terms draft={draft} stored={stored} table={table} onChange={change} />
      {!isLink && <Offers draft={draft} onChange={change} />}
      {kind === 'inn' && <RumourEditor rumours={rumours} onChange={(next) => change({ rumours: next })} />}
      <DraftNotice of={edit} />
      <div className="service-save">
        <FormMessages error={error} notice={isDirty ? '' : notice} />
        {isDirty && !error && <p className="small">Unsaved changes</p>}
        <Button type="submit" variant={isDirty ? 'primary' : 'secondary'} disabled={isBusy || isClashing}>
          {isBusy ? 'Saving…' : 'Save provider'}
        </Button>
      </div>
    </Form>
  )
}

/**
 * `onChange` takes only the changed keys. Lists such as `offers` must be handed over whole,
 * because the new value replaces the old one.
 */
interface PartProps {
  draft: ServiceProvider
  onChange: (changes: Partial<ServiceProvider>) => void
}

function PresetChoice({ draft, onApply }: { draft: ServiceProvider; onApply: PartProps['onChange'] }) {
  // The choice lives in local state and touches nothing until the button is pressed. The preset is
  // then applied to the current draft, unsaved edits included, and the outcome is one more change
  // to that draft.
  const [preset, setPreset] = useState(draft.preset)
  return (
    <div className="service-part">
      <PresetPicker kind={draft.kind} value={preset} onChange={setPreset} />
      <Button
        variant="secondary"
        className="justify-self-start"
        onClick={() => onApply(applyServicePreset(draft, preset))}
      >
        Apply {presetLabels[preset]} preset
      </Button>
    </div>
  )
}

/**
 * The keys are the values stored as `settlement`. The spell levels in the labels are only words
 * for the DM, so changing them here changes no rule.
 */
const settlementLabels = {
  village: 'Village (spell levels 0–2)',
  town: 'Town (levels 0–5)',
  city: 'City (levels 0–9)',
}

/** When the provider takes orders, and which of them by itself. */
function Terms({ draft, stored, table, onChange }: PartProps & { stored: ServiceProvider; table: CampaignTable }) {
  const { kind, settlement, paused, reviewAboveCopper } = draft
  // Worked out from the stored record and not from the draft, so the first option keeps its
  // wording while the DM tries out sizes. Once a size of its own is stored, that option says
  // "derived" instead of naming a kind.
  const place = providerSettlement(table, stored)
  // `paused` is undefined while orders are taken and an object while they are not. An emptied
  // reason is still an object, so the box stays ticked and the text field stays open while the DM
  // retypes it. Unticking drops the reason, and ticking again starts from the standard sentence.
  const pause = (
    <div className="service-pause">
      <CheckboxRow
        label="Not taking new orders"
        checked={paused !== undefined}
        onChange={(isPaused) => onChange({ paused: isPaused ? { reason: 'Not taking orders today.' } : undefined })}
      />
      {paused && (
        <TextField
          label="Reason shown to players"
          maxLength={500}
          value={paused.reason}
          onChange={(reason) => onChange({ paused: { reason } })}
        />
      )}
    </div>
  )
  if (isLinkProviderKind(kind)) return pause
  // An empty choice becomes undefined, which means that the settlement follows from the market
  // location. For the review limit only undefined means off: 0 is a real limit, and the hint then
  // speaks of orders over nothing.
  return (
    <div className="service-fields">
      <SelectField
        label="Settlement"
        hint="The nearest town or city above the shop in Market locations, otherwise a village."
        none={`From Market locations (${place.name} · ${stored.settlement ? 'derived' : place.kind})`}
        options={settlementLabels}
        value={settlement}
        onChange={(size) => onChange({ settlement: size || undefined })}
      />
      {pause}
      <FormField
        label="Review anything above (copper, optional)"
        hint={
          reviewAboveCopper === undefined
            ? 'Off.'
            : `Orders over ${formatCopper(reviewAboveCopper)} wait for your review.`
        }
      >
        <CoinInput nullable value={reviewAboveCopper} onChange={(copper) => onChange({ reviewAboveCopper: copper })} />
      </FormField>
    </div>
  )
}

function Offers({ draft: { kind, offers }, onChange }: PartProps) {
  // An offer is found again by object identity, so the untouched offers must be passed on as the
  // same objects. Changing one builds a new list with one new object in the same place; removing
  // leaves that object out. Rows are keyed by `offer.key`, so renaming an offer doesn't remount
  // its row. A new offer goes to the end.
  return (
    <section className="service-part">
      <h4 className="caps">Offers</h4>
      <p className="small hint">Switch on to approve. Players never see drafts. Open a row to edit it.</p>
      <div className="border-t border-ruled">
        {offers.map((offer) => (
          <OfferEditor
            key={offer.key}
            kind={kind}
            offer={offer}
            onChange={(changes) =>
              onChange({ offers: offers.map((each) => (each === offer ? { ...each, ...changes } : each)) })
            }
            onRemove={() => onChange({ offers: offers.filter((each) => each !== offer) })}
          />
        ))}
      </div>
      <Button
        variant="secondary"
        className="justify-self-start"
        onClick={intoNewRow(() => onChange({ offers: [...offers, newServiceOffer(kind, offers)] }))}
      >
        Add offer
      </Button>
    </section>
  )
}
