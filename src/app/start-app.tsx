import { RouterProvider } from '@tanstack/react-router'
import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { appVersion } from '#contract/app-version.ts'
import { nativeApiOrigin } from '#platform/app-origins.ts'
import { parseValue, readValue } from '#platform/device-values.ts'
import { describeSurroundings } from '#platform/error-log.ts'
import { closeNotices } from '#platform/notices.ts'
import { disconnectOwnerWidget, isPhoneApp, readInstallId } from '#platform/phone-bridge.ts'
import { tellWhatWasLeft } from '#platform/tell-after-load.ts'
import { keepRewrittenTexts } from '#platform/keep-rewritten.ts'
import { joinPrintedLines } from '#platform/printed-lines.ts'
import { tellCutText } from '#platform/tell-cut-text.ts'
import { installNativeFetch } from '#rooms/account-service/native-fetch.ts'
import { connectAccountService } from '#rooms/account-service/service-ports.ts'
import { closeOnBack } from '#shell/back/close-on-back.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { restoreLostTexts } from '#storage/device/kept-twice.ts'
import { seatKey } from '#storage/device/seat.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { askAccountEarly } from './access/ask-account.ts'
import { isOpenToAll, pageKindAt } from './page-kind.ts'
import { CampaignProviders } from './root-document.tsx'
import { returnToPlace } from './return-to-place.ts'
import { createAppRouter } from './router.tsx'

declare global {
  interface Window {
    /** A button that was pressed before this was there to answer (`index.html`). */
    pressedEarly?: HTMLElement | null
  }
}

describeSurroundings(surroundings)
connectAccountService({
  apiOrigin: nativeApiOrigin,
  readInstallId,
  disconnectOwnerWidget,
})
installNativeFetch()
keepRewrittenTexts()
tellCutText()
joinPrintedLines()
tellWhatWasLeft()

const isCampaignPage = !isOpenToAll(pageKindAt(window.location.pathname))
if (isCampaignPage) askAccountEarly()
const restored = restoreLostTexts().then((isAny) => {
  // Somebody may have signed in, or handed the device over, just before the browser died.
  if (isAny && isCampaignPage) askAccountEarly()
})

// The phone's app hears of its own Back button.
if (!isPhoneApp()) closeOnBack(() => router.history.location)
const router = createAppRouter()
returnToPlace(router)
// A notice that was pressed leads on in the page that is open.
navigator.serviceWorker?.addEventListener('message', ({ data }) => navigateTo(router, data.open))
// Whoever comes back to the page needs none.
document.addEventListener('visibilitychange', () => void closeNotices())
/**
 * The screen of the address loads at once, but nothing of it runs yet. The website looks for the open campaign, too, and
 * what it keeps would pass for newer than all that was lost.
 */
const loaded = Promise.all([router.load(), isCampaignPage && CampaignProviders.preload?.(), restored])

/** Draws the screen of the address in place of what stands there, or takes over what the server drew. */
export async function showApp(draw: (page: ReactNode) => void, isDrawn: boolean): Promise<void> {
  await loaded
  // Then it puts the same around its screens as on the server.
  if (isDrawn) router.ssr = { manifest: undefined }
  // The router writes the page's title and the like from now on.
  const served = isDrawn ? [] : document.head.querySelectorAll('title, meta[name=description], meta[name=robots]')
  flushSync(() => draw(<RouterProvider router={router} />))
  for (const tag of served) tag.remove()
  // From here on, its fonts may load.
  delete document.documentElement.dataset.drawn
  if (isDrawn) awaitCaps()
  window.pressedEarly?.click()
}

/** Only their own font draws small letters as small capitals: until it is there, capitals of another one stand in. */
function awaitCaps(): void {
  const page = document.documentElement
  page.dataset.awaitsCaps = ''
  document.fonts.load('700 1em "Cormorant SC"').then(
    () => delete page.dataset.awaitsCaps,
    () => {},
  )
}

/** What this window was doing when an error came up. */
function surroundings(): { version: string; mode: string; role: string } {
  const { joined, live } = roomLink()
  const sharedMode = live ? 'Live Mode' : 'Turn-based Mode'
  // As the device keeps it: the seat's own store may be what failed.
  const seat = parseValue(readValue(seatKey(getActiveCampaignId())))
  return { version: appVersion, mode: joined ? sharedMode : 'Local Mode', role: roleOf(seat) }
}

function roleOf(seat: unknown): string {
  if (typeof seat !== 'object' || seat === null) return ''
  return 'role' in seat && seat.role === 'player' ? 'player' : 'dungeon master'
}
