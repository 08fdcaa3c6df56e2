/*
 * Mounts the notifier as the root of an in-memory router, stores one list of quests after another
 * and reads the titles of the toasts each one raises. The steps build on each other: every list is
 * judged against the one before it, so their order matters.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render } from '@testing-library/react'
import { toast } from '#platform/toasts.ts'
import { expect, onTestFinished, test } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import { campaign, purse, quest } from '#model/testing/campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { QuestUpdateNotifier } from './quest-update-notifier.tsx'

test('a quest is told by its name, and several at once in one message', async () => {
  await emptyDevice()
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  onTestFinished(() => setSeat(defaultSeat))
  const keep = (quests: Record<string, number>) => {
    const known = Object.entries(quests).map(([id, updatedAt]) =>
      quest({ id, title: id, updatedAt, audience: { kind: 'party' } }),
    )
    return changeCampaign(() => campaign({ purses: [purse()], journal: { quests: { quests: known } } }))
  }
  await keep({ Rats: 1 })
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: QuestUpdateNotifier })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  const follow = async (quests: Record<string, number>) => {
    await keep(quests)
    await act(showNewest)
    const told = toast.getToasts().map((message) => 'title' in message && message.title)
    // Clears what was just read, so the next step sees only its own toasts.
    toast.dismiss()
    return told
  }
  expect(await follow({ Rats: 1 })).toEqual([])
  expect(await follow({ Rats: 2 })).toEqual(['Quest updated · Rats'])
  // Rats is unchanged and left out. Cats and Bats are both new, which gives the wording for new
  // quests.
  expect(await follow({ Rats: 2, Cats: 1, Bats: 1 })).toEqual(['2 new quests'])
  // Rats and Cats moved on, Owls is new and Bats stayed, which makes 3. One known quest among them
  // is enough for "updated".
  expect(await follow({ Rats: 3, Cats: 2, Bats: 1, Owls: 1 })).toEqual(['3 quests updated'])
})
