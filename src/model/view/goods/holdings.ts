import { unfrozen } from '../../base/frozen.ts'
import { toldHolding, withoutAttunement } from '../../rules/items/told-holding.ts'
import { controlsPartyCharacter } from '../../rules/party/companion-funds.ts'
import { partyFundIds } from '../../rules/party/party-funds.ts'
import { openProperties } from '../estates/open-properties.ts'
import { ownPurses, seat, setting } from '../setting.ts'
import { openSheets } from '../people/open-sheets.ts'
import { viewPart } from '../viewing.ts'
import { metNpcIds } from '../world/people.ts'

/** The party's funds, for those who travel with the party. */
export const ownFunds = viewPart(
  (viewing) => [setting(viewing), seat(viewing)],
  (table, actor): ReadonlySet<string> => (controlsPartyCharacter(table, actor) ? partyFundIds(table) : new Set()),
)

/**
 * The viewer's own goods, the treasure pool, what the people around carry, and what lies in properties open to the
 * viewer.
 */
export const shownHoldings = viewPart(
  (viewing) => [
    viewing.table.holdings,
    ownPurses(viewing),
    ownFunds(viewing),
    metNpcIds(viewing),
    openProperties(viewing),
    openSheets(viewing),
  ],
  (holdings, own, funds, met, open, sheets) =>
    unfrozen(holdings)
      .filter(
        ({ id, purseId, pool, custody, reservedFor }) =>
          own.has(purseId) ||
          (pool && funds.has(purseId)) ||
          (!custody && !reservedFor && met.has(purseId)) ||
          open.has(id) ||
          (custody && open.has(custody.propertyId)),
      )
      .map((holding) => (sheets.has(holding.purseId) ? holding : withoutAttunement(holding))),
)

/** What the shown goods are made of and traded as, as far as players are told. */
export const shownGoodsKeys = viewPart(
  (viewing) => [shownHoldings(viewing)],
  (holdings) => {
    const told = holdings.map(toldHolding)
    return {
      materials: new Set(told.flatMap(({ materialKey }) => materialKey ?? [])),
      commodities: new Set(told.flatMap(({ commodityId }) => commodityId ?? [])),
    }
  },
)
