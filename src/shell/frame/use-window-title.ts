import { useLocation } from '@tanstack/react-router'
import { useEffect } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { pageTitle } from '../links/page-title.ts'
import { useSplitView } from '../panes/split-view.ts'
import { paneScreenTitle } from '../panes/workspace-screens.ts'

/** Names the window after the screen that the user is in, so that several windows can be told apart. */
export function useWindowTitle(): void {
  const dm = useSeat().role === 'dm'
  const { open, focused, secondaryHref, primaryHref } = useSplitView()
  const href = useLocation({ select: (location) => location.href })
  const inFocus = focused === 'secondary' && secondaryHref ? secondaryHref : primaryHref
  const title = `${open ? paneScreenTitle(inFocus, dm) : pageTitle(href, dm)} · Coinreckoner`
  useEffect(() => {
    const before = document.title
    document.title = title
    return () => {
      // A page without this frame has named itself by now.
      if (document.title === title) document.title = before
    }
  }, [title])
}
