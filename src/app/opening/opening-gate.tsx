import { type ReactNode, useEffect, useSyncExternalStore } from 'react'
import { isOpeningPassed, passOpening, subscribeOpening } from './opening-passed.ts'
import { OpeningScreen } from './opening-screen.tsx'

interface OpeningGateProps {
  children: ReactNode
  /** This page needs no opening. */
  bypass?: boolean
  /** This page counts as the opening for the pages after it. */
  settle?: boolean
}

/** Holds the application back until somebody taps, once in a page load. */
export function OpeningGate({ children, bypass = false, settle = false }: OpeningGateProps) {
  const isPassed = useSyncExternalStore(subscribeOpening, isOpeningPassed, () => false)
  useEffect(() => {
    if (settle) passOpening()
  }, [settle])
  return bypass || isPassed ? children : <OpeningScreen onContinue={passOpening} />
}
