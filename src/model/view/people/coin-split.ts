import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CoinSplitSettings } from '../../records/journal/coin-split.ts'
import { isNpcCharacter } from '../../rules/party/character-placement.ts'
import { defaultPartyFundId } from '../../rules/party/party-funds.ts'
import { setting } from '../setting.ts'
import { type ViewOptions, viewPart } from '../viewing.ts'
import { shownPurseIds } from './purses.ts'

/**
 * How coins are usually split, as far as a player's preview needs it. Whose turn it is for the leftover is told by the
 * nearest purse before it that the player knows, from which the same one follows.
 */
function playerCoinSplitDefaults(
  table: CampaignTable,
  shownIds: ReadonlySet<string>,
  { tabletopProjected }: ViewOptions,
): CoinSplitSettings | undefined {
  const { remainderRule, rotation } = table.journal.coinSplit ?? {}
  // A copy that is looked at once more names the fund, but lacks it where the player is away.
  const partyFundId = defaultPartyFundId(table, tabletopProjected)
  const last = table.purses.findIndex((purse) => purse.id === rotation?.lastPurseId)
  const lastShown = table.purses
    .slice(0, last + 1)
    .findLast((purse, index) => shownIds.has(purse.id) && (index < last || !isNpcCharacter(table, purse)))
  const shown = {
    ...(remainderRule && { remainderRule }),
    ...(partyFundId && { partyFundId }),
    ...(lastShown && { rotation: { lastPurseId: lastShown.id } }),
  }
  return Object.keys(shown).length > 0 ? shown : undefined
}

export const shownCoinSplit = viewPart(
  (viewing) => [setting(viewing), shownPurseIds(viewing), viewing.options],
  playerCoinSplitDefaults,
)
