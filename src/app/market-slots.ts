import { lazy } from 'react'
import { PriceChangeHistory } from '../encounters/records/price-change-history.tsx'
import type { MarketSlots } from '../market/market-screen.tsx'
import { MarketBoard } from '../trade/listings/market-board.tsx'
import { CommissionRegister } from '../world/services/commission-register.tsx'

/** What the application puts on the market's page. */
export const marketSlots: MarketSlots = {
  trade: [lazy(async () => ({ default: (await import('../trade/exchanges/exchange-tile.tsx')).ExchangeTile }))],
  registers: [
    lazy(async () => ({ default: (await import('../world/forge/commission-register.tsx')).SmithCommissionRegister })),
    CommissionRegister,
  ],
  records: [PriceChangeHistory, MarketBoard],
}
