/*
 * Draws one shop as a row of the market list, with its name, badges, whereabouts and goods. The
 * row leaves out what the reader can already tell: the place where the party is, the price band of
 * a black market whose markup is shown, and the goods of a shop that only sells services. A DM
 * gets links and a menu to edit, restock, open or close the shop, while others get a link to visit
 * it. Restocking is handed up to the list, whose answer comes back as the notice; opening and
 * closing is done from here.
 */
import { ChevronRight, EyeOff, MapPin } from 'lucide-react'
import { DropdownMenu } from 'radix-ui'
import { memo, useRef } from 'react'
import { countOf } from '#model/base/text.ts'
import { optionLabel, shopCategoryOptions } from '#model/records/option-lists.ts'
import type { MarkupMode } from '#model/records/shops/markup-mode.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { isMarketCategory } from '#model/records/trade/market-category.ts'
import { markupTextForDm, shopBlackMarketPremium } from '#model/rules/prices/black-market.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { Facts } from '#ui/lists/facts.tsx'
import { ActionMenu, MenuItem } from '#ui/menus/action-menu.tsx'
import { stayInList } from '#ui/stay-in-list.ts'
import type { ListedShop } from './find-shops.ts'
import { openByHand } from './open-by-hand.ts'
import { shopAddress } from './shop-address.ts'

/**
 * Takes any string: a category that isMarketCategory doesn't accept reads "Mixed" instead of
 * failing.
 */
export function shopCategoryLabel(category: string): string {
  return isMarketCategory(category) ? optionLabel(shopCategoryOptions, category) : 'Mixed'
}

interface ShopTileProps extends ListedShop {
  isDm: boolean
  /** Where the party is: a row needn't say it again. */
  hereId: string | null | undefined
  /**
   * Matters only for a black market, where it decides together with isDm how the markup is worded.
   */
  markupMode: MarkupMode
  /** What came of the last thing done here. */
  notice: string | undefined
  /**
   * Takes the shop's id, so a list can hand the same function to each tile. A new function for
   * each one would make memo draw the tile again every time.
   */
  onRestock: (shopId: string) => void
}

/** One shop of the market; it shows what differs from its neighbours. */
export const ShopTile = memo(function ShopTile(props: ShopTileProps) {
  // An absent location becomes an empty string, so that the comparison with the address below
  // works on text.
  const { shop, stockCount, services, location = '', isHidden, isDm, hereId, markupMode, notice, onRestock } = props
  const { name, place, category, closed, blackMarket, sellRate, image } = shop
  // The id is encoded so that a slash or question mark in it can't end the path early; the DM's
  // link then adds its own query.
  const href = `/shop/${encodeURIComponent(shop.id)}`
  // Without the first test, a shop without a location would count as here whenever hereId is
  // undefined too.
  const isHere = shop.locationId !== undefined && shop.locationId === hereId
  const address = shopAddress(place, location)
  // Where the party is, only the shop's own place is told, and nothing when the address is no more
  // than the location. Elsewhere the whole address stands.
  const whereabouts = isHere ? (address === location ? '' : place) : address
  // Whoever sells services alone has no goods to tell of.
  const goods = (stockCount > 0 || !services) && [
    shopCategoryLabel(category),
    countOf(stockCount, 'stock line'),
    // A markup says already how dear the vendor is.
    ...(blackMarket ? [] : [priceBand(sellRate)]),
  ]
  // An open shop gets no data-closed at all: React would write false as the text "false", and a
  // style that asks only for the attribute would still match.
  return (
    <div className="list-line shop-tile" data-closed={closed || undefined}>
      {image ? (
        <img src={image} alt="" loading="lazy" className="shop-tile-picture" />
      ) : (
        <FantasyIcon entry={{ name, category }} size={40} />
      )}
      <div>
        <p className="shop-tile-name">
          <AppLink href={href}>{name}</AppLink>
          {blackMarket && (
            <Badge>Black market ({markupTextForDm(shopBlackMarketPremium(shop), markupMode, isDm)})</Badge>
          )}
          {closed ? <Badge>Closed</Badge> : <span className="read-aloud">Open</span>}
          {isHidden && (
            <Badge>
              <EyeOff size={14} aria-hidden /> Hidden from players
            </Badge>
          )}
        </p>
        <p className="small hint">
          {isHere && <span className="read-aloud">{location} · </span>}
          <Facts
            of={[
              whereabouts && (
                <span className="text-body">
                  <MapPin size={14} aria-hidden /> {whereabouts}
                </span>
              ),
              services,
              ...(goods || []),
            ]}
          />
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
          Visit
          <ChevronRight className="ico" aria-hidden />
        </AppLink>
      )}
    </div>
  )
})

interface DmActionsProps {
  shop: Shop
  /**
   * Already carries edit=1, so both Edit links open the shop for editing.
   */
  href: string
  onRestock: () => void
}

function DmActions({ shop, href, onRestock }: DmActionsProps) {
  const { name, closed } = shop
  // Marks the spot from which toggle looks up the enclosing li. The tile draws no li itself, so
  // the list has to wrap it in one.
  const place = useRef<HTMLDivElement>(null)
  // Where only open shops are listed, one that closes is gone.
  const toggle = () => stayInList(place.current?.closest('li'), '[aria-haspopup]', () => openByHand(shop))
  return (
    <div ref={place} className="shop-tile-actions">
      <AppLink href={href} className={buttonClass('ghost')} aria-label={`Edit ${name}`}>
        Edit
      </AppLink>
      <ActionMenu label={`Actions for ${name}`}>
        {/* A phone has no room for it in the row. */}
        <DropdownMenu.Item asChild>
          <AppLink href={href} className="menu-item">
            Edit
          </AppLink>
        </DropdownMenu.Item>
        <MenuItem label="Restock" onSelect={onRestock} />
        <MenuItem label={closed ? 'Open' : 'Close'} onSelect={() => void toggle()} />
      </ActionMenu>
    </div>
  )
}

function priceBand(sellRate: number): string {
  // Both limits belong to the fair band: 1.15 and 0.9 are still "Fair prices", while 1.16 is high
  // and 0.89 is low.
  if (sellRate > 1.15) return 'High prices'
  return sellRate < 0.9 ? 'Low prices' : 'Fair prices'
}
