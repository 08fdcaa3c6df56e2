/*
 * Renders a shop's price list as markup, using the same `shopTerms` and `goodsForSale` that the
 * PDF is made from, so both have the same wording, order and prices. The browser draws the text,
 * so letters aren't replaced by plainer ones here.
 */
import { useTable } from '#ledger/use-ledger.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { useShowDollars } from '#ui/money/use-dollar-estimate.ts'
import { goodsForSale, shopTerms } from './price-list.ts'
import './printed-price-list.css'

/** The same list as in the PDF, in all letters that the device has. */
export function PrintedPriceList({ shop }: { shop: Shop }) {
  const showDollars = useShowDollars()
  const table = useTable()
  const { owner, kind, terms, notes } = shopTerms(shop)
  // Prices need the table; without one, the name and terms still show.
  const goods = table ? goodsForSale({ table, shop, showDollars }) : []
  return (
    <>
      <h1 className="title">{shop.name || 'Shop'}</h1>
      <p>{owner}</p>
      <p>{kind}</p>
      <p className="hint">{terms}</p>
      <p className="whitespace-pre-line">{notes}</p>
      <h2 className="subheading mt-4">For sale</h2>
      {goods.length === 0 && <p>No items.</p>}
      <ul>
        {goods.map(({ id, name, price, details }) => (
          <li key={id} className="printed-good">
            <span>{name}</span>
            <span>{price}</span>
            <span className="hint">{details}</span>
          </li>
        ))}
      </ul>
    </>
  )
}
