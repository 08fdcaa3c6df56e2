import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { isCharacterVisible, isNpcCharacter } from '../party/character-placement.ts'
import { isExchangeTreasury } from '../party/party-funds.ts'

/** One of the party's own, whom its players play and know of; it may be away at the moment. */
export function isPartyPlayerCharacter(table: CampaignTable, purse: Purse | undefined): purse is Purse {
  return (
    purse?.kind === 'character' &&
    !purse.nonParty &&
    !isNpcCharacter(table, purse) &&
    !isExchangeTreasury(table, purse.id) &&
    isCharacterVisible(table, purse)
  )
}
