/*
 * Draws random commands for what the DM does to trade at large: market events, the ranks and
 * limits of settlements, and saved lists of shop goods. Each maker reads the journal, picks an
 * existing record or makes up an id, and returns a command that also tells the state it started
 * from. Larger things such as lists and stock are told by fingerprint, smaller ones by value.
 * Events and lists are found again by the prefixes their makers give them, and settlements by the
 * "place-" prefix.
 */
import { readMarket } from '../../records/places/market-state.ts'
import { readShopLists } from '../../records/shops/shop-lists.ts'
import { marketCategories } from '../../records/trade/market-category.ts'
import { shopListFingerprint, shopStockFingerprint } from '../../rules/market/shop-lists.ts'
import { campaignDay } from '../../rules/prices/market-events.ts'
import { ladderTiers, settlementLadder, settlementLadderPresets } from '../../rules/settlements/settlement-ladders.ts'
import { settlementLimits } from '../../rules/settlements/settlement-limits.ts'
import { isSettlementKind } from '../../rules/settlements/settlement-profile.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CommandMaker } from './command-maker.ts'
import { openShops } from './place-commands.ts'

/** Events made here: others may be secret, and differ where a test compares campaigns. */
const ownEvents = ({ journal }: CampaignTable) =>
  (journal.marketEvents ?? []).filter(({ id }) => id.startsWith('event-'))

/**
 * The same rule as for events: only lists whose id has the prefix given by the save command below
 * are edited, deleted or swapped in.
 */
const ownLists = ({ journal }: CampaignTable) =>
  readShopLists(journal.shopLists).lists.filter(({ id }) => id.startsWith('list-'))

/** What the DM does to prices everywhere, by events and the sizes of towns, and to what shops have. */
export const randomMarketCommands = [
  (table, chance) => {
    const { journal, shops } = table
    // Undefined either by the draw or because no event exists yet; both lead to a new event with a
    // fresh id.
    const before = chance.below(2) ? chance.pick(ownEvents(table)) : undefined
    const shopId = chance.pick(shops)?.id ?? ''
    const startDay = campaignDay(journal) + chance.below(3)
    const category = chance.pick(marketCategories)
    // Built anew rather than from `before`, so an edit can drop a category or a secret flag. The
    // end comes one to five days after the start: on day 10, draws of 2 and 4 give days 12 to 17.
    // The rate runs from 500 to 1999 permille.
    const after = {
      id: before?.id ?? `event-${chance.below(1_000_000)}`,
      name: `Festival ${chance.below(9)}`,
      scope: chance.pick([{ kind: 'realm' }, { kind: 'shop', shopId }]),
      permille: 500 + chance.below(1500),
      startDay,
      endDay: startDay + 1 + chance.below(5),
      ...(chance.below(2) && { category }),
      ...(chance.below(2) && { secret: true as const }),
    }
    return { kind: 'market-event', eventId: after.id, before: before ?? null, after }
  },
  (table, chance) => {
    const before = chance.pick(ownEvents(table))
    return { kind: 'market-event-end', eventId: before?.id, before }
  },
  ({ journal }, chance) => {
    const { locations } = readMarket(journal.market)
    // Only settlements with a "place-" id qualify; with none, locationId is undefined and `before`
    // becomes null.
    const locationId = chance.pick(
      locations.filter((place) => isSettlementKind(place) && place.id.startsWith('place-')),
    )?.id
    const before = journal.settlements?.places[locationId ?? ''] ?? null
    // The tier comes from the ladder now in force, so it fits whatever a settlement-ladder command
    // has set.
    const tier = chance.pick(ladderTiers(journal.settlements ?? {}))?.id
    // One time in four the profile is null instead of a tier with a limit of 1 to 900.
    const profile = chance.below(4) ? { tier, saleLimit: 1 + chance.below(900) } : null
    return { kind: 'settlement-profile', locationId, before, profile }
  },
  ({ journal }, chance) => {
    const ladder = chance.pick(['pf1', 'simple'] as const) ?? 'pf1'
    // Renames the lowest-indexed tier of the ladder just drawn, not of the one in force, so the
    // key belongs to the ladder sent along with it.
    const names = chance.below(2) ? { [settlementLadderPresets[ladder].tiers[0]?.id ?? '']: 'Camp' } : {}
    return { kind: 'settlement-ladder', before: settlementLadder(journal.settlements ?? {}), after: { ladder, names } }
  },
  ({ journal }, chance) => {
    const before = settlementLimits(journal.settlements ?? {})
    const sale = chance.pick(['off', 'refuse', 'pay-limit'] as const)
    return {
      kind: 'settlement-limits',
      before,
      after: { sale, saleLimits: {}, rarity: chance.below(2) > 0, maxRarity: {} },
    }
  },
  ({ journal }, chance) => ({
    kind: 'black-market-markup',
    before: journal.blackMarketMarkup ?? 'descriptions',
    display: chance.pick(['descriptions', 'percentages'] as const),
  }),
  (table, chance) => {
    // A list that is found keeps its id and is overwritten with a single line of furs; otherwise a
    // new list starts with `before` null.
    const list = chance.below(2) ? chance.pick(ownLists(table)) : undefined
    const item = {
      name: 'Furs',
      copper: 1 + chance.below(90),
      baseCopper: 5,
      quantity: 3,
      notes: '',
      rarity: 'common' as const,
    }
    return {
      kind: 'shop-list-save',
      listId: list?.id ?? `list-${chance.below(1_000_000)}`,
      before: list ? shopListFingerprint(list) : null,
      list: { name: `Goods ${chance.below(99)}`, items: [item] },
    }
  },
  (table, chance) => {
    const list = chance.pick(ownLists(table))
    // With no list to pick, both the id and the fingerprint are undefined.
    return { kind: 'shop-list-delete', listId: list?.id, before: list && shopListFingerprint(list) }
  },
  (table, chance) => {
    const shopId = chance.pick(openShops) ?? ''
    return {
      kind: 'shop-list-capture',
      shopId,
      before: shopStockFingerprint(table, shopId),
      name: `Goods ${chance.below(99)}`,
    }
  },
  // A swap leaves no line of the shop as it was: too many, and nobody could buy or take back anything.
  (table, chance) => {
    // At most one draw in four names a list, which keeps swaps rare.
    const list = chance.below(4) ? undefined : chance.pick(ownLists(table))
    const shopId = chance.pick(openShops) ?? ''
    // Two fingerprints go along, one of the shop's stock and one of the list, since a swap depends
    // on both.
    return {
      kind: 'shop-list-swap',
      shopId,
      listId: list?.id,
      before: shopStockFingerprint(table, shopId),
      listBefore: list && shopListFingerprint(list),
      savedName: 'Old goods',
    }
  },
] as const satisfies readonly CommandMaker[]
