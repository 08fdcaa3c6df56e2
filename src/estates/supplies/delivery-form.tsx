/*
 * Lets the DM order materials from one of a property's suppliers and quotes the price before
 * anything is sent. The chosen supplier and quantity are plain component state; they feed both the
 * live quote from `costText` and the `estate-delivery` command. The command is built when the form
 * asks for it, from the supplier's terms as rendered.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { attempt, must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { PropertySupplier } from '#model/records/estates/estate-post.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { deliveryCost } from '#model/rules/estates/purchase-delivery.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { useFirstChoice } from '#ui/controls/use-first-choice.ts'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { useSupplierOptions } from './supplier-terms.tsx'

interface DeliveryFormProps {
  holding: Holding
  suppliers: readonly PropertySupplier[]
}

/** The DM buys materials for a property, and its owner pays. */
export function DeliveryForm({ holding, suppliers }: DeliveryFormProps) {
  const { id: propertyId, purseId } = holding
  const options = useSupplierOptions(suppliers)
  const [supplierId, setSupplier] = useFirstChoice(suppliers[0]?.id)
  const [quantity, setQuantity] = useState(1)
  // Without a match there is no supplier, which disables the form and leaves out the quote.
  const supplier = findById(suppliers, supplierId)
  const cost = useLedgerValue((table) => supplier && costText(table, supplier, { purseId, quantity }))
  return (
    <PropertyCommandForm
      title="Buy materials with delivery"
      label="Purchase & dispatch"
      disabled={!supplier}
      edit={null}
      command={() => {
        // The check also narrows the type, so that the terms can be taken out of `supplier` below.
        must(supplier, 'Approve a supplier first.')
        const { stockId, materialKey, deliveryDays, deliveryCopper } = supplier
        // The agreed terms themselves are sent, not the supplier's id.
        return {
          kind: 'estate-delivery',
          propertyId,
          purseId,
          stockId,
          materialKey,
          deliveryDays,
          deliveryCopper,
          quantity,
        }
      }}
    >
      <SearchSelectField label="Reviewed supplier" value={supplierId} options={options} onChange={setSupplier} />
      <NumberField label="Materials to purchase" min={1} max={100_000} value={quantity} onChange={setQuantity} />
      {cost && <p className="work-quote">{cost}</p>}
    </PropertyCommandForm>
  )
}

/** Who pays how much; nothing where the goods or their shop are gone. */
export function costText(
  table: CampaignTable,
  { stockId, deliveryCopper }: Pick<PropertySupplier, 'stockId' | 'deliveryCopper'>,
  order: { purseId: string; quantity: number },
): string | undefined {
  // The shop is reached through the stock line, so a missing line also leaves the shop undefined
  // and the one check below covers both.
  const line = findById(table.stock, stockId)
  const shop = line && findById(table.shops, line.shopId)
  const payer = findById(table.purses, order.purseId)
  if (!shop || !payer) return undefined
  // A refused order comes back from `attempt` as text and is shown in place of the quote. With a
  // fee of 25 copper, three beams at 500 each come to 1525, which reads "Ana pays 15 gp, 2 sp, 5
  // cp."
  const price = attempt(() => deliveryCost({ table }, { ...order, deliveryCopper }, { line, shop }))
  return typeof price === 'string' ? price : `${payer.name} pays ${formatCopper(price.cost)}.`
}
