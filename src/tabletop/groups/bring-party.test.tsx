/*
 * Checks the offers of `bringPartyAlong` against a stored campaign: tables are written with
 * `changeCampaign`, read back through the followed snapshot, and an offer is pressed either as a
 * toast's button or by calling its `onClick`. The first test is one long story in which each step
 * starts from the state the last one left, so its steps can't be reordered. The second only looks
 * at offers and presses none.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign, getSnapshot, showNewest } from '#ledger/snapshot.ts'
import { tabletopSessionSchema } from '#model/records/world/tabletop-session.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { campaign, mapRecord, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { unhurried } from '#platform/testing/unhurried.ts'
import { toastWithActions } from '#platform/toasts.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { RouteToaster } from '#ui/messages/route-toaster.tsx'
import { bringPartyAlong } from './bring-party.ts'

beforeEach(emptyDevice)

const place = (id: string) => ({ id, name: id, kind: 'region', parentId: null, description: '' }) as const
/**
 * Each map starts with Ana's token, so whichever is the target, another one already holds an old
 * token to clear away.
 */
const map = (id: string) =>
  mapRecord(id, {
    name: `Streets of ${id}`,
    locationId: id,
    grid: { columns: 10, rows: 10 },
    tokens: [{ id: 'a', label: 'Ana', kind: 'character', entityId: 'ana', column: 1, row: 1, visibility: 'party' }],
  })

test('the party and its players follow its tokens to another map with one press, and go back with the next', async () => {
  // Players are called to Haven, so an offer for Reef has both the party and its players to bring.
  const tabletop = tabletopSessionSchema.parse({ activeMapId: 'Haven', activationId: 'fight', playerBrowsing: true })
  await ensureDeviceCampaignReady()
  await changeCampaign(() =>
    campaign({
      purses: [purse()],
      journal: {
        market: { locations: [place('Haven'), place('Reef')], currentLocationId: 'Haven' },
        world: { ...emptyWorld(), maps: [map('Haven'), map('Reef')], tabletop },
      },
    }),
  )
  // The function that `followCampaign` returns runs when the test ends, also when it fails.
  onTestFinished(followCampaign())
  // `bringPartyAlong` reads the snapshot synchronously, so the table has to be there before the
  // first call.
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  const routeTree = createRootRoute({ component: RouteToaster })
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  toastWithActions('Placed', { next: bringPartyAlong('Reef') })
  await screen.findByText(
    'The party is still in Haven, with tokens on Streets of Haven. Players are still called to Streets of Haven.',
  )
  // With `isMoved` the party's place and the call to players drop out of the reason, and just the
  // tokens remain.
  expect(bringPartyAlong('Reef', true)?.reason).toBe('Their old tokens still stand on Streets of Haven.')
  const now = () => {
    const { market, world } = getSnapshot().table?.journal ?? {}
    const { maps, tabletop: scene } = readWorld(world)
    // The party's place, the map players are called to, then the number of tokens on each map in
    // stored order.
    return [market?.currentLocationId, scene?.activeMapId, ...maps.map(({ tokens }) => tokens?.length)]
  }
  await userEvent.click(screen.getByRole('button', { name: 'Move party here' }))
  // Haven's token is gone and Reef keeps its one.
  await waitFor(() => expect(now()).toEqual(['Reef', 'Reef', 0, 1]))
  expect(bringPartyAlong('Reef')).toBeUndefined()
  const undo = await screen.findByRole('button', { name: 'Undo' })
  await unhurried()
  await userEvent.click(undo)
  // Undo brings back all three: the place, the call and the token on Haven.
  await waitFor(() => expect(now()).toEqual(['Haven', 'Haven', 1, 1]))
  // Tokens that only the DM sees wait for later, also where others are old.
  await changeCampaign(({ journal, ...table }) => {
    const world = readWorld(journal.world)
    // Crypt is hidden and holds a token of Ana's, too. The press below has to clear Haven and
    // leave Crypt at 1.
    const maps = [...world.maps, { ...map('Crypt'), locationId: null, visible: false }]
    return { ...table, journal: { ...journal, world: { ...world, maps } } }
  })
  await act(showNewest)
  bringPartyAlong('Reef', true)?.onClick()
  // The counts are those of Haven, Reef and Crypt. Place and call stay at Haven, as `isMoved`
  // changes neither.
  await waitFor(() => expect(now()).toEqual(['Haven', 'Haven', 0, 1, 1]))
  expect(bringPartyAlong('Reef', true)).toBeUndefined()
  // Players who shall follow are led there also where the map is shared only after that.
  const lead = vi.fn(async () => {})
  // Crypt is hidden, so the outcome offers to share it first; `lead` goes in as `shared` and is
  // expected to run after that.
  bringPartyAlong('Crypt', true, lead)?.onClick()
  const share = await screen.findByRole('button', { name: 'Share it' })
  await unhurried()
  await userEvent.click(share)
  await waitFor(() => expect(lead).toHaveBeenCalledOnce())
})

test('players aren’t called to where the DM sets up only foes, or sends one of them ahead', async () => {
  await ensureDeviceCampaignReady()
  const tabletop = tabletopSessionSchema.parse({ activeMapId: 'Haven', activationId: 'fight' })
  // Cellar has no tokens, and Reef holds only Ana's out of three characters: neither counts as the
  // party being there.
  const maps = [map('Haven'), map('Reef'), { ...map('Cellar'), tokens: [] }]
  const purses = ['ana', 'bo', 'cy'].map((id) => purse({ id, name: id }))
  await changeCampaign(() => campaign({ purses, journal: { world: { ...emptyWorld(), maps, tabletop } } }))
  onTestFinished(followCampaign())
  await waitFor(() => expect(getSnapshot().table?.purses).toHaveLength(3))
  expect(bringPartyAlong('Cellar')).toBeUndefined()
  // The whole text is compared, so a sentence about players being called elsewhere would fail
  // here.
  expect(bringPartyAlong('Reef')?.reason).toBe('Their old tokens still stand on Streets of Haven.')
})
