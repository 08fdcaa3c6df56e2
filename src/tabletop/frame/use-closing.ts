import { type RefObject, useEffect, useEffectEvent, useLayoutEffect } from 'react'

/** What the menu itself has opened, such as the choice of campaigns. */
const ownDialogs = '[role="dialog"]:not([aria-modal="false"]), [role="alertdialog"], .modal-overlay'

/** A press beside a menu and its `opener` closes it. Whoever was in it goes on at that button. */
export function useClosing(menu: RefObject<HTMLElement | null>, opener: string, close: () => void): void {
  const pressed = useEffectEvent(({ target }: PointerEvent) => {
    const isOwn =
      target instanceof Element && (menu.current?.contains(target) || target.closest(`${opener}, ${ownDialogs}`))
    if (!isOwn) close()
  })
  useEffect(() => {
    const listen = (event: PointerEvent) => pressed(event)
    document.addEventListener('pointerdown', listen, true)
    return () => document.removeEventListener('pointerdown', listen, true)
  }, [])
  useLayoutEffect(() => {
    const { current } = menu
    return () => {
      if (!current?.contains(document.activeElement)) return
      current.parentElement?.querySelector<HTMLElement>(opener)?.focus({ preventScroll: true })
    }
  }, [menu, opener])
}
