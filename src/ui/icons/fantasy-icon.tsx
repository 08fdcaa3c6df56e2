import { useEffect, useSyncExternalStore } from 'react'
import { Emblem } from './emblem.tsx'
import { getIconLookup, loadIconLookup, subscribeIconLookup } from './icon-lookup.ts'
import type { NavigationIcon } from './navigation-icons.ts'
import { type IconEntry, resolveFantasyIcon } from './resolve-fantasy-icon.ts'

interface FantasyIconProps {
  entry?: IconEntry
  /** One of the application's own places, in place of an entry. */
  ui?: NavigationIcon
  categoryOnly?: boolean
  className?: string
  size?: number
}

/** The emblem of a thing, a creature or a place. */
export function FantasyIcon({ entry, ui, categoryOnly = false, className, size = 32 }: FantasyIconProps) {
  const lookup = useSyncExternalStore(subscribeIconLookup, getIconLookup, () => null)
  const usesLookup = ui === undefined && !categoryOnly
  useEffect(() => {
    if (usesLookup) loadIconLookup()
  }, [usesLookup])
  const { icon, color } = resolveFantasyIcon(entry, { ui, categoryOnly, lookup })
  return <Emblem icon={icon} color={color} size={size} className={className} />
}
