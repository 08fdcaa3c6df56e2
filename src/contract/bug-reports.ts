/** What a report can be about, how far it has come, and how soon it should be looked at. */

export const bugAreas = [
  'general',
  'accounts',
  'campaigns',
  'multiplayer',
  'inventory',
  'shops',
  'imports',
  'android',
  'website',
] as const

export const bugStatuses = ['new', 'reviewing', 'planned', 'fixed', 'closed'] as const
export const bugPriorities = ['low', 'normal', 'high', 'urgent'] as const

export type BugArea = (typeof bugAreas)[number]
export type BugStatus = (typeof bugStatuses)[number]
export type BugPriority = (typeof bugPriorities)[number]
