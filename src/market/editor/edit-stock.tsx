/*
 * Shows everything one shop sells as rows whose name, price and quantity can be written over in
 * place, with a row for a new item above them and two dialogs for many goods at once. The lines
 * come from the ledger sorted by name and pass through `useShelves`, which decides which of them
 * are shown. A row has no draft here: each field sends its own change to the ledger, and the row
 * is drawn from the line that comes back. Whether the shop has unsaved changes matters only to the
 * shop lists, which are disabled meanwhile.
 */
import { Plus, ScrollText } from 'lucide-react'
import { memo, useState } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { byName } from '#ledger/whole-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import type { StockFieldEdit } from '#storage/ops/stock-edits.ts'
import { itemCategory } from '#storage/rules/book-reading/item-category.ts'
import { Button } from '#ui/controls/button.tsx'
import { InlineEditField } from '#ui/controls/inline-edit-field.tsx'
import { RemoveFromList } from '#ui/controls/remove-from-list.tsx'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { SavedTick, useSavedTick } from '#ui/messages/saved-tick.tsx'
import { ShopListsForShop } from '../shop-lists/shop-lists-for-shop.tsx'
import { useShelves } from '../shop/use-shelves.tsx'
import { AddStockForm } from './add-stock-form.tsx'
import { CatalogStockPicker } from './catalog-stock-picker.tsx'
import { typedPrice, typedQuantity } from './typed-stock.ts'

/**
 * Stands in while the ledger has no lines to give, as one shared array for every drawing.
 */
const none: readonly never[] = []

interface StockDialogsProps {
  shop: Shop
  /** Something about the shop isn't saved yet. */
  isDirty: boolean
}

interface EditStockProps extends StockDialogsProps {
  /** Hears whether a new item is typed that isn't on the shelves yet. */
  onAdding: (isAdding: boolean) => void
}

/** What is on the shelves, each field to be written over in place. What is typed beside them draws none of them again. */
export const EditStock = memo(function EditStock({ shop, isDirty, onAdding }: EditStockProps) {
  // All lines of the shop, whatever the filters say. The count in the heading and the choice
  // between "no items" and "no matches" rest on this list and not on `shown`.
  const lines = byName(useLedgerValue(({ stock }) => stockOfShop(stock, shop.id)) ?? none)
  // `tools` appear only above eight lines or while a filter is set. The second condition matters
  // when items are removed: a filter that is on can still be taken off after the shelf has shrunk
  // to eight. `take` hears which row has the focus, and `handled` goes to the list as what to
  // keep.
  const { shown, tools, totals, isFiltered, handled, take } = useShelves(lines)
  return (
    <section aria-labelledby="shop-stock">
      <div className="section-head shop-stock-head">
        <h2 id="shop-stock" className="heading">
          Shop inventory
        </h2>
        <p className="small hint">{countOf(lines.length, 'item type')}</p>
        <StockDialogs shop={shop} isDirty={isDirty} />
      </div>
      {shop.closed && !shop.blackMarket && (
        <p className="small hint">
          {lines.length > 0
            ? 'While it’s closed, players nearby can already look at its goods and prices.'
            : 'Players don’t find it yet: it is closed, and there is nothing in it.'}
        </p>
      )}
      {(lines.length > 8 || isFiltered) && tools}
      <p className="edit-stock-heads caps" aria-hidden>
        <span>Item</span>
        <span>Price</span>
        <span>Quantity</span>
      </p>
      <AddStockForm shopId={shop.id} onAdding={onAdding} />
      {shown.length === 0 ? (
        <p className="hint py-4">{lines.length > 0 ? 'No items match these filters.' : 'This shop has no items.'}</p>
      ) : (
        <LongList items={shown} keyOf={({ id }) => id} rowHeight={51} label="Shop items" keep={handled}>
          {(line) => <EditRow line={line} onHand={take} />}
        </LongList>
      )}
      {totals}
    </section>
  )
})

/** The ways to many goods at once. */
function StockDialogs({ shop, isDirty }: StockDialogsProps) {
  // One value for both dialogs, so they can't be open together; undefined means neither is.
  const [open, setOpen] = useState<'catalog' | 'lists'>()
  /** Whoever closes the catalog for a look at the shelves finds it as it was. */
  const [selected, setSelected] = useState<ReadonlySet<string>>(() => new Set())
  // Takes no notice of what `onOpenChange` passes. That is enough because the dialogs are opened
  // by the buttons alone, and the picker uses the same function when it is done.
  const close = () => setOpen(undefined)
  return (
    <div className="shop-stock-acts">
      <Button variant="ghost" onClick={() => setOpen('catalog')}>
        <Plus className="ico" aria-hidden />
        Add from catalog
      </Button>
      <Button variant="ghost" onClick={() => setOpen('lists')}>
        <ScrollText className="ico" aria-hidden />
        Shop lists
      </Button>
      <ThemedDialog open={open === 'catalog'} onOpenChange={close} title="Add from catalog">
        <CatalogStockPicker shop={shop} selected={selected} onSelect={setSelected} onDone={close} />
      </ThemedDialog>
      <ThemedDialog open={open === 'lists'} onOpenChange={close} title="Shop lists">
        <ShopListsForShop shop={shop} disabled={isDirty} />
      </ThemedDialog>
    </div>
  )
}

/**
 * One line of stock. Every `save` below ends in one of three ways: a string that says what is
 * wrong, undefined when there is nothing to save, or the promise of the running save.
 */
function EditRow({ line, onHand }: { line: StockLine; onHand: (lineId: string) => void }) {
  const { deleteStock, editStock } = useLedgerActions()
  const { saved, track } = useSavedTick()
  const change = (edit: StockFieldEdit) => {
    // Leaving a field without a real change writes nothing. If "Rope" becomes " Rope ", trimming
    // makes it equal to what was shown, and no save or tick follows.
    if (edit.value === edit.shown) return undefined
    // The same promise goes to the tick and back to the field, so both follow one save. Calling
    // `editStock` once for each would write twice.
    const saving = editStock(line.id, edit)
    track(saving)
    return saving
  }
  return (
    <div className="edit-stock" onFocus={() => onHand(line.id)}>
      <FantasyIcon
        entry={{ name: line.name, category: line.category ?? itemCategory(line.name), notes: line.notes }}
        size={32}
      />
      <InlineEditField
        ariaLabel="Good"
        shown={line.name}
        value={line.name}
        save={(text, shown) => {
          // Trimmed before the test, so a name of nothing but spaces is refused like an empty one.
          const value = text.trim()
          return value ? change({ field: 'name', shown, value }) : 'Every item needs a name.'
        }}
      />
      <InlineEditField
        ariaLabel={`Price of ${line.name}`}
        shown={formatCopper(line.copper)}
        value={line.copper}
        save={(text, shown) => {
          // Text means a fault and is handed to the field as it is; otherwise the value is the
          // price in copper. `shown` is the price the field had before, and it travels with the
          // edit too.
          const value = typedPrice(text, shown)
          return typeof value === 'string' ? value : change({ field: 'copper', shown, value })
        }}
      />
      <InlineEditField
        ariaLabel={`Quantity of ${line.name}, blank if unlimited`}
        shown={line.quantity === null ? '' : String(line.quantity)}
        value={line.quantity}
        placeholder="Unlimited"
        save={(text, shown) => {
          // Only a string counts as a fault. Testing for a falsy value would go wrong here, since
          // 0 is a quantity and null stands for unlimited.
          const value = typedQuantity(text, shown)
          return typeof value === 'string' ? value : change({ field: 'quantity', shown, value })
        }}
      />
      <SavedTick saved={saved} />
      <RemoveFromList
        kind="item"
        name={line.name}
        body="This removes the item from this shop. It stays in the catalog."
        onRemove={() => deleteStock(line.id)}
      />
    </div>
  )
}
