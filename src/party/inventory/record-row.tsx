/*
 * Draws one inventory line from what the caller has already worked out: tick box, picture, title
 * with badges, details, quantity and worth, with the caller's button at the end. It keeps no
 * state; ticking goes back through onTick, and the caller passes the new state in again.
 */
import type { ReactNode } from 'react'
import { clsx } from 'clsx'
import type { Holding } from '#model/records/items/holding.ts'
import { usesLabel } from '#model/rules/items/item-details.ts'
import { unidentifiedBadge, unknownValueLabel } from '#model/rules/items/told-holding.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { LedgerArt } from '../ledger-art.tsx'

/** How whoever looks at it sees goods. */
export interface GoodsView {
  isDm: boolean
  /** What an amount would be today, where that is told. */
  estimate: (copper: number) => string | undefined
}

interface RecordRowProps {
  id?: string
  isInStack?: boolean
  /** Gives the picture and the marks. */
  holding: Holding
  title: ReactNode
  holder: string
  facts: string
  notes?: ReactNode
  /**
   * Given apart from the holding, as is copper, since one line may stand for several entries.
   */
  quantity: number
  /** What it is worth; undefined where that is unknown. */
  copper: number | undefined
  view: GoodsView
  /**
   * False leaves out the box and the row's tick styling.
   */
  select: TickBoxProps | false
  /** The button at its end. */
  children: ReactNode
}

/** One line of the inventory: an entry, or several that are alike. */
export function RecordRow(props: RecordRowProps) {
  const {
    id,
    isInStack = false,
    holding,
    title,
    holder,
    facts,
    notes,
    quantity,
    copper,
    view,
    select,
    children,
  } = props
  const { isDm, estimate } = view
  // Zero and unknown both go without an estimate, but they part further down: 0 is drawn as an
  // amount, undefined as the unknown label.
  const today = copper ? estimate(copper) : undefined
  return (
    <div id={id} className={clsx('row', select && 'row--tick', isInStack && 'row--in-stack')}>
      {select && <TickBox {...select} />}
      <LedgerArt holding={holding} />
      <div className="min-w-0">
        <p className="name">
          {title}
          <HoldingChips holding={holding} isDm={isDm} />
        </p>
        <p className="meta">
          <span className="row-holder">{holder} · </span>
          {facts}
          {today && (
            <>
              {' · '}
              <span className="whitespace-nowrap">{today}</span>
            </>
          )}
          {notes}
        </p>
      </div>
      <span className="times">×{quantity}</span>
      {copper === undefined ? (
        <span className="cash cash--ruled cash--unknown">
          <small>{unknownValueLabel}</small>
        </span>
      ) : (
        <Worth copper={copper} ruled />
      )}
      {children}
    </div>
  )
}

interface TickBoxProps {
  label: string
  isTicked: boolean
  /** Some of what it stands for is selected. */
  isPartly?: boolean
  /**
   * Gets the state the box has after the click.
   */
  onTick: (isTicked: boolean) => void
}

/** The whole row ticks it. */
function TickBox({ label, isTicked, isPartly = false, onTick }: TickBoxProps) {
  return (
    <label className="row-tick">
      <input
        type="checkbox"
        className="checkbox-box"
        aria-label={label}
        checked={isTicked}
        ref={(box) => {
          // The half-ticked state exists only as a DOM property, not as an attribute, so it is set
          // by hand. The ref function is made anew when isPartly changes, so React calls it again
          // and the mark follows; it may also be called with null, hence the check.
          if (box) box.indeterminate = isPartly
        }}
        onChange={({ currentTarget }) => onTick(currentTarget.checked)}
      />
    </label>
  )
}

/**
 * Attuned takes the place of the requirement, whose own text becomes the badge's title. The last
 * badge is worked out with isDm, so it can differ between viewers.
 */
function HoldingChips({ holding, isDm }: { holding: Holding; isDm: boolean }) {
  const { equipped, attuned, requiresAttunement, uses, pool, custody, reservedFor } = holding
  const cover = unidentifiedBadge(holding, isDm)
  return (
    <>
      {equipped && <Badge tone="strong">Equipped</Badge>}
      {attuned ? (
        <Badge tone="strong">Attuned</Badge>
      ) : (
        requiresAttunement && <Badge title={requiresAttunement}>Requires attunement</Badge>
      )}
      {uses && <Badge>{usesLabel(uses)}</Badge>}
      {pool && <Badge>In the pool</Badge>}
      {custody && <Badge>{custody.kind === 'transit' ? 'In transit' : 'Stored'}</Badge>}
      {reservedFor && <Badge>Reserved</Badge>}
      {cover && <Badge>{cover}</Badge>}
    </>
  )
}
