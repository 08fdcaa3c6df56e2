import { createContext } from 'react'

/** What scrolls the screen around here; null while it is the page itself. */
export const ScrollBoxContext = createContext<HTMLElement | null>(null)
