/*
 * Keeps subscribers informed of a place's open encounters: the current one, its round and those in
 * review. The shared poller has two readers, one asking the ledger and one using what the device
 * holds, and both pass their list through know, which shapes the result. followEncounters joins a
 * place to that poller and refreshes it on encounter changes and workspace data events.
 */
import type { EncounterSummary } from '#contract/encounters/encounter-requests.ts'
import { encounterRequest, subscribeEncounterChanges } from '#ledger/encounters/encounter-request.ts'
import { createSharedPoller } from '#platform/poller.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import type { CampaignEncounters } from './use-campaign-encounters.ts'

/** Other devices of the DM tell nothing of what they change. */
const interval = 10_000

const encounters = createSharedPoller<CampaignEncounters>(
  async (place) => know(place, (await encounterRequest('encounters', { code: place })).encounters, readRound),
  async (place) => {
    const { heldDetail, heldList } = await import('#rooms/client/room-encounters.ts')
    const held = await heldList()
    // An absent list is handed on as it is; a missing detail counts as 0, which know raises to
    // round 1.
    return held && know(place, held.encounters, async ({ id }) => (await heldDetail(id))?.body.round ?? 0)
  },
)

async function know(
  place: string,
  all: readonly EncounterSummary[],
  findRound: (current: EncounterSummary) => Promise<number>,
): Promise<CampaignEncounters> {
  const open = all.filter(({ code, status }) => code === place && status !== 'awarded')
  // An active encounter wins over earlier ones in the list; without one, the first open encounter
  // is taken.
  const current = open.find(({ status }) => status === 'active') ?? open[0]
  const round = current?.status === 'active' ? Math.max(1, await findRound(current)) : 0
  return { current, round, reviews: open.filter(({ status }) => status === 'review') }
}

/**
 * One slot for the whole module: reading another encounter replaces it.
 */
let lastRound: { id: string; changedAt: number; round: number } | undefined

/** A whole encounter is read for its round, so only when it has changed. */
async function readRound({ id, updated_at: changedAt }: EncounterSummary): Promise<number> {
  if (lastRound?.id !== id || lastRound.changedAt !== changedAt) {
    const { body } = await encounterRequest('encounters/detail', { id })
    // Set only once the request has succeeded, so after a failure the next call asks again.
    lastRound = { id, changedAt, round: body.round }
  }
  return lastRound.round
}

/** Tells of a place's encounters, at once and whenever they change; gives the way to stop. */
export function followEncounters(
  place: string,
  onResult: (known: CampaignEncounters) => void,
  onError: () => void,
): () => void {
  const refresh = () => encounters.refresh(place)
  const stops = [
    encounters.subscribe(place, { intervalMs: interval, onResult, onError }),
    subscribeEncounterChanges(refresh),
    subscribeWorkspaceEvents(({ kind }) => kind === 'data' && refresh()),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
