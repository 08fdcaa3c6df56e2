import { useLocation } from '@tanstack/react-router'
import { useEffect } from 'react'

/**
 * Closes what the frame shows over a screen once another one comes: the browser's Back button would otherwise change
 * the screen unseen. `close` stays the same function.
 */
export function useEndOfScreen(close: () => void): void {
  const screen = useLocation({ select: ({ pathname }) => pathname })
  useEffect(() => close, [screen, close])
}
