/*
 * Lets the DM type a name and a number of days, has them worked out, and shows the receipt that
 * comes of it on a sheet where those days are approved or cancelled. The receipt isn't held here
 * but read from the table: once it is there, the sheet, the settled agreements and the quoted work
 * appear, and the form's draft takes its stored values from it. Asking and deciding run through
 * two command forms, so each shows its own error in its own place, while one busy flag locks both.
 * After a successful request the draft is settled and the focus moves to the sheet.
 */
import { useId, useLayoutEffect, useRef, useState } from 'react'
import { tellOutcome } from '#ledger/run.ts'
import { mergeUnlessClashing } from '#model/base/merge-changes.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { countOf } from '#model/base/text.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeReceipt } from '#model/records/finance/downtime-receipt.ts'
import { preparedDays } from '#model/rules/finance/prepared-days.ts'
import { bringsSeason, hasTradeSeasons } from '#model/rules/trade/season/season-due.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { type Draft, useDraft } from '#shell/drafts/use-draft.ts'
import { FinanceReadinessNotice } from '#shell/finance-readiness-notice.tsx'
import { FormMessages } from '#shell/form-messages.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { DaysInAll } from '#shell/session/days-in-all.tsx'
import { planAgain, planDays } from '#shell/session/plan-days.ts'
import { type CommandForm, useCommandForm } from '#shell/use-command-form.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { NumberTextField } from '#ui/controls/number-input.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { focusFirst } from '#ui/focus-around.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { AwaitingApproval, CampaignTotals, deskAnchor, deskSubject, deskTexts } from './desk-head.tsx'
import { QuotedWork } from './quoted-work.tsx'
import { SettledAgreements } from './settled-agreements.tsx'

/** Works out what some days would bring and cost, and lets them pass once the DM has reviewed that. */
export function DowntimeDesk({ table }: { table: CampaignTable }) {
  const pending = preparedDays(table)
  const asking = useCommandForm(deskTexts)
  const deciding = useCommandForm(deskTexts)
  // A command of either form locks the buttons of both, so days can't be worked out anew here
  // while their approval is still on its way.
  const isBusy = asking.isBusy || deciding.isBusy
  // Held here and not in the form, because the sheet has to know as well whether something else
  // has been typed since.
  const edit = useDaysDraft(table, pending)
  useAddressed(deskAnchor)
  const titleId = useId()
  return (
    <section id={deskAnchor} tabIndex={-1} aria-labelledby={titleId} className="days">
      <CampaignTotals table={table} />
      <h2 id={titleId} className="heading">
        Campaign finances &amp; downtime
        <AwaitingApproval table={table} />
      </h2>
      {pending && (
        <DaysSheet table={table} receipt={pending} isRetyped={edit.isDirty} form={deciding} isBusy={isBusy} />
      )}
      <div className="grid grid-cols-1 gap-4 min-w-0">
        <FinanceReadinessNotice />
        <DaysForm table={table} pending={pending} edit={edit} form={asking} isBusy={isBusy} />
        {pending && <SettledAgreements table={table} quote={pending.quote} />}
        {pending && <QuotedWork table={table} receipt={pending} />}
      </div>
    </section>
  )
}

interface DaysDraft {
  name: string
  /**
   * Kept as the text that was typed, so that an empty or half-typed number can stand; DaysForm
   * reads the number from it on each render.
   */
  days: string
  /** Only where somebody chose otherwise than the days bring it: it goes and comes with their number. */
  advanceSeason?: boolean | undefined
}

/**
 * Gives undefined where the choice agrees with what the days bring anyway. If 30 days bring a
 * season, switching it on stores nothing and switching it off stores false; with nothing stored, a
 * later change of the number decides the season anew.
 */
const chosenSeason = (table: CampaignTable, days: number, isOn: boolean) =>
  isOn === bringsSeason(table, days) ? undefined : isOn

/**
 * Turns a receipt back into what the form would hold for it, so that both can be compared. A quote
 * with a trade season in it counts as the switch being on.
 */
const draftOf = (table: CampaignTable, { name, days, quote }: DowntimeReceipt): DaysDraft => ({
  name,
  days: `${days}`,
  advanceSeason: chosenSeason(table, days, quote.tradeSeason !== undefined),
})

/** What is typed of the days to come, beside those that are prepared. */
function useDaysDraft(table: CampaignTable, pending: DowntimeReceipt | undefined): Draft<DaysDraft> {
  // A missing prompt counts as 0, and 0 falls through to 7 in the next line, so the field doesn't
  // begin with zero days.
  const usualDays = table.journal.downtimePrompt?.days ?? 0
  const [last, setLast] = useState<DaysDraft>({ name: 'Between sessions', days: `${usualDays || 7}` })
  // A receipt takes precedence over what was remembered. Its name and days are copied into last
  // during rendering, so they are still the starting point when the receipt is gone. That ends by
  // itself: after the copy both are equal, and without a receipt stored is last.
  const stored = pending ? draftOf(table, pending) : last
  // What was chosen of the season with the last days isn't meant for the next ones.
  if (stored.name !== last.name || stored.days !== last.days) setLast({ name: stored.name, days: stored.days })
  return useDraft<DaysDraft>({
    form: 'downtime-days',
    subject: deskSubject,
    stored,
    // Prepared here or elsewhere: what is typed stays, and what isn't follows.
    merge: (base, mine, theirs) => mergeUnlessClashing(base, mine, theirs, 'mine'),
    // Spaces around the name make no difference, since sending trims them: "Rest " typed over a
    // stored "Rest" counts as the same.
    isSame: (a, b) => sameParts({ ...a, name: a.name.trim() }, { ...b, name: b.name.trim() }),
  })
}

interface DaysFormProps {
  table: CampaignTable
  /**
   * Only changes the look and label of the submit button here; sending goes the same way with or
   * without a receipt.
   */
  pending: DowntimeReceipt | undefined
  edit: Draft<DaysDraft>
  form: CommandForm
  isBusy: boolean
}

function DaysForm({ table, pending, edit, form, isBusy }: DaysFormProps) {
  const { error, notice, send, hush } = form
  const hasSeasons = hasTradeSeasons(table)
  // As long as the journal holds no prompt, the reminder counts as switched on.
  const isReminded = table.journal.downtimePrompt?.enabled ?? true
  const { draft } = edit
  // The bounds repeat those of the field below. Text without a usable number gives undefined,
  // which stops the sending and counts as 0 days for the season switch.
  const days = readNumber(draft.days, { min: 1, max: 3650 }).number
  // A stored false has to win over what the days bring, which is why only undefined falls through
  // here. Without trade seasons the result is false, whatever the draft still holds.
  const advanceSeason = hasSeasons && (draft.advanceSeason ?? bringsSeason(table, days ?? 0))
  return (
    <Form
      className="days-form"
      onInput={hush}
      onSend={() => {
        if (days === undefined || isBusy) return
        const name = draft.name.trim()
        // The sheet that comes of it tells enough, and "saved" would still stand here when the days have passed.
        void send(() => planDays(table, { name, days, advanceSeason }), undefined, '').then((isPlanned) => {
          // After a failure the draft stays as typed, and the focus stays in the form beside the
          // error.
          if (!isPlanned) return
          // Settles on what was sent, with the trimmed name and the number written back as text,
          // which is the form draftOf gives the receipt too.
          edit.settle({ name, days: `${days}` })
          // The sheet may only now be getting rendered for the first time. Waiting for a later
          // task gives React the chance to put it into the page before it is looked for.
          setTimeout(goOnAtSheet)
        })
      }}
    >
      <TextField
        label="Downtime description"
        hint="Players read it beside what these days bring and cost."
        required
        maxLength={100}
        {...edit.field('name')}
      />
      <NumberTextField label="In-game days" required min={1} max={3650} {...edit.field('days')} />
      <Button type="submit" variant={pending ? 'secondary' : 'primary'} disabled={isBusy}>
        {pending ? 'Recalculate downtime' : 'Preview downtime'}
      </Button>
      <div className="days-form-rest">
        <DraftNotice of={edit} />
        <FormMessages error={error} notice={notice} />
        {hasSeasons && (
          <CheckboxRow
            isSwitch
            label="Settle one new market season with this downtime"
            checked={advanceSeason}
            disabled={isBusy}
            onChange={(isOn) => edit.change({ advanceSeason: chosenSeason(table, days ?? 0, isOn) })}
          />
        )}
        <CheckboxRow
          isSwitch
          label="Remind me to set downtime before sessions"
          checked={isReminded}
          disabled={isBusy}
          onChange={(isOn) => void send(() => ({ kind: 'downtime-preference', days: isOn ? (days ?? 1) : 0 }))}
        />
      </div>
    </Form>
  )
}

/** It stands before the form: whoever uses the keyboard wouldn't meet it. */
function goOnAtSheet(): void {
  // The form has no ref to the sheet, so it is found by the desk's id and the class days-sheet.
  // Renaming that class in DaysSheet alone would leave nothing to focus.
  focusFirst([document.getElementById(deskAnchor)?.querySelector<HTMLElement>('.days-sheet')])
}

interface DaysSheetProps {
  table: CampaignTable
  receipt: DowntimeReceipt
  /** Other days are typed than these, and nobody has had them worked out. */
  isRetyped: boolean
  form: CommandForm
  isBusy: boolean
}

/** What the days come to, and the DM's decision on them. */
function DaysSheet({ table, receipt, isRetyped, form, isBusy }: DaysSheetProps) {
  const { id: downtimeId, name, days, fromDay } = receipt
  const { error, send } = form
  // A session without an end is still going on. It changes the hint and adds the button that ends
  // the session along with the approval.
  const isPlaying = table.journal.sessions.some(({ endedAt }) => endedAt === undefined)
  const sheet = useRef<HTMLElement>(null)
  // It has to be a layout effect: its cleanup runs before React takes the sheet out of the page,
  // while the focused button is still inside. The element is kept in own because the ref may be
  // empty by then.
  useLayoutEffect(() => {
    const own = sheet.current
    return () => {
      // Without this the focus would be lost with the button that was pressed. The desk can take
      // it because of its tabIndex of -1.
      if (own?.contains(document.activeElement)) document.getElementById(deskAnchor)?.focus({ preventScroll: true })
    }
  }, [])
  // The sheet goes with the decision, and with it what it could tell.
  const decide = (command: DeviceCommand, text: string) =>
    void send(
      () => command,
      (outcome) => tellOutcome(outcome, text),
    )
  /** No day ever comes back: whoever has typed another number, and now approves, may mean that one. */
  const approve = async (endSession: boolean, text: string) => {
    // Names the prepared number of days, not the one typed since, as the prepared one is what
    // would pass.
    const question = {
      title: `Let ${countOf(days, 'day')} pass?`,
      body: 'What you have typed since isn’t counted yet: “Recalculate downtime” does that.',
      confirmLabel: 'Approve as prepared',
    }
    // With nothing retyped the command goes out at once. Otherwise the question comes first, and
    // declining it sends nothing and leaves the receipt waiting.
    if (!isRetyped || (await askConfirm(question))) decide({ kind: 'downtime-apply', downtimeId, endSession }, text)
  }
  // Counted from the receipt: 5 days from day 12 make it day 17.
  const passed = `It is day ${fromDay + days} now: ${countOf(days, 'day')} passed.`
  return (
    <section
      ref={sheet}
      className="sheet days-sheet"
      data-tone="paper"
      aria-label={`${name} · ${countOf(days, 'day')}`}
    >
      <div className="days-read">
        <DaysInAll table={table} receipt={receipt} />
        <p className="small hint">
          {isPlaying ? (
            // Days on the road are part of the evening: the next session would end it.
            'Review these amounts, then approve below.'
          ) : (
            <>
              Review these amounts, then use{' '}
              <AppLink href="#sessions" className="underline">
                Approve downtime &amp; start session
              </AppLink>
              . Or approve below.
            </>
          )}{' '}
          Until then, people may go on buying and selling.
        </p>
      </div>
      <div className="days-foot">
        <ErrorLine>{error}</ErrorLine>
        {error && (
          // On a phone, the form is far away.
          <Button
            variant="outline"
            className="days-anew"
            disabled={isBusy}
            onClick={() => void send(() => planAgain(table, receipt))}
          >
            Recalculate these days
          </Button>
        )}
        <Button disabled={isBusy} onClick={() => void approve(false, passed)}>
          Approve downtime now
        </Button>
        {isPlaying && (
          <Button
            variant="outline"
            disabled={isBusy}
            onClick={() => void approve(true, `${passed} The recorded session ended.`)}
          >
            Approve downtime &amp; end recorded session
          </Button>
        )}
        <Button
          variant="ghost"
          disabled={isBusy}
          onClick={() => decide({ kind: 'downtime-cancel', downtimeId }, 'Downtime cancelled. No days passed.')}
        >
          Cancel downtime
        </Button>
      </div>
    </section>
  )
}
