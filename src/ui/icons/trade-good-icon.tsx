import { clsx } from 'clsx'
import type { CSSProperties } from 'react'
import type { MarketCategory } from '#model/records/trade/market-category.ts'
import { iconFolder } from './navigation-icons.ts'
import { iconOfName } from './resolve-fantasy-icon.ts'
import { allGoodsIcon, tradeCategoryIcons, tradeGoodRules } from './trade-good-rules.ts'

interface TradeGoodIconProps {
  /** Without one it stands for all of its category. */
  name?: string
  /** Without one it stands for all goods. */
  category?: MarketCategory
  size?: number
  /** Without a tile, in the colour of the text around it. */
  plain?: boolean
}

/** The emblem of what is traded by the sack and the barrel. */
export function TradeGoodIcon({ name, category, size = 28, plain = false }: TradeGoodIconProps) {
  const [categoryIcon, color] = category ? tradeCategoryIcons[category] : [allGoodsIcon, undefined]
  const mask = `url("${iconFolder}${(name && iconOfName(tradeGoodRules, name)) || categoryIcon}")`
  return (
    <span
      aria-hidden
      className={clsx('fantasy-icon', plain && 'fantasy-icon--plain')}
      style={{ '--icon-color': color, '--icon-size': `${size}px` } as CSSProperties}
    >
      <span className="fantasy-icon-glyph" style={{ maskImage: mask, WebkitMaskImage: mask }} />
    </span>
  )
}
