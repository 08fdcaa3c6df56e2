import { listChange } from '../../base/list-change.ts'
import type { ClosingStep, CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { takenOffInFunds } from '../../rules/items/worn-in-funds.ts'
import { bringNewcomersAboard } from './bring-newcomers-aboard.ts'
import { closeGroupRequests } from './close-group-requests.ts'
import { closeOldPictures } from './close-old-pictures.ts'
import { endLostAttunements } from './end-lost-attunements.ts'
import { endOffers } from './end-offers.ts'
import {
  addressShopsByTheirPlaces,
  keepSchedulesWithTheirGoods,
  nameNpcsByTheirPurses,
  nameSchedulesByTheirProperties,
  nameTokensByTheirPurses,
} from './follow-purses.ts'
import { forgetAtProperties } from './forget-at-properties.ts'
import { forgetInQuests } from './forget-in-quests.ts'
import { forgetOnMaps } from './forget-on-maps.ts'
import { forgetOwnWords } from './forget-own-words.ts'
import { recordEndedIdentities, redactNewRecords, uncoverTold } from './keep-identities-secret.ts'
import { keepPoolSound } from './keep-pool-sound.ts'
import { reconcileZoneRequests } from './reconcile-zone-requests.ts'
import { renewPictures } from './renew-pictures.ts'
import { tellNamesakesApart } from './tell-namesakes-apart.ts'

/**
 * What follows from a change by hand as well as from a command, in this order: what one writes, the next may have to
 * cover. In a shared room it follows on the device and once more on the server, which must find it done.
 */
export const stepsAfterEdits: readonly ClosingStep[] = [
  keepPoolSound,
  takeOffInFunds,
  endLostAttunements,
  recordEndedIdentities,
  uncoverTold,
  redactNewRecords,
  tellNamesakesApart,
  bringNewcomersAboard,
  nameNpcsByTheirPurses,
  nameTokensByTheirPurses,
  nameSchedulesByTheirProperties,
  keepSchedulesWithTheirGoods,
  addressShopsByTheirPlaces,
  forgetOwnWords,
  endOffers,
  forgetInQuests,
  forgetAtProperties,
  forgetOnMaps,
  // A vote may let somebody go, and they see from elsewhere then.
  reconcileZoneRequests,
  closeGroupRequests,
  renewPictures,
  closeOldPictures,
]

/** However gear came into a fund, it isn't worn there. */
function takeOffInFunds(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const holdings = takenOffInFunds(after, listChange(before.holdings, after.holdings).added)
  return holdings === after.holdings ? after : { ...after, holdings }
}
