import { purseActions } from './actions/purses.ts'
import { catalogActions } from './actions/catalog.ts'
import { characterActions } from './actions/characters.ts'
import { goodsActions } from './actions/goods.ts'
import { moneyActions } from './actions/money.ts'
import { playerFileActions } from './actions/player-files.ts'
import { shopActions } from './actions/shops.ts'
import { tradingActions } from './actions/trading.ts'
import { treasureActions } from './actions/treasure.ts'
import { wholeCampaignActions } from './actions/whole-campaign.ts'
import { runBatch, runCommand } from './run.ts'

/** What screens can do to the open campaign, by name. They stay the same objects for the page's life. */
export const ledgerActions = {
  ...purseActions,
  ...characterActions,
  ...goodsActions,
  ...moneyActions,
  ...shopActions,
  ...tradingActions,
  ...treasureActions,
  ...catalogActions,
  ...wholeCampaignActions,
  ...playerFileActions,
  /** Sends any command; a refusal throws with the sentence for the user. */
  command: runCommand,
  /** Sends several as one: all or none. */
  commandBatch: runBatch,
}

export function useLedgerActions(): typeof ledgerActions {
  return ledgerActions
}
