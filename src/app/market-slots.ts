import type { MarketSlots } from '../market/market-screen.tsx'

/** What the application puts on the market's page. */
export const marketSlots: MarketSlots = {}
