/*
 * Offers goods to add to the campaign, from the built-in catalogue or from a file, and leads both
 * to the same review dialog. One call of `useCommodityImport` holds the state that the list, the
 * import button and the dialog share: the list writes the selection, and the dialog shows the
 * review made from it. Ticking a good therefore adds nothing by itself. Search, category and page
 * are local to the list and don't touch the selection, so ticked goods stay ticked while they are
 * filtered out of sight.
 */
import { useState } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { optionLabel, shopCategoryOptions } from '#model/records/option-lists.ts'
import type { TradeEconomy } from '#model/records/trade/trade-economy.ts'
import { starterCommodities } from '#model/rules/trade/starter-commodities.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { matcher } from '#model/base/search.ts'
import { CommodityImportDialog } from './commodity-import-dialog.tsx'
import { GoodsPager } from './goods-pager.tsx'
import { useCommodityImport } from './use-commodity-import.ts'
import './workshop.css'

const pageSize = 12

/**
 * Pairs of file name and link text. The name is both the React key and the last part of the
 * `/download/` address, so it has to match a file served there.
 */
const downloads = [
  ['fantasy-commodities.json', 'Download starter catalogue JSON'],
  ['commodities.sample.csv', 'Download CSV template'],
  ['commodities.schema.json', 'Download JSON schema'],
] as const

/** Adds goods to trade in: some that come with the application, or those of a file. */
export function CommodityCatalogue({ economy }: { economy: TradeEconomy }) {
  // Called once here and passed down. A second call further down would have its own selection and
  // its own dialog state.
  const goods = useCommodityImport(economy)
  return (
    <div className="workshop-part">
      <FoldSection
        title={`Built-in fantasy commodity catalogue · ${countOf(starterCommodities.length, 'good')}`}
        hint="Grain, metals, cloth, herbs and rarer goods to add to the campaign."
      >
        <BuiltInGoods economy={economy} goods={goods} />
      </FoldSection>
      <div className="goods-import">
        <Button variant="secondary" onClick={goods.openFile}>
          Import commodities
        </Button>
        {downloads.map(([file, label]) => (
          <a key={file} href={`/download/${file}`} download className="link">
            {label}
          </a>
        ))}
      </div>
      <CommodityImportDialog goods={goods} />
    </div>
  )
}

interface BuiltInGoodsProps {
  economy: TradeEconomy
  /**
   * Taken from the hook's return type, so the props follow when the hook changes.
   */
  goods: ReturnType<typeof useCommodityImport>
}

function BuiltInGoods({ economy, goods }: BuiltInGoodsProps) {
  const { selection, setSelection, reviewPicked } = goods
  // The page counts from 0. A new search or category sets it back to 0, because a later page may
  // not exist among fewer results.
  const [filter, setFilter] = useState({ search: '', category: '', page: 0 })
  // Goods are recognised by id alone: one that was renamed in the campaign still counts as
  // present.
  const present = new Set(economy.commodities.map(({ id }) => id))
  const missing = starterCommodities.filter(({ id }) => !present.has(id))
  // The selection may still hold ids that the campaign has by now. With `grain` and `iron`
  // selected and `grain` present, only `iron` is picked, counted and sent to review. The clear
  // button goes by the raw selection instead, so such leftovers can be cleared too.
  const picked = missing.filter(({ id }) => selection.includes(id))
  const match = matcher(filter.search)
  // Goods already in the campaign stay in the results, ticked off as present. An empty category
  // lets all categories through; the search looks at name, unit and description.
  const passing = starterCommodities.filter(
    ({ name, unit, description, category }) =>
      (filter.category === '' || category === filter.category) && match(name, unit, description),
  )
  // 25 goods make 3 pages of 12, the last with a single good. No results still count as 1 page,
  // which keeps the index below from becoming -1.
  const pages = Math.max(1, Math.ceil(passing.length / pageSize))
  // Holds the page within the range: a stored page of 4 with 2 pages shows index 1. The stored
  // value itself isn't changed.
  const page = Math.min(filter.page, pages - 1)
  return (
    <section aria-label="Built-in commodity catalogue" className="goods">
      <p className="small hint">
        Original Coinreckoner trade goods, including grain, metals, textiles, herbs and rare fantasy materials. Prices
        and weights are editable homebrew references. These definitions do not create inventory, exchange stock, funds
        or magical effects.
      </p>
      <FilterLine
        search={
          <SearchField
            label="Search built-in commodities"
            placeholder="Search goods"
            value={filter.search}
            onChange={(search) => setFilter({ ...filter, search, page: 0 })}
          />
        }
      >
        <Select
          aria-label="Catalogue category"
          none="All categories"
          options={shopCategoryOptions}
          value={filter.category}
          onChange={(category) => setFilter({ ...filter, category, page: 0 })}
        />
        <Button
          variant="outline"
          disabled={missing.length === 0}
          onClick={() => setSelection(missing.map(({ id }) => id))}
        >
          Select all missing goods
        </Button>
        <Button variant="ghost" disabled={selection.length === 0} onClick={() => setSelection([])}>
          Clear commodity selection
        </Button>
      </FilterLine>
      <p role="status" className="small hint">
        {countOf(passing.length, 'good')} · {picked.length} selected
      </p>
      <ul className="goods-list">
        {passing
          .slice(page * pageSize, (page + 1) * pageSize)
          .map(({ id, name, category, unit, weight, baseCopper }) => {
            const facts = [optionLabel(shopCategoryOptions, category), unit, `${weight} lb`, formatCopper(baseCopper)]
            // Goes with the disabled, unticked checkbox of the same row and tells the user why it
            // can't be picked.
            if (present.has(id)) facts.push('Already in campaign')
            return (
              <li key={id}>
                <CheckboxRow
                  aria-label={`Add ${name}`}
                  label={<strong>{name}</strong>}
                  hint={facts.join(' · ')}
                  disabled={present.has(id)}
                  checked={selection.includes(id) && !present.has(id)}
                  onChange={(isPicked) =>
                    setSelection(isPicked ? [...selection, id] : selection.filter((other) => other !== id))
                  }
                />
              </li>
            )
          })}
      </ul>
      <GoodsPager
        name="catalogue"
        page={page}
        pages={pages}
        onChange={(next) => setFilter({ ...filter, page: next })}
      />
      <Button disabled={picked.length === 0} className="justify-self-start" onClick={() => reviewPicked(picked)}>
        Review selected commodities
      </Button>
    </section>
  )
}
