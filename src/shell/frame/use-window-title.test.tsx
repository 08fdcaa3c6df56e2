/*
 * Mounts the title hook in a real router with in-memory history and waits for the document title
 * that it sets. A row gives the path, the purses of the player's seat, the title to expect and,
 * where needed, a split view or a campaign name for the room. Seat and room state are set before
 * rendering, since the hook adds names just for somebody who has joined and isn't the DM.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, waitFor } from '@testing-library/react'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { selectAccountCampaign } from '#storage/device/campaign-registry.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { SplitViewContext, type SplitViewState } from '../panes/split-view.ts'
import { useWindowTitle } from './use-window-title.ts'

beforeEach(emptyDevice)

/**
 * The secondary pane has the focus, so its href names the screen: the title says Maps although the
 * path is the market's.
 */
const besideMaps = { open: true, primaryHref: '/market', secondaryHref: '/maps', focused: 'secondary' } as const

test.each<
  [path: string, purseIds: string[], split: Partial<SplitViewState> | undefined, title: string, campaignName?: string]
>([
  ['/maps', ['ysolde'], undefined, 'Maps · Ysolde · Crypt of Ash'],
  ['/', ['ysolde'], undefined, 'Ysolde · Crypt of Ash'],
  ['/market?beside=%2Fmaps', ['ysolde'], besideMaps, 'Maps · Ysolde · Crypt of Ash'],
  ['/maps', ['fund'], undefined, 'Maps · Crypt of Ash · Coinreckoner'],
  // Not after the campaign that its DM leads in another room.
  ['/', ['ysolde'], undefined, 'Ysolde · Shared campaign · AAAA', ''],
])('in a shared room, the window at %s of who plays %j is called after both', async (...row) => {
  const [path, purseIds, split, title, campaignName = 'Crypt of Ash'] = row
  // Gives the device a named campaign of its own, which none of the expected titles may contain.
  selectAccountCampaign('account-ines-BBBB', 'Saltmarsh', defaultSeat)
  await ensureDeviceCampaignReady()
  const purses = [purse({ id: 'fund', kind: 'party' }), purse({ id: 'ysolde', name: 'Ysolde' })]
  await changeCampaign(() => campaign({ purses }))
  // Both clean-ups undo state that lives outside the component and would otherwise reach the next
  // row.
  onTestFinished(followCampaign())
  onTestFinished(() => act(publishNoRoom))
  setSeat({ ...defaultSeat, role: 'player', purseIds })
  publishRoomState({ joined: true, role: 'player', code: 'AAAA', campaignName })

  const Titled = () => {
    useWindowTitle()
    return null
  }
  const component = () =>
    split ? (
      <SplitViewContext value={split as SplitViewState}>
        <Titled />
      </SplitViewContext>
    ) : (
      <Titled />
    )
  const history = createMemoryHistory({ initialEntries: [path] })
  const router = createRouter({ routeTree: createRootRoute({ component }), history })
  await router.load()
  render(<RouterProvider router={router as never} />)
  // The title is written in an effect and not in the markup, so the test looks at the document.
  await waitFor(() => expect(document.title).toBe(title))
})
