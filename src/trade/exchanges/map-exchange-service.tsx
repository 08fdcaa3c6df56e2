/*
 * Shows the commodity board narrowed to one exchange from the trade view, with an order form on
 * each quote that can be traded.
 */
import { CommodityBoard } from './commodity-board.tsx'
import { TradeOrderForm } from './trade-order-form.tsx'
import { useTradeView } from './use-trade-view.ts'

/** One exchange, opened where it stands on a map. */
export function MapExchangeService({ exchangeId }: { exchangeId: string }) {
  const view = useTradeView()
  // Undefined covers two cases, no view at all and an id that the view's exchanges do not include;
  // both end in the message below.
  const exchange = view?.exchanges.find(({ id }) => id === exchangeId)
  if (!view || !exchange) return <p>This exchange is unavailable here.</p>
  const { economy } = view
  return (
    <CommodityBoard
      {...view}
      exchanges={[exchange]}
      initialExchange={exchangeId}
      renderTrade={({ commodity }) =>
        economy.settings.enabled && exchange.open && commodity.active ? (
          <TradeOrderForm {...{ economy, exchange, commodity }} />
        ) : (
          <p className="quote-closed">Trading is currently unavailable.</p>
        )
      }
    />
  )
}
