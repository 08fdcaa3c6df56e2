/*
 * Shows a character's time away from the party and lets it be begun or cancelled. The placement
 * decides which: with a downtime in it the return is told and the cancel form offered, without one
 * the start form folds out. Both forms submit a world action that carries the placement as it was
 * shown. What a character began at the present campaign minute also opens the fold and fills in
 * the next form, so several can be sent off for the same thing. Times are kept in campaign
 * minutes, and hours and days are derived from them.
 */
import { useRef } from 'react'
import { clsx } from 'clsx'
import { timeOfDay } from '#model/base/campaign-time-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import type { CharacterDowntime as Downtime, CharacterPosition } from '#model/records/party/character-position.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaignMinute, minutesOfDay } from '#model/rules/finance/campaign-minute.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import type { ButtonVariant } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { PlaceField } from './place-field.tsx'

interface CharacterDowntimeProps {
  table: CampaignTable
  placement: CharacterPosition
  /** Where it would be spent, as long as nothing else is chosen. */
  locationId: string | null
  /** Of the button that begins. */
  variant: ButtonVariant
}

/** The time that a character is away on its own: what is left of it, or the way to begin. */
export function CharacterDowntime(props: CharacterDowntimeProps) {
  const { table, placement } = props
  // The section is rendered in both states, so it can take the focus while the form that was just
  // used disappears.
  const part = useRef<HTMLElement>(null)
  // Each form gives way to the other: the focus stays where they stand.
  const onDone = () => part.current?.focus({ preventScroll: true })
  const { purseId, downtime } = placement
  return (
    <section ref={part} tabIndex={-1} aria-label="Downtime" className={clsx(downtime && 'placement-away')}>
      {downtime ? (
        <>
          <h3 className="caps">Downtime: {downtime.name}</h3>
          <p className="my-2">{returnText(table, downtime)}</p>
          <p className="small hint mb-3">
            Advance approved campaign time in Downtime or Session Time. Results and rewards are recorded by the DM.
          </p>
          <WorldActionForm
            label="Cancel character downtime & restore placement"
            variant="secondary"
            submit={() => ({ kind: 'character-downtime-cancel', purseId, before: placement })}
            onDone={onDone}
          />
        </>
      ) : (
        <FoldSection
          look="line"
          title="Start a downtime action"
          hint="Away for some days or hours"
          defaultOpen={begunNow(table) !== undefined}
        >
          <StartDowntimeForm {...props} onDone={onDone} />
          <p className="small hint">
            Temporarily leaves the party until this action&apos;s campaign time is complete. Completion restores the
            current saved placement. This action does not award money or items. Elapsed time uses a 24-hour campaign
            day. Approved downtime budgets prorate away time against the period&apos;s usable-hours allowance; training
            days use their separate conversion.
          </p>
        </FoldSection>
      )}
    </section>
  )
}

/**
 * Works from the stored finish minute, not from the length once entered. At campaign minute 0 with
 * a finish at 1800 it tells 30 campaign hours, on day 1 at 06:00, since days count from 0 here.
 */
function returnText(table: CampaignTable, { finishMinute, returnInParty }: Downtime): string {
  const left = finishMinute - campaignMinute(parseFinance(table.journal.finance))
  // A begun hour counts as a whole one, so 61 minutes read as 2 hours. A finish already past reads
  // as 0, not as a negative number.
  const hours = Math.max(0, Math.ceil(left / 60))
  const when = `on day ${Math.floor(finishMinute / minutesOfDay)} at ${timeOfDay(finishMinute)}`
  const where = returnInParty ? 'the party' : 'the previous location / NPC list'
  return `Returns after ${countOf(hours, 'campaign hour')}, ${when}. Returns to ${where}.`
}

/** What somebody else went away for at this very time. Several mostly go together. */
export function begunNow({ journal }: CampaignTable): Downtime | undefined {
  // Only an exact match counts: once campaign time has moved on, earlier departures no longer
  // serve as a model.
  const now = campaignMinute(parseFinance(journal.finance))
  // When several began at this minute, the last in stored order wins. Without a match the result
  // is undefined, which callers read as nobody having just left.
  return readWorld(journal.world).characterPositions.findLast(({ downtime }) => downtime?.startedMinute === now)
    ?.downtime
}

/**
 * Both ranges end at the same length, as 3650 days are 87,600 hours. The finest step, a quarter of
 * an hour, still gives 15 whole minutes. An amount of 1 fits both, which matters because a change
 * of unit resets the amount to it.
 */
const units = {
  days: { label: 'Campaign days', min: 1, max: 3650, step: 1 },
  hours: { label: 'Elapsed campaign hours', min: 0.25, max: 87_600, step: 0.25 },
}

interface WrittenDowntime {
  name: string
  unit: keyof typeof units
  /**
   * Counted in the chosen unit, so the number alone doesn't tell the length.
   */
  amount: number
  /** Once another one is chosen than where the character is. */
  locationId?: string | null
}

/** The form as it is filled in before anybody touches it. */
function usualDowntime(last: Downtime | undefined): WrittenDowntime {
  // The empty name keeps the start button disabled until an action is written.
  if (!last) return { name: '', unit: 'days', amount: 1 }
  const hours = (last.finishMinute - last.startedMinute) / 60
  // Multiples of 24 hours come back as days: 4320 minutes are 72 hours and so 3 days, while 1800
  // minutes stay 30 hours. What was entered as 24 hours therefore reappears as 1 day.
  const isDays = hours % 24 === 0
  return { name: last.name, unit: isDays ? 'days' : 'hours', amount: isDays ? hours / 24 : hours }
}

function StartDowntimeForm(props: CharacterDowntimeProps & { onDone: () => void }) {
  const { table, placement, variant, onDone } = props
  // The purse id in the form's key gives each character a draft of its own.
  const edit = useDraft<WrittenDowntime>({
    form: `character-downtime/${placement.purseId}`,
    subject: 'character downtime',
    blank: () => usualDowntime(begunNow(table)),
  })
  // The default steps in for undefined alone. A chosen null, which means no place, is kept; until
  // something is chosen, the place follows the one passed in.
  const { name, unit, amount, locationId = props.locationId } = edit.draft
  const { label, ...limits } = units[unit]
  // Hours travel as exact minutes with the days rounded up beside them: 30 hours give 2 days and
  // 1800 minutes, a quarter of an hour gives 1 day and 15 minutes.
  const length = () => {
    return unit === 'days' ? { days: amount } : { days: Math.ceil(amount / 24), durationMinutes: amount * 60 }
  }
  return (
    <WorldActionForm
      label="Start character downtime"
      variant={variant}
      edit={edit}
      submitDisabled={name.trim() === ''}
      submit={() => {
        const { purseId } = placement
        return { kind: 'character-downtime-start', purseId, before: placement, name, ...length(), locationId }
      }}
      onDone={onDone}
    >
      <TextField label="Action" maxLength={200} {...edit.field('name')} />
      <div className="placement-length">
        <SelectField
          label="Duration unit"
          options={{ days: 'Elapsed campaign days (24 hours)', hours: 'Elapsed campaign hours' }}
          value={unit}
          onChange={(value) => edit.change({ unit: value, amount: 1 })}
        />
        <NumberField label={label} key={unit} {...limits} {...edit.field('amount')} />
        <PlaceField
          label="Downtime location"
          market={readMarket(table.journal.market)}
          value={locationId}
          onChange={(chosen) => edit.change({ locationId: chosen })}
        />
      </div>
    </WorldActionForm>
  )
}
