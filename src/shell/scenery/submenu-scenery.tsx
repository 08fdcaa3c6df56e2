import { type ReactNode, useEffect, useState } from 'react'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { matchFantasyTheme } from '#platform/preferences/theme-presets.ts'
import { sceneForPath } from '../ambience/scenes.ts'
import { usePaneSide } from '../panes/pane-side.ts'
import { DrawingContext } from './scene-drawing.tsx'
import './scenery.css'

interface SubmenuSceneryProps {
  pathname: string
  children: ReactNode
}

/** The hub has a scene in some of its tabs only: a large one would push their row to and fro. */
const isAlwaysSmall = (pathname: string) => placeOfPath(pathname) === '/share'

/** Sets a screen in its scene: large where the user has never been, small from then on and beside another screen. */
export function SubmenuScenery({ pathname, children }: SubmenuSceneryProps) {
  const { prefs } = usePreferences()
  const hasScenery = prefs.fantasyBackgrounds && matchFantasyTheme(prefs) !== undefined
  const scene = hasScenery ? sceneForPath(pathname) : undefined
  const seen = useSeenBefore(scene && placeOfPath(pathname))
  const isBeside = usePaneSide() !== undefined
  return (
    <div
      className="submenu-workspace"
      data-submenu-scene={scene}
      data-banner={scene && (seen || isBeside || isAlwaysSmall(pathname) ? 'compact' : 'full')}
    >
      <DrawingContext value={hasScenery ? (scene ?? 'camp') : undefined}>{children}</DrawingContext>
    </div>
  )
}

const keptUnder = 'velto.banner.seen.v1:'

/** All shops count as one place, and so do all books. */
function placeOfPath(path: string): string {
  if (path.startsWith('/shop/')) return '/shop'
  if (path.startsWith('/book/')) return '/book'
  return path.replace(/\/+$/, '') || '/'
}

/**
 * Whether the scenery of a place was shown on this device before. The answer holds until the user goes elsewhere: what
 * they look at doesn't shrink under their hands.
 */
function useSeenBefore(place: string | undefined): boolean {
  const [visit, setVisit] = useState({ place: '', seen: false })
  if (place !== undefined && visit.place !== place) {
    setVisit({ place, seen: readValue(anybodysKey(keptUnder + place)) === '1' })
  }
  useEffect(() => {
    if (place !== undefined) keepValue(anybodysKey(keptUnder + place), '1')
  }, [place])
  return visit.seen
}
