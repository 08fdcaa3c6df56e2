import { createContext, useContext } from 'react'

/** `primary` is the left pane, which the page's address names. */
export type PaneSide = 'primary' | 'secondary'

export const PaneSideContext = createContext<PaneSide | undefined>(undefined)

/** The pane that shows this screen; undefined while it has the window to itself. */
export function usePaneSide(): PaneSide | undefined {
  return useContext(PaneSideContext)
}
