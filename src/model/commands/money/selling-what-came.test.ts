/*
 * Checks that goods sell in an ordinary shop however a character came by them. Each helper plays
 * one way of getting something through real commands and returns the table on which Ana holds it.
 * The test then sells one unit, expects half its worth, and tries the same sale at a jeweller, who
 * has to refuse. The commands go through one function that numbers them, so the order of calls
 * decides their ids.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { npcBarterRulesSchema } from '../../records/npcs/npc-barter-rules.ts'
import { characterSheetView } from '../../rules/characters/character-sheet-view.ts'
import { toldHoldingJson } from '../../rules/items/told-holding.ts'
import { quoteServiceOrder } from '../../rules/services/quote-service-order.ts'
import { defaultSmithProfile } from '../../rules/smithing/default-forge.ts'
import { quoteSmithCommission } from '../../rules/smithing/quote-commission.ts'
import { resolutionExpect } from '../../rules/treasure/resolution/resolution-request.ts'
import { awardLoot } from '../../testing/award-loot.ts'
import { campaign, dm, holding, money, player, purse, shop } from '../../testing/campaign.ts'
import { orderRequest, serviceProvider, serviceTown } from '../../testing/services.ts'
import { unchecked } from '../../testing/unchecked.ts'
import { village } from '../../testing/village.ts'

const ana = player('ana')
let count = 0
/**
 * Gives each command a fresh id unless it brings its own, since the spread comes last: the
 * downtime, the orders and the like keep the names by which later steps find them. The fixed
 * random makes every roll repeatable.
 */
const does = (table: CampaignTable, actor: Actor, command: object): CampaignTable =>
  applyCommand(table, actor, unchecked({ id: `c${(count += 1)}`, ...command }), { source: 'server', random: () => 10 })

/**
 * Days pass in two commands of the DM: the plan has to exist before it can be applied, and both
 * name it by the same id.
 */
const afterDays = (table: CampaignTable, days: number) =>
  does(does(table, dm, { kind: 'downtime-plan', id: 'rest', name: 'Rest', days }), dm, {
    kind: 'downtime-apply',
    downtimeId: 'rest',
    endSession: false,
  })

/**
 * Ben's lot is there to be given and Mira's to be bartered for. The barter mode is set to auto,
 * and the offer below is followed by no decision of the DM.
 */
const town = serviceTown({
  providers: [serviceProvider('workshop')],
  purses: [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'fund', name: 'Fund', kind: 'party' })],
  holdings: [holding({ id: 'bens', purseId: 'ben' }), holding({ id: 'miras', purseId: 'mira' })],
  world: { npcBarter: { rules: npcBarterRulesSchema.parse({ mode: 'auto' }), revision: 0, attempts: [] } },
})
const backpack = { name: 'Backpack', unitCopper: 200 }

/**
 * The loot goes into the pool first and is then awarded to Ana by the DM. The lot gets its id on
 * the way, so it's read from the end of the list.
 */
function pooled(): CampaignTable {
  const table = awardLoot(town, { ...backpack, purseId: '', pool: true })
  const { id = '' } = table.holdings.at(-1) ?? {}
  const lots = [{ holdingId: id, quantity: 1, awards: [{ purseId: 'ana', quantity: 1 }] }]
  const request = { method: 'manual', lots } as const
  return does(table, dm, { kind: 'loot-resolve', ...request, expect: resolutionExpect(table, request) })
}

/**
 * Ana offers 500 copper for Mira's one lot. The offer carries the lot as players are told of it,
 * in the form that toldHoldingJson gives.
 */
function bartered(): CampaignTable {
  const miras = town.holdings.find(({ id }) => id === 'miras') ?? holding()
  const asked = [{ holdingId: 'miras', quantity: 1, before: toldHoldingJson(miras) }]
  const give = { purseId: 'ana', copper: 500, items: [] }
  const ask = { purseId: 'mira', copper: 0, items: asked }
  return does(town, ana, { kind: 'npc-barter-offer', npcId: 'mira', purseId: 'ana', give, ask, reply: 'offer' })
}

/**
 * Orders a scroll at the quoted state, lets five days pass and claims it. The claim sends along
 * the order as it stands after those days, not as it was placed.
 */
function madeInWorkshop(): CampaignTable {
  const request = orderRequest()
  const order = { providerId: 'workshop', offerKey: 'scroll', purseId: 'ana', request }
  const { before } = quoteServiceOrder(town, 'workshop', 'scroll', 'ana', request)
  const done = afterDays(does(town, ana, { kind: 'service-order', id: 'order', ...order, before }), 5)
  return does(done, ana, { kind: 'service-claim', orderId: 'order', before: done.journal.services?.orders[0] })
}

/**
 * The DM opens a smithy in the shop, Ana orders a sword there and claims it five days later. This
 * one starts from the village instead of the town, and the sword is sold back to the same shop.
 */
function forged(): CampaignTable {
  const profile = defaultSmithProfile('shop', 'mira')
  const open = does(village(), dm, { kind: 'smith-profile', shopId: 'shop', before: null, profile })
  const parts = ['blade', 'handle', 'pommel', 'hilt', 'crossguard'].map((partKey) => {
    return { partKey, optionKey: 'plain', materialKey: partKey === 'handle' ? 'wood' : 'steel', holdingId: null }
  })
  const design = { itemKey: 'sword', name: 'Dawn', engraving: '', enchantmentKey: null, parts }
  const { before } = quoteSmithCommission(open, 'shop', 'ana', design)
  const ordered = does(open, ana, { kind: 'smith-order', id: 'order', shopId: 'shop', purseId: 'ana', design, before })
  const done = afterDays(ordered, 5)
  return does(done, ana, { kind: 'smith-claim', orderId: 'order', before: done.journal.blacksmith?.orders[0] })
}

/**
 * The DM saves Ana's sheet with a backpack in its equipment; the worth of 200 copper in that entry
 * is what the sale is later measured by.
 */
function written(): CampaignTable {
  const [owner = purse()] = town.purses
  const before = characterSheetView(owner, town.holdings, undefined)
  const equipment = [{ name: 'Backpack', quantity: 1, notes: '', unitCopper: 200, weight: 5, equipped: false }]
  return does(town, dm, { kind: 'character', purseId: 'ana', before, sheet: { ...before, equipment } })
}

test.each<[string, () => CampaignTable]>([
  ['bought', () => does(town, ana, { kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 })],
  ['won in a fight', () => awardLoot(town, backpack)],
  ['taken from the treasure pool', pooled],
  [
    'given',
    () =>
      does(town, player('ben'), {
        kind: 'give',
        fromId: 'ben',
        toId: 'ana',
        copper: 0,
        holdingId: 'bens',
        quantity: 1,
      }),
  ],
  ['got from an NPC for coins', bartered],
  ['made in a workshop', madeInWorkshop],
  ['forged by the smith who buys it', forged],
  ['imported with a sheet', written],
  ['typed in', () => campaign({ holdings: [holding()] })],
  ['typed in with a category of one’s own', () => campaign({ holdings: [holding({ category: 'Trophies' })] })],
])('what was %s can be sold in an ordinary shop', (_, come) => {
  const table = come()
  // Takes the last lot that belongs to Ana, whatever id the way there has given it.
  const lot = table.holdings.findLast(({ purseId }) => purseId === 'ana')
  const sold = does(table, ana, { kind: 'sell', holdingId: lot?.id, shopId: 'shop', quantity: 1 })
  // A backpack worth 200 brings 100; halves are rounded.
  expect(money(sold, 'ana') - money(table, 'ana')).toBe(Math.round((lot?.unitCopper ?? 0) / 2))
  // The same shop with only its category changed: this shows that the sale above passed because of
  // what the shop trades, not because nothing was checked.
  const jeweller = { ...table, shops: [shop({ ...table.shops[0], category: 'jewels' })] }
  expect(() => does(jeweller, ana, { kind: 'sell', holdingId: lot?.id, shopId: 'shop', quantity: 1 })).toThrow(
    'This merchant does not buy that item category.',
  )
})
