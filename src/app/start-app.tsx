import { RouterProvider } from '@tanstack/react-router'
import { flushSync } from 'react-dom'
import type { Root } from 'react-dom/client'
import { nativeApiOrigin } from '#platform/app-origins.ts'
import { describeSurroundings } from '#platform/error-log.ts'
import { ownerWidget, readInstallId } from '#platform/phone-bridge.ts'
import { installNativeFetch } from '#rooms/account-service/native-fetch.ts'
import { connectAccountService } from '#rooms/account-service/service-ports.ts'
import { askAccountEarly } from './access/ask-account.ts'
import { isOpenToAll, pageKindAt } from './page-kind.ts'
import { CampaignProviders } from './root-document.tsx'
import { createAppRouter } from './router.tsx'
import { surroundings } from './surroundings.ts'

describeSurroundings(surroundings)
connectAccountService({
  apiOrigin: nativeApiOrigin,
  readInstallId,
  disconnectOwnerWidget: async (expectedToken) => {
    await ownerWidget()?.disconnect({ expectedToken })
  },
})
installNativeFetch()

const isCampaignPage = !isOpenToAll(pageKindAt(window.location.pathname))
if (isCampaignPage) askAccountEarly()

const router = createAppRouter()
/** The screen of the address loads at once, but nothing of it runs yet. */
const loaded = Promise.all([router.load(), isCampaignPage && CampaignProviders.preload?.()])

/** Draws the screen of the address in place of what stands there. */
export async function showApp(root: Root): Promise<void> {
  await loaded
  // The router writes the page's title and the like from now on.
  const served = document.head.querySelectorAll('title, meta[name=description], meta[name=robots]')
  flushSync(() => root.render(<RouterProvider router={router} />))
  for (const tag of served) tag.remove()
}
