/*
 * Lists the factions in rows that can be searched, and words the price changes that go with the
 * party's standing. FactionBoard filters the views by the typed query, moves those with waiting
 * requests to the front and draws a row for each. The chosen row isn't kept here: openId comes
 * from the parent, and a click only reports an id through onOpen. The two price texts work on the
 * same prices of a view, one as a short span for a row, the other shop by shop.
 */
import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { clsx } from 'clsx'
import { countOf } from '#model/base/text.ts'
import { signedPercentText } from '#model/rules/prices/price-breakdown.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { matcher } from '#model/base/search.ts'
import { RenownBar, standingText } from './renown-meter.tsx'
import type { FactionView } from './use-faction-data.ts'

/** So many are seen at a glance. */
const seenAtOnce = 10

interface FactionBoardProps {
  views: readonly FactionView[]
  openId: string | undefined
  onOpen: (factionId: string) => void
}

/** All factions on one board, whose columns are the tiers. Those that ask for something come first. */
export function FactionBoard({ views, openId, onOpen }: FactionBoardProps) {
  const [query, setQuery] = useState('')
  // Name and description are both searched. The filter keeps the order of views, and so does the
  // split below it.
  const match = matcher(query)
  const found = views.filter(({ faction: { name, description } }) => match(name, description))
  const asking = found.filter(({ waiting }) => waiting > 0)
  // Two passes instead of a sort, so each group keeps its own order: waiting counts 0, 2, 0, 1
  // give the second and fourth faction, then the first and third.
  const shown = [...asking, ...found.filter(({ waiting }) => waiting === 0)]
  // Taken from all views, not from those found, so the heads don't change while someone searches.
  // Each entry joins the first and last tier name with a line break; the names are shown only if
  // the set ends up with one entry, which means that all factions share both.
  const ends = new Set(views.map(({ faction: { tiers } }) => `${tiers[0]?.name}\n${tiers.at(-1)?.name}`))
  return (
    <>
      {views.length > seenAtOnce && (
        <div className="faction-search">
          <SearchField label="Search factions" placeholder="Search factions" value={query} onChange={setQuery} />
        </div>
      )}
      <div className="faction-heads" aria-hidden>
        <span className="caps">Party's attitude</span>
        <span className="faction-ends small hint">
          {/* Factions can name their tiers each in its own way. */}
          {ends.size === 1 &&
            [...ends].flatMap((names) => names.split('\n')).map((end) => <span key={end}>{end}</span>)}
        </span>
        <span className="small hint">Prices</span>
      </div>
      <ul className="faction-rows">
        {shown.map((view) => (
          <li key={view.faction.id}>
            <FactionRow view={view} isOpen={view.faction.id === openId} onOpen={onOpen} />
          </li>
        ))}
      </ul>
      {shown.length === 0 && <p className="small hint py-3">No faction matches.</p>}
    </>
  )
}

interface FactionRowProps {
  view: FactionView
  isOpen: boolean
  onOpen: (factionId: string) => void
}

/**
 * The whole row is one button. For a row that isn't open, aria-current becomes undefined, which
 * leaves the attribute out.
 */
function FactionRow({ view, isOpen, onOpen }: FactionRowProps) {
  const { faction, tier, renown, prices, waiting } = view
  const { id, name, tiers, hidden } = faction
  return (
    <button
      type="button"
      className={clsx('faction-row', isOpen && 'is-chosen')}
      data-record={id}
      aria-current={isOpen || undefined}
      onClick={() => onOpen(id)}
    >
      <span className="faction-text">
        <span className="faction-name">{name}</span>{' '}
        <span className="small hint figure">
          {standingText(tier, renown)}
          {hidden && ' · Hidden from players'}
        </span>
      </span>
      <RenownBar tiers={tiers} current={tier} score={renown} />
      <span className="faction-row-prices small hint">{priceChangeText(prices)}</span>
      {waiting > 0 && <Badge tone="strong">{waiting} waiting</Badge>}
      <ChevronRight className="ico" aria-hidden />
    </button>
  )
}

/** "−5% at 3 shops", "−10% to +5% at 4 shops"; nothing where no price changes. */
function priceChangeText(prices: FactionView['prices']): string {
  // An unchanged price, 0, turns into an empty list and drops out, so it counts neither in the
  // span nor among the shops. Percents −5, 0 and −10 give [−10, −5], told as "−10% to −5% at 2
  // shops". The comparator is needed, as the default order compares numbers as text.
  const changes = prices.flatMap(({ percent }) => percent || []).toSorted((a, b) => a - b)
  const [least, most] = [changes[0], changes.at(-1)]
  if (least === undefined || most === undefined) return ''
  const span = least === most ? signedPercentText(least) : `${signedPercentText(least)} to ${signedPercentText(most)}`
  return `${span} at ${countOf(changes.length, 'shop')}`
}

/** What the party's standing does at each shop: "Prices −5% at Hearth & Nail · unchanged at Wick and Wick". */
export function ShopPrices({ prices }: { prices: FactionView['prices'] }) {
  // Shops with the same percent share one entry, which also makes the percent a unique key.
  // Sorting by size without the sign puts the strongest change first and 0 last: 0, −5, 10 becomes
  // 10, −5, 0.
  const changes = [...new Set(prices.map(({ percent }) => percent))].toSorted((a, b) => Math.abs(b) - Math.abs(a))
  return (
    <p className="small">
      Prices{' '}
      {changes.map((change, place) => (
        <span key={change}>
          {place > 0 && ' · '}
          {change === 0 ? 'unchanged' : <strong className="figure">{signedPercentText(change)}</strong>} at{' '}
          {prices
            .filter(({ percent }) => percent === change)
            .map(({ name }) => name)
            .join(', ')}
        </span>
      ))}
    </p>
  )
}
