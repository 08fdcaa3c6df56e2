/*
 * Renders nothing: it asks the phone's widget for an open request at mounting, at each return to
 * the app and on a window event. A request leads through the draft question to the account page,
 * and then two window events tell the monitor.
 */
import { useRouter } from '@tanstack/react-router'
import { useEffect } from 'react'
import { ownerWidget } from '#platform/phone-bridge.ts'
import { confirmContextChange } from '#shell/drafts/context-guard.ts'
import { announceDestination } from './monitor-link.tsx'
import { onAppResume } from './owner-widget.ts'

/** Opens the monitor when the owner pressed the widget on the phone's home screen. */
export function OwnerWidgetOpenListener() {
  const router = useRouter()
  useEffect(() => {
    let isMounted = true
    async function follow() {
      const { open, destination } = (await ownerWidget()?.consumeOpenRequest()) ?? {}
      // The mount is checked after the first wait, so that a removed listener doesn't ask about
      // drafts.
      if (!open || !isMounted || !(await confirmContextChange())) return
      await router.navigate({
        to: '/account',
        hash: destination || 'home-screen-widget',
        // That was asked already.
        ignoreBlocker: true,
      })
      // Comes after the navigation, so listeners find the new address in place.
      announceDestination()
      window.dispatchEvent(new Event('coinreckon-monitor-sign-in'))
    }
    // The app's next return tries again.
    const check = () => void follow().catch(() => {})
    check()
    const stopListening = onAppResume(check)
    window.addEventListener('coinreckon-open-owner-widget', check)
    return () => {
      isMounted = false
      stopListening()
      window.removeEventListener('coinreckon-open-owner-widget', check)
    }
  }, [router])
  return null
}
