/*
 * Lists the goods stored on this device, with a search, a category filter and prices that can be
 * edited in place, below the forms that add or generate goods. The outer pane waits for the goods,
 * so the list always starts with a catalog. The list holds the filter state and the ids of rows
 * that had focus, while each row saves and deletes through the ledger actions. Changes are not
 * written into local state here: the rows are drawn from the catalog that is passed down.
 */
import { useDeferredValue, useMemo, useState } from 'react'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { typedPrice } from '#market/editor/typed-stock.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { optionLabel, shopCategoryOptions } from '#model/records/option-lists.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { InlineEditField } from '#ui/controls/inline-edit-field.tsx'
import { RemoveFromList } from '#ui/controls/remove-from-list.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { SavedTick, useSavedTick } from '#ui/messages/saved-tick.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { useDollarEstimate } from '#ui/money/use-dollar-estimate.ts'
import { bestFirst, matcher } from '#model/base/search.ts'
import { GenerateGoods } from './generate-goods.tsx'
import { NewGoodForm } from './new-good-form.tsx'

/**
 * One shared empty array as the starting value; being of never, it fits the list of ids.
 */
const none: readonly never[] = []

/** The DM's own goods, which shops are filled from. */
export function CatalogGoodsPane() {
  const goods = useDeviceGoods()
  return (
    <div className="catalog parts">
      <NewGoodForm />
      <GenerateGoods />
      <div className="min-w-0">{goods ? <Goods catalog={goods.catalog} /> : <Waits>Opening the catalog…</Waits>}</div>
    </div>
  )
}

function Goods({ catalog }: { catalog: readonly CatalogItem[] }) {
  const { restoreGoods } = useLedgerActions()
  const [query, setQuery] = useState('')
  const [category, setCategory] = useState('all')
  // Lets the search field show each letter at once, while the filtering of a long catalog may lag
  // behind.
  const wanted = useDeferredValue(query)
  const shown = useMemo(() => {
    // The matcher is built once for each search text and then applied to the whole catalog. An
    // item outside the chosen category scores 0 without its name being looked at.
    const match = matcher(wanted)
    return bestFirst(catalog, (item) => (category === 'all' || item.category === category ? match(item.name) : 0))
  }, [catalog, category, wanted])
  /** The goods that were in hand: scrolled out of sight, they keep what was typed there. */
  const [handled, setHandled] = useState<readonly string[]>(none)
  // Returns the same array for an id that is already in it, so focus moving about within one row
  // changes no state. Otherwise the id is added at the end, and none is taken out while the list
  // is mounted.
  const take = (id: string) => setHandled((last) => (last.includes(id) ? last : [...last, id]))
  return (
    <section aria-label="Items">
      <FilterLine
        search={<SearchField label="Find an item" placeholder="Find an item" value={query} onChange={setQuery} />}
      >
        <Select
          aria-label="Filter category"
          options={[{ value: 'all', label: 'All categories' }, ...shopCategoryOptions]}
          value={category}
          onChange={setCategory}
        />
      </FilterLine>
      <p className="small hint pb-1.5 border-b border-ruled">
        <FoundCount>{shown.length} shown</FoundCount>
      </p>
      <LongList items={shown} keyOf={({ id }) => id} rowHeight={57} label="Catalog" keep={handled}>
        {(item) => <Good item={item} onHand={take} />}
      </LongList>
      <button type="button" className="btn btn--bare" onClick={() => void restoreGoods()}>
        Restore starter items
      </button>
    </section>
  )
}

/** A line may end between the parts of a text, not within "≈ $5 modern". */
const unbroken = (text: string) => text.replaceAll(' ', '\u00a0')

/**
 * Only these origins are worth a word in the row; any other gives undefined and is left out of the
 * line.
 */
const origins: Partial<Record<CatalogItem['origin'], string>> = { pdf: 'from a book', open5e: 'Open5e' }

/**
 * One row of the catalog. React's focus events bubble, so focus on any control inside reaches the
 * outer div and marks the row as handled. The notes are shown only for goods from Open5e.
 */
function Good({ item, onHand }: { item: CatalogItem; onHand: (id: string) => void }) {
  const { deleteGood, saveGood } = useLedgerActions()
  const estimate = useDollarEstimate()
  const { saved, track } = useSavedTick()
  const { name, category, rarity, baseCopper, origin, notes } = item
  // Parts that are undefined are dropped before joining, so no separator stands alone. The spaces
  // within each part are made unbreakable, which leaves the ones around the dots as the places
  // where the line can wrap.
  const about = [optionLabel(shopCategoryOptions, category), rarity, estimate(baseCopper), origins[origin]]
  return (
    <div className="good" onFocus={() => onHand(item.id)}>
      <FantasyIcon entry={item} size={40} />
      <div className="min-w-0">
        <p className="font-semibold">{name}</p>
        <p className="small hint">
          {about
            .filter((part) => part !== undefined)
            .map(unbroken)
            .join(' · ')}
        </p>
      </div>
      <SavedTick saved={saved} />
      <InlineEditField
        ariaLabel={`List price of ${name}`}
        shown={formatCopper(baseCopper)}
        value={baseCopper}
        save={(text, before) => {
          // Gives either an amount in copper or a text that says what is wrong, and that text goes
          // back to the field as its error.
          const copper = typedPrice(text, before)
          if (typeof copper === 'string') return copper
          // Compares amounts, not spelling: "50 cp" typed over a price of 5 sp is 50 copper both
          // times, so nothing is saved and no tick appears.
          if (copper === before) return undefined
          // The whole item is sent with only its price replaced, so its name, notes and origin are
          // kept. "12 sp" is stored as 120.
          const saving = saveGood({ ...item, baseCopper: copper })
          // The tick and the field get the same promise, so both follow one single save.
          track(saving)
          return saving
        }}
      />
      <RemoveFromList
        name={name}
        body="This removes it from the catalog. Shops that already stock it keep it until you edit them."
        onRemove={() => deleteGood(item.id)}
      />
      {origin === 'open5e' && (
        <Disclosure variant="inline" summary="Description & source" className="good-source">
          <p className="small whitespace-pre-line">{notes}</p>
        </Disclosure>
      )}
    </div>
  )
}
