import { useLocation } from '@tanstack/react-router'
import { useSeat } from '#ledger/use-ledger.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { pageTitle } from '#shell/links/page-title.ts'

/** Holds the place of a campaign's screen that is still to come. */
export function UnbuiltScreen() {
  const href = useLocation({ select: (location) => location.href })
  const dm = useSeat().role === 'dm'
  return (
    <AppShell>
      <FeatureHeader title={pageTitle(href, dm)} />
      <p className="content">This screen isn’t there yet.</p>
    </AppShell>
  )
}
