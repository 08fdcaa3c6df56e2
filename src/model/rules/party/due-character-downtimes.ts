import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CharacterDowntime, CharacterPosition } from '../../records/party/character-position.ts'
import { readWorld } from '../../records/world/world-state.ts'

type AwayUntilNow = CharacterPosition & { downtime: CharacterDowntime }

/** Those whose time away is over by this minute of the campaign. */
export function dueCharacterDowntimes({ journal }: CampaignTable, minute: number): AwayUntilNow[] {
  return readWorld(journal.world).characterPositions.filter(
    (position): position is AwayUntilNow => position.downtime !== undefined && position.downtime.finishMinute <= minute,
  )
}
