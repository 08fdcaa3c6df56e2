import { useCallback, useEffect, useRef } from 'react'

/**
 * Browsers take the focus from a control that is disabled: whoever uses the keyboard would begin at the top again. Call
 * what this gives before the work begins; the focus comes back after it. Name the control if a dialog has the focus.
 */
export function useKeptFocus(isBusy: boolean): (control?: Element | null) => void {
  const focused = useRef<Element>(null)
  useEffect(() => {
    const { current } = focused
    if (isBusy || document.activeElement !== document.body || !(current instanceof HTMLElement)) return
    focused.current = null
    current.focus({ preventScroll: true })
  }, [isBusy])
  return useCallback((control = document.activeElement) => {
    focused.current = control
  }, [])
}
