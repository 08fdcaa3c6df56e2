import { type CSSProperties, useEffect, useSyncExternalStore } from 'react'
import { clsx } from 'clsx'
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

/** The emblem of a thing, a creature or a place. Its name stands beside it, so it says nothing aloud. */
export function FantasyIcon({ entry, ui, categoryOnly = false, className, size = 32 }: FantasyIconProps) {
  const lookup = useSyncExternalStore(subscribeIconLookup, getIconLookup, () => null)
  const usesLookup = ui === undefined && !categoryOnly
  useEffect(() => {
    if (usesLookup) loadIconLookup()
  }, [usesLookup])
  const { icon, src, color } = resolveFantasyIcon(entry, { ui, categoryOnly, lookup })
  const style = { '--icon-color': color, '--icon-size': `${size}px` } as CSSProperties
  const mask = `url("${src}")`
  return (
    <span aria-hidden className={clsx('fantasy-icon', className)} data-icon={icon} style={style}>
      <span className="fantasy-icon-glyph" style={{ maskImage: mask, WebkitMaskImage: mask }} />
    </span>
  )
}
