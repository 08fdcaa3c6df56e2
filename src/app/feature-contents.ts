/*
 * Maps each feature id to the component that draws it, and lets a caller swap the lazy component
 * for the loaded one ahead of time. Both the exported map and `loadFeature` draw on the same table
 * of loaders, so a feature is registered once. The map is changed in place: whoever reads it after
 * a successful load gets the screen itself, whoever read it earlier keeps the lazy one.
 */
import type { ComponentType } from 'react'
import type { FeatureContents, FeatureProps } from '#shell/features/feature-screen.tsx'
import { type FeatureId, isFeatureId } from '#shell/links/feature-registry.ts'
import { lazyPart } from '#ui/lazy-part.tsx'

/** The screen of each feature. */
const screens: Record<FeatureId, () => Promise<ComponentType<FeatureProps>>> = {
  // The record type demands an entry for every `FeatureId`, so a new id without a screen fails the
  // type check. File and export names needn't follow the id: `journal` takes `JournalScreen` from
  // `journal-book.tsx`.
  bank: async () => (await import('#trade/bank-screen.tsx')).BankScreen,
  downtime: async () => (await import('#trade/desk/downtime-screen.tsx')).DowntimeScreen,
  economy: async () => (await import('#trade/exchanges/trade-economy-panel.tsx')).TradeEconomyPanel,
  factions: async () => (await import('#world/factions/factions-screen.tsx')).FactionsScreen,
  finances: async () => (await import('#trade/finances/finances-screen.tsx')).FinancesScreen,
  financial: async () => (await import('#desk/settings/economy/financial-settings.tsx')).FinancialSettings,
  journal: async () => (await import('#encounters/journal/book/journal-book.tsx')).JournalScreen,
  music: async () => (await import('#desk/music/screen/music-screen.tsx')).MusicScreen,
  properties: async () => (await import('#estates/properties-screen.tsx')).PropertiesScreen,
  quests: async () => (await import('#encounters/quests/quests-screen.tsx')).QuestsScreen,
  reports: async () => (await import('#trade/finances/review-reports.tsx')).ReviewReports,
  review: async () => (await import('#desk/review/review-screen.tsx')).ReviewScreen,
  shops: async () => (await import('#estates/schedules/shop-schedules.tsx')).ShopSchedulesScreen,
  time: async () => (await import('#encounters/journal/time/session-time-advance.tsx')).SessionTimeScreen,
  trading: async () => (await import('#trade/barter/barter-table.tsx')).BarterTable,
  visibility: async () => (await import('#desk/visibility/visibility-center.tsx')).VisibilityCenter,
  npcs: async () => (await import('#world/people/people-screen.tsx')).LocationNpcs,
}

export const featureContents: FeatureContents = Object.fromEntries(
  Object.entries(screens).map(([id, load]): [string, ComponentType<FeatureProps>] => [id, lazyPart(load)]),
) as FeatureContents

/**
 * Loads a feature's screen before its page opens and puts it in its place: once "Loading…" has shown, React holds the screen
 * back for 300 ms. What can't be loaded tells so in its place.
 */
export async function loadFeature(feature: string): Promise<void> {
  // Any string may come in; one that names no feature is passed over without an error.
  if (!isFeatureId(feature)) return
  // A failed import becomes undefined, so the caller's promise still resolves and the lazy
  // component stays in the map.
  const loaded = await screens[feature]().catch(() => undefined)
  if (loaded) featureContents[feature] = loaded
}
