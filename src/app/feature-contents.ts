import { lazy } from 'react'
import type { FeatureContents } from '#shell/features/feature-screen.tsx'

/** The features that have a screen by now. */
export const featureContents: FeatureContents = {
  bank: lazy(async () => ({ default: (await import('../trade/bank-screen.tsx')).BankScreen })),
  downtime: lazy(async () => ({ default: (await import('../trade/desk/downtime-screen.tsx')).DowntimeScreen })),
  economy: lazy(async () => ({
    default: (await import('../trade/exchanges/trade-economy-panel.tsx')).TradeEconomyPanel,
  })),
  factions: lazy(async () => ({ default: (await import('../world/factions/factions-screen.tsx')).FactionsScreen })),
  finances: lazy(async () => ({
    default: (await import('../trade/finances/finances-screen.tsx')).FinancesScreen,
  })),
  financial: lazy(async () => ({
    default: (await import('../desk/settings/economy/financial-settings.tsx')).FinancialSettings,
  })),
  journal: lazy(async () => ({
    default: (await import('../encounters/journal/book/journal-book.tsx')).JournalScreen,
  })),
  properties: lazy(async () => ({ default: (await import('../estates/properties-screen.tsx')).PropertiesScreen })),
  quests: lazy(async () => ({ default: (await import('../encounters/quests/quests-screen.tsx')).QuestsScreen })),
  reports: lazy(async () => ({ default: (await import('../trade/finances/review-reports.tsx')).ReviewReports })),
  review: lazy(async () => ({ default: (await import('../desk/review/review-screen.tsx')).ReviewScreen })),
  shops: lazy(async () => ({ default: (await import('../estates/schedules/shop-schedules.tsx')).ShopSchedulesScreen })),
  time: lazy(async () => ({
    default: (await import('../encounters/journal/time/session-time-advance.tsx')).SessionTimeScreen,
  })),
  trading: lazy(async () => ({ default: (await import('../trade/barter/barter-table.tsx')).BarterTable })),
  npcs: lazy(async () => ({ default: (await import('../world/people/people-screen.tsx')).LocationNpcs })),
}
