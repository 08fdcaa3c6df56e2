/*
 * Picks an icon from the names of a work and its goods, and draws it as a mask of the wanted size.
 */
import type { CSSProperties } from 'react'
import { itemIconRules } from '#ui/icons/item-icon-rules.ts'
import { iconFolder } from '#ui/icons/navigation-icons.ts'
import { iconOfName } from '#ui/icons/resolve-fantasy-icon.ts'
import { allGoodsIcon, tradeGoodRules } from '#ui/icons/trade-good-rules.ts'
import { anyWorkIcon, workRules } from '#ui/icons/work-rules.ts'

/** What stands for a piece of work, or for what comes of it. */
export function workIcon(name = '', goods = name): string {
  // Goods left out fall back to the work's name. Trade goods are tried before items.
  const ofGoods = iconOfName(tradeGoodRules, goods) ?? iconOfName(itemIconRules, goods)
  // A match on the work's name wins over its goods. Without any match, a named work gets the
  // general work icon and a nameless one the icon for goods.
  return iconOfName(workRules, name) ?? ofGoods ?? (name ? anyWorkIcon : allGoodsIcon)
}

interface WorkEmblemProps {
  work?: string
  goods?: string | undefined
  size: number
}

export function WorkEmblem({ work, goods, size }: WorkEmblemProps) {
  const mask = `url("${iconFolder}${workIcon(work, goods)}")`
  return (
    <span aria-hidden className="fantasy-icon" style={{ '--icon-size': `${size}px` } as CSSProperties}>
      <span className="fantasy-icon-glyph" style={{ maskImage: mask, WebkitMaskImage: mask }} />
    </span>
  )
}
