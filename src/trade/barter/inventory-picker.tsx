/*
 * Lets somebody fill one side of an offer: a tray with goods and coins, and below it the inventory
 * to pick from. The tray belongs to the caller; each change makes a new one and hands it to
 * `setTray`, and the tiles follow from what comes back as props. Kept here are only the lot under
 * inspection, the search, the category and how many tiles are shown. Tray and inventory work on
 * the same joined lots and share one `toggle`, so a press on a tile does the same in either place.
 */
import { X } from 'lucide-react'
import { useDeferredValue, useMemo, useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { capitalized, countOf } from '#model/base/text.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { joinLikeLots } from '#model/rules/items/like-lots.ts'
import { lotNames } from '#model/rules/items/lot-names.ts'
import { ChipButton } from '#ui/controls/chips.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { CoinInput } from '#ui/money/money-input.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { BarterLotArt, LotTile } from '#world/counter/lot-tile.tsx'
import { lay, type Tray, trayValue } from '#world/counter/tray.ts'
import { bestFirst, matcher } from '#model/base/search.ts'

/**
 * The keys are also the type of `direction`, so a side can't be given a direction without a
 * heading.
 */
export const trayTitles = { offer: 'Offering', request: 'Requesting' } as const

export interface BarterSideProps {
  /** Whose side it is. */
  name: string
  /** What it can lay on the table. */
  lots: readonly Holding[]
  /**
   * Holds the copper and, by lot id, each picked lot with its count. The lot is kept in the tray
   * itself, so it can still be drawn and removed after it has left the inventory.
   */
  tray: Tray
  setTray: (tray: Tray) => void
  direction: keyof typeof trayTitles
  /** Told in place of an inventory that this seat may not see. */
  hidden?: string | undefined
}

/**
 * Places drawn at least: 3 laid lots leave 5 blank ones, and from 8 on there are none.
 */
const slots = 8
/**
 * 100 matching lots show 24 at first, 72 after one press on “Show more goods” and all after the
 * second.
 */
const [firstShown, moreShown] = [24, 48]

/**
 * A property counts as a deed whatever its own category says, and a lot without a category goes
 * under “Goods”. The result is chip label, filter value and searched text at once, so all three
 * must come from here.
 */
const categoryOf = ({ kind, category }: Holding) => (kind === 'property' ? 'Deeds' : capitalized(category || 'Goods'))

/** One side's tray, and the inventory that it is filled from. */
export function BarterInventoryPicker({ name, lots: held, tray, setTray, direction, hidden }: BarterSideProps) {
  // The callback tells which ids lie in the tray. These have to survive the joining, since `laid`
  // looks them up by id and would otherwise show them as gone.
  const lots = joinLikeLots(held, (id) => tray.picked.has(id))
  const nameOf = lotNames(lots)
  const [inspectedId, inspect] = useState('')
  // `held` is the lot as the inventory has it now, `lot` as it was laid. Without `held`, the tile
  // says “Gone” and the quantity is locked, but the lot can still be taken off.
  const laid = [...tray.picked.values()].map((each) => ({ ...each, held: findById(lots, each.lot.id) }))
  // The lot touched last may have been taken off since; then the first in the tray takes its
  // place. Only an empty tray leaves this undefined, and the hint is shown instead.
  const inspected = laid.find(({ lot }) => lot.id === inspectedId) ?? laid[0]
  // Lays one, or takes the lot off with its whole count: a press on a tile with 5 laid leaves 0,
  // not 4. Other counts come from the quantity field.
  const toggle = (lot: Holding) => {
    inspect(lot.id)
    setTray(lay(tray, lot, tray.picked.has(lot.id) ? 0 : 1))
  }
  // The words before and after the lot's name, so that a tile reads “Add Rope to Ana’s side”, and
  // the same lot in the tray “Remove Rope from Ana’s side”.
  const spoken = ({ id }: Holding) =>
    tray.picked.has(id) ? (['Remove', `from ${name}’s side`] as const) : (['Add', `to ${name}’s side`] as const)
  return (
    <>
      <div className="barter-tray">
        <h3 className="caps phone:read-aloud">{trayTitles[direction]}</h3>
        <ul className="barter-slots">
          {laid.map(({ lot, count, held }) => (
            <li key={lot.id}>
              <LotTile
                lot={lot}
                name={nameOf(lot)}
                isPicked
                detail={held ? `×${count}` : 'Gone'}
                spoken={spoken(lot)}
                onPress={() => toggle(lot)}
              />
            </li>
          ))}
          {Array.from({ length: Math.max(0, slots - laid.length) }, (_, index) => (
            <li key={index} aria-hidden />
          ))}
        </ul>
        {inspected ? (
          <div className="barter-inspect">
            <BarterLotArt holding={inspected.lot} />
            <div>
              <p className="font-semibold">{nameOf(inspected.lot)}</p>
              <p className="small hint">
                {inspected.lot.kind === 'property' && 'Property deed · '}
                {inspected.held
                  ? `${inspected.held.quantity} available · ${formatCopper(inspected.lot.unitCopper)} each`
                  : 'No longer available'}
              </p>
            </div>
            <NumberInput
              aria-label="Quantity"
              className="input--blank w-16 text-right"
              max={inspected.held?.quantity}
              value={inspected.count}
              disabled={!inspected.held}
              onChange={(count) => setTray(lay(tray, inspected.held ?? inspected.lot, count))}
            />
            <IconButton label={`Remove ${inspected.lot.name}`} onClick={() => setTray(lay(tray, inspected.lot, 0))}>
              <X className="ico" aria-hidden />
            </IconButton>
          </div>
        ) : (
          <p className="barter-inspect barter-none small hint">
            {lots.length > 0 ? 'Add goods from inventory' : 'Select an offered item to adjust its quantity.'}
          </p>
        )}
        <label className="barter-entry">
          <span>{name}’s coins (copper)</span>
          <CoinInput
            required
            className="input--blank text-right"
            value={tray.copper}
            onChange={(copper) => setTray({ ...tray, copper })}
          />
        </label>
        <p className="flex justify-between py-1.5 font-semibold total summed">
          <span>Recorded offer value</span>
          <Worth copper={trayValue(tray)} ruled />
        </p>
      </div>
      <Inventory {...{ lots, nameOf, tray, hidden, toggle, spoken }} />
    </>
  )
}

interface InventoryProps extends Pick<BarterSideProps, 'lots' | 'tray' | 'hidden'> {
  nameOf: (lot: Holding) => string
  toggle: (lot: Holding) => void
  spoken: (lot: Holding) => readonly [before: string, after: string]
}

function Inventory({ lots, nameOf, tray, hidden, toggle, spoken }: InventoryProps) {
  const [query, setQuery] = useState('')
  const [category, setCategory] = useState('')
  const [count, setCount] = useState(firstShown)
  // Thousands of lots are searched beside the typing.
  const wanted = useDeferredValue(query)
  // Taken from all lots rather than the matching ones, so the chips stay put while somebody types.
  const categories = useMemo(() => [...new Set(lots.map(categoryOf))].toSorted(), [lots])
  // A lot outside the chosen category scores 0 without its text being looked at; within it, name,
  // category and notes are searched. `wanted` may lag behind the field for a moment, which keeps
  // typing fluent.
  const matching = useMemo(() => {
    const match = matcher(wanted)
    return bestFirst(lots, (lot) =>
      !category || categoryOf(lot) === category ? match(lot.name, categoryOf(lot), lot.notes) : 0,
    )
  }, [lots, category, wanted])
  // A new choice starts again at 24 tiles; otherwise a list that was unfolded far would make the
  // next one just as long.
  const choose = (next: string) => {
    setCategory(next)
    setCount(firstShown)
  }
  // Stands below the hooks because React needs the same hooks in each render, also when `hidden`
  // comes or goes. The tray above is drawn either way.
  if (hidden) return <p className="barter-bag small hint">{hidden}</p>
  // Falls below zero for short lists, as 10 matches give −14, so the button asks for more than 0.
  const left = matching.length - count
  return (
    <div className="barter-bag">
      <FoldSection title="Inventory" hint={countOf(lots.length, 'lot')} defaultOpen={tray.picked.size === 0}>
        {lots.length > 0 && (
          <div className="barter-find">
            <SearchField
              label="Search goods or deeds"
              placeholder="Search goods or deeds…"
              value={query}
              onChange={(text) => {
                setQuery(text)
                // The same return to 24 as in `choose`, at once with the typing, though the
                // matches follow a little later.
                setCount(firstShown)
              }}
            />
            <div className="barter-categories">
              <ChipButton pressed={!category} onClick={() => choose('')}>
                All
              </ChipButton>
              {categories.map((each) => (
                <ChipButton key={each} pressed={each === category} onClick={() => choose(each)}>
                  {each}
                </ChipButton>
              ))}
            </div>
          </div>
        )}
        <div className="counter-lots">
          {matching.slice(0, count).map((lot) => (
            <LotTile
              key={lot.id}
              lot={lot}
              name={nameOf(lot)}
              isPicked={tray.picked.has(lot.id)}
              detail={lot.quantity}
              spoken={spoken(lot)}
              title={`${nameOf(lot)} · ${lot.quantity} available · ${formatCopper(lot.unitCopper)} each${lot.kind === 'property' ? ' · Property deed' : ''}`}
              onPress={() => toggle(lot)}
            />
          ))}
        </div>
        {matching.length === 0 && (
          <p className="hint">{lots.length > 0 ? 'No matching goods.' : 'No available goods.'}</p>
        )}
        {left > 0 && <TextButton onClick={() => setCount(count + moreShown)}>Show more goods ({left})</TextButton>}
        <p className="small hint mt-2">Tap goods to add or remove them. Set quantities in the offer tray.</p>
      </FoldSection>
    </div>
  )
}
