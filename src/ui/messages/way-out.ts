import { createContext } from 'react'

export interface WayOut {
  label: string
  href: string
  /** The part of that screen. */
  hash?: string
}

/** Where to do something about a refusal, if there is such a place: the application knows its screens. */
export const WayOutContext = createContext<(refusal: string) => WayOut | undefined>(() => undefined)
