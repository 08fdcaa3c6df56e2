import { unfrozen } from '../base/frozen.ts'
import { emptyCoins } from '../base/money/coins.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { readFleet } from '../records/fleet/fleet-state.ts'
import type { CharacterPosition } from '../records/party/character-position.ts'
import { emptyTradeEconomy, readTradeEconomy } from '../records/trade/trade-economy.ts'
import { emptyWorld, readWorld } from '../records/world/world-state.ts'
import { actorGroupIds, seatStandpoints } from '../rules/party/group-members.ts'
import { activeGroupId, partyGroups } from '../rules/party/party-groups.ts'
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

/** The viewer's own purses. */
export const ownPurses = viewPart(
  (viewing) => [seat(viewing)],
  ({ purseIds }): ReadonlySet<string> => new Set(purseIds),
)

/** The party groups that the viewer travels with. */
export const ownGroups = viewPart((viewing) => [setting(viewing), seat(viewing)], actorGroupIds)

/** The groups that keep their ways to themselves, and whose the viewer isn't. */
export const secretGroups = viewPart(
  (viewing) => [setting(viewing), ownGroups(viewing)],
  (table, own): ReadonlySet<string> =>
    new Set(partyGroups(table).flatMap(({ id, hidden }) => (hidden && !own.includes(id) ? id : []))),
)

/** Who belongs to a group that keeps its ways to itself, be they aboard a ship or busy for now. Those aboard see each other. */
export const secretPeople = viewPart(
  (viewing) => [setting(viewing), secretGroups(viewing), ownPurses(viewing)],
  (table, secret, own): ReadonlySet<string> => {
    const { aboard } = readFleet(table.journal.fleet)
    const ownShips = new Set(aboard.flatMap(({ purseId, propertyId }) => (own.has(purseId) ? propertyId : [])))
    const isSecret = ({ purseId, groupId, downtime }: CharacterPosition) => {
      const entry = aboard.find((one) => one.purseId === purseId)
      const leftId = groupId ?? entry?.returnGroupId ?? downtime?.returnGroupId
      return !own.has(purseId) && !ownShips.has(entry?.propertyId ?? '') && secret.has(activeGroupId(table, leftId))
    }
    const { characterPositions } = readWorld(table.journal.world)
    return new Set(secret.size > 0 ? characterPositions.filter(isSecret).map(({ purseId }) => purseId) : [])
  },
)

/** From where the viewer reaches shops, people and all else. */
export const ownStandpoints = viewPart((viewing) => [setting(viewing), seat(viewing)], seatStandpoints)
