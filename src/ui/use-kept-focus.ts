import { useCallback, useEffect, useRef } from 'react'
import { focusFirst, partsAround } from './focus-around.ts'

/**
 * Browsers take the focus from a control that is disabled or goes: whoever uses the keyboard would begin at the top
 * again. Call what this gives before the work begins; the focus comes back after it, or goes to what is left around the
 * control if the work has removed that. Name the control if a dialog has the focus.
 */
export function useKeptFocus(isBusy: boolean): (control?: Element | null) => void {
  const focused = useRef<Element>(null)
  const around = useRef<readonly HTMLElement[]>([])
  useEffect(() => {
    const { current } = focused
    if (isBusy || document.activeElement !== document.body || !(current instanceof HTMLElement)) return
    focused.current = null
    focusFirst([current, ...around.current])
  }, [isBusy])
  return useCallback((control = document.activeElement) => {
    // The page itself has it when nobody pressed for the work: what they did press is on its way to `main`.
    focused.current = control === document.body ? null : control
    around.current = partsAround(control)
  }, [])
}
