import { useDeferredValue, useMemo, useRef, useState } from 'react'
import { useLedgerActions, useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { compareNames } from '#platform/compare-names.ts'
import type { StockFieldEdit } from '#storage/ops/stock-edits.ts'
import { itemCategory } from '#storage/rules/book-reading/item-category.ts'
import { InlineEditField } from '#ui/controls/inline-edit-field.tsx'
import { RemoveButton } from '#ui/controls/remove-button.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { SavedTick, useSavedTick } from '#ui/messages/saved-tick.tsx'
import { typedPrice, typedQuantity } from './typed-stock.ts'

const none: readonly never[] = []

/** What is on the shelves, each field to be written over in place. */
export function EditStock({ shopId }: { shopId: string }) {
  const lines = useLedgerValue(({ stock }) => stockOfShop(stock, shopId)) ?? none
  const [query, setQuery] = useState('')
  const wanted = useDeferredValue(query).trim().toLowerCase()
  const shown = useMemo(
    () =>
      lines
        .filter(({ name, notes }) => `${name} ${notes}`.toLowerCase().includes(wanted))
        .toSorted((a, b) => compareNames(a.name, b.name)),
    [lines, wanted],
  )
  /** The lines that were in hand: scrolled out of sight, they keep what was typed there. */
  const [handled, setHandled] = useState<readonly string[]>(none)
  const take = (lineId: string) => setHandled((last) => (last.includes(lineId) ? last : [...last, lineId]))
  return (
    <section aria-labelledby="shop-stock">
      <div className="section-head">
        <h2 id="shop-stock" className="heading">
          Shop inventory
        </h2>
        <p className="small hint">
          {lines.length} {lines.length === 1 ? 'item type' : 'item types'}
        </p>
      </div>
      {lines.length > 8 && (
        <SearchField
          label="Search shop inventory"
          placeholder="Search items or notes"
          value={query}
          onChange={({ currentTarget }) => setQuery(currentTarget.value)}
        />
      )}
      {shown.length === 0 ? (
        <p className="hint py-4">{lines.length > 0 ? 'No items match these filters.' : 'This shop has no items.'}</p>
      ) : (
        <LongList items={shown} keyOf={({ id }) => id} rowHeight={65} label="Shop items" keep={handled}>
          {(line) => <EditRow line={line} onHand={take} />}
        </LongList>
      )}
    </section>
  )
}

function EditRow({ line, onHand }: { line: StockLine; onHand: (lineId: string) => void }) {
  const { deleteStock, editStock } = useLedgerActions()
  const { saved, track } = useSavedTick()
  const row = useRef<HTMLDivElement>(null)
  const change = (edit: StockFieldEdit) => {
    if (edit.value === edit.shown) return undefined
    const saving = editStock(line.id, edit)
    track(saving)
    return saving
  }
  const remove = async () => {
    const { nextElementSibling, previousElementSibling } = row.current?.closest('li') ?? {}
    // Its button goes with it: whoever uses the keyboard goes on with the neighbour.
    const neighbour = nextElementSibling ?? previousElementSibling
    if (await deleteStock(line.id)) neighbour?.querySelector('button')?.focus()
  }
  return (
    <div ref={row} className="edit-stock" onFocus={() => onHand(line.id)}>
      <FantasyIcon
        entry={{ name: line.name, category: line.category ?? itemCategory(line.name), notes: line.notes }}
        size={32}
      />
      <InlineEditField
        ariaLabel="Good"
        shown={line.name}
        value={line.name}
        save={(text, shown) => {
          const value = text.trim()
          return value ? change({ field: 'name', shown, value }) : 'Every item needs a name.'
        }}
      />
      <InlineEditField
        ariaLabel={`Price of ${line.name}`}
        shown={formatCopper(line.copper)}
        value={line.copper}
        save={(text, shown) => {
          const value = typedPrice(text)
          return typeof value === 'string' ? value : change({ field: 'copper', shown, value })
        }}
      />
      <InlineEditField
        ariaLabel={`Quantity of ${line.name}, blank if unlimited`}
        shown={line.quantity === null ? '' : String(line.quantity)}
        value={line.quantity}
        placeholder="Unlimited"
        save={(text, shown) => {
          const value = typedQuantity(text)
          return typeof value === 'string' ? value : change({ field: 'quantity', shown, value })
        }}
      />
      <span className="edit-stock-end">
        <SavedTick saved={saved} />
        <RemoveButton
          label="Remove item"
          title={`Remove ${line.name}?`}
          body="This removes the item from this shop. It stays in the catalog."
          onRemove={() => void remove()}
        />
      </span>
    </div>
  )
}
