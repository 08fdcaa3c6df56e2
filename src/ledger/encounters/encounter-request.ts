import type { EncounterPath, EncounterRequests } from '#contract/encounters/encounter-requests.ts'
import { createSharedPoller } from '#platform/poller.ts'
import { broadcastWorkspaceEvent } from '#storage/device/workspace-events.ts'
import { refuse } from '#model/base/refusal.ts'
import { showNewest } from '../snapshot.ts'

const changing = new Set<EncounterPath>([
  'encounters/create',
  'encounters/save',
  'encounters/start',
  'encounters/conclude',
  'encounters/roll',
])
/** These change the campaign too, which the screens then show. */
const awarding = new Set<EncounterPath>(['encounters/award', 'encounters/award-xp'])

/** The one door for all that is asked of encounters, wherever they are kept. */
export async function encounterRequest<Path extends EncounterPath>(
  path: Path,
  request: EncounterRequests[Path]['request'],
  signal?: AbortSignal,
): Promise<EncounterRequests[Path]['answer']> {
  const { id = '', code = '' } = request as { id?: string; code?: string }
  if (code !== 'device' && !id.startsWith('local-')) refuse('This encounter isn’t kept on this device.')
  const { deviceEncounterRequest } = await import('#storage/ops/device-encounters.ts')
  const answer = await deviceEncounterRequest(path, request)
  if (awarding.has(path)) await showNewest()
  if (changing.has(path) || awarding.has(path)) {
    broadcastWorkspaceEvent()
    encounterDetailPoller.refresh(id)
  }
  signal?.throwIfAborted()
  return answer
}

/** Lets any number of screens follow an encounter by its id, with one request at a time. */
export const encounterDetailPoller = createSharedPoller((id) => encounterRequest('encounters/detail', { id }))
