import { useState } from 'react'

const closed = { menuOpen: false, searchOpen: false, query: '' }

export interface TitleBarControl {
  menuOpen: boolean
  searchOpen: boolean
  query: string
  toggleMenu: () => void
  openSearch: () => void
  /** Leaves the field; the query waits there. */
  leaveSearch: () => void
  setQuery: (query: string) => void
  /** Closes menu and search, and says whether there was anything to close. */
  closeMenus: () => boolean
}

/** What is open in the title bar of a map. Another map closes it. */
export function useTitleBar(mapId: string | undefined): TitleBarControl {
  const [state, setState] = useState({ ...closed, mapId })
  if (state.mapId !== mapId) setState({ ...closed, mapId })
  const change = (part: Partial<typeof closed>) => setState((last) => ({ ...last, ...part }))
  const { menuOpen, searchOpen, query } = state
  return {
    menuOpen,
    searchOpen,
    query,
    toggleMenu: () => change({ ...closed, menuOpen: !menuOpen }),
    openSearch: () => change({ menuOpen: false, searchOpen: true }),
    leaveSearch: () => change({ searchOpen: false }),
    setQuery: (next) => change({ query: next, searchOpen: true }),
    closeMenus: () => {
      change(closed)
      return menuOpen || searchOpen
    },
  }
}
