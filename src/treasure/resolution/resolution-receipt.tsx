/*
 * Shows the receipt of a finished treasure resolution: when and how it was resolved, how much
 * moved, and who got each lot. Its facts and sums are derived from the event on each render, and
 * nothing here can change them. The table is only passed on to the parts that show purses and
 * winners. After mounting, one effect sends the dice to the roll bus and another may take the
 * focus.
 */
import { useEffect, useRef } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { lootMethodLabels, rollerNames } from '#model/rules/treasure/pool-lots.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { publishRoll } from '#platform/roll-bus.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { focusFirst } from '#ui/focus-around.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { ClaimPill } from '../pool/claim-pill.tsx'
import type { ResolutionEvent } from '../pool/pool-texts.ts'
import { FavourNote } from './favour.tsx'
import { Winners } from './resolution-preview.tsx'

interface ResolutionReceiptProps {
  table: CampaignTable
  event: ResolutionEvent
}

/** What was handed out; it can't be changed. */
export function ResolutionReceipt({ table, event }: ResolutionReceiptProps) {
  const { at, lootResolution: resolution } = event
  const { id, method, rolls, lots } = resolution
  // Runs again whenever another event object is passed in, even one for the same resolution, so a
  // parent should hand over the same object while nothing has changed.
  useEffect(() => showDice(event), [event])
  const receipt = useRef<HTMLElement>(null)
  // Runs once, after mounting. The focus falls to the body when the focused button goes away; if
  // it is anywhere else, somebody has moved on and it is left alone.
  useEffect(() => {
    // It takes the place of the button that was pressed.
    if (document.activeElement === document.body) focusFirst([receipt.current])
  }, [])
  // Units are counted from the awards, not from the size of the lot, so pieces that went to nobody
  // add nothing. Awards of 2 and 3 give 5 units; at 150 copper each they add 750 to the worth.
  const moved = lots.map((lot) => ({ lot, units: lot.awards.reduce((sum, { quantity }) => sum + quantity, 0) }))
  const units = moved.reduce((sum, entry) => sum + entry.units, 0)
  const worth = moved.reduce((sum, entry) => sum + entry.units * entry.lot.unitCopper, 0)
  const activity = `/features/reports#loot-${id}`
  // A resolution without rolls leaves a gap here, which filter(Boolean) drops before joining. The
  // id is shortened only for reading; the link to the activity uses the whole one.
  const facts = [
    `Receipt ${id.slice(0, 8)}`,
    formatMoment(at),
    lootMethodLabels[method],
    rolls && `${rollerNames[rolls]} rolls`,
    'resolved once',
  ]
  return (
    <section
      ref={receipt}
      className="sheet resolve-receipt"
      data-tone="paper"
      aria-label="Treasure pool resolution receipt"
    >
      <p className="caps">Resolved · receipt</p>
      <h3 className="heading">Treasure pool resolution</h3>
      <p className="small hint">{facts.filter(Boolean).join(' · ')}</p>
      <FavourNote purses={table.purses} event={event} />
      <p className="resolve-moved">
        <strong>Items moved</strong>
        <span>
          {countOf(units, 'item')} · {formatCopper(worth)} recorded value
        </span>
      </p>
      <ul className="summed">
        {lots.map(({ holdingId, name, awards }) => (
          <li key={holdingId}>
            <FantasyIcon entry={{ name }} size={28} />
            <span>
              {name} <span className="arrow">→</span>
            </span>
            <span className="resolve-goes">
              <Winners table={table} awards={awards} />
            </span>
            <ClaimPill choice={awards[0]?.choice ?? 'dm'} />
          </li>
        ))}
      </ul>
      <p className="flex flex-wrap gap-x-6">
        <TextLink href={activity}>Open in Activity</TextLink>
        <TextLink href="/party?section=pool">Back to the pool</TextLink>
      </p>
    </section>
  )
}

/** Lets the dice roll over the screen as they fell for the first item that needed them. */
function showDice({ lootResolution: { id, rolls: source, lots } }: ResolutionEvent): void {
  // Nothing is published where no lot needed dice, or where they were rolled by hand.
  const rolled = lots.filter(({ rolls }) => rolls.length > 0)
  const [first] = rolled
  if (!first || !source || source === 'manual') return
  // Each d100 is a list of which the last number is shown: [34] and [88] become the dice 34 and
  // 88, the formula 2d100 and the total 88.
  const dice = first.rolls.map(({ d100 }) => d100.at(-1) ?? 0)
  publishRoll({
    id: `loot-${id}`,
    formula: `${dice.length}d100`,
    dice,
    mode: 'highest',
    modifier: 0,
    total: Math.max(...dice),
    source,
    label: `${first.name}: highest d100${rolled.length > 1 ? ' (first item)' : ''}`,
  })
}
