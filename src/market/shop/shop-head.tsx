/*
 * Draws the head of a shop's page: who runs it, where it is, what it charges and what its merchant
 * can pay. ShopHead reads path, markup and settlement limit from the ledger together and hands the
 * limit on to MerchantPurseSummary, which words the buying terms for a DM or a player. A DM gets a
 * switch to open or close the shop, a player only reads its state. Mode and unsaved changes come
 * in as props.
 */
import { type ComponentType, Suspense } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { offListPercent } from '#model/rules/market/merchant-buys.ts'
import { hasMerchantPurse, showsMerchantPurse } from '#model/rules/market/merchant-purse.ts'
import { isVendorHidden } from '#model/rules/party/reach.ts'
import { blackMarketMarkupMode, markupTextForDm, shopBlackMarketPremium } from '#model/rules/prices/black-market.ts'
import { type SaleLimit, settlementSaleLimit } from '#model/rules/settlements/settlement-limits.ts'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { ButtonPlace } from '#ui/lazy-part.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { openByHand } from '../open-by-hand.ts'
import { shopAddress } from '../shop-address.ts'
import type { ShareProps } from './shop-slots.ts'

export type ShopMode = 'counter' | 'edit'

interface ShopHeadProps {
  shop: Shop
  isDm: boolean
  mode: ShopMode
  /** Without it there is only the counter. */
  onMode: ((mode: ShopMode) => void) | undefined
  Share: ComponentType<ShareProps> | undefined
  isDirty: boolean
}

/** Whose shop it is, and what it charges and pays. */
export function ShopHead({ shop, isDm, mode, onMode, Share, isDirty }: ShopHeadProps) {
  // Can be undefined, so the uses below allow for that. The limit is read here but shown by
  // MerchantPurseSummary.
  const place = useLedgerValue(({ journal }) => ({
    path: shop.locationId && locationLabel(readMarket(journal.market), shop.locationId),
    markup: shop.blackMarket && markupTextForDm(shopBlackMarketPremium(shop), blackMarketMarkupMode(journal), isDm),
    limit: settlementSaleLimit(journal, shop),
  }))
  // Empty parts go before joining, so a keeper without an address leaves no stray dot. With
  // neither, the empty text lets the subtitle fall back to "No owner or location".
  const owner = [shop.keeper, shopAddress(shop.place, place?.path)].filter(Boolean).join(' · ')
  const rates = `Sells at ${percentText(shop.sellRate)}, buys at ${percentText(shop.buyRate)}`
  return (
    <FeatureHeader
      className="shop-head"
      picture={
        shop.image ? (
          <img src={shop.image} alt={shop.name} className="shop-picture" />
        ) : (
          <FantasyIcon entry={{ name: shop.name, category: shop.category }} className="shop-picture" />
        )
      }
      title={shop.name}
      subtitle={owner || 'No owner or location'}
      primary={
        <>
          {Share && (
            <Suspense fallback={<ButtonPlace />}>
              <Share shop={shop} isDirty={isDirty} />
            </Suspense>
          )}
          {isDm ? (
            <ShopOpenSwitch shop={shop} />
          ) : (
            <span role="status" className="shop-state">
              {openText(shop)}
            </span>
          )}
        </>
      }
    >
      <TextLink href="/market">
        <span className="arrow arrow--back" aria-hidden>
          ←
        </span>
        Market
      </TextLink>
      {onMode && (
        <SegmentedControl
          label="Shop mode"
          value={mode}
          onChange={onMode}
          options={{ counter: 'Counter', edit: 'Edit' }}
        />
      )}
      <p className="small hint shop-terms">
        {rates}
        {place?.markup && <span> · black market: {place.markup}</span>}
        <MerchantPurseSummary shop={shop} dm={isDm} limit={place?.limit} />
      </p>
    </FeatureHeader>
  )
}

/**
 * A rate is a factor: 0.5 reads as 50%. Rounding also hides floating-point remainders, as 1.15 *
 * 100 gives 114.99999999999999 and is shown as 115%.
 */
function percentText(rate: number): string {
  return `${Math.round(rate * 100)}%`
}

function openText({ closed }: Shop): string {
  return closed ? 'Closed · browsing only' : 'Open'
}

/** What the merchant can pay, and where buying ends. */
function MerchantPurseSummary({ shop, dm, limit }: { shop: Shop; dm: boolean; limit: SaleLimit | undefined }) {
  const { purchaseLimit, showPurse, purseLimited, acceptAnyCategory, category } = shop
  const offList = offListPercent(shop)
  // Having a purse and being allowed to see it are separate questions. Whoever may not see it gets
  // "Limited purse" below, without the amount.
  const isShown = hasMerchantPurse(shop) && showsMerchantPurse(shop, dm ? 'dm' : 'player')
  // An entry that doesn't apply is false or undefined, and the filter below drops both. The
  // settlement's limit is named only where it is stricter than the shop's own: with 5000 copper
  // for the settlement, a shop limit of 8000 shows both, one of 3000 or 5000 only the shop's.
  const parts = [
    isShown && `Purse ${formatCopper(shop.merchantPurse)}${dm && !showPurse ? ' (DM only)' : ''}`,
    !isShown && (hasMerchantPurse(shop) || purseLimited) && 'Limited purse',
    purchaseLimit !== undefined && `pays at most ${formatCopper(purchaseLimit)} per item`,
    limit && (purchaseLimit === undefined || purchaseLimit > limit.copper) && limitText(limit),
    offList > 0 && !acceptAnyCategory && category !== 'mixed' && `buys anything else at ${offList}% of its rate`,
  ]
  return parts.filter((part) => part !== false && part !== undefined).map((part) => <span key={part}> · {part}</span>)
}

/**
 * With a limit of 5000 copper, an item worth 8000 is turned down under "refuse"; otherwise the
 * text says that it fetches at most 5000.
 */
function limitText({ place, mode, copper }: SaleLimit): string {
  return mode === 'refuse'
    ? `shops in ${place} won't buy an item worth more than ${formatCopper(copper)} per item`
    : `shops in ${place} pay at most ${formatCopper(copper)} per item`
}

/**
 * Keeps no state: a click calls openByHand, and the switch turns only when a changed shop comes
 * in. Being hidden is told apart from being closed, because an open shop can be hidden too.
 */
function ShopOpenSwitch({ shop }: { shop: Shop }) {
  const isHidden = useLedgerValue((table) => isVendorHidden(shop, table))
  const isOpen = !shop.closed
  return (
    <label className="shop-open">
      <span className="small">
        {isOpen ? 'Open' : 'Closed'}
        {isHidden && <span className="shop-hidden">, hidden from players</span>}
      </span>
      <button
        type="button"
        role="switch"
        className="switch"
        aria-checked={isOpen}
        aria-label="Open for trading"
        onClick={() => void openByHand(shop)}
      />
    </label>
  )
}
