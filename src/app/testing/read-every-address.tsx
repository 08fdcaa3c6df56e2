import { RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, waitFor } from '@testing-library/react'
import { expect } from 'vitest'
import { isPublicPage } from '#contract/pages.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { featureRegistry } from '#shell/links/feature-registry.ts'
import { paletteEntries } from '#shell/palette/palette-entries.ts'
import { readAllArticles } from '#storage/db/library.ts'
import { defaultSeat } from '#storage/device/seat.ts'
import { passOpening } from '../opening/opening-passed.ts'
import { CampaignProviders } from '../root-document.tsx'
import { createAppRouter } from '../router.tsx'

const folded = 'main [role=tab], main [aria-expanded=false], main details:not([open]) > summary'

/** Shows the whole application on this device, at its first screen. */
export async function openApp() {
  passOpening()
  const router = createAppRouter()
  await Promise.all([router.load(), CampaignProviders.preload?.()])
  render(<RouterProvider router={router} />)
  return router
}

/** Goes to each address in it and unfolds what is folded there. */
export async function readEveryAddress(table: CampaignTable, read: (address: string) => void): Promise<void> {
  const router = await openApp()

  const records: Partial<Record<string, readonly string[]>> = {
    '/features/$feature': Object.keys(featureRegistry),
    '/shop/$shopId': table.shops.map(({ id }) => id),
    '/book/$bookId': ['tome'],
    '/read/$articleId': await readAllArticles(({ id }) => id),
    '/community/$handle': ['dana'],
  }
  /** A new kind of record has to join them. */
  const idsAt = (path: string) => records[path] ?? expect.fail(`Which records are there at ${path}?`)
  const addresses = new Set([
    ...Object.keys(router.routesByPath).flatMap((path) =>
      path.includes('$') ? idsAt(path).map((id) => path.replace(/\$.*/, id)) : [path],
    ),
    ...paletteEntries(table, defaultSeat).map(({ href }) => href),
    '/encounters?storage=personal',
  ])
  // The display at the table has a window of its own, and only what a DM's window sends there.
  addresses.delete('/player-display')

  /** Waits for all of the screen. */
  const readScreen = async (address: string) => {
    await waitFor(() => expect(document.body.textContent).not.toMatch(/(?:Loading|Checking)[^.]*…/))
    read(address)
  }
  for (const address of addresses) {
    await act(async () => {
      router.history.push(address)
      await router.load()
    })
    await readScreen(address)
    if (isPublicPage(router.state.location.pathname)) continue
    for (const press of document.querySelectorAll(folded)) {
      fireEvent.click(press)
      await readScreen(address)
    }
  }
}
