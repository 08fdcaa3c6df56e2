import { type RefObject, useEffect, useRef } from 'react'

/** A page that has just loaded begins at its top. */
let isFirstScreen = true

/**
 * The link that led here is gone together with its frame, and with it the place of whoever goes by keyboard or by ear:
 * they go on at the new screen.
 */
export function useArrivalFocus(): RefObject<HTMLElement | null> {
  const screen = useRef<HTMLElement>(null)
  useEffect(() => {
    if (!isFirstScreen && document.activeElement === document.body) screen.current?.focus({ preventScroll: true })
    isFirstScreen = false
  }, [])
  return screen
}
