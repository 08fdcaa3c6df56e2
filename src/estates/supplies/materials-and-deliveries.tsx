/*
 * Shows the shipments and supply arrangements of one property, with the forms that manage them for
 * the DM. The property's shipments and suppliers are filtered out of the shared operations state
 * and handed down to records, editors and the purchase form. Supplier changes all go through one
 * command, `estate-supplier`, whose two sides tell them apart: no `before` adds a supplier, no
 * `supplier` removes one, and both together edit one. New and edited terms are held in drafts
 * until they are recorded.
 */
import { randomId } from '#contract/cryptography.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { PropertySupplier } from '#model/records/estates/estate-post.ts'
import type { PropertyMaterial } from '#model/records/estates/property-recipe.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { PagedList } from '#ui/lists/paged-list.tsx'
import { byArrival } from '../on-the-road.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import type { PropertyPart } from '../operations/property-part.ts'
import { SmallFold } from '../operations/small-fold.tsx'
import { DeliveryForm } from './delivery-form.tsx'
import { ShipmentRecord } from './shipment-record.tsx'
import { SupplierFields, type SupplierTerms, useDeliverableGoods } from './supplier-terms.tsx'

/** What is on its way to a property, and from whom it gets its materials. */
export function MaterialsAndDeliveries({ holding, state }: Omit<PropertyPart, 'site'>) {
  const isDm = useSeat().role === 'dm'
  // Falls back to day 0 while the ledger gives no value. Each shipment record gets this same day.
  const day = useLedgerValue(({ journal }) => parseFinance(journal.finance).day) ?? 0
  // The state holds the shipments and suppliers of more than one property, so both lists are
  // narrowed by id before use.
  const shipments = state.shipments.filter(({ propertyId }) => propertyId === holding.id)
  const suppliers = state.suppliers.filter(({ propertyId }) => propertyId === holding.id)
  return (
    <>
      <div className="work-records">
        <p className="work-meta">
          Materials are ordinary shop goods. Delivery buys one real item lot and records its destination. Arrivals
          require storage capacity and a receiving party or authorized manager.
        </p>
        <PagedList label="Deliveries" className="work-records" items={byArrival(shipments)}>
          {(shipment) => <ShipmentRecord shipment={shipment} day={day} state={state} />}
        </PagedList>
        {isDm && (
          <>
            <div className="work-more">
              {suppliers.map((supplier) => (
                <SupplierEditor key={supplier.id} holding={holding} supplier={supplier} materials={state.materials} />
              ))}
            </div>
            <NewSupplierForm holding={holding} state={state} />
          </>
        )}
      </div>
      <div className="work-beside">
        {isDm && <DeliveryForm holding={holding} suppliers={suppliers} />}
        <p className="work-meta">
          {suppliers.length > 0 &&
            'Reviewed suppliers are available to delegated managers in Letters & manager orders. '}
          Players can also buy supplies through <TextLink href="/market">Market stock</TextLink>, bring them here and
          deposit them. The DM reviews their material definition and weight.
        </p>
      </div>
    </>
  )
}

function NewSupplierForm({ holding, state: { materials } }: Omit<PropertyPart, 'site'>) {
  // Called without an agreed stock line, so this list holds just what can be delivered now. An
  // empty list disables the form.
  const stock = useDeliverableGoods(holding)
  const edit = useDraft<Partial<SupplierTerms>>({
    form: `new-supplier/${holding.id}`,
    subject: 'material supplier',
    // The draft starts with no keys at all, so it stores what the DM changed and nothing of the
    // suggested values.
    blank: () => ({}),
  })
  // The draft is spread last so that it wins over the suggestions. A draft of `{ deliveryDays: 5
  // }` gives 5 days, while goods and material still follow the first entries of their lists.
  // Spread first, it would be overwritten by the defaults.
  const terms: SupplierTerms = {
    stockId: stock[0]?.id ?? '',
    materialKey: materials[0]?.key ?? '',
    deliveryDays: 2,
    deliveryCopper: 0,
    weight: 0,
    ...edit.draft,
  }
  // The id is made inside `command`, so it belongs to the command being built and not to the
  // draft. Once the supplier is recorded, the draft is discarded and the fields return to the
  // suggestions for the next one.
  return (
    <PropertyCommandForm
      title="Approve a material supplier"
      look="columns"
      variant="secondary"
      disabled={stock.length === 0 || materials.length === 0}
      edit={edit}
      onRecorded={edit.discard}
      command={() => ({
        kind: 'estate-supplier',
        before: null,
        supplier: { id: randomId(), propertyId: holding.id, ...terms },
      })}
    >
      <SupplierFields property={holding} value={terms} change={edit.change} materials={materials} withPrices />
    </PropertyCommandForm>
  )
}

interface SupplierEditorProps {
  holding: Holding
  supplier: PropertySupplier
  materials: readonly PropertyMaterial[]
}

/** The DM changes what was agreed with a supplier. */
function SupplierEditor({ holding, supplier, materials }: SupplierEditorProps) {
  // Named after the stock line as the ledger has it now, with a general title once that line is
  // gone.
  const name = useLedgerValue(({ stock }) => findById(stock, supplier.stockId)?.name) ?? 'Material delivery'
  // The draft keeps the terms it started from as `base`, and the edit sends them as `before`. If
  // somebody else changed the supplier meanwhile, the save is refused instead of writing over
  // their terms.
  const draft = useDraft({ form: `supplier/${supplier.id}`, subject: 'property operation', stored: supplier })
  // Removal sends the supplier as currently rendered, not the draft's base, so it works on newer
  // terms even while an older edit is still open. It then discards that edit, which has nothing
  // left to apply to.
  return (
    <SmallFold title={`Edit supplier: ${name}`} isQuiet>
      <PropertyCommandForm
        title="Edit reviewed supplier terms"
        look="columns"
        variant="secondary"
        edit={draft}
        command={() => ({ kind: 'estate-supplier', before: draft.base, supplier: draft.draft })}
      >
        <SupplierFields property={holding} value={draft.draft} change={draft.change} materials={materials} />
        <p className="small hint work-wide">
          Existing shipments retain their paid terms. Pending manager instructions recheck the current terms before
          spending.
        </p>
      </PropertyCommandForm>
      <PropertyCommandForm
        title="Supplier removal"
        label="Remove supplier"
        look="action"
        command={() => ({ kind: 'estate-supplier', before: supplier, supplier: null })}
        onRecorded={draft.discard}
      />
    </SmallFold>
  )
}
