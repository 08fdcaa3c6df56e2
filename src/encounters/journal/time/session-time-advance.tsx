/*
 * Turns typed hours, a rest and a leave for downtime work into a quote on the current table, shows
 * it, and sends the choices as one command. The choices live in a draft; party, recipients and
 * quote are worked out of draft and table while rendering, so a change in either shows at once.
 * Sending checks the session, the quote and the recipients in that order. Only once the command
 * has gone through is the draft settled, ready for the next hours, while a refusal leaves it as it
 * was.
 */
import { readNumber } from '#model/base/money/read-number.ts'
import { useLocation } from '@tanstack/react-router'
import { useMemo, useState } from 'react'
import { useTable } from '#ledger/use-ledger.ts'
import { seenHash } from '#model/base/as-seen.ts'
import { campaignTimeLabel, timeOfDay } from '#model/base/campaign-time-text.ts'
import { attempt, must, refuse } from '#model/base/refusal.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { type SessionTimeReceipt, sessionTimeReceiptSchema } from '#model/records/party/session-time-receipt.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { hasDied, staysUsedUp } from '#model/rules/characters/rest.ts'
import { campaignMinute, minutesOfDay } from '#model/rules/finance/campaign-minute.ts'
import { hourTerms } from '#model/rules/finance/day-terms.ts'
import { quoteSessionTime } from '#model/rules/finance/quote-session-time.ts'
import { isInParty } from '#model/rules/party/character-placement.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { openSessionSheet } from '#shell/session/sheet-state.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { NumberTextField } from '#ui/controls/number-input.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { QuickTimes } from './quick-times.tsx'
import { TimeHistory } from './time-history.tsx'
import { TimePreview } from './time-preview.tsx'
import './time.css'

type Rest = SessionTimeReceipt['rest']

/**
 * Typed over each kind of rest, so that a new kind in the receipt doesn't compile until it has a
 * label here.
 */
const rests: Record<Rest, string> = { none: 'No rest', short: 'Short rest', long: 'Long rest' }

/** Whoever joins the party while this waits as a draft rests, too: so it names those who don't. */
const unrested = { rest: 'none' as Rest, awake: [] as readonly string[], note: '' }

/**
 * Bounds both the reading of the typed text and the number field, so the two agree.
 */
const hoursRange = { min: 1, max: 24 }

const submitLabel = 'Approve & advance session time'

/** Another screen may ask for certain hours in the address. */
export function SessionTimeScreen() {
  // Without hours in the address this is “1”. Nothing is checked here: “25” goes on as it stands
  // and ends as the quote's refusal in the preview.
  const hours = useLocation({ select: ({ search }) => `${(search as { hours?: string | number }).hours ?? 1}` })
  const table = useTable()
  // The key mounts the form anew when the address asks for other hours, so that state kept for the
  // former ones, like the moment of the last choice, doesn't carry over.
  return table ? <SessionTimeAdvance key={hours} table={table} initialHours={hours} /> : <p role="status">Loading…</p>
}

interface SessionTimeAdvanceProps {
  table: CampaignTable
  /**
   * Stays text, because it fills the field as if typed and is part of the draft's name.
   */
  initialHours: string
}

/** Lets hours of an evening pass in the campaign, once the DM has seen what they bring. */
function SessionTimeAdvance({ table, initialHours }: SessionTimeAdvanceProps) {
  // Whoever is sent here for other hours doesn't find these.
  const edit = useDraft({
    form: `session-time/${initialHours}`,
    subject: submitLabel,
    blank: () => ({
      typed: initialHours,
      allowDowntime: false,
      ...unrested,
    }),
  })
  const { typed, rest, awake, allowDowntime, note } = edit.draft
  // Where the text gives no number, NaN takes its place. It equals no chip's hours, so none is
  // pressed, and React compares it as equal to itself, so the quote isn't worked out again on each
  // render.
  const hours = readNumber(typed, hoursRange).number ?? Number.NaN
  // The first session without an end counts as the running one. Without any, the hours can still
  // be previewed; only sending them is refused.
  const session = table.journal.sessions.find(({ endedAt }) => endedAt === undefined)
  const party = table.purses.filter((purse) => purse.kind === 'character' && isInParty(table, purse))
  // The living give an empty list, which flatMap drops, so only the ids of the dead remain.
  const dead = party.flatMap(({ id, sheet }) => (hasDied(sheet) ? id : []))
  // Worked out of the party as it is now, so an id in `awake` whose character has left the party
  // has no effect.
  const resting = party.filter(({ id }) => !awake.includes(id))
  // A refusal comes back as text instead of being thrown. The result is thus either a quote or the
  // reason there is none, and `typeof quote === 'string'` tells them apart from here on.
  const quote = useMemo(
    () => attempt(() => quoteSessionTime(table, hours, { allowDowntime })),
    [table, hours, allowDowntime],
  )
  // Empty when nothing could be quoted, which also keeps the spoken line below silent.
  const until = typeof quote === 'string' ? '' : campaignTimeLabel(quote.toDay, quote.toMinute)

  const { isBusy, error, notice, send, hush } = useCommandForm({
    // The preview shows the next hours by then.
    done: `Recorded. It is now ${until}.`,
    failed: 'Time could not advance.',
  })
  // Counts on across days, unlike the minute of the day, which is its remainder by `minutesOfDay`.
  // Two equal values therefore mean that no time has passed in between.
  const now = campaignMinute(parseFinance(table.journal.finance))
  // Said with each choice, and not once the hours have passed: the preview goes on to the next ones.
  const [chosenAt, setChosenAt] = useState<number>()
  // Both the chips and the number field come through here, so that either way of choosing is read
  // aloud.
  const choose = (next: string) => {
    edit.change({ typed: next })
    setChosenAt(now)
  }
  // Holds only while the clock stands where it stood at the choice. After 8 hours `now` is 480
  // higher than `chosenAt`, and the line falls silent until the next choice.
  const heard = chosenAt === now && until ? `Until ${until}` : ''

  // What is sent is built at the press and not while rendering, so the checks see the latest draft
  // and a refusal shows among the form's messages. Settling afterwards keeps the downtime leave.
  // The hours go back to 1 only after a rest: 8 hours with a long rest become 1, while 4 hours
  // without one stay 4.
  const advance = () =>
    send(
      () => {
        must(session, 'Start a recorded session first.')
        // The button stays enabled while the hours can't pass, so this is what keeps them from
        // being sent.
        if (typeof quote === 'string') refuse(quote)
        // With a rest chosen and everybody unticked, the list of ids would be empty, and a rest
        // for nobody would be recorded.
        must(rest === 'none' || resting.length > 0, 'Choose rest recipients.')
        // The figures of the quote aren't sent, only a hash of the terms behind it along with the
        // choices.
        return {
          kind: 'session-time',
          // As the engine has it: another order would be another quote.
          before: seenHash(hourTerms(inIdOrder(table), hours, allowDowntime)),
          hours,
          rest,
          purseIds: rest === 'none' ? [] : resting.map(({ id }) => id),
          allowDowntime,
          note,
        }
      },
      // The party rests once, and has read the note: the next hours begin without either, and not as long as a night.
      () => edit.settle({ ...edit.draft, ...unrested, ...(rest !== 'none' && { typed: '1' }) }),
    )

  return (
    <Form className="session-time" noValidate onInput={hush} onSend={advance}>
      <fieldset disabled={isBusy} className="grid min-w-0 grid-cols-1 gap-4">
        <Clock table={table} sessionName={session?.name} />
        <QuickTimes
          minute={now % minutesOfDay}
          hours={hours}
          rest={rest}
          onChoose={(choice) => {
            // A click on a chip gives no input event, so the form's `onInput` doesn't do this.
            hush()
            choose(`${choice.hours}`)
            // Starts the ticks over with the dead left out, whom the DM can still tick. “+1 h” and
            // “+4 h” come here too when they take back a long rest; “Next morning” has no rest and
            // leaves rest and ticks alone. The select below does this only when it leaves “No
            // rest”, so going from a short to a long rest keeps the ticks.
            if (choice.rest) edit.change({ rest: choice.rest, awake: dead })
          }}
        />
        <p role="status" className="read-aloud">
          {heard}
        </p>
        <div className="session-time-choices">
          <NumberTextField label="Hours to advance" required {...hoursRange} value={typed} onChange={choose} />
          <SelectField
            label="Award rest"
            options={rests}
            value={rest}
            onChange={(next) => edit.change({ rest: next, ...(rest === 'none' && { awake: dead }) })}
          />
        </div>
        {rest !== 'none' && (
          <fieldset aria-label="Rest recipients">
            <div className="session-time-party">
              {party.map(({ id, name }) => (
                <CheckboxRow
                  key={id}
                  label={dead.includes(id) ? `${name} (dead)` : name}
                  checked={!awake.includes(id)}
                  onChange={(isChecked) =>
                    edit.change({ awake: isChecked ? awake.filter((other) => other !== id) : [...awake, id] })
                  }
                />
              ))}
            </div>
            <StayingUsedUp resting={resting} />
            <Disclosure variant="inline" summary="What a rest restores">
              <p className="small hint">
                Short rest: short-rest resources. Long rest: HP, death saves, spell slots and short/long-rest resources.
                The DM decides whether the elapsed hours qualify. Hit dice, conditions and manual resources remain
                DM-managed, as on the character sheet.
              </p>
              <p className="small hint">Wands and the like have “Recharge” in their menu in the inventory.</p>
            </Disclosure>
          </fieldset>
        )}
        <div className="session-time-work">
          <CheckboxRow
            label="Allow assigned characters to perform approved property downtime work during these hours"
            {...edit.tick('allowDowntime')}
          />
          <Disclosure variant="inline" summary="What goes on in these hours">
            <p className="small hint">
              Only existing approved projects, assignments, skills and location permissions are used. Contractors
              progress with elapsed hours; rent, wages, deliveries, letters and shops settle at crossed campaign days.
              Work is prorated over a 24-hour campaign day.
            </p>
            <ArrowLink href="/features/properties">Configure property projects &amp; downtime actions</ArrowLink>
          </Disclosure>
        </div>
        <LongTextField
          label="Time advance note"
          grows
          hint="Players read it beside what these hours bring and cost."
          maxLength={sessionTimeReceiptSchema.shape.note.maxLength ?? undefined}
          {...edit.field('note')}
        />
      </fieldset>
      <TimePreview table={table} quote={quote}>
        <DraftNotice of={edit} />
        <Button type="submit" disabled={isBusy}>
          {isBusy ? 'Saving…' : submitLabel}
        </Button>
        {/* What is chosen next isn't recorded yet. */}
        <FormMessages error={error} notice={edit.isDirty ? '' : notice} />
      </TimePreview>
      <TimeHistory history={readWorld(table.journal.world).timeHistory} />
    </Form>
  )
}

/** Whoever awards a rest takes it that everything is back. */
function StayingUsedUp({ resting }: { resting: readonly Purse[] }) {
  // Goes by the sheet alone and not by the kind of rest, so a short and a long rest name the same
  // resources. Somebody without a sheet, or with nothing left over, adds no entry. A monk whose
  // manual “Ki” is at 0 of 2 gives “Ana (Ki)”.
  const left = resting.flatMap(({ name, sheet }) => {
    const names = sheet ? staysUsedUp(sheet).map((resource) => resource.name) : []
    return names.length > 0 ? `${name} (${names.join(', ')})` : []
  })
  if (left.length === 0) return null
  return (
    <p className="small hint">
      This rest doesn’t restore: {left.join(', ')}. Their recovery is “manual” on the sheet, under “Edit sheet →
      Combat”.
    </p>
  )
}

/**
 * Without a session name there is no running session, and the line offers to start one instead.
 */
function Clock({ table, sessionName }: { table: CampaignTable; sessionName: string | undefined }) {
  // A campaign that has no minute yet stands at midnight.
  const { day, minuteOfDay = 0 } = parseFinance(table.journal.finance)
  return (
    <header>
      <h2 className="heading">
        Campaign day {day} · {timeOfDay(minuteOfDay)}
      </h2>
      <p className="small hint">
        {sessionName === undefined ? (
          <>
            <TextButton onClick={openSessionSheet}>Start a recorded session</TextButton> from the Desk to advance time.
          </>
        ) : (
          `Active session: ${sessionName}`
        )}
      </p>
    </header>
  )
}
