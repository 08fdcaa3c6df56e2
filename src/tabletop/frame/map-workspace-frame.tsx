import { type ReactNode, useCallback, useState } from 'react'
import { PortalContainerContext } from '#ui/dialogs/portal-container.ts'
import '#maps/connections/connections.css'
import './map-frame.css'
import './map-panels.css'
import './map-rails.css'
import { followRoom, isPageEnlarged, useMapToolLayout, useOwnPane } from './tool-layout.ts'
import { useNamesShown } from './tool-names.ts'

interface MapWorkspaceFrameProps {
  title: string
  /** The title bar. */
  head: ReactNode
  /** The rails: the DM's at the left, everybody's at the right. */
  setup?: ReactNode
  play?: ReactNode
  /** Only the map is left, with the way back. */
  interfaceHidden?: boolean
  /** The map, and what lies on it. */
  children: ReactNode
}

/** The map lies on the board, and the tools stand beside it. It takes the place of the application's own frame. */
export function MapWorkspaceFrame(props: MapWorkspaceFrameProps) {
  const { title, head, setup, play, interfaceHidden = false, children } = props
  const [frame, setFrame] = useState<HTMLElement | null>(null)
  const layout = useMapToolLayout()
  const namesShown = useNamesShown()
  const pane = useOwnPane()
  const takeIn = useCallback(
    (element: HTMLElement | null) => {
      setFrame(element)
      return element ? tellUsableHeight(element, pane) : undefined
    },
    [pane],
  )
  return (
    <section
      ref={takeIn}
      className="map-frame"
      aria-label="Map workspace"
      data-layout={layout}
      data-tool-names={namesShown || undefined}
      data-interface-hidden={interfaceHidden || undefined}
    >
      <PortalContainerContext value={frame}>
        <h1 className="read-aloud">{title}</h1>
        {head}
        {play}
        {setup}
        <div className="map-chart">{children}</div>
      </PortalContainerContext>
    </section>
  )
}

/** An open keyboard covers at least this much. */
const keyboardHeight = 120

/** Tells the styles how much can be seen: a keyboard covers the page or, on some phones, makes the window lower. */
function tellUsableHeight(frame: HTMLElement, pane: HTMLElement | null): () => void {
  let whole = { width: 0, height: 0 }
  const measure = () => {
    const { innerWidth: width, innerHeight } = window
    const { height, scale } = window.visualViewport ?? { height: innerHeight, scale: 1 }
    whole = { width, height: width === whole.width ? Math.max(whole.height, innerHeight) : innerHeight }
    frame.style.setProperty('--map-usable-height', `${pane?.clientHeight ?? height}px`)
    // Somebody who enlarges the page sees less of it, too.
    frame.dataset['keyboardOpen'] = String(whole.height - height * scale > keyboardHeight)
    frame.dataset['enlarged'] = String(isPageEnlarged())
  }
  measure()
  return followRoom(pane, measure)
}
