import { assertCampaign } from '#model/checks/assert-campaign.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { readJournal } from '#model/records/journal/journal.ts'
import { dm } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { median, ms, report } from './measure.ts'

/** Commands on years of play, beside the plain way: copy everything, change the copy, check everything. */
const table = largeCampaign()
const first = median(1, () => assertCampaign(table))
const again = median(9, () => assertCampaign(table))

const commands = {
  buy: { stockId: 'stock-7', purseId: 'purse-3', quantity: 1 },
  sell: { holdingId: 'item-40', shopId: 'shop-2', quantity: 1 },
  give: { fromId: 'purse-3', toId: 'purse-4', copper: 5, holdingId: 'item-43', quantity: 1 },
  'coin-split': {
    sourceId: 'purse-3',
    copper: 100,
    recipientIds: ['purse-4', 'purse-5', 'purse-6'],
    remainder: { rule: 'source' },
    expect: { share: 33, remainderTo: 'purse-3' },
  },
}

let purchase = Number.NaN
for (const [kind, fields] of Object.entries(commands)) {
  let current = applyCommand(table, dm, { id: `warm-${kind}`, kind, ...fields })
  const time = median(100, (round) => {
    // Goods that are sold or given are gone; money commands go on in the campaign that they changed.
    const start = kind === 'sell' || kind === 'give' ? table : current
    current = applyCommand(start, dm, { id: `${kind}-${round}`, kind, ...fields })
  })
  if (kind === 'buy') purchase = time
  report(`${kind} through the engine`, ms(time), time < 10)
}
const plain = median(9, () => {
  const copy = structuredClone(table)
  readJournal(copy.journal)
  assertCampaign(copy)
})

report('copying and checking the whole campaign', ms(plain))
report('so many times quicker is a purchase', (plain / purchase).toFixed(0), plain / purchase >= 20)
report('checking the whole campaign for the first time', ms(first))
report('checking it again', ms(again))
