/*
 * Lets somebody tick goods of the device's catalog and puts them on one shop's shelves with a
 * single quantity. The filters decide which items are listed, but the selection is a set of ids
 * held by the parent, so it outlives both a change of filter and this component. Items whose name
 * the shop already stocks show as ticked and locked, and are left out of what gets saved. Saving
 * turns the chosen items into stock lines, hands them over in one call, then empties the selection
 * and reports that it is done.
 */
import { type Dispatch, type SetStateAction, useDeferredValue, useMemo, useState } from 'react'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import { tellSaved } from '#ledger/run.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import { optionLabel, rarityOptions, shopCategoryOptions } from '#model/records/option-lists.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { matcher } from '#model/base/search.ts'
import { useAction } from '#shell/use-action.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { stockLineFromCatalog } from '#storage/rules/stock-line-from-catalog.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { ScrollBoxContext } from '#ui/lists/scroll-box.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { columnsFor, Worth } from '#ui/money/worth.tsx'

/**
 * One array for the whole module: a new `[]` at each render would count as a changed catalog and
 * make the memo for `matching` run again.
 */
const none: readonly never[] = []
/**
 * Catalog and shelves are compared by this key, so " Rope " and "rope" count as the same item.
 */
const keyOfName = (name: string) => name.trim().toLowerCase()
interface CatalogStockPickerProps {
  shop: Shop
  selected: ReadonlySet<string>
  onSelect: Dispatch<SetStateAction<ReadonlySet<string>>>
  onDone: () => void
}

/** Puts goods of the catalog on the shelves: exact ones, or all that match. */
export function CatalogStockPicker({ shop, selected, onSelect, onDone }: CatalogStockPickerProps) {
  const { addCatalogStock } = useLedgerActions()
  const catalog = useDeviceGoods()?.catalog ?? none
  const realm = useLedgerValue((table) => table.realm)
  const stocked = useLedgerValue(({ stock }) => stockOfShop(stock, shop.id).map(({ name }) => keyOfName(name)))
  // `stocked` may still be undefined; the set is then empty and nothing counts as stocked.
  const known = useMemo(() => new Set(stocked), [stocked])
  const [filter, setFilter] = useState({ query: '', category: 'all', rarity: 'all' })
  // A field reports only what changed, so the other filters are copied over with it.
  const { field } = inputsFor(filter, (changes) => setFilter({ ...filter, ...changes }))
  // The fields follow `filter` at once while the list follows this deferred copy, which keeps
  // typing quick when the catalog is long. For a moment the list may therefore belong to the
  // previous letters.
  const applied = useDeferredValue(filter)
  const matching = useMemo(() => matchingItems(catalog, applied), [catalog, applied])
  // Kept as text because blank has a meaning of its own: unlimited. It starts at one piece of each
  // item.
  const [typed, setTyped] = useState('1')
  // State instead of a ref: the element exists only after the first drawing, and setting it draws
  // again so that the list below receives it through the context.
  const [box, setBox] = useState<HTMLDivElement | null>(null)
  const { isBusy, fault: error, setFault: setError, carryOut } = useAction()

  const isStocked = ({ name }: CatalogItem) => known.has(keyOfName(name))
  // What "Select all" adds. It follows the filters and may include items that are ticked already,
  // which does no harm in a set.
  const free = matching.filter((item) => !isStocked(item))
  // Taken from the whole catalog and not from `matching`, so items that the filters hide are still
  // added. Ids that are gone from the catalog, or whose name has been stocked since, drop out:
  // with five ids selected and one of them stocked meanwhile, four are saved.
  const chosen = catalog.filter((item) => selected.has(item.id) && !isStocked(item))
  // Sizes the price columns by the dearest matching item, so that they don't shift while the list
  // is scrolled. The 0 covers an empty list, for which `Math.max` would give -Infinity. The
  // quantity of 1 only completes the call; just the price is used.
  const columns = useMemo(() => {
    const prices = matching.map((item) => stockLineFromCatalog(item, shop, realm, 1).copper)
    return columnsFor(Math.max(0, ...prices))
  }, [matching, shop, realm])
  const choose = (id: string, isTicked: boolean) =>
    onSelect((last) => {
      // A copy, since React skips the update if it gets the same set back. Starting from `last`
      // keeps several ticks in a row from overwriting each other.
      const next = new Set(last)
      if (isTicked) next.add(id)
      else next.delete(id)
      return next
    })
  const add = async () => {
    // Three outcomes: blank gives null for unlimited, a readable text gives its number, and
    // anything else gives undefined. The check below compares with undefined exactly, because null
    // and 0 are both fine.
    const quantity = typed.trim() ? readNumber(typed).number : null
    if (quantity === undefined)
      return setError('Enter a whole quantity of zero or more, or leave it blank for unlimited stock.')
    await carryOut(async () => {
      // Prices are worked out when the button is pressed, from the shop and realm as they are
      // then.
      const lines = chosen.map((item) => stockLineFromCatalog(item, shop, realm, quantity))
      const count = await addCatalogStock(shop.id, lines)
      tellSaved(`${countOf(count, 'catalog item')} added. Existing stock kept.`)
      // Comes after the save, so a failed one keeps the selection for another try. The parent
      // holds the set, so without this the same ids would still be selected when the picker opens
      // again.
      onSelect(new Set())
      onDone()
    }, 'Stock could not be saved. Your selection is retained.')
  }

  return (
    <fieldset disabled={isBusy} className="catalog-picker">
      <p className="small hint">Select exact items or add every matching item.</p>
      <FilterLine
        search={<SearchField label="Search catalog for stock" placeholder="Search catalog" {...field('query')} />}
      >
        <Select
          aria-label="Catalog stock category"
          options={[{ value: 'all', label: 'All categories' }, ...shopCategoryOptions]}
          {...field('category')}
        />
        <Select
          aria-label="Catalog stock rarity"
          options={[{ value: 'all', label: 'All rarities' }, ...rarityOptions]}
          {...field('rarity')}
        />
      </FilterLine>
      <div className="catalog-selection">
        <Button
          variant="secondary"
          disabled={free.length === 0}
          onClick={() => onSelect(new Set([...selected, ...free.map(({ id }) => id)]))}
        >
          Select all {countOf(free.length, 'matching item')}
        </Button>
        <Button variant="ghost" disabled={selected.size === 0} onClick={() => onSelect(new Set())}>
          Clear selection
        </Button>
      </div>
      {matching.length === 0 ? (
        <p className="hint">No catalog items match. Add custom items to the catalog or change these filters.</p>
      ) : (
        <ScrollBoxContext value={box}>
          <div ref={setBox} className="catalog-choice" style={columns}>
            <LongList items={matching} keyOf={({ id }) => id} rowHeight={57} label="Catalog items">
              {(item) => {
                const { copper } = stockLineFromCatalog(item, shop, realm, 1)
                // Being stocked is told before being a service, since it is the reason the box is
                // locked.
                const about = isStocked(item) ? ' · Already stocked' : item.service ? ' · Service, unlimited' : ''
                return (
                  <div className="catalog-item">
                    <CheckboxRow
                      aria-label={`Stock ${item.name}`}
                      label={item.name}
                      hint={`${optionLabel(rarityOptions, item.rarity)}${about}`}
                      checked={isStocked(item) || selected.has(item.id)}
                      disabled={isStocked(item)}
                      onChange={(isTicked) => choose(item.id, isTicked)}
                    />
                    <Worth ruled copper={copper} />
                  </div>
                )
              }}
            </LongList>
          </div>
        </ScrollBoxContext>
      )}
      <p className="small hint">
        New prices use this shop’s wealth and economic settings. Existing items are kept with their current prices and
        quantities. Blank means unlimited. Services are always unlimited. Selection is retained when you change filters.
      </p>
      <DialogFoot>
        <ErrorLine>{error}</ErrorLine>
        <label className="catalog-quantity">
          <span className="label">Quantity for new items</span>
          <NumberText
            aria-label="Catalog stock quantity"
            className="input--count"
            placeholder="Blank for unlimited"
            value={typed}
            onChange={setTyped}
          />
        </label>
        <p role="status" className="read-aloud">
          {countOf(chosen.length, 'item type')} selected
        </p>
        <Button disabled={chosen.length === 0 || isBusy} onClick={() => void add()}>
          {isBusy ? 'Saving stock…' : `Add ${countOf(chosen.length, 'selected item')}`}
        </Button>
      </DialogFoot>
    </fieldset>
  )
}

/**
 * The value "all" switches a filter off; the category, the rarity and the search over name and
 * notes must all agree. `toSorted` gives a new array, so the order of the catalog itself isn't
 * touched.
 */
function matchingItems(
  catalog: readonly CatalogItem[],
  { query, category, rarity }: { query: string; category: string; rarity: string },
): readonly CatalogItem[] {
  const match = matcher(query)
  return catalog
    .filter(
      (item) =>
        (category === 'all' || item.category === category) &&
        (rarity === 'all' || item.rarity === rarity) &&
        match(item.name, item.notes),
    )
    .toSorted((a, b) => compareNames(a.name, b.name))
}
