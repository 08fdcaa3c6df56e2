/*
 * Follows goods into and out of a property's store, traded by a player, by the DM, or by a manager
 * who acts while the party is away. The first group sends commands through `applyCommand`, while
 * the second calls `applyExchangeTrade` several times on one draft, as the orders there belong to
 * one operation. Both undo trades with `ledger-void` and compare `belongings`, so a reversal has
 * to restore money, holdings and exchanges alike.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { deepFreeze } from '../../base/frozen.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { emptyPropertyOperations } from '../../records/estates/property-operations.ts'
import type { PropertyTemplate } from '../../records/estates/property-template.ts'
import type { Holding } from '../../records/items/holding.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { newPropertySite } from '../../rules/estates/setup-purchased-property.ts'
import type { ExchangeOrder } from '../../rules/trade/exchange-goods.ts'
import { applyExchangeTrade } from '../../rules/trade/exchange-trade.ts'
import { dm, holding, money, player, position, purse } from '../../testing/campaign.ts'
import { fair, wheatTerms } from '../../testing/fair.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { scouts } from '../../testing/ship.ts'

const barn = holding({ id: 'barn', kind: 'property' as const, name: 'Barn', locationId: 'port' })
const inBarn = { kind: 'property', propertyId: 'barn' } as const
const straw = holding({ id: 'straw', weight: 0.1, quantity: 2, custody: inBarn })
const template: PropertyTemplate = { key: 'barn', name: 'Barn', propertyType: 'other', capabilities: ['storage'] }
/**
 * The straw takes 2 × 0.1 = 0.2 of the 30.2, which leaves 30: three sacks of wheat fit and a
 * fourth does not. With such fractions, a sum that drifts in floating point could turn the third
 * sack away.
 */
const site = { ...newPropertySite('barn', template, []), capacityWeight: 30.2 }

/** Ana's barn beside the fair, with little room left. */
const farm = (holdings: Holding[] = [barn, straw], currentLocationId = 'docks') => {
  // The barn is at `port`. From `docks`, the default, the party can trade with it; from `mill` it
  // can't.
  const { market } = fair().journal
  return fair({
    holdings,
    journal: {
      ...(market && { market: { ...market, currentLocationId } }),
      propertyOperations: { ...emptyPropertyOperations(), templates: [template], sites: [site] },
    },
  })
}
const start = farm()
const buying = (table: CampaignTable, quantity: number, fields: object = {}) => {
  const into = { purseId: 'ana', propertyId: 'barn', quantity }
  return { id: 'b', kind: 'trade-buy', ...wheatTerms(table), ...into, ...fields } satisfies CommandInput
}
/**
 * The receipt goes along as it stands in `table`, so pass the same table that the undo is applied
 * to.
 */
const undoing = (table: CampaignTable, id: string) =>
  ({
    id: 'u',
    kind: 'ledger-void',
    target: { kind: 'trade', id },
    before: canonicalJson(table.journal.tradeEconomy?.receipts.find((receipt) => receipt.id === id)),
    reason: 'A slip',
  }) satisfies CommandInput
/**
 * What an undo has to bring back. Receipts are left out, because a reversal adds to them and
 * removes none.
 */
const belongings = (table: CampaignTable) => [
  money(table, 'ana'),
  money(table, 'chest'),
  table.holdings,
  table.journal.tradeEconomy?.exchanges,
]

describe('a store', () => {
  test('takes goods up to its last pound', () => {
    const stored = applyCommand(start, player('ana'), buying(start, 3))
    expect(stored.holdings.find(({ id }) => id === 'b-goods')?.custody).toEqual(inBarn)
    expect(belongings(applyCommand(stored, dm, undoing(stored, 'b')))).toEqual(belongings(start))
  })

  const tooMuch = 'The purchase exceeds storage capacity, or stored weights need DM review.'
  // Without a weight for the straw, the room that is left can't be worked out, so even a single
  // sack is refused.
  const { weight: _, ...unweighed } = straw
  test.each<[string, CampaignTable, number, string]>([
    ['for which it has no room', start, 4, tooMuch],
    ['while something in it has no weight', farm([barn, unweighed]), 1, tooMuch],
    ['from afar', farm([barn], 'mill'), 1, "Stored goods can trade only at their property's location."],
    [
      'once it is a ruin',
      farm([{ ...barn, property: { type: 'other', condition: 'ruin' } }]),
      1,
      'needs active usable',
    ],
  ])('takes none %s', (_case, table, quantity, sentence) => {
    // The DM gives the order and overrides the location, which shows that neither lifts these
    // refusals.
    expect(() => applyCommand(table, dm, buying(table, quantity, { overrideLocation: true }))).toThrow(sentence)
  })

  test('in another town sells nothing here, though some of the party and their fund are there', () => {
    const sacks = holding({ id: 'sacks', purseId: 'fund', commodityId: 'wheat', custody: inBarn })
    const table = farm([{ ...barn, purseId: 'fund', locationId: 'mill' }, sacks])
    const world = {
      ...emptyWorld(),
      groups: [{ ...scouts, locationId: 'mill' }],
      characterPositions: [position({ purseId: 'ben', groupId: 'scouts' })],
    }
    // The party is split: Ben is at the mill with the scouts, where the fund's barn stands, while
    // the market is still visited from the docks. Ana may act for the fund, but that does not
    // bring her to the store.
    const apart = { ...table, purses: [...table.purses, purse({ id: 'ben' })], journal: { ...table.journal, world } }
    const selling = { id: 's', kind: 'trade-sell', ...wheatTerms(table), holdingId: 'sacks', quantity: 1 } as const
    const trade = () => applyCommand(deepFreeze(apart), player('ana', 'fund'), selling)
    expect(trade).toThrow("Stored goods can trade only at their property's location.")
  })
})

describe('a manager', () => {
  /** What a property's manager does while the party is elsewhere. */
  const manage = (table: CampaignTable, ...orders: Partial<ExchangeOrder>[]): CampaignTable => {
    // The orders share one draft while `table` stays as it began. That lets the second order sell
    // `m0-goods`, which the first has just put into the draft.
    const draft = createDraft(table) as TableDraft
    const trader = { actor: { role: 'dm', purseIds: ['ana'] }, at: 5, manager: { locationId: 'port' } } as const
    for (const [turn, order] of orders.entries()) {
      // The shared `operationId` ties the orders together, so that undoing one takes the other
      // back too.
      const common = { id: `m${turn}`, purseId: 'ana', quantity: 1, operationId: 'work', ...wheatTerms(table) }
      applyExchangeTrade(table, draft, { ...common, ...order }, trader)
    }
    return deepFreeze(finishDraft(draft) as CampaignTable)
  }
  const away = farm([barn], 'mill')
  const managed = manage(away, { propertyId: 'barn', quantity: 3 }, { holdingId: 'm0-goods', quantity: 2 })

  test('trades with what lies in the store, and all of it is taken back together', () => {
    // Three sacks bought and two sold leave one in the store.
    expect([money(managed, 'ana'), managed.holdings[1]?.quantity]).toEqual([950, 1])
    const undone = applyCommand(managed, dm, undoing(managed, 'm1'))
    expect(belongings(undone)).toEqual(belongings(away))
    // Undoing `m1` reverses both trades, the newest first: the two sacks that were sold have to
    // return before the purchase of three can be taken back.
    expect(undone.journal.tradeEconomy?.receipts.map(({ reversalOf }) => reversalOf)).toEqual([
      undefined,
      undefined,
      'm1',
      'm0',
    ])
    // `m0` has been reversed along with `m1`, so another undo, sent under an id of its own, writes
    // nothing: `toBe` asks for the very same ledger.
    expect(applyCommand(undone, dm, { ...undoing(undone, 'm0'), id: 'v' }).ledger).toBe(undone.ledger)
  })

  test('sells nothing that somebody carries', () => {
    const sack = holding({ id: 'sack', commodityId: 'wheat' })
    expect(() => manage(farm([barn, sack]), { holdingId: 'sack' })).toThrow(
      'Managers can sell only goods physically stored',
    )
  })
})
