import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen } from '@testing-library/react'
import { toast } from 'sonner'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { campaign, dm, player, position, purse } from '#model/testing/campaign.ts'
import { unchecked } from '#model/testing/unchecked.ts'
import { playerView } from '#model/view/player-view.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { NewsNotifier } from './news-notifier.tsx'
import { PlayerHome } from './player-home.tsx'

const asked = (status: 'pending' | 'approved', ids = ['ferry']) =>
  campaign({
    purses: [purse()],
    journal: { requests: ids.map((id) => ({ id, purseId: 'ana', note: 'The ferry', copper: 84, at: 1, status })) },
  })
const news = 'The DM approved your request: The ferry'

beforeEach(async () => {
  await emptyDevice()
  localStorage.clear()
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
})

/** Home in a window of its own. */
async function open(status: 'pending' | 'approved') {
  await changeCampaign(() => asked(status))
  const close = followCampaign()
  onTestFinished(close)
  const router = createRouter({
    routeTree: createRootRoute({ component: PlayerHome }),
    history: createMemoryHistory(),
  })
  const { container, unmount } = render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  await screen.findAllByText('Your character')
  return { text: () => container.textContent, close: () => act(() => (close(), unmount())) }
}

test('what was decided is told once, though the window that told it closes without a word', async () => {
  const first = await open('pending')
  first.close()
  const second = await open('approved')
  expect(second.text()).toContain(news)
  const third = await open('approved')
  expect(third.text()).not.toContain(news)
  expect(second.text()).toContain(news)
})

test('who is at Home for the first time hears of what happens there, and of nothing older', async () => {
  const { text } = await open('pending')
  await changeCampaign(() => asked('approved'))
  await act(showNewest)
  await screen.findByText(news)
  localStorage.clear()
  expect((await open('approved')).text()).not.toContain(news)
  expect(text()).toContain(news)
})

test('a player reads that the DM has sent the character away', async () => {
  await open('pending')
  const away = { kind: 'character-downtime-start', id: 'away', purseId: 'ana', before: position(), locationId: null }
  await changeCampaign((table) =>
    playerView(applyCommand(table, dm, unchecked({ ...away, name: 'Copying a book', days: 3 })), player('ana')),
  )
  await act(showNewest)
  await screen.findByText('On downtime, away from the party')
})

test('on other screens a decision is told once, though its record was out of sight meanwhile, and many in one', async () => {
  await changeCampaign(() => asked('pending'))
  onTestFinished(followCampaign())
  const history = createMemoryHistory({ initialEntries: ['/market'] })
  const router = createRouter({ routeTree: createRootRoute({ component: NewsNotifier }), history })
  render(<RouterProvider router={router as never} />)
  await act(showNewest)
  const follow = async (table: CampaignTable) => {
    await changeCampaign(() => table)
    await act(showNewest)
    const told = toast.getToasts().length
    toast.dismiss()
    return told
  }
  expect([await follow(asked('approved')), await follow(campaign()), await follow(asked('approved'))]).toEqual([
    1, 0, 0,
  ])
  expect(await follow(asked('approved', ['a', 'b', 'c', 'd', 'e']))).toBe(1)
})
