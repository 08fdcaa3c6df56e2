import { type AnyRouter, type HistoryState, useRouter } from '@tanstack/react-router'
import { createContext, useContext } from 'react'
import { navigateTo } from '../links/navigate-to.ts'
import { paneKey } from './pane-paths.ts'
import { type PaneSide, usePaneSide } from './pane-side.ts'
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
  navigatePane: (side: PaneSide, href: string, state?: HistoryState) => void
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

/** Leads on from a screen: in the other pane if what it leads to stands there already. */
export function useLeadOn(): (href: string, state?: HistoryState) => void {
  const router: AnyRouter = useRouter()
  const { open, fullWidth, primaryHref, secondaryHref, navigatePane } = useSplitView()
  const other = usePaneSide() === 'secondary' ? 'primary' : 'secondary'
  const there = open && !fullWidth && (other === 'primary' ? primaryHref : secondaryHref)
  return (href, state = {}) => {
    if (there && paneKey(there) === paneKey(href)) navigatePane(other, href, state)
    else navigateTo(router, href, { state })
  }
}
