import type { Seat } from '#storage/device/seat.ts'

export type DeskRole = Seat['role']

/** The emblems that a pin may have. */
export const pinIcons = [
  'swords',
  'gift',
  'coins',
  'store',
  'scroll',
  'dice',
  'users',
  'message',
  'book',
  'save',
] as const

export type PinIcon = (typeof pinIcons)[number]

export interface DeskDestination {
  id: string
  label: string
  href: string
  icon: PinIcon
}

const table: readonly [id: string, label: string, href: string, icon: PinIcon][] = [
  ['bank', 'Bank', '/features/bank', 'coins'],
  ['finances', 'My Finances', '/features/finances', 'coins'],
  ['properties', 'Properties', '/features/properties', 'store'],
  ['downtime', 'Time & downtime', '/features/downtime', 'scroll'],
  ['financial', 'Financial Settings', '/features/financial', 'coins'],
  ['reports', 'Review Reports', '/features/reports', 'book'],
  ['review', 'Review Inbox', '/features/review', 'gift'],
  ['journal', 'Journal', '/features/journal', 'scroll'],
  ['shops', 'Shop schedules', '/features/shops', 'store'],
  ['character', 'Character Sheet', '/characters', 'users'],
  ['encounter', 'Resume encounter', '/encounters?resume=1', 'swords'],
  ['loot', 'Review loot', '/encounters?review=1', 'gift'],
  ['funds', 'Party funds', '/party?section=funds', 'coins'],
  ['market', 'Open shop', '/market', 'store'],
  ['session', 'Session notes', '/features/journal', 'scroll'],
  ['roll', 'Roll dice', '/characters#dice', 'dice'],
  ['quests', 'Quests', '/features/quests', 'scroll'],
  ['factions', 'Factions', '/features/factions', 'users'],
  ['npcs', 'People & NPCs', '/features/npcs', 'users'],
  ['trading', 'Trading & Barter', '/features/trading', 'coins'],
  ['economy', 'Trade Exchanges', '/features/economy', 'store'],
  ['time', 'Session Time', '/features/time', 'scroll'],
  ['music', 'Music & Ambience', '/features/music', 'book'],
  ['visibility', 'What players can see', '/features/visibility', 'users'],
  ['party', 'Party sheets', '/party', 'users'],
  ['chat', 'Party chat', '/share?chat=1', 'message'],
  ['library', 'Library', '/library', 'book'],
  ['catalog', 'Catalog', '/catalog', 'book'],
  ['backup', 'Device backups', '/settings#backups', 'save'],
]

const dmOnly = new Set(
  'encounter loot funds downtime financial reports review shops backup time music visibility'.split(' '),
)

const destinations: Record<DeskRole, readonly DeskDestination[]> = {
  dm: table.map(([id, label, href, icon]) => ({ id, label, href, icon })),
  player: table
    .filter(([id]) => !dmOnly.has(id))
    .map(([id, label, href, icon]) => ({ id, label, href: id === 'character' ? '/?view=sheet' : href, icon })),
}

/** The screens that somebody may pin to the Desk. */
export function deskDestinations(role: DeskRole = 'dm'): readonly DeskDestination[] {
  return destinations[role]
}
