import { useCanGoBack, useRouter } from '@tanstack/react-router'
import { useEffect, useEffectEvent } from 'react'
import { toast } from 'sonner'
import { appPlugin } from '#platform/phone-bridge.ts'
import { guardContextChange } from '../drafts/context-guard.ts'
import { backExitDecision } from './back-exit.ts'
import { closeTopmostLayer } from './close-topmost-layer.ts'

const exitPaths = new Set(['/welcome', '/downloads', '/account'])

/** The phone's Back button: closes what lies on top, goes back, and leaves the app at the second press. */
export function useBackButton(pathname: string): void {
  const { history } = useRouter()
  const canGoBack = useCanGoBack()
  const press = useEffectEvent((exit: () => void, lastPress: number | undefined): number | undefined => {
    if (closeTopmostLayer()) return lastPress
    let warnedAt = lastPress
    const goBack = () => {
      const now = Date.now()
      if (canGoBack) history.back()
      else if (backExitDecision({ campaignOpen: !exitPaths.has(pathname), lastPress }, now) === 'exit') exit()
      else {
        warnedAt = now
        toast('Press back again to exit', { id: 'back-exit', duration: 2000 })
      }
    }
    if (guardContextChange(goBack)) goBack()
    return warnedAt
  })
  useEffect(() => {
    const app = appPlugin()
    if (!app) return undefined
    let lastPress: number | undefined
    const listening = app.addListener('backButton', () => {
      lastPress = press(() => void app.exitApp(), lastPress)
    })
    return () => void listening.then((listener) => listener.remove())
  }, [])
}
