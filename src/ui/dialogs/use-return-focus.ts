import { useRef } from 'react'
import { focusedElement, returnFocus } from '#platform/dialogs.ts'

/** Gives the focus back after a dialog: to what a selector finds, or to what had it when the dialog opened. */
export function useReturnFocus(selector?: string) {
  const opener = useRef<HTMLElement>(null)
  return {
    remember: () => {
      opener.current = focusedElement()
    },
    giveBack: (event: Event) => {
      event.preventDefault()
      const target = selector === undefined ? opener.current : document.querySelector(selector)
      if (target instanceof HTMLElement && target.isConnected) returnFocus(target)
    },
  }
}
