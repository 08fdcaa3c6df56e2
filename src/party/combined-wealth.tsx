import { coinsToCopper } from '#model/base/money/coins.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { GreatWorth, Worth } from '#ui/money/worth.tsx'
import { goodsWorth } from './party-purses.ts'

/** Everything that the shown purses have, as one sum. */
export function CombinedWealth({ purses, holdings }: { purses: readonly Purse[]; holdings: readonly Holding[] }) {
  const sum = (worthOf: (purse: Purse) => number) => purses.reduce((total, purse) => total + worthOf(purse), 0)
  const coin = sum((purse) => coinsToCopper(purse.coins))
  const items = sum((purse) => goodsWorth(holdings, purse.id).item)
  const property = sum((purse) => goodsWorth(holdings, purse.id).property)
  return (
    <section className="wealth sheet" data-tone="paper" aria-labelledby="wealth">
      <h2 className="caps" id="wealth">
        Combined wealth
      </h2>
      <p className="summed">
        <GreatWorth copper={coin + items + property} />
      </p>
      <dl>
        {Object.entries({ Coin: coin, Items: items, Property: property }).map(([label, copper]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>
              <Worth copper={copper} ruled />
            </dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
