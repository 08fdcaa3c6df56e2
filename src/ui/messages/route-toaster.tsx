import { useRouter } from '@tanstack/react-router'
import { Check, CircleAlert, Clock, LoaderCircle, X } from 'lucide-react'
import { type CSSProperties, useContext, useEffect, useRef } from 'react'
import { toast, type ToastT, Toaster, useSonner } from 'sonner'
import { painted } from '#platform/painted.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { handToasts } from '#platform/toasts.ts'
import { focusFirst, partsAround } from '../focus-around.ts'
import { WayOutContext } from './way-out.ts'

const icons = {
  success: <Check className="ico" aria-hidden />,
  info: <Clock className="ico" aria-hidden />,
  warning: <CircleAlert className="ico" aria-hidden />,
  error: <CircleAlert className="ico" aria-hidden />,
  loading: <LoaderCircle className="ico motion-safe:animate-spin" aria-hidden />,
  close: <X className="ico" aria-hidden />,
}

const dialogs = '[role="dialog"], [role="alertdialog"]'

/** How many messages are shown; older ones lie behind them, out of sight and reach. */
const mostShown = 3

/** Some stay until they are closed, on whatever screen: an answer that others wait for, or what came of it. */
const mayLeave = ({ type, duration }: Pick<ToastT, 'type' | 'duration'>) => type !== 'loading' && duration !== Infinity

/** Where short messages appear. They belong to the screen that sent them, and leave with it. */
export function RouteToaster() {
  const { appearance } = usePreferences().prefs
  const { history } = useRouter()
  useEffect(() => void painted().then(() => handToasts(toast)), [])
  useEffect(() => {
    let last = history.location
    return history.subscribe(({ location, action }) => {
      // A dialog that closes takes its name out of the address: what it achieved is still to be read.
      const isSamePlace = action.type === 'REPLACE' && location.pathname === last.pathname
      const isLeft = location.href !== last.href && !isSamePlace
      last = location
      if (isLeft) dismissMessages()
    })
  }, [history])
  // Every message that is still there is measured again with each new one: after twenty quick purchases that is felt.
  const { toasts } = useSonner()
  useEffect(() => {
    for (const message of toasts.slice(mostShown)) if (mayLeave(message)) toast.dismiss(message.id)
  }, [toasts])
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => closeLast(place.current), [])
  useEffect(() => keepFocus(place.current), [])
  const findWayOut = useContext(WayOutContext)
  useEffect(() => {
    for (const { id, type, title, action } of toasts) {
      const wayOut = type === 'error' && typeof title === 'string' && !action ? findWayOut(title) : undefined
      if (!wayOut) continue
      const { label, href, hash } = wayOut
      const address = hash ? `${href}#${hash}` : href
      toast.error(title, { id, duration: 10_000, action: { label, onClick: () => history.push(address) } })
    }
  }, [toasts, findWayOut, history])
  return (
    // A message that is left gives the focus back to where it came from. Pressed with a mouse, it must not take it
    // first: whoever went on to another field would be thrown back out of it.
    <div
      ref={place}
      role="presentation"
      className="contents"
      onMouseDown={(event) => event.preventDefault()}
      // A dialog that was asked for in the message keeps the focus: Tab would walk on behind it.
      onBlur={({ relatedTarget }) => {
        if (relatedTarget instanceof HTMLElement && relatedTarget.closest(dialogs)) relatedTarget.focus()
      }}
    >
      <Toaster
        className="notices"
        style={{ '--width': 'min(26rem, 50vw)' } as CSSProperties}
        dir="ltr"
        visibleToasts={mostShown}
        // Somebody else's act refuses one's own, and its news would lie over why.
        expand={toasts.findIndex(({ type }) => type === 'error') > 0}
        theme={appearance}
        position="top-center"
        closeButton
        duration={4000}
        icons={icons}
        toastOptions={{ unstyled: true, className: 'toast', closeButtonAriaLabel: 'Close message' }}
      />
    </div>
  )
}

function dismissMessages(): void {
  for (const message of toast.getToasts()) {
    if ('dismiss' in message || mayLeave(message)) toast.dismiss(message.id)
  }
}

/**
 * A message that leaves would take the focus of whoever is in it along: it stays until they leave it, as it does under a
 * mouse, and when it goes all the same, they go on where they were before.
 */
function keepFocus(place: HTMLElement | null): (() => void) | undefined {
  if (!place) return undefined
  let before: (HTMLElement | null)[] = []
  let isInside = false
  const move = ({ target }: FocusEvent) => {
    if (!(target instanceof HTMLElement)) return
    const wasInside = isInside
    isInside = place.contains(target)
    if (!isInside) before = [target, ...partsAround(target)]
    const list = place.querySelector('[data-sonner-toaster]')
    if (isInside !== wasInside)
      list?.dispatchEvent(new MouseEvent(isInside ? 'mousemove' : 'mouseout', { bubbles: true }))
  }
  const watch = new MutationObserver(() => {
    if (isInside && document.activeElement === document.body) focusFirst(before)
  })
  watch.observe(place, { childList: true, subtree: true })
  document.addEventListener('focusin', move)
  return () => {
    watch.disconnect()
    document.removeEventListener('focusin', move)
  }
}

/**
 * The library puts the button that closes a message before its text, and that is what a screen reader would say first.
 * React draws nothing before it, so it may stand elsewhere in the message.
 */
function closeLast(place: Element | null): (() => void) | undefined {
  if (!place) return undefined
  const watch = new MutationObserver(() => {
    for (const button of place.querySelectorAll('[data-close-button]:not(:last-child)'))
      button.parentElement?.append(button)
  })
  watch.observe(place, { childList: true, subtree: true })
  return () => watch.disconnect()
}
