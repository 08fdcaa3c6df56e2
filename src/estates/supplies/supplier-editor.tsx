/*
 * Puts the terms of one supplier into a fold, with one form to edit them and another to remove the
 * supplier. Both send `estate-supplier`: the edit pairs the draft with the terms it began from,
 * while the removal pairs the supplier as rendered with null.
 */
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { PropertySupplier } from '#model/records/estates/estate-post.ts'
import type { PropertyMaterial } from '#model/records/estates/property-recipe.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { SmallFold } from '../operations/small-fold.tsx'
import { SupplierFields } from './supplier-terms.tsx'

interface SupplierEditorProps {
  supplier: PropertySupplier
  materials: readonly PropertyMaterial[]
}

/** The DM changes what was agreed with a supplier. */
export function SupplierEditor({ supplier, materials }: SupplierEditorProps) {
  // The supplier record holds just a stock id, so the name comes from the ledger and has a
  // fallback for a line that is no longer there.
  const name = useLedgerValue(({ stock }) => findById(stock, supplier.stockId)?.name) ?? 'Material delivery'
  // The supplier's id is in the form name, which keeps the drafts of several open editors apart.
  const draft = useDraft({ form: `supplier/${supplier.id}`, subject: 'property operation', stored: supplier })
  return (
    <SmallFold title={`Edit supplier: ${name}`} isQuiet>
      <PropertyCommandForm
        title="Edit reviewed supplier terms"
        look="columns"
        variant="secondary"
        edit={draft}
        command={() => ({ kind: 'estate-supplier', before: draft.base, supplier: draft.draft })}
      >
        <SupplierFields value={draft.draft} change={draft.change} materials={materials} />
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
