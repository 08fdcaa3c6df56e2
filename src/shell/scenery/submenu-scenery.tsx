import type { ReactNode } from 'react'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { matchFantasyTheme } from '#platform/preferences/theme-presets.ts'
import { sceneForPath } from '../ambience/scenes.ts'
import { usePaneSide } from '../panes/pane-side.ts'
import { placeOfPath, useSeenBefore } from './first-visit.ts'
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
