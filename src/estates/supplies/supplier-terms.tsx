/*
 * Provides the fields for supplier terms and the lists of goods and suppliers to choose from.
 * `SupplierFields` holds no state: it shows the value it is given and reports changes to its
 * caller, which owns the draft. Stock and shops come from the ledger, and one label format serves
 * both the goods list and the supplier list.
 */
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { PropertySupplier } from '#model/records/estates/estate-post.ts'
import type { PropertyMaterial } from '#model/records/estates/property-recipe.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { deliversTo } from '#model/rules/estates/purchase-delivery.ts'
import { isServiceHolding } from '#model/rules/market/merchant-buys.ts'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import type { SearchOption } from '#ui/controls/search-select.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import './supplies.css'

/**
 * Id and property are left out because they are not up for editing. Whoever sends a new supplier
 * adds them.
 */
export type SupplierTerms = Omit<PropertySupplier, 'id' | 'propertyId'>

interface SupplierFieldsProps {
  property: Holding
  value: SupplierTerms
  /**
   * Takes just the fields that changed, so the caller has to merge them into the terms it holds.
   */
  change: (changes: Partial<SupplierTerms>) => void
  materials: readonly PropertyMaterial[]
  /** Tells what each thing costs at its shop. */
  withPrices?: boolean
}

/** What a property gets from whom, and on which terms. */
export function SupplierFields({ property, value, change, materials, withPrices = false }: SupplierFieldsProps) {
  // The agreed goods are passed along so that the current choice keeps its option even when its
  // shop no longer delivers here.
  const stock = useDeliverableGoods(property, value.stockId)
  const shops = useLedgerValue((table) => table.shops) ?? []
  const goods = stock.map((line) => ({
    value: line.id,
    label: `${goodsLabel(line, shops)}${withPrices ? ` · ${formatCopper(line.copper)}` : ''}`,
  }))
  const { field } = inputsFor(value, change)
  return (
    <>
      <div className="supplier-goods">
        <SearchSelectField
          label="Supplier stock"
          hint="Only shops at the property’s location, or at one that contains it, deliver there."
          {...field('stockId')}
          options={goods}
        />
      </div>
      <SearchSelectField
        label="Material definition"
        {...field('materialKey')}
        options={materials.map(({ key, name, unit }) => ({ value: key, label: `${name} (${unit})` }))}
      />
      <NumberField label="Delivery delay (campaign days)" max={3650} {...field('deliveryDays')} />
      <CoinAmountField label="Delivery fee (copper per shipment)" {...field('deliveryCopper')} />
      <NumberField label="Authoritative weight per item" max={9999} step={0.01} {...field('weight')} />
    </>
  )
}

/** Everything that carts can bring to a property, and what was agreed on before. */
export function useDeliverableGoods(property: Holding, agreedId?: string): readonly StockLine[] {
  // The list is empty while the ledger gives no value.
  return (
    useLedgerValue((table) => {
      // Shops are tested once and kept as a set of ids, so the stock filter needs no search
      // through the shops for every line.
      const shops = new Set(table.shops.filter((shop) => deliversTo(table, shop, property)).map(({ id }) => id))
      // The agreed line is let in before the other two checks, so neither its shop nor its kind
      // can drop it. It still has to exist in the stock. Any other line needs a delivering shop
      // and must not be a service.
      return table.stock.filter((line) => line.id === agreedId || (shops.has(line.shopId) && !isServiceHolding(line)))
    }) ?? []
  )
}

/** The suppliers of a property to choose from. */
export function useSupplierOptions(suppliers: readonly PropertySupplier[]): SearchOption[] {
  const stock = useLedgerValue((table) => table.stock) ?? []
  const shops = useLedgerValue((table) => table.shops) ?? []
  // A supplier whose stock line is gone stays in the list under a general text, so it can still be
  // recognised by its days and its fee. If the line is there but its shop is not, the label says
  // "Closed shop" before the name of the goods.
  return suppliers.map(({ id, stockId, deliveryDays, deliveryCopper }) => {
    const line = findById(stock, stockId)
    const goods = line ? goodsLabel(line, shops) : 'Goods no longer sold'
    return { value: id, label: `${goods} · ${countOf(deliveryDays, 'day')} · delivery ${formatCopper(deliveryCopper)}` }
  })
}

/** Several shops sell nails. */
const goodsLabel = ({ shopId, name }: StockLine, shops: readonly Shop[]) =>
  `${findById(shops, shopId)?.name ?? 'Closed shop'}: ${name}`
