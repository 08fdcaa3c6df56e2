/*
 * Shows a journey that has set out, as a side panel with controls for the DM and as a card without
 * controls of its own for a seat at the table. Both take the progress from the journey record and
 * its frozen figures, and mark each leg with the same legState. The panel doesn't alter the
 * journey itself: it sends a command to prepare the remaining days and goes on to the review, asks
 * the arrival question again, or saves the journey as stopped.
 */
import type { ReactNode } from 'react'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { formatMiles } from '#model/rules/maps/measure.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { actorGroupIds } from '#model/rules/party/group-members.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { currentJourneyLeg, journeyDaysLeft, journeyDeciMiles } from '#model/rules/travel/journey-progress.ts'
import { journeyGroupId, journeyPlaceName } from '#model/rules/travel/journeys.ts'
import { pendingJourneyDowntime } from '#model/rules/finance/pending-downtime.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import type { Seat } from '#storage/device/seat.ts'
import { Button } from '#ui/controls/button.tsx'
import { SidePanel } from '../frame/side-panel.tsx'
import { journeyDowntimePlan, saveJourney } from './journey-changes.ts'
import { campaignDay, JourneyProgressBar, legState } from './journey-progress.tsx'
import { journeyTitle, legTerrainLabel, paceLabel, travelDays } from './journey-words.ts'
import { useJourneyAction } from './use-journey-action.ts'

interface JourneyProps {
  table: CampaignTable
  journey: Journey
}

/**
 * Leaving the panel and opening the review are up to the parent; the panel just calls back.
 */
interface UnderWayProps extends JourneyProps {
  close: () => void
  /**
   * Called at once if days for this journey are already pending, so that no second plan is made;
   * otherwise handed to send along with the new plan.
   */
  openReview: () => void
  /** Asks again whether the travellers move in. */
  askArrival: () => void
}

/** How a journey goes, for the DM: the next days of it, or its end. */
export function JourneyUnderWayPanel({ table, journey, close, openReview, askArrival }: UnderWayProps) {
  // One busy state serves both commands, so preparing days and stopping can't be started from here
  // while the other is running.
  const { isBusy, error, notice, send } = useJourneyAction()
  const { status, pace, frozen, elapsedMinutes, downtimeIds, points = [] } = journey
  // Without frozen figures the duration falls back to 1 rather than 0, because it is a divisor
  // below, and the list of legs stays empty.
  const { durationMinutes = 1, legDeciMiles = [] } = frozen ?? {}
  const length = journeyDeciMiles(journey)
  // Distance is taken as the share of time that has passed, whatever the terrain of each leg. With
  // 480 tenths of a mile and 1440 of 2880 minutes gone, that is 240 tenths, or 24 miles.
  const travelled = formatMiles(Math.round((length * elapsedMinutes) / durationMinutes))
  // Points without a place name are numbered from 1, so index 0 reads “Point 1”. Leg i runs from
  // point i to point i + 1, so there is one more point than there are legs.
  const name = (index: number) => journeyPlaceName(table, points[index]?.locationId) || `Point ${index + 1}`
  // The same number stands on the button and goes into the plan, so what is prepared is what the
  // label promised.
  const daysLeft = journeyDaysLeft(journey)
  return (
    <SidePanel
      title={status === 'arrived' ? 'Journey arrived' : 'Journey under way'}
      closeLabel="Close journey"
      onClose={close}
      className="journey-panel"
      footer={
        <>
          <FormMessages error={error} notice={notice} />
          {status === 'active' && (
            <Button
              disabled={isBusy}
              onClick={() =>
                pendingJourneyDowntime(table, journey.id)
                  ? openReview()
                  : void send(() => journeyDowntimePlan(table, journey, daysLeft), openReview)
              }
            >
              Prepare remaining {countOf(daysLeft, 'day')}…
            </Button>
          )}
          {status === 'arrived' && journey.destinationLocationId && (
            <Button onClick={askArrival}>Move party here…</Button>
          )}
          <Button
            variant="outline"
            disabled={isBusy}
            onClick={() =>
              void send(
                () => saveJourney(journey, { ...journey, status: 'stopped' }),
                undefined,
                'Stopped on the road. The journey stays in the journal.',
              )
            }
          >
            Stop the journey here
          </Button>
        </>
      }
    >
      <p className="small hint">
        {journeyTitle(table, journey)} · {pace.preset === 'custom' ? `${pace.milesPerDay} mi/day` : paceLabel(journey)}
      </p>
      <JourneyProgressBar journey={journey} />
      <p>
        <strong>Day {campaignDay(table)}</strong> · Route locked while travelling. Travelled {travelled} of{' '}
        {formatMiles(length)} · {travelDays(elapsedMinutes)} of {travelDays(durationMinutes)} days. Approved{' '}
        {countOf(downtimeIds.length, 'downtime')}.
      </p>
      <ol aria-label="Journey legs" className="route-legs">
        {legDeciMiles.map((leg, index) => (
          // oxlint-disable-next-line react/no-array-index-key -- a leg is known by its place
          <li key={index} data-state={legState(journey, index)}>
            <strong>
              {name(index)} → {name(index + 1)}
            </strong>
            <span className="small hint">
              {formatMiles(leg)} · {legState(journey, index)}
              {journey.legs[index] && ` · ${legTerrainLabel(journey.legs[index])}`}
            </span>
          </li>
        ))}
      </ol>
      <p className="small hint">
        The route, scale and duration were frozen when the journey was approved, like a voyage. To change course, stop
        the journey here and plan a new one from the party&rsquo;s position. Stopping changes no money and keeps this
        journey in the journal.
      </p>
    </SidePanel>
  )
}

/**
 * The seat decides whether the viewer belongs to the travelling group; children are placed at the
 * foot of the card.
 */
interface TravellingProps extends JourneyProps {
  seat: Seat
  children?: ReactNode
}

/** How a journey goes, for those who make it, and for the other groups of a divided party. */
export function TravellingCard({ table, seat, journey, children }: TravellingProps) {
  // Some of these can be absent in the viewer's copy: without a mapId the card explains that the
  // map is private, and without frozen figures it counts the duration as 0, which does no harm
  // here as nothing is divided by it.
  const { status, legs, elapsedMinutes, frozen, mapId, destinationLocationId } = journey
  // Empty when the route ends at no named place; the headings then speak of the road or of the end
  // of the route.
  const destination = journeyPlaceName(table, destinationLocationId)
  const hasArrived = status === 'arrived'
  const onTheWay = destination ? `Bound for ${destination}` : 'On the road'
  // There may be no leg at this index, in which case the line about the present terrain is left
  // out.
  const leg = legs[currentJourneyLeg(journey)]
  // A seat can act for several groups, so the journey's group is looked up in a list. The notice
  // that shops are unavailable is for the travellers themselves, not for groups that merely look
  // on.
  const isOwn = actorGroupIds(table, seat).includes(journeyGroupId(journey))
  return (
    <section aria-label="Travelling" className="journey-card">
      <p className="caps hint">
        {hasArrived ? 'Arrived' : 'Travelling'}
        {isPartySplit(table) && ` · ${groupBadge(table, journey.groupId).name}`}
      </p>
      <h3 className="subheading">{hasArrived ? `Arrived near ${destination || 'the end of the route'}` : onTheWay}</h3>
      <p>
        Day {campaignDay(table)} · {travelDays(elapsedMinutes, 1)} of {travelDays(frozen?.durationMinutes ?? 0, 1)} days
        {leg && ` · now: ${legTerrainLabel(leg)}`}
      </p>
      <JourneyProgressBar journey={journey} />
      <ol aria-label="Journey legs" className="route-legs">
        {legs.map((each, index) => (
          // oxlint-disable-next-line react/no-array-index-key -- a leg is known by its place
          <li key={index} data-state={legState(journey, index)}>
            <strong>{legTerrainLabel(each)}</strong>
            <span className="small hint">{legState(journey, index)}</span>
          </li>
        ))}
      </ol>
      <p className="small hint">
        {mapId === undefined &&
          'The DM’s map for this journey is private, so its route and the party’s position aren’t shown. '}
        {isOwn && 'Shops and services are unavailable while travelling.'}
        {hasArrived && ' Waiting for the DM to move the party in.'}
      </p>
      {children}
    </section>
  )
}
