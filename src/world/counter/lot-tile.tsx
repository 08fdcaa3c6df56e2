import type { ReactNode } from 'react'
import type { Holding } from '#model/records/items/holding.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import './counter.css'

/** A lot's own picture, or the emblem of what it is. */
export function BarterLotArt({ holding: { image, name, category, notes } }: { holding: Holding }) {
  if (image) return <img src={image} alt="" loading="lazy" className="lot-art" />
  return <FantasyIcon entry={{ name, notes, ...(category && { category }) }} size={32} className="lot-art" />
}

interface LotTileProps {
  lot: Holding
  /** What it is called among those beside it. */
  name: string
  /** It lies on the counter: what is picked turns to paper. */
  isPicked: boolean
  detail: ReactNode
  /** Said around the name, in place of the detail: "Add … to the offer". */
  spoken?: readonly [before: string, after: string]
  title?: string
  onPress: () => void
}

/** Something that can be laid on the counter, or taken back. */
export function LotTile({ lot, name, isPicked, detail, spoken, title, onPress }: LotTileProps) {
  return (
    <button
      type="button"
      className="counter-lot"
      // Its name says what a press does, and so whether it is picked.
      aria-pressed={spoken ? undefined : isPicked}
      title={title}
      data-tone={isPicked ? 'paper' : undefined}
      onClick={onPress}
    >
      <BarterLotArt holding={lot} />
      <span>
        <span className="counter-lot-name">
          {spoken && <span className="read-aloud">{spoken[0]} </span>}
          {name}
          {spoken && <span className="read-aloud"> {spoken[1]}</span>}
        </span>{' '}
        <span className="counter-lot-detail" aria-hidden={spoken !== undefined}>
          {detail}
        </span>
      </span>
    </button>
  )
}
