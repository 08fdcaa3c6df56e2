/*
 * Shows the shops of the market with their search and filters, and runs the restock of a single
 * shop. The data narrows in steps: the shops listed for this seat, the filters that still apply to
 * them, the shops that match, and for the DM the rows that withElsewhere makes of those. The
 * filter controls keep no state of their own; they send partial changes up, which are merged over
 * the current filters and also kept in a module variable, so that they outlive an unmount. A
 * finished restock closes its dialog and hands its outcome to the row of its shop.
 */
import { useCallback, useMemo, useState } from 'react'
import { useMarketHere, usePlacelessLabel, useStandpoints } from '#ledger/use-standpoints.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { type ToldOutcome, useOutcomeText } from '#ledger/use-outcome-text.ts'
import { useLedger } from '#ledger/whole-ledger.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { blackMarketMarkupMode } from '#model/rules/prices/black-market.ts'
import { locationChoices } from '#shell/location-options.tsx'
import { windowUser } from '#storage/device/whose.ts'
import { LookUpLink } from '#shell/open-rules/look-up-link.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SearchField } from '#ui/controls/search-field.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import {
  filterShops,
  listShops,
  noFilters,
  offeredFilters,
  shopAddresses,
  type ShopFilters,
  withElsewhere,
} from './find-shops.ts'
import { RestockDialog } from './restock-dialog.tsx'
import { shopCategoryLabel, ShopTile } from './shop-tile.tsx'

/**
 * Keys are the values of the state filter, texts are what the control shows for them.
 */
const states = { all: 'All', open: 'Open', closed: 'Closed' }

/** Whoever comes back from a shop goes on with the same search; somebody else, or a page that loads anew, begins without. */
let last = { by: '', filters: noFilters }

/** The shops that somebody may visit, found by what they are and by what they sell. */
export function MarketShops() {
  const { role, shopIds } = useSeat()
  const isDm = role === 'dm'
  const groupIds = useStandpoints()
  const placeless = usePlacelessLabel()
  const hereId = useMarketHere()?.currentLocationId
  const { shops } = useLedger()
  const table = useTable()
  // Without a table the list is empty rather than left out, as hooks have to run on each render.
  const listed = useMemo(
    () => (table ? listShops(table, shops, { isDm, shopIds, groupIds }) : []),
    [table, shops, isDm, shopIds, groupIds],
  )
  // The initializer runs on mount only: filters left by another user are passed over then, but a
  // change of user while the screen stays open doesn't reset them.
  const [chosen, choose] = useState(() => (last.by === windowUser() ? last.filters : noFilters))
  // A change of seat or shops can make a choice inapplicable, such as a DM's "Closed" once a
  // player holds the device. The choice itself stays in `chosen`; the rest of the component reads
  // `filters`.
  const filters = useMemo(
    () => (table ? offeredFilters(chosen, listed, { table, isDm }) : noFilters),
    [chosen, listed, table, isDm],
  )
  const found = useMemo(
    () => (table ? filterShops(listed, filters, { table, groupIds }) : []),
    [listed, filters, table, groupIds],
  )
  // For the DM, rows may hold plain strings among the shops, drawn as headings. That is why the
  // count and the empty state go by `found` and not by `rows`.
  const rows = useMemo(
    () => (table && isDm ? withElsewhere(found, table, groupIds) : found),
    [found, table, isDm, groupIds],
  )
  // The id of the shop whose dialog is open, undefined for none.
  const [restocking, setRestocking] = useState<string>()
  // Kept together with the shop's id, so that the notice appears in that row alone.
  const [restocked, setRestocked] = useState<{ shopId: string; told: ToldOutcome }>()
  const restockText = useOutcomeText(restocked?.told)
  // The old notice goes first, or it would still stand in its row during the next restock. With no
  // dependencies the callback keeps its identity between renders.
  const beginRestock = useCallback((shopId: string) => {
    setRestocked(undefined)
    setRestocking(shopId)
  }, [])
  // This has to stay below the last hook, since leaving earlier would change how many hooks run.
  if (!table) return null
  const markupMode = blackMarketMarkupMode(table.journal)

  return (
    <section aria-labelledby="shops-here">
      {/* The tab above says both already. */}
      <h2 id="shops-here" className="read-aloud">
        Shops here
      </h2>
      <FoundCount className="read-aloud">{countOf(found.length, 'shop')}</FoundCount>
      <Filters
        table={table}
        isDm={isDm}
        addresses={shopAddresses(listed)}
        categories={[...new Set(listed.map(({ shop }) => shop.category))]}
        filters={filters}
        onChange={(change) => {
          // Merging over `filters` instead of `chosen` means that a filter which no longer applied
          // is dropped for good at the next change. With search "oil" and state "open", a change
          // of { state: 'all' } keeps "oil".
          last = { by: windowUser(), filters: { ...filters, ...change } }
          choose(last.filters)
        }}
      />
      {found.length === 0 && (
        <EmptyState
          title={listed.length === 0 ? 'No shops are open' : 'Nothing matches'}
          body={
            listed.length > 0
              ? filters.search.trim()
                ? 'Try another name.'
                : 'Choose other filters.'
              : isDm
                ? 'Create a shop from the button above.'
                : placeless
                  ? `None is within reach from where you are: ${placeless}.`
                  : 'Wait for the dungeon master to open one.'
          }
          action={listed.length > 0 && filters.search.trim() && <LookUpLink text={filters.search} />}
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
            <h3 className="caps pt-5 border-b border-ruled text-hint">{row}</h3>
          ) : (
            <ShopTile
              {...row}
              isDm={isDm}
              hereId={hereId}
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
            // Clearing the state doesn't touch `restocking` in this closure, so the next line
            // still has the shop's id.
            setRestocking(undefined)
            setRestocked({ shopId: restocking, told })
          }}
        />
      )}
    </section>
  )
}

interface FiltersProps {
  table: CampaignTable
  isDm: boolean
  addresses: readonly string[]
  categories: readonly ShopFilters['category'][]
  filters: ShopFilters
  /**
   * Gets only the fields that changed; the parent fills in the others.
   */
  onChange: (change: Partial<ShopFilters>) => void
}

function Filters({ table, isDm, addresses, categories, filters, onChange }: FiltersProps) {
  const market = readMarket(table.journal.market)
  // Players, and a DM without locations, can choose among addresses only. The prefixes "location "
  // and "address " in the values keep an id and an address with the same text apart, and tell both
  // from 'reach' and 'campaignwide'.
  const hasPlaces = isDm && market.locations.length > 0
  const { field } = inputsFor(filters, onChange)
  return (
    <FilterLine
      search={<SearchField label="Search the market" placeholder="Search items or shops" {...field('search')} />}
    >
      {isDm && <SegmentedControl label="Open or closed" {...field('state')} options={states} />}
      <Select
        aria-label="Market location"
        none="All locations"
        options={[
          hasPlaces && { value: 'reach', label: "Available at the party's location" },
          hasPlaces && { value: 'campaignwide', label: 'Campaignwide shops' },
          {
            group: 'Assigned locations',
            options: hasPlaces
              ? locationChoices(market).map(({ value, label }) => ({ value: `location ${value}` as const, label }))
              : [],
          },
          {
            group: 'Addresses',
            options: addresses.map((address) => ({ value: `address ${address}` as const, label: address })),
          },
        ]}
        {...field('where')}
      />
      <Select
        aria-label="Shop category"
        none="All categories"
        options={categories.map((category) => ({ value: category, label: shopCategoryLabel(category) }))}
        {...field('category')}
      />
    </FilterLine>
  )
}
