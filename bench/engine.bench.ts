import { applyCommand } from '#model/engine/apply-command.ts'
import { checkCampaign } from '#model/checks/check-campaign.ts'
import { readJournal } from '#model/records/journal/journal.ts'
import { dm } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { median, ms, report } from './measure.ts'

/** One purchase on years of play, beside the plain way: copy everything, change the copy, check everything. */
const table = largeCampaign()
const purchase = (round: number) => ({
  id: `bench-${round}`,
  kind: 'buy',
  stockId: 'stock-7',
  purseId: 'purse-3',
  quantity: 1,
})

let current = applyCommand(table, dm, purchase(0))
const quick = median(200, (round) => {
  current = applyCommand(current, dm, purchase(round + 1))
})
const plain = median(9, () => {
  const copy = structuredClone(table)
  readJournal(copy.journal)
  checkCampaign(copy)
})

report('a purchase through the engine', ms(quick))
report('copying and checking the whole campaign', ms(plain))
report('so many times quicker', (plain / quick).toFixed(0), plain / quick >= 20)
