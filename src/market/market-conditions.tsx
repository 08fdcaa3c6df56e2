import { useLedger } from '#ledger/whole-ledger.ts'
import { shopCategoryOptions } from '#model/records/option-lists.ts'
import { categoryFactor } from '#model/rules/prices/list-price.ts'
import { FactRow } from '#ui/lists/fact-row.tsx'

/** What the season and the realm's troubles do to each kind of goods: one strip of paper across the page. */
export function MarketConditions() {
  const { realm } = useLedger()
  const conditions = shopCategoryOptions
    .map(({ value, label }) => ({ label, percent: Math.round((categoryFactor(value, realm) - 1) * 100) }))
    .filter(({ percent }) => percent !== 0)
  if (conditions.length === 0) return null
  return (
    <div className="market-tape" data-tone="paper">
      <h2 id="market-conditions" className="caps">
        Market conditions
      </h2>
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- without a pointer, only arrow keys slide it */}
      <div role="region" tabIndex={0} aria-labelledby="market-conditions">
        <dl>
          {conditions.map(({ label, percent }) => (
            <FactRow key={label} label={label} className="figure">
              <span className={percent > 0 ? 'price-mark' : 'price-mark price-mark--down'}>
                {percent > 0 ? '▲' : '▼'}
              </span>{' '}
              {Math.abs(percent)}%
            </FactRow>
          ))}
        </dl>
      </div>
    </div>
  )
}
