import { useEffect, useMemo, useState } from 'react'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { readViewFilters, saveViewFilters } from '#platform/view-filters.ts'
import { matcher } from '#model/base/search.ts'
import { capitalized } from '#model/base/text.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { ChipButton } from '#ui/controls/chips.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SearchField } from '#ui/controls/search-field.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { categoriesOf, type CategoryOf, type InventoryGrouping } from './inventory-groups.ts'

const view = 'inventory'
const groupingKey = anybodysKey('coinreckon.inventory-group.v1')

/** What stays with the campaign on this device, by the names under which it is kept. */
const unfiltered = { holder: '', category: '', equipped: false }

export interface InventoryFilter {
  by: InventoryGrouping
  search: string
  holder: string
  category: string
  equipped: boolean
}

function keptFilter(): InventoryFilter {
  const by = readValue(groupingKey) === 'category' ? 'category' : 'holder'
  // A guest's window has the id of the campaign that the device had open before, with the filters of its DM.
  const kept = isGuestSession() ? unfiltered : readViewFilters(getActiveCampaignId(), view, unfiltered)
  return { by, search: '', ...kept }
}

interface Choices {
  held: readonly Holding[]
  purses: readonly Purse[]
  categoryOf: CategoryOf
  /** Whether the catalog has said its part yet. */
  isKnown: boolean
}

/** What the list is narrowed down to, and what it can be. */
export function useInventoryFilter({ held, purses, categoryOf, isKnown }: Choices) {
  const [chosen, setFilter] = useState(keptFilter)
  const holders = useMemo(() => {
    const ids = new Set(held.map(({ purseId }) => purseId))
    return purses.filter(({ id }) => ids.has(id))
  }, [held, purses])
  const categories = useMemo(() => categoriesOf(held, categoryOf), [held, categoryOf])
  const equipped = useMemo(() => held.filter((holding) => holding.equipped).length, [held])

  const filter = useMemo(() => {
    // What nobody has any more would leave an empty list behind.
    const holder = holders.some(({ id }) => id === chosen.holder) ? chosen.holder : ''
    const category = categories.includes(chosen.category) ? chosen.category : ''
    const isEquipped = chosen.equipped && equipped > 0
    const isValid = holder === chosen.holder && category === chosen.category && isEquipped === chosen.equipped
    return isValid ? chosen : { ...chosen, holder, category, equipped: isEquipped }
  }, [chosen, holders, categories, equipped])
  // For good: nobody expects the list to narrow down by itself when there is something again.
  if (isKnown && filter !== chosen) setFilter(filter)

  useEffect(() => {
    const { by: _b, search: _s, ...kept } = chosen
    if (!isGuestSession()) saveViewFilters(getActiveCampaignId(), view, kept, unfiltered)
  }, [chosen])

  return {
    filter,
    by: holders.length > 1 ? filter.by : 'holder',
    change: (part: Partial<InventoryFilter>) => {
      setFilter({ ...filter, ...part })
      if (part.by) keepValue(groupingKey, part.by)
    },
    holders,
    categories,
    equipped,
  } as const
}

export const everything = { ...unfiltered, search: '' }

/** Whether something is shown with this filter. */
export function passes(filter: InventoryFilter, categoryOf: CategoryOf): (holding: Holding) => boolean {
  const { search, holder, category, equipped } = filter
  const match = matcher(search)
  return (holding) => {
    const { name, purseId, unidentified, notes } = holding
    if ((holder && purseId !== holder) || (equipped && !holding.equipped)) return false
    if (category && categoryOf(holding) !== category) return false
    // The DM is asked for something by the name that its players know.
    return match(name, unidentified?.name, notes) > 0
  }
}

type InventoryFiltersProps = ReturnType<typeof useInventoryFilter>

export function InventoryFilters({ filter, by, change, holders, categories, equipped }: InventoryFiltersProps) {
  const { field } = inputsFor(filter, change)
  return (
    <FilterLine search={<SearchField label="Find inventory item" placeholder="Find an item…" {...field('search')} />}>
      {holders.length > 1 && (
        <>
          <SegmentedControl
            label="Group by"
            value={by}
            onChange={(next) => change({ by: next })}
            options={{ holder: 'Holder', category: 'Category' }}
          />
          <Select
            aria-label="Holder"
            className="max-w-29 max-[20rem]:max-w-48"
            none="Everyone"
            options={holders}
            {...field('holder')}
          />
        </>
      )}
      {categories.length > 1 && (
        <Select
          aria-label="Category"
          none="All categories"
          options={categories.map((category) => ({ value: category, label: capitalized(category) }))}
          {...field('category')}
        />
      )}
      {equipped > 0 && (
        <ChipButton pressed={filter.equipped} onClick={() => change({ equipped: !filter.equipped })}>
          Equipped · {equipped}
        </ChipButton>
      )}
    </FilterLine>
  )
}
