import { deepFreeze } from '#model/base/frozen.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { dm, faction, marketEvent, player } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { playerView } from '#model/view/player-view.ts'
import { median, middleOf, ms, report } from './measure.ts'

/** What players see after each purchase, where hundreds of events and factions move prices and no merchant's purse shows. */
const large = largeCampaign()
let table: CampaignTable = deepFreeze({
  ...large,
  shops: large.shops.map((shop) => ({ ...shop, merchantPurse: 50_000_000, merchantPurseRefill: 50_000_000 })),
  journal: {
    ...large.journal,
    marketEvents: Array.from({ length: 300 }, (_, index) =>
      marketEvent({ id: `event-${index}`, permille: 990 + (index % 21), ...(index % 2 && { secret: true }) }),
    ),
    factions: Array.from({ length: 100 }, (_, index) =>
      faction({
        id: `faction-${index}`,
        controls: { locationIds: [], shopIds: [`shop-${index % 20}`] },
        standing: { 'purse-3': [index * 10, 0] },
        ...(index % 2 && { hidden: true }),
      }),
    ),
  },
})
const seat = player('purse-3', 'purse-4', 'purse-5', 'purse-6', 'purse-7')
const look = () => playerView(table, seat, { directory: true })

report('what a player sees at first', ms(median(1, look)))
const times = Array.from({ length: 60 }, (_, round) => {
  const purchase = { id: `buy-${round}`, kind: 'buy', stockId: 'stock-7', purseId: 'purse-3', quantity: 1 }
  table = applyCommand(table, dm, purchase)
  const start = performance.now()
  look()
  return performance.now() - start
})
const time = middleOf(times)
report('what a player sees after a purchase', ms(time), time < 10)
