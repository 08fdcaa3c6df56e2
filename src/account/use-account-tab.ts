import { useLocation, useRouter } from '@tanstack/react-router'
import { useCallback, useEffect, useRef, useState } from 'react'
import type { AccountRole } from '#contract/accounts/account-operations.ts'
import { goOnFrom } from '#ui/use-addressed.ts'
import { whileStill } from '#ui/while-still.ts'
import { type AccountTab, accountTabFromHash, accountTabs, accountTabsForRole, anchorInHash } from './account-tabs.ts'

const tabAnchors = new Set(Object.values(accountTabs).map(({ anchor }) => anchor))

/** The tab that shows, which stands in the page's address; links lead to places inside tabs as well. */
export function useAccountTab(role: AccountRole | undefined) {
  const router = useRouter()
  const hash = useLocation({ select: (location) => location.hash })
  const [chosen, setChosen] = useState<AccountTab>()
  const sought = useRef<string>(undefined)

  /** Brings the place into view to which an address led, as soon as its tab has it. */
  const showPlace = useCallback(() => {
    const place = sought.current && document.getElementById(sought.current)
    if (!place) return
    sought.current = undefined
    holdInView(place)
  }, [])

  useEffect(() => {
    if (!role) return undefined
    let frame = 0
    const follow = () => {
      const { hash: current } = router.latestLocation
      const tab = accountTabFromHash(current, role)
      if (!tab) return
      setChosen(tab)
      const anchor = anchorInHash(current)
      sought.current = anchor !== undefined && tabAnchors.has(anchor) ? undefined : anchor
      frame = requestAnimationFrame(showPlace)
    }
    follow()
    window.addEventListener('coinreckon-monitor-destination', follow)
    return () => {
      cancelAnimationFrame(frame)
      window.removeEventListener('coinreckon-monitor-destination', follow)
    }
  }, [role, hash, router, showPlace])

  const selectTab = useCallback(
    (tab: AccountTab) => {
      setChosen(tab)
      void router.navigate({
        to: '.',
        search: true,
        hash: accountTabs[tab].anchor,
        replace: true,
        resetScroll: false,
        hashScrollIntoView: false,
      })
    },
    [router],
  )

  const visible = [chosen, role && accountTabFromHash(hash, role)].find(
    (tab) => tab && accountTabsForRole(role).includes(tab),
  )
  return { tab: visible ?? ('campaigns' as const), selectTab, showPlace }
}

/** What stands above a place may still be loading, and would push it away: it is held until somebody moves. */
function holdInView(place: HTMLElement): void {
  goOnFrom(place.id)
  const { stop } = whileStill(() => place.scrollIntoView({ block: 'start' }))
  setTimeout(stop, 3000)
}
