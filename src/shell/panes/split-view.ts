import { createContext, useContext } from 'react'
import type { PaneSide } from './pane-side.ts'
import { defaultLayout, type SplitLayout } from './split-layout.ts'

/** Two screens beside each other, and what can be done with them. */
export interface SplitViewState {
  /** The window is wide enough. */
  available: boolean
  /** A second pane is shown. */
  open: boolean
  dm: boolean
  primaryHref: string
  secondaryHref: string | null
  layout: SplitLayout
  /** The left pane's part of the width at this moment; the layout has the one that is kept. */
  ratio: number
  setRatio: (ratio: number, commit: boolean) => void
  focused: PaneSide
  focus: (side: PaneSide) => void
  /** The pane that is shown alone for now. */
  fullWidth: PaneSide | null
  setFullWidth: (side: PaneSide | null) => void
  openBeside: (href: string) => Promise<void>
  setSplit: (on: boolean) => Promise<void>
  /** Closes a pane; the other one stays. */
  closePane: (side: PaneSide) => Promise<void>
  swap: () => Promise<void>
  canSwap: boolean
  navigatePane: (side: PaneSide, href: string) => void
  /** Holds the second pane's screen; the layout takes it in. */
  host: HTMLElement | null
}

const nothing = () => {}
const never = async () => {}

/** Pages outside the application have no second pane. */
const single: SplitViewState = {
  available: false,
  open: false,
  dm: false,
  primaryHref: '/',
  secondaryHref: null,
  layout: defaultLayout,
  ratio: defaultLayout.ratio,
  setRatio: nothing,
  focused: 'primary',
  focus: nothing,
  fullWidth: null,
  setFullWidth: nothing,
  openBeside: never,
  setSplit: never,
  closePane: never,
  swap: never,
  canSwap: false,
  navigatePane: nothing,
  host: null,
}

export const SplitViewContext = createContext(single)

export function useSplitView(): SplitViewState {
  return useContext(SplitViewContext)
}
