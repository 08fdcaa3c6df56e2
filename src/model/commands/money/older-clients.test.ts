/*
 * Checks that a trade is refused when the sender's client has declared, through an option, that it
 * can't show a rule which affects that trade. The first table pairs each rule with its option and
 * the trades it touches, and repeats buying and selling without the option to show that the rule
 * itself doesn't block them. The second table shows that the option alone refuses nothing where
 * the rule has no bearing on the trade.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Journal } from '../../records/journal/journal.ts'
import { campaign, dm, faction, holding, marketEvent, player, purse, shop, stockLine } from '../../testing/campaign.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'

const port = { id: 'port', kind: 'city', parentId: 'coast', name: 'Port', description: '' } as const
const market = { currentLocationId: null, locations: [{ ...port, id: 'coast', kind: 'region', parentId: null }, port] }
const vilified = faction({ standing: { ana: [-1000, 0] } })
/**
 * The limit of 40 lies below the 50 that the split expects for the axe, so it really lowers what a
 * sale brings.
 */
const limited = { limits: { sale: 'pay-limit' }, places: { port: { tier: 'thorp', saleLimit: 40 } } } as const
/**
 * Everything on sale shares the category "smith", so one event can touch the buy, the sale and the
 * split alike. The locations are copied so that each campaign has its own array.
 */
const table = (rules: Partial<Journal>) =>
  campaign({
    purses: [purse(), purse({ id: 'fund', kind: 'party' })],
    holdings: [holding({ category: 'smith' }), holding({ id: 'axe', purseId: 'fund', category: 'smith' })],
    shops: [shop({ locationId: 'port', acceptAnyCategory: true })],
    stock: [stockLine({ category: 'smith' })],
    journal: { market: { ...market, locations: [...market.locations] }, ...rules } as Partial<Journal>,
  })

const buy = { id: 'c', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 } satisfies CommandInput
const sell = { id: 'c', kind: 'sell', holdingId: 'rope', shopId: 'shop', quantity: 1 } satisfies CommandInput
const split = {
  id: 'c',
  kind: 'sale-split',
  fundId: 'fund',
  shopId: 'shop',
  lots: [{ holdingId: 'axe', quantity: 1 }],
  recipientIds: ['ana'],
  remainder: { rule: 'source' },
  expect: { proceeds: 50, share: 50, remainderTo: null },
} satisfies CommandInput
const unseen = "older Coinreckoner app can't show the new one. Finish this on the updated website; nothing was charged"
const unseenLimit = "This town's shops now pay less for this item, and this older Coinreckoner app can't show"
const noEvents = { marketEventsUnsupported: true }
const noFactions = { factionsUnsupported: true }
const noLimits = { settlementLimitsUnsupported: true }

test.each([
  ['events', { marketEvents: [marketEvent({ category: 'smith' })] }, noEvents, [buy, sell, split], unseen],
  ['factions', { factions: [vilified] }, noFactions, [buy, sell, split], unseen],
  ['limits', { settlements: limited }, noLimits, [sell, split], unseenLimit],
])('nobody trades through an older client that can’t show what %s do', (_, rules, options, trades, sentence) => {
  for (const command of trades) {
    const run = (known: object) => applyCommand(table(rules as Partial<Journal>), player('ana', 'fund'), command, known)
    // The second argument names the command in a failure, since one row runs several of them.
    expect(() => run(options), command.kind).toThrow(sentence)
    // The split stays out of this comparison run because it carries fixed expected figures of 50.
    if (command !== split) expect(run({}).ledger).toHaveLength(1)
  }
})

// The buy is missing beside the limits because they cap only what a shop pays. In the last row the
// actor function ignores the purse ids and gives the DM.
test.each([
  [
    'an event for other goods',
    { marketEvents: [marketEvent({ category: 'inn' })] },
    noEvents,
    [buy, sell, split],
    player,
  ],
  [
    'a limit far above the price',
    { settlements: { ...limited, places: { port: { tier: 'thorp' } } } },
    noLimits,
    [sell],
    player,
  ],
  ['a limit that doesn’t bind the DM', { settlements: limited }, noLimits, [sell], () => dm],
])('an older client trades all the same beside %s', (_, rules, options, trades, actor) => {
  for (const command of trades) {
    const after = applyCommand(table(rules as Partial<Journal>), actor('ana', 'fund'), command, options)
    expect(after.ledger.length, command.kind).toBeGreaterThan(0)
  }
})
