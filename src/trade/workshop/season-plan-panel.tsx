/*
 * Takes a season from preparation through review to a decision. The pending quote in the journal
 * picks the view: without one, NextSeasonForm asks for a plan; with one, PendingSeason shows it
 * and SeasonDecision sends an approval, a cancellation or, if the economy has moved on, a new
 * plan. No step is kept here, so the view changes when the table does. Plans carry a fingerprint
 * of the economy, and decisions the id of the quote they are about.
 */
import { useEffect, useRef, useState } from 'react'
import { tellOutcome } from '#ledger/run.ts'
import { refuse } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'
import { parseWrittenJson } from '#model/base/written-json.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { realmConditionsSchema } from '#model/records/realm.ts'
import { readNextSeason } from '#model/records/trade/next-season.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { tradeExchangeSchema } from '#model/records/trade/trade-exchange.ts'
import type { SeasonQuote } from '#model/records/trade/trade-season.ts'
import { normalizeRealm, seasonNames } from '#model/rules/prices/realm-conditions.ts'
import { quotedBaseline } from '#model/rules/trade/season/season-baseline.ts'
import { tradeEconomyFingerprint } from '#model/rules/trade/trade-fingerprints.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { SeasonReview } from './season-review.tsx'
import './season.css'

/** Lets a season come outside the days between the evenings: the DM reviews it, changes it and decides. */
export function SeasonPlanPanel({ table }: { table: CampaignTable }) {
  const { pending } = readNextSeason(table.journal.nextSeason)
  const panel = useRef<HTMLDivElement>(null)
  // Starts with the id at hand, so opening the panel doesn't pull the focus; only a later change
  // of the quote does.
  const lastId = useRef(pending?.id)
  useEffect(() => {
    if (lastId.current === pending?.id) return
    lastId.current = pending?.id
    // What was pressed left with the decision.
    if (document.activeElement === document.body) panel.current?.focus({ preventScroll: true })
  }, [pending?.id])
  // The tabIndex of -1 lets code focus the panel without making it a tab stop. The key on
  // PendingSeason mounts it anew for another quote, so no command state carries over.
  return (
    <div ref={panel} tabIndex={-1} className="season">
      <p className="small hint season-about">
        Manual settlement changes the season once and preserves campaign time, original rolls and transaction receipts.
        Cancel pending downtime first. For normal session ends, use Downtime.
      </p>
      {pending ? <PendingSeason key={pending.id} table={table} quote={pending} /> : <NextSeasonForm table={table} />}
    </div>
  )
}

function NextSeasonForm({ table }: { table: CampaignTable }) {
  // Suggests the season after the realm's and wraps round: with four names, season 3 leads to (3 +
  // 1) % 4 = 0. This is read on mount only; a realm that changes later doesn't move the choice.
  const [season, setSeason] = useState((normalizeRealm(table.realm).season + 1) % seasonNames.length)
  const { settings } = readTradeEconomy(table.journal.tradeEconomy)
  return (
    <WorldActionForm
      label="Prepare manual season"
      edit={null}
      submitDisabled={!settings.enabled}
      submit={() => ({ kind: 'trade-season-plan', before: tradeEconomyFingerprint(table), season })}
    >
      <SelectField
        label="Next season"
        options={seasonNames.map((name, index) => ({ value: index, label: name }))}
        value={season}
        onChange={setSeason}
      />
    </WorldActionForm>
  )
}

function PendingSeason({ table, quote }: { table: CampaignTable; quote: SeasonQuote }) {
  // Missing once the quote no longer fits the economy. The banner and the "again" below both hang
  // on it, so the warning and the changed button come together.
  const baseline = quotedBaseline(table, quote)
  return (
    <>
      {!baseline && (
        <p className="banner">The economy changed after this seasonal preview. Prepare it again before approval.</p>
      )}
      <SeasonReview quote={quote} baseline={baseline} />
      <SeasonDecision
        quote={quote}
        again={baseline ? undefined : { before: tradeEconomyFingerprint(table), season: quote.season }}
      />
    </>
  )
}

/**
 * Both labels name their field on screen and stand before its refusals, so the DM can tell which
 * of the two texts is meant.
 */
const exchangesLabel = 'Exchange quote overrides (JSON)'
const realmLabel = 'Realm overrides (JSON)'

interface SeasonDecisionProps {
  quote: SeasonQuote
  /** What the season is prepared anew with, once the proposal can't be approved any more. */
  again: { before: string; season: number } | undefined
}

/**
 * One form serves two ends: with "again" set, submitting prepares the season anew, and the typed
 * reason and overrides are not sent. Without it, they go with the approval.
 */
function SeasonDecision({ quote, again }: SeasonDecisionProps) {
  // The draft is named after the quote, so overrides written for one proposal don't turn up under
  // the next.
  const edit = useDraft({
    form: `season/${quote.id}`,
    subject: 'seasonal override',
    // The reason is filled in beforehand, so the required field doesn't stop a plain approval. The
    // two empty texts stand for no override.
    blank: () => ({ reason: 'DM manual seasonal settlement', exchanges: '', realm: '' }),
  })
  const { reason, exchanges, realm } = edit.draft
  const { isBusy, error, send, hush } = useCommandForm()
  // The form goes with the decision, and with it what it could tell.
  const decide = (build: () => DeviceCommand) =>
    void send(build, (told) => {
      // Approving, cancelling and preparing again all come through here, so each of them drops the
      // draft, and only when send calls back.
      edit.discard()
      tellOutcome(told, told.text)
    })
  // Text that is empty or only blanks adds no key to the command at all. What is written must be
  // whole, the full list of exchanges or the full realm, as nothing is merged with the proposal
  // here. The function is handed on uncalled, so the JSON is read when the command is built and
  // not on each render.
  const approval = (): DeviceCommand => ({
    kind: 'trade-season-approve',
    previewId: quote.id,
    reason,
    ...(exchanges.trim() && { exchanges: readOverride(z.array(tradeExchangeSchema), exchanges, exchangesLabel) }),
    ...(realm.trim() && { realm: readOverride(realmConditionsSchema, realm, realmLabel) }),
  })
  // A draft brought back with text in either JSON field opens the override section, since that
  // text would go with the approval even while folded away.
  return (
    <Form
      className="season-sign"
      data-tone="paper"
      aria-label="Approve manual season"
      onInput={hush}
      onSend={() => decide(again ? () => ({ kind: 'trade-season-plan', ...again }) : approval)}
    >
      <TextField
        label="Seasonal approval reason"
        required
        maxLength={2000}
        disabled={isBusy}
        {...edit.field('reason')}
      />
      <FoldSection
        title="Full DM override · proposed quotes and realm conditions"
        reveal={edit.isBroughtBack && exchanges + realm !== ''}
      >
        <fieldset disabled={isBusy} className="season-override">
          <p className="small hint">
            Copy the proposed JSON below, edit the values, and paste into the matching override field. Leave fields
            empty to approve the proposal. Identities and treasury accounts stay intact.
          </p>
          <ProposedJson title="Proposed exchange JSON" value={quote.exchanges} />
          <LongTextField label={exchangesLabel} rows={8} {...edit.field('exchanges')} />
          <ProposedJson title="Proposed realm JSON" value={quote.realm} />
          <LongTextField label={realmLabel} rows={6} {...edit.field('realm')} />
        </fieldset>
      </FoldSection>
      <div className="season-acts">
        <DraftNotice of={edit} />
        <ErrorLine>{error}</ErrorLine>
        <Button
          variant="ghost"
          disabled={isBusy}
          onClick={() => decide(() => ({ kind: 'trade-season-cancel', previewId: quote.id }))}
        >
          Cancel seasonal preview
        </Button>
        <Button type="submit" disabled={isBusy}>
          {isBusy ? 'Saving…' : again ? 'Prepare season again' : 'Approve manual season'}
        </Button>
      </div>
    </Form>
  )
}

/** The whole text is chosen as soon as somebody turns to it: it may be as long as a book. */
function ProposedJson({ title, value }: { title: string; value: object }) {
  // The box is uncontrolled, so its text is set on mount and would not follow a new value. That
  // holds because another quote mounts the whole form anew.
  return (
    <FoldSection title={title}>
      <TextArea
        readOnly
        rows={8}
        aria-label={title}
        defaultValue={JSON.stringify(value, undefined, 2)}
        onFocus={({ currentTarget }) => currentTarget.select()}
      />
    </FoldSection>
  )
}

/**
 * Reads in two steps, first as JSON and then against the schema, and puts the field's label before
 * either refusal. What comes back is the schema's output, not the raw parsed value.
 */
function readOverride<S extends z.ZodType>(schema: S, text: string, label: string): z.output<S> {
  let value: unknown
  try {
    value = parseWrittenJson(text)
  } catch (fault) {
    // Anything can be thrown, so the message is taken only from a real Error; otherwise a general
    // one stands in.
    refuse(`${label}: ${fault instanceof Error ? fault.message : 'this is no JSON.'}`)
  }
  const read = schema.safeParse(value)
  // Only the first issue is told. A text with several faults shows the next one when it is sent
  // again.
  return read.success ? read.data : refuse(`${label}: ${read.error.issues[0]?.message ?? 'this isn’t valid.'}`)
}
