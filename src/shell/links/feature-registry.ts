export interface FeatureEntry {
  title: string
  /** What players see instead. */
  playerTitle?: string
  /** Players get a notice in its place. */
  dm?: true
  /** What is told until its screen is there. */
  loading?: string
}

/** The feature screens below /features/, in the order in which menus list them. */
export const featureRegistry = {
  economy: { title: 'Trade Exchanges', loading: 'Loading trade exchanges…' },
  npcs: { title: 'People & NPCs' },
  trading: { title: 'Trading & Barter' },
  time: { title: 'Session Time', dm: true },
  bank: { title: 'Bank' },
  finances: { title: 'My Finances' },
  downtime: { title: 'Time & downtime' },
  financial: { title: 'Financial Settings', dm: true },
  properties: { title: 'Property Management' },
  reports: { title: 'Review Reports', dm: true },
  review: { title: 'Review Inbox', dm: true },
  journal: { title: 'Journal' },
  quests: { title: 'Quests', playerTitle: 'Quest log' },
  factions: { title: 'Factions' },
  shops: { title: 'Shop schedules', dm: true },
  music: { title: 'Music & Ambience', dm: true },
  visibility: { title: 'What players can see', dm: true },
} as const satisfies Record<string, FeatureEntry>

export type FeatureId = keyof typeof featureRegistry

export function isFeatureId(id: string | undefined): id is FeatureId {
  return id !== undefined && Object.hasOwn(featureRegistry, id)
}

export function featureTitle(id: FeatureId, dm: boolean): string {
  const entry: FeatureEntry = featureRegistry[id]
  return (!dm && entry.playerTitle) || entry.title
}
