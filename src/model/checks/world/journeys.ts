/*
 * Refuses journeys that clash with each other, lack their frozen route or depend on a map that is
 * gone. The first three rules need just the list of journeys; the last one also needs the
 * campaign's maps and is waived when `relaxed`.
 */
import { must } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import { allDistinct } from '../../records/fields.ts'
import { type Journey, openJourneyStatuses } from '../../records/party/journey.ts'
import { journeyGroupId } from '../../rules/travel/journeys.ts'
import type { CampaignIndex } from './campaign-index.ts'

const assertSoundJourneys = remembered((journeys: readonly Journey[]) => {
  must(allDistinct(journeys.map(({ id }) => id)), 'Duplicate journey IDs.')
  const open = journeys.filter(({ status }) => openJourneyStatuses.includes(status))
  // Closed journeys are left out first, so a group may have many of those beside its open one.
  must(allDistinct(open.map(journeyGroupId)), 'Only one journey can be open at a time for each group.')
  const unreviewed: readonly Journey['status'][] = ['proposed', 'denied', 'cancelled']
  must(
    journeys.every(({ status, frozen }) => frozen || unreviewed.includes(status)),
    'A reviewed journey must keep its frozen route.',
  )
})

export function validateJourneys({ world: { journeys }, maps }: CampaignIndex, relaxed: boolean): void {
  if (!journeys) return
  assertSoundJourneys(journeys)
  // A journey in another state passes without a lookup, so its map may be removed.
  const needsMap: readonly Journey['status'][] = ['planned', 'active', 'arrived']
  must(
    relaxed || journeys.every(({ status, mapId = '' }) => !needsMap.includes(status) || maps.has(mapId)),
    'Finish or stop the journey before removing its map.',
  )
}
