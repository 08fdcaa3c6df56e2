/*
 * Shows the goods of the given purses as one searchable list, grouped by holder or by category,
 * and opens the item dialogs from it. Holdings are first narrowed to those purses, then the chosen
 * filter is checked against them, and a deferred copy of the checked filter goes to inventoryRows,
 * whose heads and holdings LongList draws. The holder and category choices are saved per campaign,
 * while the search text and the grouping last only as long as the component.
 */
import { useLocation } from '@tanstack/react-router'
import { useCallback, useDeferredValue, useMemo, useState } from 'react'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { readViewFilters, saveViewFilters } from '#platform/view-filters.ts'
import { holdingAnchorId } from '#shell/links/anchors.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { SearchField } from '#ui/controls/search-field.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { Person } from '#ui/icons/person.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { PurseOptions } from '../purse-options.tsx'
import { ItemDialog, type ItemFormId } from '../items/item-dialog.tsx'
import { holdingCategories, type InventoryFilter, type InventoryHead, inventoryRows } from './inventory-groups.ts'
import { InventoryEntry } from './inventory-entry.tsx'

interface InventoryListProps {
  purses: readonly Purse[]
  holdings: readonly Holding[]
  readOnly: boolean
  onGive: (holding: Holding) => void
}

const everything: InventoryFilter = { by: 'holder', query: '', purseId: '', category: '' }

/** What stays with the campaign on this device, by the names under which it is kept. */
const view = 'inventory'
/**
 * Passed to both reading and saving. The filter's purseId is kept under the name holder.
 */
const unfiltered = { holder: '', category: '' }

/**
 * Spreads over everything, so a fresh list starts grouped by holder with an empty search, whatever
 * was typed before.
 */
function keptFilter(): InventoryFilter {
  const { holder, category } = readViewFilters(getActiveCampaignId(), view, unfiltered)
  return { ...everything, purseId: holder, category }
}

/** What the party carries, under those who carry it. */
export function InventoryList({ purses, holdings, readOnly, onGive }: InventoryListProps) {
  const [chosen, setFilter] = useState(keptFilter)
  // Goods whose purse is not among the given ones drop out here, and so count neither as units nor
  // as entries.
  const held = useMemo(() => {
    const ids = new Set(purses.map((purse) => purse.id))
    return holdings.filter((holding) => ids.has(holding.purseId))
  }, [purses, holdings])
  // Taken from all held goods rather than the filtered rows, so picking one category leaves the
  // others on offer.
  const categories = useMemo(() => holdingCategories(held), [held])
  const filter = useMemo(() => {
    // Whoever has nothing any more would leave an empty list behind.
    const purseId = held.some((holding) => holding.purseId === chosen.purseId) ? chosen.purseId : ''
    // Only the derived filter falls back to an empty choice; chosen keeps its value, so the choice
    // applies again if such goods return before the next change.
    return { ...chosen, purseId, category: categories.includes(chosen.category) ? chosen.category : '' }
  }, [held, categories, chosen])
  const change = (part: Partial<InventoryFilter>) => {
    // Starts from the checked filter, not from chosen, so a holder or category that had fallen
    // away is now dropped for good.
    const next = { ...filter, ...part }
    setFilter(next)
    const { purseId: holder, category } = next
    if (!isGuestSession()) saveViewFilters(getActiveCampaignId(), view, { holder, category }, unfiltered)
  }
  // Typing stays quick, however long the list behind it is.
  const applied = useDeferredValue(filter)
  // The controls show filter at once while the rows follow applied, so the rows may lag a
  // keystroke behind.
  const rows = useMemo(() => inventoryRows(purses, held, applied), [purses, held, applied])
  const hash = useLocation({ select: (location) => location.hash })
  // Undefined when the address has no hash or names goods that are not held.
  const reveal = useMemo(() => held.find(({ id }) => holdingAnchorId(id) === hash)?.id, [held, hash])
  const [open, setOpen] = useState<{ form: ItemFormId; id: string }>()
  // Only the id is remembered, so the dialog gets the current record. Once the holding leaves
  // these purses, opened is undefined and the dialog goes away.
  const opened = open && held.find(({ id }) => id === open.id)
  const openForm = useCallback((form: ItemFormId, { id }: Holding) => setOpen({ form, id }), [])
  // Counts what is held, not what the filter shows: entries of 10, 1 and 2 make 13 units in 3
  // entries.
  const units = held.reduce((sum, holding) => sum + holding.quantity, 0)

  return (
    <section aria-labelledby="inventory">
      <div className="section-head">
        <h2 className="heading" id="inventory">
          Inventory
        </h2>
        <p className="small hint">
          {units} units · {held.length} entries
        </p>
      </div>
      {held.length > 0 && (
        <FilterLine
          search={
            <SearchField
              label="Find inventory item"
              placeholder="Find an item…"
              value={filter.query}
              onChange={({ currentTarget }) => change({ query: currentTarget.value })}
            />
          }
        >
          <SegmentedControl
            label="Group by"
            value={filter.by}
            onChange={(by) => change({ by })}
            options={[
              { value: 'holder', label: 'Holder' },
              { value: 'category', label: 'Category' },
            ]}
          />
          <Select
            aria-label="Holder"
            value={filter.purseId}
            onChange={({ currentTarget }) => change({ purseId: currentTarget.value })}
          >
            <option value="">Everyone</option>
            <PurseOptions purses={purses} />
          </Select>
          <Select
            aria-label="Category"
            value={filter.category}
            onChange={({ currentTarget }) => change({ category: currentTarget.value })}
          >
            <option value="">All categories</option>
            {categories.map((category) => (
              <option key={category}>{category}</option>
            ))}
          </Select>
        </FilterLine>
      )}
      {rows.length === 0 ? (
        <p className="hint py-4">{held.length > 0 ? 'No matching holdings.' : 'Nobody carries anything yet.'}</p>
      ) : (
        <LongList
          items={rows}
          keyOf={(row) => ('head' in row ? `head-${row.id}` : row.id)}
          rowHeight={56}
          label="Goods"
          reveal={reveal}
        >
          {(row) =>
            'head' in row ? (
              <GroupHead head={row} />
            ) : (
              <InventoryEntry holding={row} purses={purses} readOnly={readOnly} onGive={onGive} onForm={openForm} />
            )
          }
        </LongList>
      )}
      {open && opened && <ItemDialog form={open.form} holding={opened} onClose={() => setOpen(undefined)} />}
    </section>
  )
}

/**
 * A character's purse shows a portrait, any other purse a chest; without a purse the title doubles
 * as the category for the icon.
 */
function GroupHead({ head: { title, purse, units, copper } }: { head: InventoryHead }) {
  return (
    <header className="group">
      {purse?.kind === 'character' ? (
        <Person name={purse.name} portrait={purse.portrait} small />
      ) : (
        <FantasyIcon entry={purse ? { name: 'chest' } : { name: title, category: title }} size={28} />
      )}
      <h3 className="caps">{title}</h3>
      <span className="small hint">{units} units</span>
      <Worth copper={copper} ruled />
      <span />
    </header>
  )
}
