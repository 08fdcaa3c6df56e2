import { useRouter } from '@tanstack/react-router'
import { useCallback, useState } from 'react'
import { toast } from 'sonner'
import { copyName } from '#ledger/duplicates.ts'
import { failureText, tellSaved } from '#ledger/run.ts'
import { useLedgerActions, useLedgerValue } from '#ledger/use-ledger.ts'
import { longestShopName, type Shop } from '#model/records/shops/shop.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { ConfirmDialog } from '#ui/dialogs/confirm-dialog.tsx'
import { ShopListsForShop } from '../shop-lists/shop-lists-for-shop.tsx'
import type { ShopEditorProps } from '../shop/shop-slots.ts'
import { AddStockForm } from './add-stock-form.tsx'
import { CatalogStockPicker } from './catalog-stock-picker.tsx'
import { EditStock } from './edit-stock.tsx'
import { ShopSections } from './shop-sections.tsx'
import './shop-editor.css'

/** The DM's side of a shop: what it is, what it asks and pays, and what is on its shelves. */
export function ShopEditor({ shop, onDirty, onRemoved }: ShopEditorProps) {
  const [isDirty, setDirty] = useState(false)
  const tell = useCallback(
    (next: boolean) => {
      setDirty(next)
      onDirty(next)
    },
    [onDirty],
  )
  return (
    <div className="shop-editor">
      <ShopSections key={shop.id} shop={shop} onDirty={tell} />
      <div className="shop-shelves">
        <EditStock shopId={shop.id} />
        <AddStockForm shopId={shop.id} />
        <FoldSection title="Add from catalog" hint="Exact items, or all that match.">
          <CatalogStockPicker shop={shop} />
        </FoldSection>
        <FoldSection title="Shop lists" hint="Save this stock, or swap it for another list.">
          <ShopListsForShop key={shop.id} shop={shop} disabled={isDirty} />
        </FoldSection>
        <div className="flex flex-wrap gap-4 py-6">
          <DuplicateShop shop={shop} isDirty={isDirty} />
          <RemoveShop shop={shop} onRemoved={onRemoved} />
        </div>
      </div>
    </div>
  )
}

function DuplicateShop({ shop, isDirty }: { shop: Shop; isDirty: boolean }) {
  const { duplicateShop } = useLedgerActions()
  const router = useRouter()
  const lines = useLedgerValue(({ stock }) => stockOfShop(stock, shop.id).length) ?? 0
  const shops = useLedgerValue((table) => table.shops) ?? []
  const [isBusy, setBusy] = useState(false)
  const duplicate = async () => {
    setBusy(true)
    const name = copyName(
      shop.name,
      longestShopName,
      shops.map((other) => other.name),
    )
    try {
      const id = await duplicateShop(shop.id, name)
      tellSaved(`${name} created with ${lines} stock ${lines === 1 ? 'line' : 'lines'}.`)
      navigateTo(router, `/shop/${encodeURIComponent(id)}`)
    } catch (error) {
      toast.error(failureText(error, 'The shop could not be duplicated.'))
    }
    setBusy(false)
  }
  return (
    <Button
      variant="secondary"
      disabled={isBusy || isDirty}
      title={isDirty ? 'Save the shop first: the copy is made from the saved shop.' : undefined}
      onClick={() => void duplicate()}
    >
      {isBusy ? 'Duplicating…' : 'Duplicate shop'}
    </Button>
  )
}

function RemoveShop({ shop, onRemoved }: { shop: Shop; onRemoved: () => void }) {
  const { deleteShop } = useLedgerActions()
  const [isAsking, setAsking] = useState(false)
  return (
    <>
      <button type="button" className="text-button text-alarm" onClick={() => setAsking(true)}>
        Remove shop
      </button>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        title="Remove this shop?"
        body="The shop and its stock are deleted. Purchases already in the ledger stay."
        confirmLabel="Remove"
        onConfirm={() => void deleteShop(shop.id).then((isGone) => isGone && onRemoved())}
      />
    </>
  )
}
