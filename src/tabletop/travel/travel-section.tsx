/*
 * Shows one journey under way, or an invitation to plan one if nobody is travelling. Journeys
 * still waiting for a decision are looked up separately, so the DM's links to them appear whether
 * or not somebody is on the road. Players get their own requests in that place. Everything is
 * worked out from the table and the seat on each render, with no state kept here.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { actorGroupIds } from '#model/rules/party/group-members.ts'
import { journeysOf, journeyUnderWay } from '#model/rules/travel/journeys.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import type { Seat } from '#storage/device/seat.ts'
import { TravellingCard } from './journey-cards.tsx'
import { JourneyRequests } from './journey-requests.tsx'
import { journeyLink, journeyPlanLink } from './journey-words.ts'
import './travel.css'

interface TravelSectionProps {
  table: CampaignTable
  seat: Seat
  /** Without one there is nowhere to look at a journey, or to plan one. */
  hasMap?: boolean
}

/** The party's journey wherever days are spoken of: the one that goes on, or the way to plan one. */
export function TravelSection({ table, seat, hasMap = true }: TravelSectionProps) {
  const isDm = seat.role === 'dm'
  // In a divided party, others may have set out before one's own group.
  const own = actorGroupIds(table, seat).flatMap((groupId) => journeyUnderWay(table, groupId) ?? [])
  // One's own group comes first and any other journey is the fallback. If the Scouts' journey is
  // stored before the main party's, a player in the main party still reads about the main party;
  // with the Scouts alone on the road, they read about the Scouts.
  const underWay = own[0] ?? journeyUnderWay(table)
  // Both states count towards the Review Inbox link, so one proposed and one planned journey show
  // as 2.
  const waiting = journeysOf(table).filter(({ status }) => status === 'proposed' || status === 'planned')
  // The direct link opens the first planned journey; further ones are reached through the inbox.
  const planned = waiting.find(({ status }) => status === 'planned')
  return (
    <section aria-label="Travel" className="route-part">
      <h3 className={underWay ? 'subheading' : 'read-aloud'}>Travel</h3>
      {underWay ? (
        <TravellingCard table={table} seat={seat} journey={underWay}>
          {hasMap && underWay.mapId !== undefined && (
            <ArrowLink href={`/maps?map=${encodeURIComponent(underWay.mapId)}`}>Show the journey on the map</ArrowLink>
          )}
        </TravellingCard>
      ) : (
        hasMap && (
          <p className="route-idle small">
            <span className="hint">
              {isDm
                ? "Draw the party's route on a map: Coinreckoner measures each leg, turns it into downtime days and moves the party along as you approve them."
                : 'Draw a route on a map and send it to the DM. The party travels as the DM approves downtime.'}
            </span>
            <ArrowLink href={journeyPlanLink(table)}>Plan a journey on the map</ArrowLink>
          </p>
        )
      )}
      {isDm && planned && <ArrowLink href={journeyLink(planned)}>Open the journey review</ArrowLink>}
      {isDm && waiting.length > 0 && (
        <ArrowLink href="/features/review">Journeys in the Review Inbox ({waiting.length})</ArrowLink>
      )}
      {!isDm && <JourneyRequests table={table} seat={seat} />}
    </section>
  )
}
