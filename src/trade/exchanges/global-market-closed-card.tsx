/*
 * Draws the commodity board when the trade view carries a place, and otherwise a notice saying why
 * the global market is closed here. The notice has two wordings, one for trading being switched
 * off and one for the party being in the wrong place, and the DM also gets a link to the economy
 * settings.
 */
import { locationLabel } from '#model/records/places/location-chain.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { CommodityBoard, GlobalMarketHead } from './commodity-board.tsx'
import { usePlacelessLabel } from '#ledger/use-standpoints.ts'
import { useTradeView } from './use-trade-view.ts'

/** The quotes of all exchanges within reach; where nobody trades, why there are none. */
export function GlobalMarketClosedCard() {
  const view = useTradeView()
  // Both hooks run before the first return, since React needs the same hooks in the same order on
  // each render.
  const placeless = usePlacelessLabel() ?? 'Not set'
  if (!view) return null
  const { economy, market, placeId, dm } = view
  // The test is against undefined alone, so a placeId of null would still lead to the board.
  if (placeId !== undefined) return <CommodityBoard {...view} overview />
  const { currentLocationId } = market
  const { enabled } = economy.settings
  return (
    <section aria-label="Global market access" className="grid gap-1">
      <GlobalMarketHead state={enabled ? 'closed here · visit a city to trade' : 'trading is disabled'} />
      <p>
        {enabled
          ? 'Visit a city to access the global market. City areas, such as docks and market districts, also have access.'
          : 'No place has access to the global market until the DM enables trading.'}
      </p>
      <p className="small hint">
        Party location: {currentLocationId ? locationLabel(market, currentLocationId) : placeless}.
      </p>
      {dm && (
        <p>
          <FeatureLink feature="economy">Configure commodities &amp; exchanges</FeatureLink>
        </p>
      )}
    </section>
  )
}
