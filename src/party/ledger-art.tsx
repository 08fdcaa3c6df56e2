import { useState } from 'react'
import type { Holding } from '#model/records/items/holding.ts'
import { defaultItemCategory } from '#model/rules/items/told-holding.ts'
import { itemCategory } from '#storage/rules/book-reading/item-category.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { DeedThumbnail } from './deed-thumbnail.tsx'

const defaultArt = { item: '/art/item-default.webp', property: '/art/property-default.webp' } as const

/** Goods of no particular kind have the colour that their name speaks of. */
function kindOf({ name, category = defaultItemCategory }: Holding): string {
  return category === defaultItemCategory ? itemCategory(name) : category
}

/** The picture of a holding: its own, or the emblem of what it is. A picture that doesn't load counts as none. */
export function LedgerArt({ holding, size = 40 }: { holding: Holding; size?: number }) {
  const { image, kind, name, notes } = holding
  const [failed, setFailed] = useState<string>()
  if (holding.deed) return <DeedThumbnail deed={holding.deed} quantity={holding.quantity} size={size} />
  if (!image || image === defaultArt[kind] || image === failed) {
    const entry = kind === 'property' ? { name: `${name} house` } : { name, category: kindOf(holding), notes }
    return <FantasyIcon entry={entry} size={size} className="ledger-art" />
  }
  return (
    <img
      src={image}
      alt=""
      loading="lazy"
      style={{ width: size, height: size }}
      className="ledger-art flex-none rounded-cut object-cover"
      onError={() => setFailed(image)}
    />
  )
}
