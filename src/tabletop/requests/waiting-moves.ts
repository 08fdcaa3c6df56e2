import { groupBy } from '#model/base/group-by.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MoveRequest } from '#model/records/world/move-request.ts'

const nothing: readonly MoveRequest[] = []

const waitingOf = remembered((requests: readonly MoveRequest[]) =>
  groupBy(
    requests.filter(({ status }) => status === 'pending'),
    ({ mapId, toMapId = mapId }) => toMapId,
  ),
)

/** The moves on a map, or to it, that wait for the DM, as far as this seat knows of them. */
export function waitingMoves({ journal }: CampaignTable, mapId: string): readonly MoveRequest[] {
  return waitingOf(journal.world?.moveRequests ?? nothing).get(mapId) ?? nothing
}
