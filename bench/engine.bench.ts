/*
 * Times four commands on one large campaign, then sets the purchase against cloning, reading and
 * checking all of it. The steps depend on each other: `purchase`, caught in the loop, divides the
 * plain time further down, and `dungeon` is handed from one token move to the next before its fog
 * is read.
 */
import { assertCampaign } from '#model/checks/assert-campaign.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { readJournal } from '#model/records/journal/journal.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { isFogRevealed } from '#model/rules/maps/fog.ts'
import { dm } from '#model/testing/campaign.ts'
import { campaignWithDungeon } from '#model/testing/large-dungeon.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { judged, median, report, reportTime } from './measure.ts'
import { unchecked } from '#model/testing/unchecked.ts'

/** Commands on years of play, beside the plain way: copy everything, change the copy, check everything. */
const table = largeCampaign()
/**
 * A single run on a campaign that this script has not checked before. A check placed ahead of it
 * would turn it into a repeat, like the next line.
 */
const first = judged(await clock(() => assertCampaign(table)))
const again = await median(9, () => assertCampaign(table))

/**
 * The split shows its own sum: 100 copper among three makes 33 each, and the 1 left over stays
 * with purse-3.
 */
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

/**
 * Not a number until a purchase is timed: without one the quotient below is NaN, and NaN >= 20 is
 * false.
 */
let purchase = Number.NaN
for (const [kind, fields] of Object.entries(commands)) {
  let current = applyCommand(table, dm, unchecked({ id: `warm-${kind}`, kind, ...fields }))
  const time = await median(100, (round) => {
    // Goods that are sold or given are gone; money commands go on in the campaign that they changed.
    const start = kind === 'sell' || kind === 'give' ? table : current
    current = applyCommand(start, dm, unchecked({ id: `${kind}-${round}`, kind, ...fields }))
  })
  if (kind === 'buy') purchase = time
  reportTime(`${kind} through the engine`, time, 10)
}
const plain = await median(9, () => {
  const copy = structuredClone(table)
  readJournal(copy.journal)
  assertCampaign(copy)
})

reportTime('copying and checking the whole campaign', plain)
report('so many times quicker is a purchase', (plain / purchase).toFixed(0), plain / purchase >= 20)
reportTime('checking the whole campaign for the first time', first)
reportTime('checking it again', again)

/** A token that moves among a thousand walls and five hundred patches of fog, on one of a hundred maps. */
let dungeon = campaignWithDungeon(table)
/**
 * Even rounds step from column 0 to 1, odd ones back from 1 to 0, so `before` agrees with where
 * the round before left the token.
 */
const step = await median(100, (round) => {
  const [column, after] = round % 2 ? [1, 0] : [0, 1]
  const moves = [{ tokenId: 'hero', before: { column, row: 0 }, after: { column: after, row: 0 } }]
  dungeon = applyCommand(dungeon, dm, { id: `step-${round}`, kind: 'map-token-move', mapId: 'dungeon', moves })
})
reportTime('moving a token in a large dungeon', step, 10)

const { fog } = { ...readWorld(dungeon.journal.world).maps.at(-1)?.tabletop }
/**
 * Rows of 44, with coordinates from 0 to below 1: index 45 lies at 1/44, 1/44, and the last, 1899,
 * at 7/44, 43/44.
 */
const points = Array.from({ length: 1900 }, (_, index) => ({ x: (index % 44) / 44, y: Math.floor(index / 44) / 44 }))
const looks = await median(100, () => points.forEach((point) => fog && isFogRevealed(point, fog)))
reportTime('seeing which of 1,900 points are explored', looks, 2)
