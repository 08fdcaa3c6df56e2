import { ChevronRight, MapPin } from 'lucide-react'
import { DropdownMenu } from 'radix-ui'
import { memo } from 'react'
import { optionLabel, shopCategoryOptions } from '#model/records/option-lists.ts'
import type { MarkupMode } from '#model/records/shops/markup-mode.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { isMarketCategory } from '#model/records/trade/market-category.ts'
import { markupTextForDm, shopBlackMarketPremium } from '#model/rules/prices/black-market.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { ActionMenu, MenuItem } from '#ui/menus/action-menu.tsx'
import type { ListedShop } from './find-shops.ts'
import { openByHand } from './open-by-hand.ts'
import { shopAddress } from './shop-address.ts'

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
  const { shop, stockCount, services, location, isHidden, isDm, markupMode, notice, onRestock } = props
  const { name, place, category, closed, blackMarket, sellRate, image } = shop
  const href = `/shop/${encodeURIComponent(shop.id)}`
  const facts = [
    blackMarket && `Black market (${markupTextForDm(shopBlackMarketPremium(shop), markupMode, isDm)})`,
    `${closed ? 'Closed' : 'Open'}${isHidden ? ', hidden from players' : ''}`,
    shopCategoryLabel(category),
    `${stockCount} stock ${stockCount === 1 ? 'line' : 'lines'}`,
    // A markup says already how dear the vendor is.
    !blackMarket && priceBand(sellRate),
  ]
  const whereabouts = shopAddress(place, location)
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
        <p className="small hint">
          {services && <strong>{services} · </strong>}
          {facts.filter(Boolean).join(' · ')}
        </p>
        {notice && (
          <p role="status" className="small gain">
            {notice}
          </p>
        )}
      </div>
      {isDm ? (
        <DmActions shop={shop} href={`${href}?edit=1`} onRestock={() => onRestock(shop.id)} />
      ) : (
        <AppLink href={href} className={buttonClass('outline', 'shop-tile-visit')} aria-label={`Visit ${name}`}>
          <span>Visit</span>
          <ChevronRight className="ico" aria-hidden />
        </AppLink>
      )}
    </div>
  )
})

interface DmActionsProps {
  shop: Shop
  href: string
  onRestock: () => void
}

/** Side by side where there is room, else in a menu: a phone then shows twice as many shops. */
function DmActions({ shop, href, onRestock }: DmActionsProps) {
  const { name, closed } = shop
  const flip = { label: closed ? 'Open' : 'Close', act: () => void openByHand(shop) }
  return (
    <>
      <div className="shop-tile-actions">
        <AppLink href={href} className={buttonClass('ghost')} aria-label={`Edit ${name}`}>
          Edit
        </AppLink>
        <Button variant="ghost" aria-label={`Restock ${name}`} onClick={onRestock}>
          Restock
        </Button>
        <Button variant="ghost" aria-label={`${flip.label} ${name}`} onClick={flip.act}>
          {flip.label}
        </Button>
      </div>
      <div className="shop-tile-menu">
        <ActionMenu label={`Actions for ${name}`}>
          <DropdownMenu.Item asChild>
            <AppLink href={href} className="menu-item">
              Edit
            </AppLink>
          </DropdownMenu.Item>
          <MenuItem label="Restock" onSelect={onRestock} />
          <MenuItem label={flip.label} onSelect={flip.act} />
        </ActionMenu>
      </div>
    </>
  )
}

function priceBand(sellRate: number): string {
  if (sellRate > 1.15) return 'High prices'
  return sellRate < 0.9 ? 'Low prices' : 'Fair prices'
}
