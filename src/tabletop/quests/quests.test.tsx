/*
 * Renders the quest marks and the quest panel side by side, without a map, over a campaign that is
 * really written to the device's storage. Both get the same `useQuestsOnMap` result, so a press on
 * a mark has to show up in the panel. The tests act through roles and labels as a user would, then
 * read the stored quest again until the change has arrived, since saving is asynchronous.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { loadEngine } from '#ledger/engine.ts'
import { followCampaign } from '#ledger/snapshot.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import type { Quest } from '#model/records/quests/quest.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, mapRecord, purse, quest } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { whenReady } from '#platform/testing/when-ready.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { createMapCamera } from '../camera/map-camera.ts'
import { StandingLayer } from '../camera/map-layers.tsx'
import { QuestMarks } from './quest-layer.tsx'
import { QuestsPanel } from './quests-panel.tsx'
import { useQuestsOnMap } from './use-quests-on-map.ts'

/**
 * The tests rely on these numbers: the pin at 0.2, 0.3 is where a new area is expected, and the
 * ten columns turn a radius in feet into a share of the map.
 */
const map = mapRecord('bridge', {
  name: 'Bridge',
  markers: [{ id: 'cart', label: 'Broken cart', description: '', visibility: 'party', x: 0.2, y: 0.3 }],
  grid: { columns: 10, rows: 10 },
})

// Storage outlives a single test, and revisions are compared exactly, so each test has to begin
// with an empty device.
beforeEach(emptyDevice)

/** The quests of a map, without the map. */
async function openQuests(stored: Quest, linkedId?: string, ...others: Quest[]) {
  // Has to come before `changeCampaign`, which needs a campaign on the device to change.
  await ensureDeviceCampaignReady()
  // Slow to load, which is no part of what is waited for.
  await loadEngine()
  const world = { ...emptyWorld(), maps: [map] }
  // Ignores the campaign that is there and puts a whole new one in its place, with `stored` as the
  // first quest.
  await changeCampaign(() =>
    campaign({ purses: [purse()], journal: { world, quests: { quests: [stored, ...others] } } }),
  )
  // What `followCampaign` returns is handed over as the clean-up, so that following ends with the
  // test and doesn't reach into the next one.
  onTestFinished(followCampaign())
  const camera = createMapCamera()
  function Quests() {
    const table = useTable()
    const quests = useQuestsOnMap(map, useSeat(), linkedId, () => {})
    // The table may not be there on the first render; the tests therefore look for their first
    // element with `findBy`, which waits.
    if (!table || !quests) return null
    return (
      <>
        <StandingLayer camera={camera}>
          <QuestMarks
            quests={quests}
            mapId="bridge"
            camera={camera}
            isPlaced
            groups={[]}
            isClick={() => true}
            onPress={quests.choose}
          />
        </StandingLayer>
        <QuestsPanel quests={quests} map={map} table={table} isDm onClose={() => {}} />
      </>
    )
  }
  const router = createRouter({ routeTree: createRootRoute({ component: Quests }), history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  // Reads storage afresh on every call, and returns the first quest only, which is `stored`.
  // Changes to `others` can't be seen through it.
  return async () => (await readCampaign()).journal.quests?.quests[0]
}

test('an area follows the arrow keys at once, and is saved when they rest', async () => {
  const area = { id: 'woods', mapId: 'bridge', x: 0.1, y: 0.5, r: 0.1 }
  // Passing the quest's id as the link has it chosen from the start, so the handle of its area
  // appears without a click.
  const read = await openQuests(quest({ id: 'horse', revision: 4, areas: [area] }), 'horse')
  const handle = await screen.findByRole('button', { name: /^Move area/ })
  const hold = (key: string, times: number) => {
    for (let press = 0; press < times; press += 1) {
      // The position is compared right after every key press, without waiting: the handle must
      // move before anything is saved.
      const before = handle.style.translate
      fireEvent.keyDown(handle, { key })
      expect(handle.style.translate).not.toBe(before)
    }
    fireEvent.keyUp(handle, { key })
  }
  // A press moves the area by 0.01, so 30 to the right take x from 0.1 to 0.4, and 10 down take y
  // from 0.5 to 0.6.
  hold('ArrowRight', 30)
  hold('ArrowDown', 10)
  // Nothing is saved yet at this point. Both holds then arrive as one save, which is why the
  // revision goes from 4 to 5 and not to 6.
  expect(await read()).toMatchObject({ revision: 4 })
  await waitFor(async () => expect((await read())?.revision).toBe(5))
  expect((await read())?.areas[0]).toMatchObject({ x: expect.closeTo(0.4), y: expect.closeTo(0.6), r: 0.1 })

  // The next hold begins while the one before is being saved.
  hold('ArrowLeft', 10)
  fireEvent.blur(handle)
  hold('ArrowUp', 10)
  fireEvent.blur(handle)
  // Two holds, each ended by a blur, make two saves: 5 becomes 7. Were the second sent with the
  // revision the first had replaced, it would not get through and this would never be reached.
  await waitFor(async () => expect((await read())?.revision).toBe(7))
  expect((await read())?.areas[0]).toMatchObject({ x: expect.closeTo(0.3), y: expect.closeTo(0.5) })
})

test('the DM puts a quest on a map, and gives its area a radius that is one', async () => {
  const user = userEvent.setup()
  const read = await openQuests(quest({ id: 'horse', title: 'The lost horse' }))
  await user.selectOptions(await screen.findByLabelText('Quest'), 'horse')
  await user.selectOptions(screen.getByLabelText('Link a pin on this map'), 'cart')
  await user.click(screen.getByRole('button', { name: 'Link pin' }))
  await screen.findByRole('button', { name: 'Quest: The lost horse' })
  await user.click(await whenReady(() => screen.getByRole('button', { name: 'Add radius area' })))
  const radius = await screen.findByLabelText(/^Radius \(ft\)/)
  const save = screen.getByRole('button', { name: 'Save area' })
  // Checked when empty and again when filled, so neither a missing radius nor zero nor a negative
  // one can be saved.
  for (const text of ['0', '-3']) {
    await user.clear(radius)
    expect(save.matches(':disabled')).toBe(true)
    await user.type(radius, text)
    expect(save.matches(':disabled')).toBe(true)
  }
  await user.clear(radius)
  await user.type(radius, '10')
  await user.click(save)
  // The area is centred on the pin linked before. Ten feet become 0.2, which is two of the grid's
  // ten columns.
  await waitFor(async () => expect((await read())?.areas).toMatchObject([{ x: 0.2, y: 0.3, r: 0.2 }]))
  // `getByRole` throws when nothing matches, so this line is itself the check that the quest is
  // chosen in the panel.
  within(screen.getByRole('dialog')).getByRole('button', { name: /The lost horse/, pressed: true })
})

test('several quests that lead to one spot are one button, which lists them', async () => {
  const user = userEvent.setup()
  // Both quests name the same pin, which is what makes their marks fall on one spot.
  const markers = [{ mapId: 'bridge', markerId: 'cart' }]
  const other = quest({ id: 'toll', title: 'The toll', markers })
  await openQuests(quest({ id: 'horse', title: 'The lost horse', markers }), undefined, other)
  const several = await screen.findByRole('button', { name: '2 quests' })
  await user.click(several)
  await user.keyboard('{Escape}')
  // Closing the list with Escape must give the focus back to its button, or keyboard users would
  // lose their place.
  expect(document.activeElement).toBe(several)
  await user.click(several)
  await user.click(await screen.findByRole('button', { name: 'Quest: The toll' }))
  // Choosing from the list closes it as well, so its entry is gone while the panel shows the quest
  // as pressed.
  expect(screen.queryByRole('button', { name: 'Quest: The toll' })).toBeNull()
  within(screen.getByRole('dialog', { name: 'Quests' })).getByRole('button', { name: /^The toll/, pressed: true })
})
