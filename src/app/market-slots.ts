import { PriceChangeHistory } from '../encounters/records/price-change-history.tsx'
import type { MarketSlots } from '../market/market-screen.tsx'
import { CommissionRegister } from '../world/services/commission-register.tsx'

/** What the application puts on the market's page. */
export const marketSlots: MarketSlots = { registers: [CommissionRegister], records: [PriceChangeHistory] }
