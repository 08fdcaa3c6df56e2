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
  /** It lies on the counter: what is picked turns to paper. */
  isPicked: boolean
  detail: ReactNode
  label: string
  title?: string
  onPress: () => void
}

/** Something that can be laid on the counter, or taken back. */
export function LotTile({ lot, isPicked, detail, label, title, onPress }: LotTileProps) {
  return (
    <button
      type="button"
      className="counter-lot"
      aria-pressed={isPicked}
      aria-label={label}
      title={title}
      data-tone={isPicked ? 'paper' : undefined}
      onClick={onPress}
    >
      <BarterLotArt holding={lot} />
      <span>
        <span className="counter-lot-name">{lot.name}</span>
        <span className="counter-lot-detail">{detail}</span>
      </span>
    </button>
  )
}
