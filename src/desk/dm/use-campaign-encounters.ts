import { useEffect, useState } from 'react'
import type { EncounterSummary } from '#contract/encounters/encounter-requests.ts'
import { settled } from '#model/base/settled.ts'
import { painted } from '#platform/painted.ts'

export interface CampaignEncounters {
  /** The fight that goes on, else the encounter that changed last. */
  current?: EncounterSummary | undefined
  /** Of the fight that goes on. */
  round: number
  /** Those whose loot waits for the DM. */
  reviews: readonly EncounterSummary[]
}

/** What was shown last: the Desk begins with it when the DM comes back. */
let shownLast: { scope: string; known: CampaignEncounters } | undefined

/**
 * The campaign's encounters by their place: `device`, or the code of a shared campaign. What is shown stays until there
 * is something newer.
 */
export function useCampaignEncounters(
  scope: string,
  place: string,
): { known: CampaignEncounters | undefined; hasFailed: boolean } {
  const [known, setKnown] = useState(shownLast?.scope === scope ? shownLast.known : undefined)
  const [hasFailed, setFailed] = useState(false)
  useEffect(() => {
    let isWanted = true
    let leave = () => {}
    const fail = () => setFailed(true)
    const show = (next: CampaignEncounters) => {
      shownLast = { scope, known: next }
      setKnown((now) => settled(next, now))
      setFailed(false)
    }
    const follow = async () => {
      // To ask for its files alone would hold up the first picture.
      await painted()
      const { followEncounters } = await import('./follow-encounters.ts')
      if (isWanted) leave = followEncounters(place, show, fail)
    }
    follow().catch(fail)
    return () => {
      isWanted = false
      leave()
    }
  }, [scope, place])
  return { known, hasFailed }
}
