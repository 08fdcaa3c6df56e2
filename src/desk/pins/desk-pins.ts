import { refuse } from '#model/base/refusal.ts'
import { cutText } from '#model/base/text.ts'
import { featureRegistry, isFeatureId } from '#shell/links/feature-registry.ts'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import { type DeskDestination, deskDestinations, type DeskRole, type PinIcon, pinIcons } from './desk-destinations.ts'

export interface DeskPin {
  destination: string
  label: string
  icon: PinIcon
}

const defaults: Record<DeskRole, readonly string[]> = {
  dm: ['encounter', 'loot', 'funds', 'market', 'session', 'roll'],
  player: ['character', 'bank', 'finances', 'properties', 'journal', 'chat'],
}

export const longestPinLabel = 32

export function pinOf({ id, label, icon }: DeskDestination): DeskPin {
  return { destination: id, label, icon }
}

/** Six valid pins, whatever was stored: what can't be kept becomes the default pin of its place. */
export function normalizeDeskPins(stored: unknown, role: DeskRole): DeskPin[] {
  const entries: readonly unknown[] = Array.isArray(stored) ? stored : []
  const own = defaults[role].flatMap((id) => deskDestinations(role).filter((destination) => destination.id === id))
  return own.map((destination, place) => readPin(entries[place], role) ?? pinOf(destination))
}

/** A stored pin with whatever it lacks; nothing for a destination that the role may not pin. */
export function readPin(stored: unknown, role: DeskRole): DeskPin | undefined {
  const { destination: id, label, icon } = (stored ?? {}) as Partial<Record<keyof DeskPin, unknown>>
  const destination = deskDestinations(role).find((known) => known.id === id)
  if (!destination) return undefined
  return {
    destination: destination.id,
    label: (typeof label === 'string' && cutText(label.trim(), longestPinLabel)) || destination.label,
    icon: pinIcons.find((known) => known === icon) ?? destination.icon,
  }
}

/** A pin that nobody gave another icon looks like its screen does elsewhere: many share the few icons to choose from. */
export function pinEmblem({ destination: id, icon }: DeskPin): NavigationIcon {
  const isOwn = deskDestinations().some((known) => known.id === id && known.icon === icon)
  return isOwn && isFeatureId(id) ? featureRegistry[id].emblem : icon
}

/** Puts a destination in front of the others; the last pin makes room. */
export function pinDestination(pins: readonly DeskPin[], id: string, role: DeskRole): readonly DeskPin[] {
  const destination = deskDestinations(role).find((known) => known.id === id)
  if (!destination) refuse('This screen cannot be pinned.')
  return isPinned(pins, id) ? pins : normalizeDeskPins([pinOf(destination), ...pins], role)
}

/** Takes a destination off; the first one that wasn't pinned stands in for it. */
export function unpinDestination(pins: readonly DeskPin[], id: string, role: DeskRole): readonly DeskPin[] {
  if (!isPinned(pins, id)) return pins
  const spare = [...normalizeDeskPins([], role), ...deskDestinations(role).map(pinOf)].filter(
    ({ destination }) => !isPinned(pins, destination),
  )
  return normalizeDeskPins([...pins.filter(({ destination }) => destination !== id), ...spare], role)
}

export function isPinned(pins: readonly DeskPin[], id: string): boolean {
  return pins.some(({ destination }) => destination === id)
}
