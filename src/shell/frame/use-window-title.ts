import { useLocation } from '@tanstack/react-router'
import { useEffect } from 'react'
import { useCampaignName } from '#ledger/use-campaign-name.ts'
import { useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { campaignWindowTitle } from '#rooms/campaign-names.ts'
import { pageTitle } from '../links/page-title.ts'
import { useSplitView } from '../panes/split-view.ts'
import { paneScreenTitle } from '../panes/workspace-screens.ts'

/** Names the window after the screen that the user is in, so that several windows can be told apart. */
export function useWindowTitle(): void {
  const { role, purseIds } = useSeat()
  const dm = role === 'dm'
  const { joined } = useRoomLink()
  const campaign = useCampaignName()
  const character = useLedgerValue(
    ({ purses }) => purses.find(({ id, kind }) => kind === 'character' && purseIds.includes(id))?.name,
  )
  const { open, focused, secondaryHref, primaryHref } = useSplitView()
  const href = useLocation({ select: (location) => location.href })
  const inFocus = focused === 'secondary' && secondaryHref ? secondaryHref : primaryHref
  const screen = open ? paneScreenTitle(inFocus, dm) : pageTitle(href, dm)
  // Who plays in several campaigns tells their windows apart, too.
  const room = joined && !dm ? campaignWindowTitle(campaign, character) : undefined
  const title = room && screen === 'Home' ? room : `${screen} · ${room ?? 'Coinreckoner'}`
  useEffect(() => {
    const before = document.title
    document.title = title
    return () => {
      // A page without this frame has named itself by now.
      if (document.title === title) document.title = before
    }
  }, [title])
}
