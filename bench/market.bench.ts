/*
 * Times how long it takes to work out a player's view of a large campaign, once at first and then
 * after each of many purchases. Every purchase replaces the shared table, and the next look reads
 * the new one.
 */
import { deepFreeze } from '#model/base/frozen.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { dm, player } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { playerView } from '#model/view/player-view.ts'
import { withBusyMarket } from './busy-market.ts'
import { judged, middleTime, reportTime } from './measure.ts'
import type { CommandInput } from '#model/engine/vocabulary.ts'

/** What players see after each purchase, where hundreds of events and factions move prices and no merchant's purse shows. */
let table = deepFreeze(withBusyMarket(largeCampaign()))
const seat = player('purse-3', 'purse-4', 'purse-5', 'purse-6', 'purse-7')
const look = () => playerView(table, seat, { directory: true })

reportTime('what a player sees at first', judged(await clock(look)))
const time = await middleTime(60, (round) => {
  // The round is part of the id, so a round that is repeated for unsteady speed is a new purchase
  // as well.
  const purchase = {
    id: `buy-${round}`,
    kind: 'buy',
    stockId: 'stock-7',
    purseId: 'purse-3',
    quantity: 1,
  } satisfies CommandInput
  // Done before the clock starts, so only the view is timed.
  table = applyCommand(table, dm, purchase)
  return clock(look)
})
reportTime('what a player sees after a purchase', time, 10)
