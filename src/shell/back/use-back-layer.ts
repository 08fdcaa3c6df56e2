import { useEffect, useEffectEvent } from 'react'
import { registerBackLayer } from './back-layers.ts'

/** For a part of a screen that another one has led to: Back leads there again before it leaves the screen. */
export function useBackLayer(isOpen: boolean, close: () => void): void {
  const goBack = useEffectEvent(close)
  useEffect(() => (isOpen ? registerBackLayer({ close: () => goBack() }) : undefined), [isOpen])
}
