import { useRouter } from '@tanstack/react-router'
import { useEffect, useEffectEvent, useRef } from 'react'
import { toast } from '#platform/toasts.ts'
import { type AppPlugin, appPlugin } from '#platform/phone-bridge.ts'
import { guardContextChange } from '../drafts/context-guard.ts'
import { closeTopmostLayer } from './close-topmost-layer.ts'

const exitPaths = new Set(['/welcome', '/downloads', '/account'])

/** The phone's Back button: closes what lies on top, goes back, and leaves the app at the second press. */
export function useBackButton(pathname: string): void {
  const { history } = useRouter()
  const lastPress = useRef<number>(undefined)
  const press = useEffectEvent((app: AppPlugin, canGoBack: boolean) => {
    if (closeTopmostLayer()) return
    // On the way to another screen, the router asks about drafts.
    if (canGoBack) return history.back()
    const exit = () => void app.exitApp()
    // Who gives up a draft in order to leave needs no second press.
    if (!guardContextChange(exit)) return
    const now = performance.now()
    const campaignOpen = !exitPaths.has(pathname)
    if (backExitDecision({ campaignOpen, lastPress: lastPress.current }, now) === 'exit') return exit()
    lastPress.current = now
    toast('Press back again to exit', { id: 'back-exit', duration: 2000 })
  })
  useEffect(() => {
    const app = appPlugin()
    if (!app) return undefined
    const listening = app.addListener('backButton', ({ canGoBack }) => press(app, canGoBack))
    return () => void listening.then((listener) => listener.remove())
  }, [])
}

interface ExitState {
  /** A campaign is on the screen, which nobody should leave by accident. */
  campaignOpen: boolean
  /** When a press was last answered with a warning. */
  lastPress?: number | undefined
}

const secondPress = 2000

function backExitDecision({ campaignOpen, lastPress }: ExitState, now: number): 'exit' | 'warn' {
  const isSecond = lastPress !== undefined && now - lastPress <= secondPress
  return !campaignOpen || isSecond ? 'exit' : 'warn'
}
