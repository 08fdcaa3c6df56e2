import { useRouter, useSearch } from '@tanstack/react-router'
import { useEffect, useState } from 'react'

const hubTabs = ['room', 'chat', 'rolls', 'notifications'] as const
type HubTab = (typeof hubTabs)[number]

/** The part of the hub that an address leads to. An invitation comes before all else. */
function tabAt({ join, chat, tab }: Record<string, string | undefined>): HubTab {
  if (join) return 'room'
  return chat === '1' ? 'chat' : (hubTabs.find((id) => id === tab) ?? 'room')
}

/** The tab that is open: the one that the last link led to, until the user chooses another. */
export function useHubTab(): [HubTab, (tab: HubTab) => void] {
  const router = useRouter()
  const search: Record<string, string | undefined> = useSearch({ strict: false })
  const { join, chat, tab } = search
  const address = JSON.stringify([join, chat, tab])
  const wanted = tabAt(search)
  const [followed, setFollowed] = useState({ address, current: wanted })
  if (followed.address !== address) setFollowed({ address, current: wanted })
  const choose = (current: HubTab) => setFollowed({ address, current })
  // A link to where the page is already changes no address, and is followed all the same.
  useEffect(
    () =>
      router.subscribe('onBeforeNavigate', ({ hrefChanged }) => {
        if (!hrefChanged) setFollowed({ address, current: wanted })
      }),
    [router, address, wanted],
  )
  return [followed.current, choose]
}
