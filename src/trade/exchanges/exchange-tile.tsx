/*
 * Shows on the market's page whether the party can trade where it is, how many goods the exchanges
 * in view offer, and a folded card with the rest. The fold's state is kept on the device and read
 * back when the tile mounts.
 */
import { lazy, Suspense, useState } from 'react'
import { countOf } from '#model/base/text.ts'
import { currentCity } from '#model/records/places/location-chain.ts'
import { keepValue, readValue } from '#platform/device-values.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { useTradeView } from './use-trade-view.ts'

/**
 * React's lazy wants a default export, so the named one is wrapped as such.
 */
const GlobalMarketClosedCard = lazy(async () => ({
  default: (await import('./global-market-closed-card.tsx')).GlobalMarketClosedCard,
}))

const openKey = 'coinreckon.market.exchange-open.v1'

/** What the exchanges within reach trade in, on the market's page. Who left it open finds it open. */
export function ExchangeTile() {
  const view = useTradeView()
  // Read once on mounting. Anything but '1', a missing value included, leaves the section folded.
  const [wasOpen] = useState(() => readValue(openKey) === '1')
  if (!view) return null
  const { economy, exchanges, market } = view
  // The set counts a good once however many exchanges offer it: wheat at two of them and ale at
  // one make 2. Counting through the catalogue leaves out offers whose commodity isn't in it.
  const offered = new Set(exchanges.flatMap(({ offers }) => offers.map(({ commodityId }) => commodityId)))
  const count = economy.commodities.filter(({ id }) => offered.has(id)).length
  return (
    <div className="mt-8">
      <p className="flex flex-wrap items-center justify-between gap-x-4">
        <strong>
          {currentCity(market) ? 'Global market · open here' : 'Global market · closed here · visit a city to trade'}
        </strong>
        <FeatureLink feature="economy">Trade Exchanges · regional goods &amp; seasonal market</FeatureLink>
      </p>
      <FoldSection
        title={`Trade exchange · ${countOf(count, 'good')}`}
        anchorId="global-market"
        defaultOpen={wasOpen}
        onFold={(isOpen) => keepValue(openKey, isOpen ? '1' : '0')}
      >
        <Suspense fallback={<p role="status">Loading…</p>}>
          <GlobalMarketClosedCard />
        </Suspense>
      </FoldSection>
    </div>
  )
}
