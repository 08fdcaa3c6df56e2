import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Journey } from '../../records/party/journey.ts'
import { mainGroupId } from '../../records/party/party-group.ts'

/** The journey that a group is on: it can't be moved another way meanwhile. */
export function openGroupJourney({ journal }: Pick<CampaignTable, 'journal'>, groupId: string): Journey | undefined {
  return journal.world?.journeys?.find(
    (journey) =>
      (journey.groupId ?? mainGroupId) === groupId && (journey.status === 'active' || journey.status === 'arrived'),
  )
}
