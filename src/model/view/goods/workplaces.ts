import { readServices } from '../../records/places/services-state.ts'
import { readBlacksmith } from '../../records/smithing/blacksmith-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { isBeingSetUp } from '../../rules/market/stock-of-shop.ts'
import { providerHasOffers } from '../../rules/services/service-offers.ts'
import { viewPart } from '../viewing.ts'
import { metNpcIds } from '../world/people.ts'

/** What the people whom the viewer can meet offer at their shops. */
export const metProviders = viewPart(
  (viewing) => [
    readServices(viewing.table.journal.services).providers,
    metNpcIds(viewing),
    readWorld(viewing.table.journal.world).blackMarketActive,
  ],
  (all, npcIds, blackMarketActive) =>
    all.filter(
      (provider) =>
        npcIds.has(provider.npcId) && (provider.kind !== 'fence' || blackMarketActive) && providerHasOffers(provider),
    ),
)

export const metForges = viewPart(
  (viewing) => [readBlacksmith(viewing.table.journal.blacksmith).profiles, metNpcIds(viewing)],
  (profiles, npcIds) => profiles.filter(({ npcId }) => npcIds.has(npcId)),
)

/** The shops that the DM is still setting up, whose names may tell what is to come. Where somebody works is known. */
export const unfinishedShopIds = viewPart(
  (viewing) => [viewing.table.shops, viewing.table.stock, metProviders(viewing), metForges(viewing)],
  (shops, stock, providers, forges): ReadonlySet<string> => {
    const workplaces = new Set([...providers, ...forges].map(({ shopId }) => shopId))
    return new Set(shops.flatMap((shop) => (isBeingSetUp(shop, stock) && !workplaces.has(shop.id) ? shop.id : [])))
  },
)
