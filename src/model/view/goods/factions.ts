/*
 * Finds the factions that a viewer knows and rewrites each for that viewer. Deleted and hidden
 * ones fall away first. For the rest, prices are cut down to the party's present tier, controlled
 * places and shops to those within the viewer's sight, and standings and requests to the viewer's
 * own purses.
 */
import { ownField } from '../../base/own-field.ts'
import type { Faction } from '../../records/factions/faction.ts'
import { factionControlsShop, hiddenFactionIds } from '../../rules/factions/faction-prices.ts'
import { partyFactionTier } from '../../rules/factions/party-standing.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { shopPlace } from '../../rules/prices/shop-place.ts'
import { anyOf } from '../any-of.ts'
import { shownLocationIds } from '../places.ts'
import { ownPurses } from '../setting.ts'
import { viewPart } from '../viewing.ts'
import { pricing } from './prices.ts'
import { tradeTerms } from './shops.ts'

/** The factions that players don't know of: nothing that speaks of them reaches a player. */
export const unknownFactions = viewPart(
  (viewing) => [viewing.table.journal.factions, viewing.options],
  (factions, options): ReadonlySet<string> =>
    new Set([...hiddenFactionIds(factions), ...(options.hiddenFactions ?? [])]),
)

/** What a faction gives to those whom it owes, and what the viewer's characters asked it for. */
function shownFavors({ favorMarket, favorRequests }: Faction, own: ReadonlySet<string>) {
  const entries = favorMarket?.filter((entry) => !entry.hidden)
  // The secret is split off every request and put back only on an approved one, so a request in
  // any other state doesn't even show that there is a secret.
  const requests = favorRequests
    ?.filter(({ characterId }) => own.has(characterId))
    .map(({ secret, ...request }) => ({ ...request, ...(request.status === 'approved' && secret && { secret }) }))
  // Empty lists are left out: a faction whose favors are all hidden looks like one that has none.
  return {
    ...(anyOf(entries) && { favorMarket: entries }),
    ...(anyOf(requests) && { favorRequests: requests }),
  }
}

/** The factions that the viewer knows, with the party's standing and what it does to prices today. */
export const shownFactions = viewPart(
  (viewing) => [
    pricing(viewing),
    unknownFactions(viewing),
    ownPurses(viewing),
    tradeTerms(viewing),
    shownLocationIds(viewing),
  ],
  (table, unknown, own, terms, locationIds) => {
    const { factions = [], market } = table.journal
    // A viewer without purses gets no factions at all.
    const known = own.size > 0 ? factions.filter(({ id, deleted }) => !deleted && !unknown.has(id)) : []
    const shops = known.length > 0 ? terms.map(({ shop }) => shopPlace(readMarket(market), shop)) : []
    return known.map((faction): Faction => {
      const { id, name, description, tiers, favorRatePercent, controls, priceByTier, shopPriceByTier, standing } =
        faction
      const tier = partyFactionTier(table, faction).tier.id
      // Keeps the price of the party's tier and drops the rest: `{ warm: -10, cold: 20 }` at tier
      // `warm` becomes `{ warm: -10 }`. A price of 0 is kept, since only undefined counts as
      // missing.
      const atTier = (prices: Faction['priceByTier'] | undefined) => {
        const percent = ownField(prices, tier)
        return percent === undefined ? undefined : { [tier]: percent }
      }
      // Worked out from the shops in the viewer's trade terms instead of copied from `controls`,
      // so a controlled shop outside those terms isn't named.
      const shopIds = shops.filter((shop) => factionControlsShop(faction, shop)).map((shop) => shop.id)
      const ownPrices = shopIds.flatMap((shopId) => {
        const prices = atTier(ownField(shopPriceByTier, shopId))
        return prices ? [[shopId, prices] as const] : []
      })
      // Fields are listed one by one and not spread from the faction, so a field that is added to
      // it later stays out until it is named here. The revision is a constant 0, which tells
      // players nothing about changes they can't see.
      return {
        id,
        name,
        description,
        tiers,
        favorRatePercent,
        controls: { locationIds: controls.locationIds.filter((locationId) => locationIds.has(locationId)), shopIds },
        priceByTier: atTier(priceByTier) ?? {},
        ...(anyOf(ownPrices) && { shopPriceByTier: Object.fromEntries(ownPrices) }),
        standing: Object.fromEntries(Object.entries(standing).filter(([purseId]) => own.has(purseId))),
        ...shownFavors(faction, own),
        revision: 0,
        party: { tier },
      }
    })
  },
)
