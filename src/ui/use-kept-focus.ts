import { useCallback, useEffect, useRef } from 'react'

/**
 * Browsers take the focus from a control that is disabled: whoever uses the keyboard would begin at the top again. Call
 * what this gives before the work begins; the focus comes back after it, or goes to the section around the
 * control if the work has removed that. Name the control if a dialog has the focus.
 */
export function useKeptFocus(isBusy: boolean): (control?: Element | null) => void {
  const focused = useRef<Element>(null)
  const around = useRef<HTMLElement>(null)
  useEffect(() => {
    const { current } = focused
    if (isBusy || document.activeElement !== document.body || !(current instanceof HTMLElement)) return
    focused.current = null
    const next = current.isConnected ? current : around.current
    if (next !== current) next?.setAttribute('tabindex', '-1')
    next?.focus({ preventScroll: true })
  }, [isBusy])
  return useCallback((control = document.activeElement) => {
    focused.current = control
    around.current = control?.closest('section') ?? null
  }, [])
}
