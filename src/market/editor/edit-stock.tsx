import { useDeferredValue, useMemo, useState } from 'react'
import { useLedgerActions, useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper, parseCoinText } from '#model/base/money/money-text.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { compareNames } from '#platform/compare-names.ts'
import { itemCategory } from '#storage/rules/book-reading/item-category.ts'
import { RemoveButton } from '#ui/controls/remove-button.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { SavedTick, useSavedTick } from '#ui/messages/saved-tick.tsx'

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
        <LongList items={shown} keyOf={({ id }) => id} rowHeight={65} label="Shop items">
          {(line) => <EditRow line={line} />}
        </LongList>
      )}
    </section>
  )
}

function EditRow({ line }: { line: StockLine }) {
  const { deleteStock, editStock } = useLedgerActions()
  const { saved, track } = useSavedTick()
  const keep = (saving: Promise<boolean>) => {
    track(saving)
    return saving
  }
  return (
    <div className="edit-stock">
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
          return value && value !== shown ? keep(editStock(line.id, { field: 'name', shown, value })) : undefined
        }}
      />
      <InlineEditField
        ariaLabel={`Price of ${line.name}`}
        shown={formatCopper(line.copper)}
        value={line.copper}
        save={(text, shown) => {
          const value = parseCoinText(text)
          return value !== null && value !== shown
            ? keep(editStock(line.id, { field: 'copper', shown, value }))
            : undefined
        }}
      />
      <InlineEditField
        ariaLabel={`Quantity of ${line.name}, blank if unlimited`}
        shown={line.quantity === null ? '' : String(line.quantity)}
        value={line.quantity}
        placeholder="Unlimited"
        save={(text, shown) => {
          const value = text.trim() === '' ? null : Math.max(0, Math.floor(Number(text)))
          const isSame = value === shown || Number.isNaN(value)
          return isSame ? undefined : keep(editStock(line.id, { field: 'quantity', shown, value }))
        }}
      />
      <span className="edit-stock-end">
        <SavedTick saved={saved} />
        <RemoveButton
          label="Remove item"
          title={`Remove ${line.name}?`}
          body="This removes the item from this shop. It stays in the catalog."
          onRemove={() => void deleteStock(line.id)}
        />
      </span>
    </div>
  )
}

interface InlineEditFieldProps<Value> {
  ariaLabel: string
  /** The stored value as it reads. */
  shown: string
  value: Value
  placeholder?: string
  /** Gets what was typed and the value that the edit began with. Undefined: there is nothing to save. */
  save: (text: string, before: Value) => Promise<boolean> | undefined
}

/** A stored value that is written over where it stands, and saved when the field is left. */
function InlineEditField<Value>({ ariaLabel, shown, value, placeholder, save }: InlineEditFieldProps<Value>) {
  const [edit, setEdit] = useState<{ text: string; before: Value }>()
  const [isSaving, setSaving] = useState(false)
  const leave = async () => {
    if (!edit || isSaving) return
    const saving = save(edit.text, edit.before)
    if (saving) {
      setSaving(true)
      await saving
      setSaving(false)
    }
    setEdit(undefined)
  }
  return (
    <TextInput
      className="input--blank"
      aria-label={ariaLabel}
      autoComplete="off"
      placeholder={placeholder}
      readOnly={isSaving}
      value={edit?.text ?? shown}
      onChange={({ currentTarget }) => setEdit({ before: value, ...edit, text: currentTarget.value })}
      onBlur={() => void leave()}
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
    />
  )
}
