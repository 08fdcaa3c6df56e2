/*
 * Measures what twenty quest rewards, linked to receipts in ended sessions, add to the making of a
 * player's view. The same run is done once without links and once with them, and only the
 * differences are reported, so the cost that both share drops out.
 */
import { deepFreeze } from '#model/base/frozen.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { dm, player, quest } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { playerView } from '#model/view/player-view.ts'
import { judged, middleTime, reportTime, type Time } from './measure.ts'

/** What a player sees after a purchase, where quests link receipts that lie in sessions ended long ago. */
const large = largeCampaign()
const { reports: _, ...journal } = large.journal
const past = { ...large, journal, notes: [] }
/**
 * Each session keeps 300 ledger lines, renamed with "old-" so that they differ from the lines of
 * the current ledger.
 */
const reports = Array.from({ length: 60 }, (_report, index) => {
  const ledger = past.ledger.slice(index * 300, index * 300 + 300).map((line) => ({ ...line, id: `old-${line.id}` }))
  return { id: `s${index}`, name: `Session ${index}`, at: index, snapshot: JSON.stringify({ ...past, ledger }) }
})
const rewardLinks = Array.from({ length: 20 }, (_link, index) => {
  return { kind: 'ledger' as const, id: `old-${past.ledger[index * 900]?.id}`, label: 'Torch', at: 1 }
})
const seat = player('purse-3', 'purse-4')

async function afterPurchase(links: typeof rewardLinks): Promise<{ first: Time; later: Time }> {
  const quests = { quests: [quest({ audience: { kind: 'party' }, rewardLinks: links })] }
  let table: CampaignTable = deepFreeze({
    ...large,
    realm: { ...large.realm },
    journal: { ...journal, reports, quests },
  })
  const look = () => playerView(table, seat, { directory: true })
  const first = judged(await clock(look))
  // Makes sure that the view really carries all the links, or the times would compare nothing.
  if (look().journal.quests?.quests[0]?.rewardLinks.length !== links.length) throw new Error('A receipt is missing.')
  // The purchase is made outside the clock, and each round builds on the table of the last.
  const time = await middleTime(40, (index) => {
    table = applyCommand(table, dm, {
      kind: 'buy',
      id: `b${index}`,
      stockId: 'stock-7',
      purseId: 'purse-3',
      quantity: 1,
    })
    return clock(look)
  })
  return { first, later: time }
}

const without = await afterPurchase([])
const linked = await afterPurchase(rewardLinks)
reportTime('reading 20 receipts from 60 ended sessions, once', (linked.first - without.first) as Time)
reportTime('what they add to a view after each purchase', (linked.later - without.later) as Time, 5)
