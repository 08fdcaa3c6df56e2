/*
 * Lists the journey requests that concern whoever sits at this seat. The DM gets the shared review
 * list narrowed to journeys; a player gets one entry for each own request, waiting or denied, with
 * a button to withdraw while it waits. Both lists vanish when they are empty. Withdrawing saves
 * the same journey with another status, so the record itself is not deleted here.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { countOf } from '#model/base/text.ts'
import { destinationName, isRefused, journeysOf } from '#model/rules/travel/journeys.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { ReviewList } from '#shell/review/review-list.tsx'
import { useReviews } from '#shell/review/use-reviews.ts'
import type { Seat } from '#storage/device/seat.ts'
import { Button } from '#ui/controls/button.tsx'
import { saveJourney } from './journey-changes.ts'
import { campaignDay } from './journey-progress.tsx'
import { journeyLink, paceLabel } from './journey-words.ts'
import { useJourneyAction } from './use-journey-action.ts'
import './travel.css'

interface JourneyRequestsProps {
  table: CampaignTable
  seat: Seat
}

/** The journeys that wait: for the DM all of them, for a player the own requests. */
export function JourneyRequests({ table, seat }: JourneyRequestsProps) {
  if (seat.role === 'dm') return <WaitingJourneys table={table} />
  // Ownership goes by purse: a journey is the player's own when its requestedBy is among the
  // seat's purse ids. With purses a and b, a waiting request from b is listed and one from c is
  // not. A status other than 'proposed' gets in only through isRefused, and the entry below relies
  // on that when it words such journeys as denied.
  const own = journeysOf(table).filter(
    (journey) => (journey.status === 'proposed' || isRefused(journey)) && seat.purseIds.includes(journey.requestedBy),
  )
  // Returns before the section is drawn, so no heading stands over an empty list.
  if (own.length === 0) return null
  return (
    <section aria-label="Journey requests" className="route-part">
      <h3 className="caps">Journeys</h3>
      {own.map((journey) => (
        <JourneyRequestEntry key={journey.id} table={table} journey={journey} />
      ))}
    </section>
  )
}

function WaitingJourneys({ table }: { table: CampaignTable }) {
  // The filter keeps the other kinds of review out. The whole result is spread into ReviewList, so
  // this call decides both the rows and what the list needs to act on them.
  const reviews = useReviews(table, ({ kind }) => kind === 'journey')
  if (reviews.rows.length === 0) return null
  return (
    <section aria-label="Journey requests" className="route-part">
      <h3 className="caps">Journeys</h3>
      <ReviewList {...reviews} />
    </section>
  )
}

function JourneyRequestEntry({ table, journey }: { table: CampaignTable; journey: Journey }) {
  // Called once per entry, so a busy state or an error from one withdrawal shows at that request
  // and not at its neighbours.
  const { isBusy, error, notice, send } = useJourneyAction()
  const { status, legs, reason, mapId } = journey
  // Decides the wording, the withdraw button and the note on what players see, so the three can't
  // disagree. A denied request keeps its reason and its route link but can no longer be withdrawn.
  const isWaiting = status === 'proposed'
  return (
    <article className="journey-request">
      <h4 className="name">Journey to {destinationName(table, journey)}</h4>
      <p className="small hint">
        {isWaiting ? `Waiting for the DM · day ${campaignDay(table)}` : 'Denied by the DM'} · {paceLabel(journey)} ·{' '}
        {countOf(legs.length, 'leg')}.
      </p>
      {reason?.text && <p>DM: “{reason.text}”</p>}
      <div className="route-actions">
        {mapId !== undefined && <TextLink href={journeyLink(journey)}>Show route</TextLink>}
        {isWaiting && (
          <Button
            variant="outline"
            disabled={isBusy}
            onClick={() =>
              void send(
                () => saveJourney(journey, { ...journey, status: 'cancelled' }),
                undefined,
                'Request withdrawn.',
              )
            }
          >
            Withdraw request
          </Button>
        )}
      </div>
      <FormMessages error={error} notice={notice} />
      {isWaiting && (
        <p className="small hint">
          Players see days, pace and terrain, plus any cost line charged to a purse they control. Other purses, NPC
          wages and DM notes stay with the DM.
        </p>
      )}
    </article>
  )
}
