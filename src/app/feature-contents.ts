import { type ComponentType, lazy } from 'react'
import type { FeatureContents, FeatureProps } from '#shell/features/feature-screen.tsx'
import { type FeatureId, isFeatureId } from '#shell/links/feature-registry.ts'

/** The screen of each feature. */
const screens: Record<FeatureId, () => Promise<{ default: ComponentType<FeatureProps> }>> = {
  bank: async () => ({ default: (await import('#trade/bank-screen.tsx')).BankScreen }),
  downtime: async () => ({ default: (await import('#trade/desk/downtime-screen.tsx')).DowntimeScreen }),
  economy: async () => ({
    default: (await import('#trade/exchanges/trade-economy-panel.tsx')).TradeEconomyPanel,
  }),
  factions: async () => ({ default: (await import('#world/factions/factions-screen.tsx')).FactionsScreen }),
  finances: async () => ({
    default: (await import('#trade/finances/finances-screen.tsx')).FinancesScreen,
  }),
  financial: async () => ({
    default: (await import('#desk/settings/economy/financial-settings.tsx')).FinancialSettings,
  }),
  journal: async () => ({
    default: (await import('#encounters/journal/book/journal-book.tsx')).JournalScreen,
  }),
  music: async () => ({ default: (await import('#desk/music/screen/music-screen.tsx')).MusicScreen }),
  properties: async () => ({ default: (await import('#estates/properties-screen.tsx')).PropertiesScreen }),
  quests: async () => ({ default: (await import('#encounters/quests/quests-screen.tsx')).QuestsScreen }),
  reports: async () => ({ default: (await import('#trade/finances/review-reports.tsx')).ReviewReports }),
  review: async () => ({ default: (await import('#desk/review/review-screen.tsx')).ReviewScreen }),
  shops: async () => ({ default: (await import('#estates/schedules/shop-schedules.tsx')).ShopSchedulesScreen }),
  time: async () => ({
    default: (await import('#encounters/journal/time/session-time-advance.tsx')).SessionTimeScreen,
  }),
  trading: async () => ({ default: (await import('#trade/barter/barter-table.tsx')).BarterTable }),
  visibility: async () => ({ default: (await import('#desk/visibility/visibility-center.tsx')).VisibilityCenter }),
  npcs: async () => ({ default: (await import('#world/people/people-screen.tsx')).LocationNpcs }),
}

export const featureContents: FeatureContents = Object.fromEntries(
  Object.entries(screens).map(([id, load]): [string, ComponentType<FeatureProps>] => [id, lazy(load)]),
) as FeatureContents

/**
 * Loads a feature's screen before its page opens and puts it in its place: once "Loading…" has shown, React holds the screen
 * back for 300 ms. What can't be loaded is told by the page.
 */
export async function loadFeature(feature: string): Promise<void> {
  if (!isFeatureId(feature)) return
  const loaded = await screens[feature]().catch(() => undefined)
  if (loaded) featureContents[feature] = loaded.default
}
