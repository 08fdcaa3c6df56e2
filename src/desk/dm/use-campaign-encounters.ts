import { useEffect, useState } from 'react'
import type { EncounterSummary } from '#contract/encounters/encounter-requests.ts'
import { encounterRequest, subscribeEncounterChanges } from '#ledger/encounters/encounter-request.ts'
import { settled } from '#model/base/settled.ts'
import { createSharedPoller } from '#platform/poller.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'

export interface CampaignEncounters {
  /** The fight that goes on, else the encounter that changed last. */
  current?: EncounterSummary | undefined
  /** Of the fight that goes on. */
  round: number
  /** Those whose loot waits for the DM. */
  reviews: readonly EncounterSummary[]
}

/** Other devices of the DM tell nothing of what they change. */
const interval = 10_000

/** By its place: `device`, or the code of a shared campaign. */
const encounters = createSharedPoller(async (place): Promise<CampaignEncounters> => {
  const answer = await encounterRequest('encounters', { code: place })
  const open = answer.encounters.filter(({ code, status }) => code === place && status !== 'awarded')
  const current = open.find(({ status }) => status === 'active') ?? open[0]
  const round = current?.status === 'active' ? await readRound(current) : 0
  return { current, round, reviews: open.filter(({ status }) => status === 'review') }
})

let lastRound: { id: string; changedAt: number; round: number } | undefined

/** A whole encounter is read for its round, so only when it has changed. */
async function readRound({ id, updated_at: changedAt }: EncounterSummary): Promise<number> {
  if (lastRound?.id !== id || lastRound.changedAt !== changedAt) {
    const { body } = await encounterRequest('encounters/detail', { id })
    lastRound = { id, changedAt, round: body.round }
  }
  return Math.max(1, lastRound.round)
}

/** What was shown last: the Desk begins with it when the DM comes back. */
let shownLast: { scope: string; known: CampaignEncounters } | undefined

/** The campaign's encounters, kept up to date. What is shown stays until there is something newer. */
export function useCampaignEncounters(
  scope: string,
  place: string,
): { known: CampaignEncounters | undefined; hasFailed: boolean } {
  const [known, setKnown] = useState(shownLast?.scope === scope ? shownLast.known : undefined)
  const [hasFailed, setFailed] = useState(false)
  useEffect(() => {
    const refresh = () => encounters.refresh(place)
    const stops = [
      encounters.subscribe(place, {
        intervalMs: interval,
        onResult: (next) => {
          shownLast = { scope, known: next }
          setKnown((now) => settled(next, now))
          setFailed(false)
        },
        onError: () => setFailed(true),
      }),
      subscribeEncounterChanges(refresh),
      subscribeWorkspaceEvents(({ kind }) => kind === 'data' && refresh()),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [scope, place])
  return { known, hasFailed }
}
