import { HeadContent, lazyRouteComponent, Outlet, useLocation } from '@tanstack/react-router'
import { Suspense, useEffect, useSyncExternalStore } from 'react'
import { getDialog, subscribeDialog } from '#platform/dialogs.ts'
import { hasOwnerWidget } from '#platform/phone-bridge.ts'
import { lazyPart, Nothing } from '#ui/lazy-part.tsx'
import { CampaignAccessGate } from './access/campaign-access-gate.tsx'
import { PreviewBridgeMount } from './hosting/preview-bridge-mount.tsx'
import { OpeningGate } from './opening/opening-gate.tsx'
import { isOpenToAll, pageKindAt } from './page-kind.ts'
import { RouteLoadingScreen } from './route-loading-screen.tsx'
import { useActivityPing } from './use-activity-ping.ts'

/** A visit to the website alone loads nothing that reads campaigns. */
export const CampaignProviders = lazyRouteComponent(() => import('./campaign-providers.tsx'), 'CampaignProviders')

const ThemedPromptHost = lazyPart(
  async () => (await import('#ui/dialogs/themed-prompt-host.tsx')).ThemedPromptHost,
  Nothing,
)

/** The widget on the site owner's phone leads into the application. Nothing else has it. */
const OwnerWidgetOpenListener = lazyPart(
  async () => (await import('#monitor/owner-widget-open-listener.tsx')).OwnerWidgetOpenListener,
  Nothing,
)

/** The whole page: what every screen has around it. */
export function RootDocument() {
  const kind = useLocation({ select: ({ pathname }) => pageKindAt(pathname) })
  const isApp = kind === 'campaign' || kind === 'account'
  useActivityPing(kind !== 'player-display')
  useEffect(() => {
    if (isApp) rememberApp()
  }, [isApp])
  return (
    <>
      <HeadContent />
      <PreviewBridgeMount />
      <Questions />
      {hasOwnerWidget() && <OwnerWidgetOpenListener />}
      {kind === 'player-display' ? (
        <Outlet />
      ) : (
        <OpeningGate bypass={isOpenToAll(kind) || kind === 'account'} settle={kind === 'account'}>
          <CampaignAccessGate publicPage={<Outlet />}>
            <Suspense fallback={<RouteLoadingScreen />}>
              <CampaignProviders>
                <Outlet />
              </CampaignProviders>
            </Suspense>
          </CampaignAccessGate>
        </OpeningGate>
      )}
    </>
  )
}

/** The first question loads what draws it. */
function Questions() {
  const isAsked = useSyncExternalStore(
    subscribeDialog,
    () => getDialog() !== null,
    () => false,
  )
  return isAsked && <ThemedPromptHost />
}

/** Tells the site's server that this browser uses the application, so that the plain address leads straight to it. */
function rememberApp(): void {
  const fourHundredDays = 34_560_000
  const secure = window.location.protocol === 'https:' ? '; Secure' : ''
  try {
    // oxlint-disable-next-line unicorn/no-document-cookie -- the cookie store isn't there on plain connections
    document.cookie = `coinreckon-app=1; Path=/; Max-Age=${fourHundredDays}; SameSite=Lax${secure}`
  } catch {
    // A frame without storage works all the same.
  }
}
