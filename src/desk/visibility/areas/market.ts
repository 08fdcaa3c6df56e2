/*
 * Gathers what the DM keeps from players about shops and trade. The two toggle commands are made
 * first, because the value each would change also tells how its switch stands now. The counts then
 * run over shops, stock, services, smithing, market events and trade exchanges, some of them
 * through the rules that decide about a shop for players. Nothing is changed here: a command takes
 * effect when somebody applies it.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { readBlacksmith } from '#model/records/smithing/blacksmith-state.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { hasMerchantPurse, showsMerchantPurse } from '#model/rules/market/merchant-purse.ts'
import { isBeingSetUp } from '#model/rules/market/stock-of-shop.ts'
import { toggleBlackMarket, toggleBlackMarketMarkup } from '#model/rules/visibility/toggle-commands.ts'
import type { VisibilityArea } from './visibility-area.ts'

export function marketArea({ shops, stock, journal }: CampaignTable): VisibilityArea {
  // A journal may have no list of market events, which counts as none.
  const { marketEvents: events = [] } = journal
  // Building the command changes nothing. Its 'before' is the setting that it expects to find, so
  // the state on display and the command can't disagree.
  const blackMarket = toggleBlackMarket(journal)
  // Here 'before' is a mode and not a boolean, so it is compared with 'percentages' further down.
  const markup = toggleBlackMarketMarkup(journal)
  // Decides the switch and also how the vendors below are described: three vendors give a count of
  // 3 either way, but they are marked as shown while this is true.
  const isOpen = blackMarket.before
  // Offers of service providers and enchantments of smiths go into one list, since the DM approves
  // both in the same way. Whatever lacks a truthy 'approved' is a draft, so a record without the
  // field counts too. Two unapproved offers and one unapproved enchantment make 3.
  const drafts = [
    ...readServices(journal.services).providers.flatMap(({ offers }) => offers),
    ...readBlacksmith(journal.blacksmith).profiles.flatMap(({ enchantments }) => enchantments),
  ].filter(({ approved }) => !approved)
  // Being on stands for showing percentages; with descriptions the switch is off, though players
  // still learn something of the markup.
  const isPercent = markup.before === 'percentages'
  // A switch has 'hides' as false while it keeps nothing back, so an available black market names
  // nothing. A shop's purse counts when the shop has one and the rule for the 'player' role
  // doesn't show it; the first check keeps shops without a purse out of the number.
  return {
    id: 'market',
    title: 'Shops & market',
    switches: [
      {
        id: 'black-market',
        label: 'Black market',
        state: isOpen ? 'Available' : 'Hidden',
        on: isOpen,
        action: isOpen ? 'Hide black market' : 'Reveal black market',
        command: blackMarket,
        hides: !isOpen && 'the black market',
        href: '/market',
        where: 'Market › Black market',
      },
      {
        id: 'black-market-markup',
        label: 'Black-market markup players see',
        state: isPercent ? 'Percentages' : 'Descriptions',
        on: isPercent,
        action: isPercent ? 'Show descriptions to players' : 'Show percentages to players',
        command: markup,
        href: '/features/financial#black-market-markup',
        where: 'Financial Settings › Economic rules › Black-market markup',
      },
    ],
    counts: [
      {
        id: 'black-market-vendors',
        label: isOpen
          ? 'Black-market vendors (shown while the black market is available)'
          : 'Black-market vendors hidden with the black market',
        count: shops.filter((shop) => shop.blackMarket).length,
        isShown: isOpen,
        href: '/market',
        where: 'Market › each shop › Black-market vendor',
      },
      {
        id: 'unfinished-shops',
        label: 'Shops that players don’t find yet: closed, and nothing in them',
        count: shops.filter((shop) => isBeingSetUp(shop, stock)).length,
        href: '/market',
        where: 'Market › each shop › Open',
      },
      {
        id: 'draft-offers',
        label: 'Services and enchantments not offered yet',
        count: drafts.length,
        href: '/market',
        where: 'Market › each shop › Services',
      },
      {
        id: 'secret-events',
        label: 'Secret market events (players see only the prices)',
        count: events.filter(({ secret }) => secret).length,
        href: '/features/financial#market-events',
        where: 'Financial Settings › Economic rules › Market events',
      },
      {
        id: 'hidden-merchant-purses',
        label: 'Shop purses kept from players',
        count: shops.filter((shop) => hasMerchantPurse(shop) && !showsMerchantPurse(shop, 'player')).length,
        href: '/market',
        where: "Market › each shop › Show the shop's purse to players",
      },
      {
        id: 'hidden-exchanges',
        label: 'Trade exchanges hidden from players',
        count: readTradeEconomy(journal.tradeEconomy).exchanges.filter((exchange) => !exchange.visible).length,
        href: '/features/economy',
        where: 'Trade Exchanges › each exchange › Visible to players',
      },
    ],
    rules: [
      {
        label:
          "Places: players see the party's current place, the places above it and places they own or have a shop, NPC, map or quest at. There is no per-place switch.",
        href: '/market',
        where: 'Market › Manage regions, cities, towns and areas',
      },
    ],
  }
}
