import { useCallback, useMemo, useState } from 'react'
import { usePlacelessLabel, useStandpoints } from '#ledger/use-standpoints.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { useLedger } from '#ledger/whole-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { blackMarketMarkupMode } from '#model/rules/prices/black-market.ts'
import { LocationOptions } from '#shell/location-options.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { ChipButton } from '#ui/controls/chips.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { filterShops, listShops, noFilters, type ShopFilters, withElsewhere } from './find-shops.ts'
import { RestockDialog } from './restock-dialog.tsx'
import { shopCategoryLabel, ShopTile } from './shop-tile.tsx'

const states = [
  ['all', 'All'],
  ['open', 'Open'],
  ['closed', 'Closed'],
] as const

/** The shops that somebody may visit, found by what they are and by what they sell. */
export function MarketShops() {
  const { role, shopIds } = useSeat()
  const isDm = role === 'dm'
  const groupIds = useStandpoints()
  const placeless = usePlacelessLabel()
  const { shops } = useLedger()
  const table = useLedgerValue((campaign) => campaign)
  const listed = useMemo(
    () => (table ? listShops(table, shops, { isDm, shopIds, groupIds }) : []),
    [table, shops, isDm, shopIds, groupIds],
  )
  const [filters, setFilters] = useState(noFilters)
  const found = useMemo(
    () => (table ? filterShops(listed, filters, { table, groupIds }) : []),
    [listed, filters, table, groupIds],
  )
  const rows = useMemo(
    () => (table && isDm ? withElsewhere(found, table, groupIds) : found),
    [found, table, isDm, groupIds],
  )
  const [restocking, setRestocking] = useState<string>()
  const [restocked, setRestocked] = useState<{ shopId: string; told: ToldOutcome }>()
  const restockText = useOutcomeText(restocked?.told)
  const beginRestock = useCallback((shopId: string) => {
    setRestocked(undefined)
    setRestocking(shopId)
  }, [])
  if (!table) return null
  const markupMode = blackMarketMarkupMode(table.journal)

  return (
    <section aria-labelledby="shops-here">
      <div className="section-head">
        <h2 id="shops-here" className="heading">
          Shops here
        </h2>
        <span role="status" className="small hint">
          {found.length} {found.length === 1 ? 'shop' : 'shops'}
        </span>
      </div>
      <Filters
        table={table}
        isDm={isDm}
        places={distinct(listed.map(({ shop }) => shop.place))}
        categories={distinct(listed.map(({ shop }) => shop.category))}
        filters={filters}
        onChange={(change) => setFilters((last) => ({ ...last, ...change }))}
      />
      {found.length === 0 && (
        <EmptyState
          title={listed.length === 0 ? 'No shops are open' : 'Nothing matches'}
          body={
            listed.length > 0
              ? 'Try another name.'
              : isDm
                ? 'Create a shop from the button above.'
                : placeless
                  ? `None is within reach from where you are: ${placeless}.`
                  : 'Wait for the dungeon master to open one.'
          }
        />
      )}
      <LongList
        items={rows}
        keyOf={(row) => (typeof row === 'string' ? row : row.shop.id)}
        rowHeight={57}
        label="Shops"
      >
        {(row) =>
          typeof row === 'string' ? (
            <h3 className="caps shop-group">{row}</h3>
          ) : (
            <ShopTile
              {...row}
              isDm={isDm}
              markupMode={markupMode}
              notice={restocked?.shopId === row.shop.id ? restockText : undefined}
              onRestock={beginRestock}
            />
          )
        }
      </LongList>
      {restocking && (
        <RestockDialog
          shopId={restocking}
          onClose={() => setRestocking(undefined)}
          onDone={(told) => {
            setRestocking(undefined)
            setRestocked({ shopId: restocking, told })
          }}
        />
      )}
    </section>
  )
}

function distinct<Value extends string>(values: readonly Value[]): Value[] {
  return [...new Set(values)].filter(Boolean)
}

interface FiltersProps {
  table: CampaignTable
  isDm: boolean
  places: readonly string[]
  categories: readonly ShopFilters['category'][]
  filters: ShopFilters
  onChange: (change: Partial<ShopFilters>) => void
}

function Filters({ table, isDm, places, categories, filters, onChange }: FiltersProps) {
  const market = readMarket(table.journal.market)
  return (
    <FilterLine
      search={
        <SearchField
          label="Search the market"
          placeholder="Search items or shops"
          value={filters.search}
          onChange={({ currentTarget }) => onChange({ search: currentTarget.value })}
        />
      }
    >
      {isDm && (
        <div role="group" aria-label="Open or closed" className="flex gap-1">
          {states.map(([state, label]) => (
            <ChipButton key={state} pressed={filters.state === state} onClick={() => onChange({ state })}>
              {label}
            </ChipButton>
          ))}
        </div>
      )}
      <Select
        aria-label="Market location"
        value={filters.place}
        onChange={({ currentTarget }) => onChange({ place: currentTarget.value })}
      >
        <option value="">All locations</option>
        {places.map((place) => (
          <option key={place}>{place}</option>
        ))}
      </Select>
      <Select
        aria-label="Shop category"
        value={filters.category}
        onChange={({ currentTarget }) => onChange({ category: currentTarget.value as ShopFilters['category'] })}
      >
        <option value="">All categories</option>
        {categories.map((category) => (
          <option key={category} value={category}>
            {shopCategoryLabel(category)}
          </option>
        ))}
      </Select>
      {isDm && market.locations.length > 0 && (
        <>
          <Select
            aria-label="Shop assigned location"
            value={filters.locationId}
            onChange={({ currentTarget }) => onChange({ locationId: currentTarget.value })}
          >
            <option value="">All assigned locations</option>
            <option value="campaignwide">Campaignwide shops</option>
            <LocationOptions market={market} />
          </Select>
          <CheckboxRow
            label="Available at the party's location"
            checked={filters.isWithinReach}
            onChange={(isWithinReach) => onChange({ isWithinReach })}
          />
        </>
      )}
    </FilterLine>
  )
}
