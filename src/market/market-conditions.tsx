import { useLedger } from '#ledger/whole-ledger.ts'
import { shopCategoryOptions } from '#model/records/option-lists.ts'
import { categoryFactor } from '#model/rules/prices/list-price.ts'

/** What the season and the realm's troubles do to each kind of goods. */
export function MarketConditions() {
  const { realm } = useLedger()
  const conditions = shopCategoryOptions
    .map(({ value, label }) => ({ label, percent: Math.round((categoryFactor(value, realm) - 1) * 100) }))
    .filter(({ percent }) => percent !== 0)
  if (conditions.length === 0) return null
  return (
    <section aria-labelledby="market-conditions">
      <h2 id="market-conditions" className="subheading">
        Market conditions
      </h2>
      <dl className="lines">
        {conditions.map(({ label, percent }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd className={percent > 0 ? 'figure loss' : 'figure gain'}>
              <span className={percent > 0 ? 'price-mark' : 'price-mark price-mark--down'}>
                {percent > 0 ? '▲' : '▼'}
              </span>{' '}
              {Math.abs(percent)}%
            </dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
