import type { Wealth } from '#model/rules/party/wealth.ts'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { GreatWorth, Worth } from '#ui/money/worth.tsx'

interface CombinedWealthProps {
  wealth: Wealth
  /** Whose it is, where that isn't the whole party. */
  owners?: string | false
}

/** Everything that the shown purses have, as one sum. */
export function CombinedWealth({ wealth: { coin, items, property, total }, owners }: CombinedWealthProps) {
  return (
    <section className="wealth" aria-labelledby="wealth">
      <h2 className="caps" id="wealth">
        Combined wealth{owners && ` · ${owners}`}
      </h2>
      <p className="summed">
        {/* Six figures of gold leave no room for the silver. */}
        <GreatWorth copper={total} className={total >= 10_000_000 ? 'great--mid' : undefined} />
      </p>
      <dl>
        {Object.entries({ Coin: coin, Items: items, Property: property }).map(([label, copper]) => (
          <FactRow key={label} label={label}>
            <Worth copper={copper} ruled />
          </FactRow>
        ))}
      </dl>
    </section>
  )
}
