/*
 * Edits a market event as a draft and sends it as one command, for a new event as well as a stored
 * one. The typed values live in useDraft, marketEventFromDraft checks them when the form is sent,
 * and useCommandForm runs the sending and holds its messages. After a success the draft is
 * discarded and the ids are renewed, so the same form can take the next event.
 */
import { readNumber } from '#model/base/money/read-number.ts'
import { useEffect, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { refuse } from '#model/base/refusal.ts'
import { shopCategoryOptions } from '#model/records/option-lists.ts'
import type { MarketEvent } from '#model/records/trade/market-event.ts'
import { permilleText } from '#model/rules/prices/market-event-text.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { locationOptions } from '#shell/location-options.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { NumberText, NumberTextField } from '#ui/controls/number-input.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { eventRanges, marketEventFormValues, marketEventFromDraft } from './market-event-draft.ts'
import { useMarketEventData } from './use-market-event-data.ts'

interface MarketEventFormProps {
  /** Null for a new one. */
  event: MarketEvent | null
  /**
   * Called last after a successful save, when the draft is already discarded. A refused or failed
   * one doesn't call it.
   */
  onDone?: () => void
  /**
   * Hears of the first state as well as of later changes.
   */
  onDirty?: (isDirty: boolean) => void
  /** The form that is being filled in has the filled button. */
  isInHand: boolean
}

/** Announces a market event, or changes one. */
export function MarketEventForm({ event, onDone, onDirty, isInHand }: MarketEventFormProps) {
  const { today, market, shops } = useMarketEventData()
  // The id of a new event is drawn before sending and kept until a save succeeds, so a second try
  // after a failure still means the same event. Passing the function itself draws it once, not in
  // each render.
  const [newId, setNewId] = useState(randomId)
  // The draft is filed under the event's id, so drafts of two events stay apart; new events share
  // the key "new". For a new event the stored values are the defaults, with today as the start
  // day.
  const edit = useDraft({
    form: `market-event/${event?.id ?? 'new'}`,
    subject: 'market event',
    stored: marketEventFormValues(event, today),
  })
  const { draft: values, isDirty } = edit
  // The values are handed over as one JSON text, so that equal content compares as equal whichever
  // object holds it.
  const { commandId, renew } = useCommandId(JSON.stringify(values))
  const { isBusy, error, notice, send } = useCommandForm({
    done: event ? 'Event saved.' : 'Event added.',
    failed: "The event wasn't saved. Your draft is kept.",
  })
  useEffect(() => onDirty?.(isDirty), [onDirty, isDirty])

  // The first function builds the command or refuses, the second cleans up after success.
  const save = () =>
    send(
      () => {
        // A stored event keeps its id; newId is used for a new one alone.
        const eventId = event?.id ?? newId
        const after = marketEventFromDraft(values, eventId)
        // A string is the sentence about what is missing, not an event. Refusing with it keeps an
        // incomplete event from being sent.
        if (typeof after === 'string') return refuse(after)
        // Before is the event as this form was given it, and null when one is added.
        return { id: commandId, kind: 'market-event', eventId, before: event, after }
      },
      () => {
        // Both ids change after a success. If newId stayed, the next event added in this form
        // would carry the id of the one just saved.
        renew()
        setNewId(randomId())
        edit.discard()
        onDone?.()
      },
    )

  // While the draft clashes with the stored event, sending does nothing; DraftNotice is given the
  // same edit. The location and shop fields appear only for their own scope, but a hidden one
  // keeps its value in the draft.
  return (
    <Form
      aria-label={event ? `Edit ${event.name}` : 'Add a market event'}
      className="grid gap-3"
      onSend={() => !edit.isClashing && save()}
    >
      <fieldset disabled={isBusy} className="event-fields">
        <TextField label="Name" hint='For example "Blight in the Riverlands".' maxLength={80} {...edit.field('name')} />
        <SelectField
          label="Where"
          options={[
            { value: 'realm', label: 'Whole realm' },
            { value: 'location', label: 'One location (and its areas)', disabled: market.locations.length === 0 },
            { value: 'shop', label: 'One shop', disabled: shops.length === 0 },
          ]}
          {...edit.field('where')}
        />
        {values.where === 'location' && (
          <SearchSelectField
            label="Location"
            placeholder="Choose a location"
            {...edit.field('locationId')}
            options={locationOptions(market)}
          />
        )}
        {values.where === 'shop' && (
          <SearchSelectField
            label="Shop"
            placeholder="Choose a shop"
            {...edit.field('shopId')}
            options={shops.map(({ id, name, blackMarket }) => ({
              value: id,
              label: blackMarket ? `${name} (black market)` : name,
            }))}
          />
        )}
        <SelectField label="Items" none="All items" options={shopCategoryOptions} {...edit.field('category')} />
        <FormField label="Price multiplier" hint={multiplierHint(values.multiplier)}>
          <NumberText {...eventRanges.multiplier} {...edit.field('multiplier')} />
        </FormField>
        <NumberTextField label="Start day" hint={`Today is day ${today}.`} {...edit.field('startDay')} />
        <NumberTextField label="Lasts (days)" {...eventRanges.days} {...edit.field('days')} />
        <div className="col-span-full">
          <CheckboxRow
            label='Secret: players see only "Other adjustments" in Why this price?, and no list entry.'
            {...edit.tick('secret')}
          />
        </div>
        <div className="col-span-full">
          <LongTextField label="Note (DM only)" rows={2} maxLength={500} {...edit.field('note')} />
        </div>
        <Button type="submit" variant={isInHand ? 'primary' : 'secondary'} className="justify-self-start">
          {isBusy ? 'Saving…' : event ? 'Save event' : 'Add event'}
        </Button>
      </fieldset>
      <DraftNotice of={edit} />
      <FormMessages error={error} notice={notice} />
    </Form>
  )
}

/**
 * Tells what the typed multiplier means, or explains the range when it can't be used, as with
 * "11".
 */
function multiplierHint(typed: string): string {
  // Uses the same limits and rounding as marketEventFromDraft, so the hint describes the permille
  // that would be stored: "1.8" gives 1800.
  const { number: multiplier } = readNumber(typed, eventRanges.multiplier)
  return multiplier !== undefined
    ? `${permilleText(Math.round(multiplier * 1000))} on shop prices and payouts.`
    : 'From 0.1 to 10: 1.8 is +80%, 0.9 is −10%.'
}
