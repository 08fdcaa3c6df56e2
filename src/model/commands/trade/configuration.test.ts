/*
 * Runs trade commands through `applyCommand` on a small campaign and checks the tables that come
 * out. The first group follows the DM through exchanges, treasuries, commodities and a shop's
 * stock, including refusals when the sent `before` is out of date. The second patches purses
 * directly, to see that an exchange's treasury stays one. Tests chain commands by passing the
 * table from one into the next.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import { commodityCatalogueFingerprint, stockLinkFingerprint } from '../../rules/trade/trade-fingerprints.ts'
import { dm, holding, money, player, purse, stockLine } from '../../testing/campaign.ts'
import { corner, fair, wheat, wheatOffer, wheatTerms } from '../../testing/fair.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'

const reason = 'Harvest'
/**
 * Shared by all tests, which therefore rely on `applyCommand` leaving the table it is given
 * unchanged.
 */
const start = fair({ holdings: [holding()] })
const stale = 'The economy changed. Review fresh values before saving.'
const exchangeOf = ({ journal }: CampaignTable, id = 'corner') =>
  journal.tradeEconomy?.exchanges.find((exchange) => exchange.id === id)

describe('the DM', () => {
  // Changes price and capacity but keeps the stock of `wheatOffer`, which the first test depends
  // on.
  const dearer = { ...corner, offers: [{ ...wheatOffer, askCopper: 35, capacity: 50 }] }
  type Saving = Extract<CommandInput, { kind: 'trade-exchange' }>
  // `fields` come last, so a test can replace `before` or add a treasury.
  const saving = (exchange: Saving['exchange'], fields: Partial<Saving> = {}) => ({
    id: 'e',
    kind: 'trade-exchange' as const,
    before: corner,
    exchange,
    reason,
    ...fields,
  })

  test('saves an exchange at which somebody traded meanwhile, unless both changed the same', () => {
    const order = {
      id: 'b',
      kind: 'trade-buy',
      ...wheatTerms(start),
      purseId: 'ana',
      quantity: 4,
    } satisfies CommandInput
    const traded = applyCommand(start, dm, order)
    // The purchase took 4 of 10, and the DM's copy still says 10. As `before` says 10 too, the DM
    // didn't change the stock: the 6 stays, and the new price is saved beside it.
    expect(exchangeOf(applyCommand(traded, dm, saving(dearer)))?.offers).toEqual([{ ...dearer.offers[0], stock: 6 }])
    // Now the DM changes the stock as well, from 10 to 20, while the purchase made it 6. Neither
    // can be kept without losing the other, so the command is refused.
    const restocked = { ...corner, offers: [{ ...wheatOffer, stock: 20 }] }
    expect(() => applyCommand(traded, dm, saving(restocked))).toThrow(stale)
  })

  test('opens an exchange with a chest of its own, and fills it', () => {
    // No purse `box` exists yet; the `treasury` of the command creates it with 70 copper.
    const market = { ...corner, id: 'market', purseId: 'box' }
    const opening = saving(market, { before: null, treasury: { name: 'Box', copper: 70 } })
    const opened = applyCommand(start, dm, opening)
    expect(money(opened, 'box')).toBe(70)
    // `before: null` says that there was no such exchange, which is no longer so after the first
    // opening.
    expect(() => applyCommand(opened, dm, { ...opening, id: 'f' })).toThrow(stale)
    // `chest` is a purse already, so it can't be created as a new treasury.
    expect(() => applyCommand(start, dm, { ...opening, exchange: { ...market, purseId: 'chest' } })).toThrow(
      'Create an exchange treasury only once with a new account ID.',
    )
    // Without `treasury`, nothing creates `box`, and the exchange would have no purse to pay from.
    expect(() => applyCommand(start, dm, saving(market, { before: null }))).toThrow(
      'needs its own non-party NPC treasury',
    )

    const funding = {
      id: 'f',
      kind: 'trade-funding',
      exchangeId: 'market',
      beforeCopper: 70,
      copper: 20,
      reason,
    } satisfies CommandInput
    const funded = applyCommand(opened, dm, funding)
    // `copper` in the funding is the balance to reach, not an amount to add. Going from 70 to 20
    // books -50, after the 70 of the opening.
    expect(funded.ledger.map(({ copper }) => copper)).toEqual([70, -50])
    // The chest holds 20 by now, but the command still claims to have seen 70.
    expect(() => applyCommand(funded, dm, { ...funding, id: 'g' })).toThrow(stale)
  })

  test('adds goods without touching those that are there', () => {
    const before = commodityCatalogueFingerprint(readTradeEconomy(start.journal.tradeEconomy))
    const rye = { ...wheat, id: 'rye' }
    const adding = {
      id: 'i',
      kind: 'trade-commodity-import',
      before,
      commodities: [rye, wheat],
      reason,
    } satisfies CommandInput
    // Wheat is sent along unchanged and isn't doubled; rye goes after it.
    expect(applyCommand(start, dm, adding).journal.tradeEconomy?.commodities).toEqual([wheat, rye])
    // The same key with another weight is refused rather than skipped or overwritten.
    expect(() => applyCommand(start, dm, { ...adding, commodities: [{ ...wheat, weight: 1 }] })).toThrow(
      'Commodity key "wheat" already has a different definition.',
    )
  })

  test('says what goods are, and then their unit is theirs for good', () => {
    const binding = {
      id: 'l',
      kind: 'trade-bind',
      holdingId: 'rope',
      before: null,
      commodityId: 'wheat',
    } satisfies CommandInput
    const bound = applyCommand(start, dm, binding)
    expect(bound.holdings[0]).toMatchObject({ commodityId: 'wheat', weight: 10 })
    const measuring = {
      id: 'm',
      kind: 'trade-commodity',
      before: wheat,
      commodity: { ...wheat, unit: 'cart' },
      reason,
    } satisfies CommandInput
    // The same command passes on `start`, where nothing is bound to wheat, and fails on `bound`,
    // where the rope is.
    expect(applyCommand(start, dm, measuring).journal.tradeEconomy?.commodities[0]?.unit).toBe('cart')
    expect(() => applyCommand(bound, dm, measuring)).toThrow(
      "A traded commodity's unit and material identity are permanent.",
    )
  })

  test('lets a shop’s trade count at an exchange, and such a purchase can be taken back', () => {
    const link = { exchangeId: 'corner', commodityId: 'wheat' }
    const linking = {
      id: 'l',
      kind: 'trade-stock-link' as const,
      stockId: 'lantern',
      before: stockLinkFingerprint(stockLine()),
    }
    // The null comes after `link` and overrides its commodity, leaving an exchange without a
    // commodity.
    expect(() => applyCommand(start, dm, { ...linking, ...link, commodityId: null })).toThrow('Select both an exchange')
    const linked = applyCommand(start, dm, { ...linking, ...link })
    const bought = applyCommand(linked, dm, { id: 'b', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 })
    const [receipt] = bought.journal.tradeEconomy?.receipts ?? []
    // An ordinary `buy` at the shop leaves a trade receipt under the command's own id, since the
    // stock is linked.
    expect(receipt).toMatchObject({ id: 'b', origin: 'shop', copper: 500 })
    const undoing = {
      id: 'u',
      kind: 'ledger-void',
      target: { kind: 'trade', id: 'b' },
      before: canonicalJson(receipt),
      reason,
    } satisfies CommandInput
    const undone = applyCommand(bought, dm, undoing)
    // Compared with `linked`, the table just before the purchase: stock and holdings are as they
    // were, and the 500 copper is back with `ana`.
    expect([undone.stock, undone.holdings, money(undone, 'ana')]).toEqual([linked.stock, linked.holdings, 1000])
    // Taking back removes no receipt. It adds one in the opposite direction, so the history keeps
    // both.
    expect(undone.journal.tradeEconomy?.receipts.map(({ direction }) => direction)).toEqual(['buy', 'sell'])
    // The reversing ledger line points to that second receipt, whose id begins with the id of the
    // undoing command, `u`.
    expect(undone.ledger.find(({ reversalOf }) => reversalOf)?.trade).toEqual({ receiptId: 'u-trade-0', leg: 'owner' })
  })

  test('alone does any of it', () => {
    expect(() => applyCommand(start, player('ana'), saving(dearer))).toThrow(
      'Only the DM can configure or settle the campaign economy.',
    )
  })
})

describe('a campaign', () => {
  // Replaces a whole purse record, going around the trade commands, so the rule on treasuries has
  // to hold here too.
  const patching = (id: string, before: unknown, after: unknown) =>
    ({
      id: 'p',
      kind: 'patch',
      changes: [{ store: 'purses', id, before, after }],
    }) satisfies CommandInput
  const chest = start.purses.find(({ id }) => id === 'chest')
  const ana = start.purses.find(({ id }) => id === 'ana')

  test('keeps its treasuries from players, and one that a player has had since long ago from nothing else', () => {
    // Without these two fields the chest is no longer a non-party NPC purse, while the exchange at
    // the corner still uses it.
    const played = { ...chest, control: undefined, nonParty: undefined }
    expect(() => applyCommand(start, dm, patching('chest', chest, played))).toThrow(
      'needs its own non-party NPC treasury',
    )
    // Here the chest lacks those fields from the outset. A patch to another purse must still go
    // through, or such a campaign could change nothing any more. The first purse has to equal
    // `ana` from `start`, which is sent as `before`.
    const older = fair({ purses: [purse({ copper: 1000 }), purse({ id: 'chest', name: 'Corn chest' })] })
    const renamed = applyCommand(older, dm, patching('ana', ana, { ...ana, name: 'Anna' }))
    expect(renamed.purses[0]?.name).toBe('Anna')
  })
})
