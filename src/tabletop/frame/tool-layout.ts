import { useCallback, useContext, useSyncExternalStore } from 'react'
import { usePaneSide } from '#shell/panes/pane-side.ts'
import { ScrollBoxContext } from '#ui/lists/scroll-box.ts'

type MapToolLayout = 'desktop' | 'short' | 'phone' | 'landscape'

/** No phone is wider while it stands upright. */
const widestUpright = 480

/** How the tools stand around a map in a room of this size. */
export function mapToolLayout(width: number, height: number): MapToolLayout {
  // Where the keyboard makes the window lower, an upright phone only looks as if it lay on its side.
  if (height <= 550 && width > Math.max(height, widestUpright)) return 'landscape'
  // Beside the tools and a panel, an upright tablet would have hardly any map left.
  if (width <= 650 || (width <= 900 && height > width)) return 'phone'
  return height < 720 ? 'short' : 'desktop'
}

/** The pane that the workspace fills; null while it has the window. */
export function useOwnPane(): HTMLElement | null {
  const scrollBox = useContext(ScrollBoxContext)
  return usePaneSide() ? scrollBox : null
}

export function useMapToolLayout(): MapToolLayout {
  const pane = useOwnPane()
  const subscribe = useCallback((listener: () => void) => followRoom(pane, listener), [pane])
  return useSyncExternalStore(subscribe, () =>
    pane ? mapToolLayout(pane.clientWidth, pane.clientHeight) : mapToolLayout(window.innerWidth, window.innerHeight),
  )
}

/** Whether two fingers have enlarged the whole page, beside the map. */
export const isPageEnlarged = () => (window.visualViewport?.scale ?? 1) > 1.01

/** Tells whenever the pane, the window, or what a keyboard leaves of it has another size. */
export function followRoom(pane: HTMLElement | null, listener: () => void): () => void {
  const observer = pane && new ResizeObserver(listener)
  if (pane) observer?.observe(pane)
  window.addEventListener('resize', listener)
  window.visualViewport?.addEventListener('resize', listener)
  return () => {
    observer?.disconnect()
    window.removeEventListener('resize', listener)
    window.visualViewport?.removeEventListener('resize', listener)
  }
}
