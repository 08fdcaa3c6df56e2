import { useRef } from 'react'

/** Gives the focus back after a dialog: to what a selector finds, or to what had it when the dialog opened. */
export function useReturnFocus(selector?: string) {
  const opener = useRef<Element | null>(null)
  return {
    remember: () => {
      opener.current = document.activeElement
    },
    giveBack: (event: Event) => {
      event.preventDefault()
      const target = selector === undefined ? opener.current : document.querySelector(selector)
      if (target instanceof HTMLElement && target.isConnected) target.focus()
    },
  }
}
