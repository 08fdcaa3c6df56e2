/*
 * Shows somebody's holdings with a search, category chips and a long list, and changes nothing in
 * the ledger. The category that useInventoryCategory finds for a holding feeds the chips, the
 * filter and the row alike, so the three agree. Search and chip choice live in the panel, the
 * unfolding of long notes in each row. Whether a row tells its worth depends on the holding and on
 * the seat of whoever looks.
 */
import { useMemo, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { isValueTold, unknownValueLabel } from '#model/rules/items/told-holding.ts'
import { ChipButton } from '#ui/controls/chips.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { matcher } from '#model/base/search.ts'
import { LedgerArt } from '../ledger-art.tsx'
import { isLong, NotesBegin } from './notes-begin.tsx'
import { PropertyLink } from './property-link.tsx'
import { useInventoryCategory } from './use-inventory-category.ts'
import './inventory.css'

/**
 * Kept outside the component so that LongList gets the same function on every render.
 */
const idOf = ({ id }: { id: string }) => id

/** What somebody has, to look through. The party's screen has the list with which things are done. */
export function InventoryPanel({ holdings }: { holdings: readonly Holding[] }) {
  const { categoryOf } = useInventoryCategory()
  const [search, setSearch] = useState('')
  const [chosen, setChosen] = useState('')
  // A Set keeps the order of first appearance: Weapon, Tool, Weapon gives the chips All, Weapon,
  // Tool. categoryOf is a dependency because its answers can change when the catalog arrives.
  const categories = useMemo(() => [...new Set(holdings.map(categoryOf))], [holdings, categoryOf])
  // What was given away may have been the last of its kind.
  const category = categories.includes(chosen) ? chosen : ''
  const match = matcher(search)
  // An empty category, the All chip, lets everything through to the search, which is given name
  // and notes.
  const shown = holdings.filter(
    (holding) => (!category || categoryOf(holding) === category) && match(holding.name, holding.notes),
  )
  // Summed over all holdings, so the heading stays the same while searching.
  const units = holdings.reduce((sum, { quantity }) => sum + quantity, 0)
  return (
    <section aria-labelledby="inventory" className="inventory">
      <div className="section-head">
        <h2 className="heading" id="inventory">
          Inventory
        </h2>
        <p className="small hint">
          {countOf(units, 'unit')} · {countOf(holdings.length, 'entry', 'entries')}
        </p>
      </div>
      <FilterLine
        search={
          <SearchField label="Find inventory item" placeholder="Find an item…" value={search} onChange={setSearch} />
        }
      >
        {['', ...categories].map((name) => (
          <ChipButton key={name} pressed={name === category} onClick={() => setChosen(name)}>
            {name && <FantasyIcon entry={{ name, category: name }} categoryOnly size={22} />}
            {name || 'All'}
          </ChipButton>
        ))}
      </FilterLine>
      {shown.length === 0 ? (
        <p className="hint py-4">{holdings.length > 0 ? 'No matching holdings.' : 'No items yet.'}</p>
      ) : (
        <>
          <p aria-hidden className="small hint text-right">
            total value
          </p>
          <LongList items={shown} keyOf={idOf} rowHeight={56} label="Goods">
            {(holding) => <GoodsRow holding={holding} category={categoryOf(holding)} />}
          </LongList>
        </>
      )}
    </section>
  )
}

/**
 * The worth is for the whole entry: 3 at 150 copper show 450. The full notes appear only while
 * unfolded and still long, that is over 117 characters once trimmed, so notes that are edited
 * short do not show twice.
 */
function GoodsRow({ holding, category }: { holding: Holding; category: string }) {
  const isDm = useSeat().role === 'dm'
  const { name, quantity, unitCopper, notes, reservedFor } = holding
  const [isUnfolded, setUnfolded] = useState(false)
  return (
    <div className="list-line goods-row">
      <LedgerArt holding={holding} />
      <div className="min-w-0">
        <p className="font-semibold">{name}</p>
        <p className="small hint">
          {category} · ×{quantity}
        </p>
        {notes.trim() && (
          <p className="small hint">
            <NotesBegin holding={holding} isUnfolded={isUnfolded} onUnfold={() => setUnfolded(!isUnfolded)} />
          </p>
        )}
        {isUnfolded && isLong(notes) && <p className="row-notes">{notes.trim()}</p>}
        <Custody holding={holding} />
        {reservedFor && <p className="small hint">Reserved for approved property work</p>}
      </div>
      {isValueTold(holding, isDm) ? (
        <span>
          <Worth copper={quantity * unitCopper} />
          <span className="read-aloud"> total value</span>
        </span>
      ) : (
        <span className="small hint">{unknownValueLabel}</span>
      )}
    </div>
  )
}

/**
 * Any kind other than transit reads as stored. The link is drawn for both, and PropertyLink
 * decides whether the property is open to the viewer.
 */
function Custody({ holding: { custody } }: { holding: Holding }) {
  if (!custody) return null
  return (
    <p className="small hint">
      {custody.kind === 'transit' ? 'Delivery in transit' : 'Stored at property'}
      {' · '}
      <PropertyLink {...custody} />
    </p>
  )
}
