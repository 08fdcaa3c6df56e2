import type { CampaignTable } from '../records/campaign-table.ts'
import { emptyTradeEconomy, readTradeEconomy } from '../records/trade/trade-economy.ts'
import { emptyWorld, readWorld } from '../records/world/world-state.ts'
import { actorGroupIds } from '../rules/party/group-members.ts'
import { isCharacterVisible } from '../rules/party/character-placement.ts'
import { viewPart } from './viewing.ts'

const none = { cp: 0, sp: 0, ep: 0, gp: 0, pp: 0 }

/**
 * The campaign as far as it decides who sees what: people, places, properties and ships, without money, goods and
 * history. It stays the same object while money changes hands, and with it all that is decided by it.
 */
export const setting = viewPart(
  ({ table: { purses, holdings, realm, journal } }) => [
    purses,
    holdings,
    realm,
    journal.world,
    journal.market,
    journal.fleet,
    journal.propertyOperations,
    journal.tradeEconomy,
    journal.coinSplit,
  ],
  (purses, holdings, realm, world, market, fleet, propertyOperations, tradeEconomy, coinSplit): CampaignTable => ({
    purses: purses.map(({ id, name, kind, control, nonParty }) => ({ id, name, kind, control, nonParty, coins: none })),
    holdings: holdings.filter((holding) => holding.kind === 'property'),
    shops: [],
    stock: [],
    ledger: [],
    listings: [],
    loans: [],
    sheets: [],
    handouts: [],
    notes: [],
    realm,
    journal: {
      sessions: [],
      requests: [],
      events: [],
      world: { ...emptyWorld(), ...placesOf(readWorld(world)) },
      market,
      fleet,
      propertyOperations,
      coinSplit,
      tradeEconomy: { ...emptyTradeEconomy(), exchanges: readTradeEconomy(tradeEconomy).exchanges },
    },
  }),
)

function placesOf(world: ReturnType<typeof readWorld>) {
  const { characterPositions, npcs, groups, mainGroup, partyPosition, blackMarketActive, companionFundsVisible } = world
  return { characterPositions, npcs, groups, mainGroup, partyPosition, blackMarketActive, companionFundsVisible }
}

/** The viewer, with the accounts that exist and that players may know of. */
export const seat = viewPart(
  (viewing) => [setting(viewing), viewing.actor],
  (table, actor) => {
    if (actor.role === 'dm') return actor
    const shown = (id: string) => table.purses.some((purse) => purse.id === id && isCharacterVisible(table, purse))
    return { ...actor, purseIds: actor.purseIds.filter(shown) }
  },
)

/** The viewer's own accounts. */
export const ownPurses = viewPart(
  (viewing) => [seat(viewing)],
  ({ purseIds }): ReadonlySet<string> => new Set(purseIds),
)

/** The party groups that the viewer travels with. */
export const ownGroups = viewPart((viewing) => [setting(viewing), seat(viewing)], actorGroupIds)
