/*
 * Builds the list of screens that may become pins, once as the module loads, and hands out the
 * part that fits a role. Written entries come first and features missing from them follow, so a
 * newly offered feature turns up without an entry here. The player's list is cut from the full
 * one, which keeps the order of both the same.
 */
import { featureIds } from '#shell/features/offered-features.ts'
import { type FeatureId, featureRegistry } from '#shell/links/feature-registry.ts'
import { isOpenTo } from '#shell/links/is-open-to.ts'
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

/**
 * Drawn from the list above, so the type and the check in `readPin` accept the same names.
 */
export type PinIcon = (typeof pinIcons)[number]

export interface DeskDestination {
  /**
   * Pins store this as their `destination`. If an id is renamed, pins that hold the old one turn
   * into the default of their place.
   */
  id: string
  label: string
  href: string
  icon: PinIcon
}

function featurePin(id: FeatureId, label: string = featureRegistry[id].title): DeskDestination {
  return { id, label, href: `/features/${id}`, icon: featureRegistry[id].icon }
}

/**
 * The order counts beyond the menu: `unpinDestination` takes its spare from here once the defaults
 * are used up. Ids must differ, as lookups stop at the first match, but two entries may lead to
 * one screen, as `journal` and `session` do.
 */
const ordered: readonly DeskDestination[] = [
  featurePin('bank'),
  featurePin('finances'),
  featurePin('properties', 'Properties'),
  featurePin('downtime'),
  featurePin('financial'),
  featurePin('reports'),
  featurePin('review'),
  featurePin('journal'),
  featurePin('shops'),
  { id: 'character', label: 'Character Sheet', href: '/characters', icon: 'users' },
  { id: 'encounter', label: 'Resume encounter', href: '/encounters?resume=1', icon: 'swords' },
  { id: 'loot', label: 'Review loot', href: '/encounters?review=1', icon: 'gift' },
  { id: 'funds', label: 'Party funds', href: '/party?section=funds', icon: 'coins' },
  { id: 'market', label: 'Open shop', href: '/market', icon: 'store' },
  { id: 'session', label: 'Session notes', href: '/features/journal', icon: 'scroll' },
  { id: 'roll', label: 'Roll dice', href: '/characters#dice', icon: 'dice' },
  featurePin('quests'),
  featurePin('factions'),
  featurePin('npcs'),
  featurePin('trading'),
  featurePin('economy'),
  featurePin('time'),
  featurePin('music'),
  featurePin('visibility'),
  { id: 'party', label: 'Party sheets', href: '/party', icon: 'users' },
  { id: 'chat', label: 'Party chat', href: '/share?chat=1', icon: 'message' },
  { id: 'library', label: 'Library', href: '/library', icon: 'book' },
  { id: 'catalog', label: 'Catalog', href: '/catalog', icon: 'book' },
  { id: 'backup', label: 'Device backups', href: '/settings#backups', icon: 'save' },
]

/** Features without a place of their own above come last. */
const all = [
  ...ordered,
  ...featureIds.filter((feature) => !ordered.some(({ id }) => id === feature)).map((feature) => featurePin(feature)),
]

/** Open to players, but nothing that they need at hand. */
const notForPlayers = new Set(['funds', 'downtime', 'backup'])

/**
 * Access is judged by the original address, `/characters`; only after that does the player's
 * character sheet get another one.
 */
const destinations: Record<DeskRole, readonly DeskDestination[]> = {
  dm: all,
  player: all
    .filter(({ id, href }) => isOpenTo(href, false) && !notForPlayers.has(id))
    .map((destination) => (destination.id === 'character' ? { ...destination, href: '/?view=sheet' } : destination)),
}

/** The screens that somebody may pin to the Desk. */
export function deskDestinations(role: DeskRole = 'dm'): readonly DeskDestination[] {
  return destinations[role]
}
