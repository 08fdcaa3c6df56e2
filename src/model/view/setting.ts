import { unfrozen } from '../base/frozen.ts'
import { emptyCoins } from '../base/money/coins.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { emptyTradeEconomy, readTradeEconomy } from '../records/trade/trade-economy.ts'
import { emptyWorld, readWorld } from '../records/world/world-state.ts'
import { actorGroupIds, seatStandpoints } from '../rules/party/group-members.ts'
import { secretGroupsFor, secretPeopleFor } from '../rules/party/secret-people.ts'
import { seatOf } from './seat-of.ts'
import { type Viewer, viewPart } from './viewing.ts'

const none = emptyCoins()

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
    holdings: unfrozen(holdings).filter((holding) => holding.kind === 'property'),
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

/** The viewer, with the purses that exist and that players may know of. */
export const seat = viewPart((viewing) => [setting(viewing), viewing.actor], seatOf<Viewer>)

export const ownPurses = viewPart(
  (viewing) => [seat(viewing)],
  ({ purseIds }): ReadonlySet<string> => new Set(purseIds),
)

export const ownGroups = viewPart((viewing) => [setting(viewing), seat(viewing)], actorGroupIds)

/** The groups that keep their ways to themselves, and whose the viewer isn't. */
export const secretGroups = viewPart((viewing) => [setting(viewing), seat(viewing)], secretGroupsFor)

/** Who belongs to one of them. */
export const secretPeople = viewPart((viewing) => [setting(viewing), seat(viewing)], secretPeopleFor)

/** From where the viewer reaches shops, people and all else. */
export const ownStandpoints = viewPart((viewing) => [setting(viewing), seat(viewing)], seatStandpoints)
