/*
 * Lets the DM set the terms of a journey, see what the coming days would bring, and approve them.
 * The pending downtime preview is the shared state: days, costs, notices and accompanying journeys
 * are read from it, not kept in the component. A control therefore doesn't change a local value
 * but calls prepare, which saves altered terms where allowed and then plans the downtime anew.
 * Approving applies that preview by its id; closing the panel leaves it pending, while Cancel
 * withdraws it.
 */
import type { ReactNode } from 'react'
import { clamp } from '#model/base/clamp.ts'
import { findById } from '#model/base/index-of-id.ts'
import { capitalized, countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeReceipt } from '#model/records/finance/downtime-receipt.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { type Journey, travelPaces } from '#model/records/party/journey.ts'
import { travelSettings } from '#model/records/party/travel-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaignMinute, minutesOfDay } from '#model/rules/finance/campaign-minute.ts'
import { pendingDowntime, pendingJourneyDowntime } from '#model/rules/finance/pending-downtime.ts'
import {
  formatMiles,
  journeyDayPlan,
  measureJourneyRoute,
  minutesToDays,
  timeOfDayText,
} from '#model/rules/maps/measure.ts'
import { journeyDaysLeft, journeyDeciMiles } from '#model/rules/travel/journey-progress.ts'
import { journeyPlaceName, journeysOf } from '#model/rules/travel/journeys.ts'
import { runCommand } from '#ledger/run.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { SidePanel } from '../frame/side-panel.tsx'
import { strayedText } from './journey-approval.ts'
import { journeyDowntimePlan, newTerms, resetJourneyProposal, saveJourney } from './journey-changes.ts'
import { JourneyCosts } from './journey-costs.tsx'
import { campaignDay } from './journey-progress.tsx'
import { journeyDaysText, journeyTitle, legTerrainLabel } from './journey-words.ts'
import { TravelSettingsForm } from './travel-settings-form.tsx'
import { useJourneyAction } from './use-journey-action.ts'

interface JourneyReviewPanelProps {
  table: CampaignTable
  journeyId: string
  close: () => void
}

/**
 * Shared by the review and by the message for a missing journey, so the panel keeps its title and
 * look when the journey vanishes.
 */
const frame = { title: 'Journey review · DM', closeLabel: 'Close journey review', className: 'journey-review' }

/** Where the DM decides on a journey: how fast it goes, for how many days now, and what it costs. */
export function JourneyReviewPanel({ table, journeyId, close }: JourneyReviewPanelProps) {
  // Looked up on each render, so a journey that disappears while the panel is open leads to the
  // message below instead of stale data.
  const journey = findById(journeysOf(table), journeyId)
  if (journey) return <Review key={journeyId} table={table} journey={journey} close={close} />
  return (
    <SidePanel {...frame} onClose={close}>
      <p>This journey no longer exists.</p>
      <Button variant="secondary" onClick={close}>
        Close
      </Button>
    </SidePanel>
  )
}

interface ReviewProps {
  table: CampaignTable
  journey: Journey
  close: () => void
}

/** What shall be prepared anew; what isn't named stays. */
interface Wanted {
  /**
   * Laid over the terms from newTerms, so a value named here wins over one found there.
   */
  changes?: Partial<Journey>
  /** Without a number, all that are left. */
  days?: number
  /**
   * Ids of other active journeys that travel in the same days. Left out, the present choice stays;
   * an empty list takes them all out.
   */
  others?: readonly string[]
}

function Review({ table, journey, close }: ReviewProps) {
  // While a command runs, isBusy locks the footer buttons and, through the fieldset, the controls
  // in the parts below, so two preparations can't be started from here at once.
  const { isBusy, error, notice, run, send } = useJourneyAction()
  const { status, frozen, legs, mapId, message } = journey
  const isActive = status === 'active'
  // Only a preview for this journey counts. Another one that waits leaves this undefined, and the
  // panel then offers to prepare and warns that the other will be replaced.
  const preview = pendingJourneyDowntime(table, journey.id)
  const quote = preview?.quote.journey
  // The upper end of the day choice. Without frozen terms the days left can't be read, so the
  // preview's own number serves, or 1 when there is none.
  const mostDays = frozen ? journeyDaysLeft(journey) : (preview?.days ?? 1)
  const days = preview?.days ?? mostDays
  // Which journeys come along is read back from the preview, so the ticks survive closing and
  // reopening the panel.
  const others = preview?.quote.journeys?.map(({ journeyId }) => journeyId) ?? []

  const prepare = (wanted: Wanted = {}) =>
    void run(
      async () => {
        // The terms are merged at the moment of pressing: first what newTerms finds, then what the
        // DM just chose.
        const changes = { ...newTerms(table, journey), ...wanted.changes }
        // A journey under way keeps its terms, so changes are ignored for it and just the days are
        // planned anew. An empty set of changes needs no saving either.
        const isChanged = !isActive && Object.keys(changes).length > 0
        const plan = isChanged ? resetJourneyProposal(journey, changes) : journey
        // Compares by identity: an unchanged plan is the journey object itself. A changed one must
        // be saved and awaited first, since the downtime is planned for the journey by these new
        // terms.
        if (plan !== journey) await runCommand(saveJourney(journey, plan))
        // Counted from plan and not from journey, so a faster pace can shorten the trip at once. A
        // change of costs names its days and so keeps a shorter window; a change of pace names
        // none and goes back to all the days left.
        const left = wanted.days ?? daysOf(table, plan)
        // Keeps the number in range: 0 days left still asks for 1, and 5000 is cut to 3650.
        return runCommand(journeyDowntimePlan(table, plan, clamp(left, 1, 3650), wanted.others ?? others))
      },
      undefined,
      '',
    )
  // Applies the preview that is on screen, by its id. The terms aren't sent again, so what is
  // approved is what was last prepared.
  const approve = () =>
    preview &&
    void send(
      () => ({ kind: 'downtime-apply', downtimeId: preview.id, endSession: false }),
      undefined,
      isActive ? 'Downtime approved; the party travels on.' : 'Approved. The party departs.',
    )
  // With a preview, the panel closes through the success step of the cancelling command; without
  // one there is nothing to withdraw and it closes directly.
  const cancel = () =>
    preview ? void send(() => ({ kind: 'downtime-cancel', downtimeId: preview.id }), close) : close()
  // A single short line disables approval. No preview counts as not short, which does no harm
  // because the footer is missing then.
  const isShort = quote?.lines.some(({ short }) => short) ?? false
  const strayed = strayedText(table, journey)
  // Any status outside these three ends the choices: the parts and the prepare button disappear,
  // and a line says whether the journey arrived or is simply over.
  const isOver = !['proposed', 'planned', 'active'].includes(status)
  return (
    <SidePanel
      {...frame}
      onClose={close}
      footer={
        preview && (
          <>
            {isShort && (
              <ErrorLine>The payer can&rsquo;t cover the costs. Choose another, or turn a line off.</ErrorLine>
            )}
            <Button disabled={isBusy || isShort} onClick={approve}>
              {isActive ? `Approve ${countOf(days, 'day')}` : 'Approve & depart'}
            </Button>
            <Button variant="outline" disabled={isBusy} onClick={close}>
              Save to Review Inbox
            </Button>
            <Button variant="ghost" disabled={isBusy} onClick={cancel}>
              Cancel
            </Button>
          </>
        )
      }
    >
      <p>
        <strong>{journeyTitle(table, journey)}</strong>
        <br />
        <span className="small hint">
          {countOf(legs.length, 'leg')}
          {frozen && ` · ${formatMiles(journeyDeciMiles(journey))}`}
          {mapId !== undefined && ' · drawn on the map'}
        </span>
      </p>
      {message && <p>“{message}”</p>}
      {strayed && <p className="loss">{strayed}</p>}
      <FormMessages error={error} notice={notice} />
      {isOver && <p>{status === 'arrived' ? 'This journey has arrived.' : 'This journey is over.'}</p>}
      {!preview && !isOver && (
        <div className="route-part">
          <p>No downtime preview is prepared for this journey.</p>
          <Button disabled={isBusy} onClick={() => prepare()}>
            Prepare the review
          </Button>
          <ReplacedPreview table={table} />
        </div>
      )}
      {!isOver && (
        <fieldset disabled={isBusy} className="journey-parts">
          <PaceChoice table={table} journey={journey} prepare={prepare} />
          {preview && (
            <>
              <OtherGroups {...{ table, journey, days, others }} prepare={prepare} />
              <DayPlan {...{ table, journey, preview, mostDays }} prepare={prepare} />
              <Travellers table={table} journey={journey} preview={preview} />
              <Part title="Journey (optional lines)">
                <JourneyCosts
                  {...{ table, preview, days }}
                  journey={isActive ? journey : { ...journey, ...newTerms(table, journey) }}
                  change={(costs) => prepare({ changes: { costs }, days })}
                />
              </Part>
              <Notices table={table} journey={journey} preview={preview} />
            </>
          )}
        </fieldset>
      )}
    </SidePanel>
  )
}

function daysOf(table: CampaignTable, journey: Journey): number {
  // Frozen terms come first: once they exist, the days left follow from them and the map is not
  // measured again.
  if (journey.frozen) return journeyDaysLeft(journey)
  const map = findById(readWorld(table.journal.world).maps, journey.mapId ?? '')
  // A journey without a map that can be found has no route to measure, so it is planned for a
  // single day.
  return map ? minutesToDays(measureJourneyRoute(map, journey).durationMinutes) : 1
}

function Part({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="route-part">
      <h3 className="caps">{title}</h3>
      {children}
    </section>
  )
}

/** Preparing takes the place of other days that wait. */
function ReplacedPreview({ table }: { table: CampaignTable }) {
  // Shown only when this journey has no preview of its own, so whatever is pending here belongs to
  // something else.
  const other = pendingDowntime(table)
  if (!other) return null
  return (
    <p className="small hint">
      <strong>Replaces a pending preview.</strong> The pending downtime preview “{other.name}” (
      {countOf(other.days, 'day')}) will be cancelled; only one downtime preview can be pending. No coins moved for it.
    </p>
  )
}

interface PartProps {
  table: CampaignTable
  journey: Journey
  prepare: (wanted: Wanted) => void
}

function PaceChoice({ table, journey, prepare }: PartProps) {
  // The pace is stored as a preset and its miles together, so the journey carries its own number.
  // Later changes to the campaign's presets don't alter that stored number by themselves.
  const { pace, forcedMarchHours, status } = journey
  // The settings give both the miles per preset and the limit for a forced march. A limit of 4
  // extra hours yields five options, from 0, shown as Off, to 4.
  const { paces, forcedMarch } = travelSettings(readWorld(table.journal.world).travel)
  const isActive = status === 'active'
  // Appears where the select doesn't: when the settings rule out forced marches or the journey is
  // under way. Hours already set are still told, such as 2 as "Forced march 2 h".
  const march = forcedMarchHours > 0 ? `Forced march ${forcedMarchHours} h` : 'Forced march off'
  return (
    <Part title="Pace">
      {isActive ? (
        <p>{pace.milesPerDay} mi/day · frozen while the journey is under way.</p>
      ) : (
        <>
          <SegmentedControl
            label="Pace"
            value={pace.preset === 'custom' ? 'normal' : pace.preset}
            onChange={(preset) => prepare({ changes: { pace: { preset, milesPerDay: paces[preset] } } })}
            options={travelPaces.map((preset) => ({
              value: preset,
              label: `${capitalized(preset)} ${paces[preset]}\u00a0mi/day`,
            }))}
          />
          <p className="small hint">Presets come from this campaign&rsquo;s travel settings.</p>
          <Disclosure variant="inline" summary="Edit paces and travel settings" bodyClassName="pt-2">
            <TravelSettingsForm table={table} />
          </Disclosure>
        </>
      )}
      {forcedMarch.allowed && !isActive ? (
        <SelectField
          label="Forced march (extra hours a day)"
          options={Array.from({ length: forcedMarch.maxExtraHours + 1 }, (_, hours) => ({
            value: hours,
            label: hours === 0 ? 'Off' : countOf(hours, 'extra hour'),
          }))}
          value={forcedMarchHours}
          onChange={(forcedMarchHours) => prepare({ changes: { forcedMarchHours } })}
        />
      ) : (
        <p className="small hint">
          {march}. Coinreckoner doesn&rsquo;t roll saves or apply exhaustion; the DM decides.
        </p>
      )}
    </Part>
  )
}

/**
 * At this number the unticked boxes are disabled. Ticked ones stay usable, otherwise the DM
 * couldn't swap one group for another.
 */
const mostOthers = 5

function OtherGroups({
  table,
  journey,
  days,
  others,
  prepare,
}: PartProps & { days: number; others: readonly string[] }) {
  // Only journeys already under way can come along; this one is left out because it travels in the
  // window anyway. A tick plans again with the same days, so choosing company doesn't stretch the
  // window.
  const travelling = journeysOf(table).filter(({ id, status }) => status === 'active' && id !== journey.id)
  if (travelling.length === 0) return null
  return (
    <Part title="Other groups travelling">
      <p className="small hint">
        Time is shared: approving {countOf(days, 'day')} passes them for every group. Tick the journeys that also travel
        in this window; the others stay put.
      </p>
      {travelling.map((other) => {
        const isTicked = others.includes(other.id)
        // 1200 of 4800 minutes gives 25. The fallback of 1 keeps the division defined when there
        // are no frozen terms.
        const share = Math.round((other.elapsedMinutes / (other.frozen?.durationMinutes ?? 1)) * 100)
        return (
          <CheckboxRow
            key={other.id}
            label={`${journeyTitle(table, other)} · ${share}% travelled`}
            checked={isTicked}
            disabled={!isTicked && others.length >= mostOthers}
            onChange={(isWanted) =>
              prepare({ days, others: isWanted ? [...others, other.id] : others.filter((id) => id !== other.id) })
            }
          />
        )
      })}
    </Part>
  )
}

interface PreviewProps {
  table: CampaignTable
  journey: Journey
  preview: DowntimeReceipt
}

function DayPlan({ table, journey, preview, mostDays, prepare }: PartProps & PreviewProps & { mostDays: number }) {
  const { frozen, elapsedMinutes, legs, destinationLocationId } = journey
  const { quote, days } = preview
  // Both are needed: the frozen terms hold the length of the whole trip, the quote says which
  // stretch of it these days cover.
  if (!frozen || !quote.journey) return null
  // Minutes of travel since departure, not clock times. A window from 960 to 1440 covers 480
  // minutes of the trip.
  const { fromMinutes, toMinutes, arrived } = quote.journey
  const today = campaignDay(table)
  const destination = journeyPlaceName(table, destinationLocationId)
  const weights = frozen.legDeciMiles ?? []
  // Cuts the stretch between the two marks into days, numbered from today. Each row names the legs
  // walked, the distance and, where the trip ends, an arrival minute.
  const plan = journeyDayPlan(weights, frozen.durationMinutes, fromMinutes, toMinutes, today)
  // The travel minutes of this window are added to the present campaign minute, so 480 minutes end
  // 480 after now. The result is shown only where the journey does arrive.
  const arrivesAt = campaignMinute(parseFinance(table.journal.finance)) + toMinutes - fromMinutes
  // Midnight is the end of a day.
  const arrivalDay = Math.ceil(arrivesAt / minutesOfDay) - 1
  // Time within the day. An arrival after exactly 3 times minutesOfDay leaves 0 here and counts
  // for day 2, where rounding down would name day 3; at 2.5 times, it is day 2 by either way.
  const arrival = timeOfDayText(arrivesAt % minutesOfDay)
  return (
    <Part title="Days">
      <p>
        {journeyDaysText(frozen.durationMinutes - elapsedMinutes)}.{' '}
        {arrived
          ? `Departs day ${today}; arrives day ${arrivalDay} at ${arrival}.`
          : `Day ${today} to day ${today + days - 1}; the party stops on the road.`}
      </p>
      <ol className="journey-days">
        {alike(
          plan.map(({ day, deci, legs: walked, arrivalMinute }) => {
            // A set, so two legs over the same terrain name it once. Indexes without a leg add
            // nothing.
            const land = new Set(walked.flatMap((leg) => (legs[leg] ? legTerrainLabel(legs[leg]) : [])))
            // Arrival is told only if the destination has a name, since the phrase would otherwise
            // break off after "reach".
            const isReached = arrivalMinute !== undefined && destination
            const reached = isReached ? ` · reach ${destination} ${arrival}` : ''
            // The clock may run past the end of the row's day. A row for day 4 with an arrival on
            // day 5 gets " on day 5" added.
            const onNextDay = isReached && arrivalDay > day ? ` on day ${arrivalDay}` : ''
            return { day, text: `${[...land].join(', ')} · ${formatMiles(deci)}${reached}${onNextDay}` }
          }),
        ).map(({ from, to, text }) => (
          <li key={from}>
            <strong>{from === to ? `Day ${from}` : `Days ${from}–${to}`}</strong>
            <span>
              {text}
              {from !== to && ' each'}
            </span>
          </li>
        ))}
      </ol>
      {mostDays > 1 && (
        <SelectField
          label="Apply now"
          hint="Fewer days leaves the party on the route; the rest is applied later from the same frozen route."
          options={Array.from({ length: mostDays }, (_, index) => mostDays - index).map((count) => ({
            value: count,
            label:
              count === mostDays
                ? `All ${countOf(count, 'day')} · arrive${destination && ` at ${destination}`}`
                : `${countOf(count, 'day')} · stop on the road (day ${today + count})`,
          }))}
          value={days}
          onChange={(days) => prepare({ days })}
        />
      )}
    </Part>
  )
}

/** Days that are told in the same words are told once: what a long journey costs stands below them. */
function alike(days: readonly { day: number; text: string }[]): { from: number; to: number; text: string }[] {
  // Keeps the first day of each run of equal texts. The first entry has no forerunner to equal, so
  // it is kept as well. Only neighbours are compared: the same words after a different day start a
  // new run.
  const starts = days.filter(({ text }, index) => text !== days[index - 1]?.text)
  return starts.map(({ day, text }, index) => {
    // A run ends the day before the next one starts, which needs days in unbroken ascending order.
    // Texts x, x, y, x on days 3 to 6 give 3–4, 5–5 and 6–6.
    const next = starts[index + 1]?.day
    // The last run has no successor and reaches to the last day of the list.
    return { from: day, to: next === undefined ? (days.at(-1)?.day ?? day) : next - 1, text }
  })
}

function Travellers({ table, journey, preview }: PreviewProps) {
  // Names come from the travellers fixed in the frozen terms, not from who is with the party now.
  // An id whose purse can't be found is dropped by flatMap instead of leaving a gap in the list.
  const names = journey.frozen?.travellerIds.flatMap((id) => findById(table.purses, id)?.name ?? []) ?? []
  // The remark that follows each text sends the DM to the character's sheet, because this panel
  // has no control for who travels.
  const staying = preview.quote.journey?.notices.filter(({ kind }) => kind === 'stays-behind') ?? []
  return (
    <Part title="Who travels">
      <p>{names.length > 0 ? `The party: ${names.join(', ')}.` : 'No characters travel with the party.'}</p>
      {staying.map(({ purseId, text }) => (
        <p key={purseId} className="small hint">
          {text} Change that on their sheet first if they should come.
        </p>
      ))}
    </Part>
  )
}

function Notices({ table, journey, preview }: PreviewProps) {
  const notices = preview.quote.journey?.notices ?? []
  // Just the texts are kept, since they are joined into one sentence with commas.
  const left = notices.filter(({ kind }) => kind === 'left-behind').map(({ text }) => text)
  // The whole notices are kept here, because shop and day together make the key: one shop may
  // close on several days of the trip.
  const closed = notices.filter(({ kind }) => kind === 'schedule')
  // The fallback uses || and not ??, so an empty name is replaced as well and the sentence on
  // arrival stays complete.
  const place = journeyPlaceName(table, journey.destinationLocationId) || 'the end of the route'
  return (
    <>
      {left.length > 0 && (
        <Part title="Shops the party leaves behind">
          <p>
            While travelling, located shops are unavailable to players, as with Move party freely: {left.join(', ')}.
          </p>
        </Part>
      )}
      {closed.length > 0 && (
        <Part title="Shops that close during travel">
          {closed.map(({ shopId, day, text }) => (
            <p key={`${shopId} ${day}`}>{text}</p>
          ))}
        </Part>
      )}
      <Part title="Arrival">
        <p>
          When the marker reaches {place} you&rsquo;ll be asked to confirm Move party here. Nothing moves the party
          there automatically.
        </p>
      </Part>
    </>
  )
}
