import { clsx } from 'clsx'
import type { CSSProperties } from 'react'
import type { Holding } from '#model/records/items/holding.ts'
import { toThousandth } from '#model/rules/estates/property-storage.ts'
import { LotArt } from './lot-art.tsx'
import './weighed-store.css'

/** What a form would do with a lot: the drawing shows it before it happens. */
interface StoreMove {
  lot: Holding
  quantity: number
  isComing: boolean
}

const weightOf = ({ weight = 0, quantity }: Pick<Holding, 'weight' | 'quantity'>) => weight * quantity

/** Lists beside a drawing have its order. */
export function heaviestFirst(lots: readonly Holding[]): Holding[] {
  return lots.toSorted((a, b) => weightOf(b) - weightOf(a))
}

interface WeighedStoreProps {
  /** The heaviest first. */
  lots: readonly Holding[]
  /** What fits in by weight; null: no limit. */
  capacity: number | null
  move?: StoreMove | undefined
  /** Where something can be done with a lot, pressing it begins it. */
  onPick?: (lot: Holding) => void
}

/** A phone has room for so many emblems, and one that comes in; the lightest lots share the last place. */
const mostShown = 8

/**
 * A store, or a ship's hold, drawn to its weight: each lot is as wide as it is heavy, and free room stays empty. The list
 * beside it tells the same in words.
 */
export function WeighedStore({ lots, capacity, move, onPick }: WeighedStoreProps) {
  const coming = move?.isComing ? { ...move.lot, quantity: move.quantity } : undefined
  const load = toThousandth(lots.reduce((sum, lot) => sum + weightOf(lot), 0))
  const loadThen = toThousandth(load + (coming ? weightOf(coming) : 0))
  const whole = Math.max(capacity ?? roundAbove(loadThen), loadThen)
  const width = (weight: number) => `${whole > 0 ? (100 * weight) / whole : 0}%`
  const shown = lots.length > mostShown ? lots.slice(0, mostShown - 1) : lots
  const rest = lots.slice(shown.length)
  const isOver = coming !== undefined && capacity !== null && loadThen > capacity
  return (
    <div className={clsx('store', capacity === null && 'store--open')} aria-hidden>
      {shown.map((lot) => {
        const leaving = move && !move.isComing && move.lot.id === lot.id ? Math.min(1, move.quantity / lot.quantity) : 0
        const style = { '--width': width(weightOf(lot)), '--leaving': `${leaving * 100}%` } as CSSProperties
        const look = clsx('store-lot', lot.weight === undefined && 'is-unknown', leaving > 0 && 'is-leaving')
        const inside = (
          <>
            <LotArt lot={lot} size={32} />
            <b>{lot.quantity}</b>
          </>
        )
        return onPick && !lot.reservedFor ? (
          <button key={lot.id} type="button" tabIndex={-1} className={look} style={style} onClick={() => onPick(lot)}>
            {inside}
          </button>
        ) : (
          <span key={lot.id} className={look} style={style}>
            {inside}
          </span>
        )
      })}
      {rest.length > 0 && (
        <span
          className="store-lot"
          style={{ '--width': width(rest.reduce((sum, lot) => sum + weightOf(lot), 0)) } as CSSProperties}
        >
          <b>+{rest.length}</b>
        </span>
      )}
      {coming && (
        <span
          className={clsx('store-lot is-coming', isOver && 'is-over')}
          style={{ '--width': width(weightOf(coming)) } as CSSProperties}
        >
          <LotArt lot={coming} size={32} />
          <b>{coming.quantity}</b>
        </span>
      )}
    </div>
  )
}

/** Without a limit the drawing has room for the next round weight: 1, 2 or 5 with noughts. */
function roundAbove(weight: number): number {
  if (weight <= 0) return 1
  const power = 10 ** Math.floor(Math.log10(weight))
  return power * ([1, 2, 5].find((step) => step * power > weight) ?? 10)
}
