import { ChevronRight, MapPin } from 'lucide-react'
import { memo } from 'react'
import { optionLabel, shopCategoryOptions } from '#model/records/option-lists.ts'
import type { MarkupMode } from '#model/records/shops/markup-mode.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { isMarketCategory } from '#model/records/trade/market-category.ts'
import { markupTextForDm, shopBlackMarketPremium } from '#model/rules/prices/black-market.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import type { ListedShop } from './find-shops.ts'
import { openByHand } from './open-by-hand.ts'

export function shopCategoryLabel(category: string): string {
  return isMarketCategory(category) ? optionLabel(shopCategoryOptions, category) : 'Mixed'
}

interface ShopTileProps extends ListedShop {
  isDm: boolean
  markupMode: MarkupMode
  /** What came of the last thing done here. */
  notice: string | undefined
  onRestock: (shopId: string) => void
}

/** One shop of the market. */
export const ShopTile = memo(function ShopTile(props: ShopTileProps) {
  const { shop, stockCount, location, isDm, markupMode, notice, onRestock } = props
  const { name, place, category, closed, blackMarket, sellRate, image } = shop
  const href = `/shop/${encodeURIComponent(shop.id)}`
  const facts = [
    blackMarket && `Black market (${markupTextForDm(shopBlackMarketPremium(shop), markupMode, isDm)})`,
    closed ? 'Closed' : 'Open',
    shopCategoryLabel(category),
    `${stockCount} stock ${stockCount === 1 ? 'line' : 'lines'}`,
    priceBand(sellRate),
  ]
  const whereabouts = [place, location].filter(Boolean).join(' · ')
  return (
    <div className="shop-tile" data-closed={closed || undefined}>
      {image ? (
        <img src={image} alt="" loading="lazy" className="shop-tile-picture" />
      ) : (
        <FantasyIcon entry={{ name, category }} size={40} />
      )}
      <div>
        <p className="shop-tile-name">
          <AppLink href={href}>{name}</AppLink>
          {whereabouts && (
            <span className="small hint">
              <MapPin size={14} aria-hidden /> {whereabouts}
            </span>
          )}
        </p>
        <p className="small hint">{facts.filter(Boolean).join(' · ')}</p>
        {notice && (
          <p role="status" className="small gain">
            {notice}
          </p>
        )}
      </div>
      <div className="shop-tile-actions">
        {isDm ? (
          <>
            <AppLink href={href} className={buttonClass('ghost')} aria-label={`Edit ${name}`}>
              Edit
            </AppLink>
            <Button variant="ghost" aria-label={`Restock ${name}`} onClick={() => onRestock(shop.id)}>
              Restock
            </Button>
            <OpenButton shop={shop} />
          </>
        ) : (
          <AppLink href={href} className={buttonClass('outline', 'shop-tile-visit')} aria-label={`Visit ${name}`}>
            <span>Visit</span>
            <ChevronRight className="ico" aria-hidden />
          </AppLink>
        )}
      </div>
    </div>
  )
})

function OpenButton({ shop }: { shop: Shop }) {
  const label = shop.closed ? 'Open' : 'Close'
  return (
    <Button variant="ghost" aria-label={`${label} ${shop.name}`} onClick={() => void openByHand(shop)}>
      {label}
    </Button>
  )
}

function priceBand(sellRate: number): string {
  if (sellRate > 1.15) return 'High prices'
  return sellRate < 0.9 ? 'Low prices' : 'Fair prices'
}
