/*
 * Shows how far a journey has come as a bar with a tick for each mark between legs, and answers
 * two small questions for other travel views: how one leg stands, and which campaign day it is.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { currentJourneyLeg, journeyProgress, journeyProgressTicks } from '#model/rules/travel/journey-progress.ts'
import './travel.css'

export function JourneyProgressBar({ journey }: { journey: Journey }) {
  // Bar width and the value for screen readers share this rounded number: 0.456 gives 46 in both.
  const percent = Math.round(journeyProgress(journey) * 100)
  return (
    <div
      role="progressbar"
      aria-label="Journey progress"
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
      className="journey-bar"
    >
      <span style={{ width: `${percent}%` }} />
      {journeyProgressTicks(journey.frozen?.legDeciMiles ?? []).map((tick) => (
        <i key={tick} style={{ left: `${tick * 100}%` }} />
      ))}
    </div>
  )
}

/** How a leg stands while somebody travels. */
export function legState(journey: Journey, leg: number): 'done' | 'now' | 'ahead' {
  const current = currentJourneyLeg(journey)
  // Arrival is checked here too because the current leg would otherwise still read as 'now'. On
  // the road with current leg 2, leg 1 is 'done', 2 is 'now' and 3 is 'ahead'.
  if (leg < current || journey.status === 'arrived') return 'done'
  return leg === current ? 'now' : 'ahead'
}

export function campaignDay({ journal }: Pick<CampaignTable, 'journal'>): number {
  return parseFinance(journal.finance).day
}
