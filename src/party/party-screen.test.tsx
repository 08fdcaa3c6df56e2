/*
 * Draws the whole party screen over a stored campaign and checks what the DM and a player find
 * there: where the focus goes, which sections and sums they read, where a search leads, and what
 * stays when a turn ends. Each case goes through one helper, which stores the campaign and seat
 * before it renders, so that a case differs by its address, seat, world and records.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { readWorld, type WorldState } from '#model/records/world/world-state.ts'
import { campaign, holding, position, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { PartyScreen } from './party-screen.tsx'

const Nothing = () => null

/**
 * The order matters: the device is emptied before the seat and campaign are written, and the
 * campaign is followed before the screen is drawn. The seat is put back afterwards, since it would
 * otherwise reach the next test.
 */
async function openParty(address: string, seat = defaultSeat, world?: WorldState, stores = {}) {
  await emptyDevice()
  setSeat(seat)
  onTestFinished(() => setSeat(defaultSeat))
  const purses = [purse(), purse({ id: 'fund', kind: 'party' })]
  // The stores are spread after the purses, so a test that brings its own purses replaces these
  // two instead of adding to them.
  await changeCampaign(() => campaign({ purses, ...stores, journal: { ...(world && { world }) } }))
  onTestFinished(followCampaign())
  // The root is the one route, and it draws the screen itself. The pool and fairness sections are
  // stubs that show nothing.
  const routeTree = createRootRoute({
    component: () => <PartyScreen sections={{ pool: Nothing, fairness: Nothing }} />,
  })
  const history = createMemoryHistory({ initialEntries: [address] })
  const router = createRouter({ routeTree, history })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
}

test('whoever asks for somebody’s inventory goes on at their purse', async () => {
  await openParty('/party')
  await userEvent.click(await screen.findByRole('button', { name: 'Inventory of Ana' }))
  // Polled, because the screen waits a moment after changing the section before it opens the purse
  // and moves the focus there.
  await expect.poll(() => document.activeElement?.textContent).toBe('Ana Manage funds +')
})

test.each([
  ['the DM', defaultSeat, 'Characters', /^Groups/],
  ['a player', { ...defaultSeat, role: 'player' as const, purseIds: ['ana'] }, 'Inventory', /^You're with/],
])('what tells %s of a split party pushes away nothing that is in use', async (_, seat, list, groups) => {
  // One active group is enough for the party to count as split, even though nobody has been placed
  // in it.
  const scouts = { id: 'scouts', name: 'Scouts', colour: 'blue', letter: 'B', status: 'active' } as const
  const world = { ...readWorld(undefined), groups: [{ ...scouts, locationId: null, createdAt: 1 }] }
  await openParty('/party', seat, world)
  await screen.findByRole('heading', { name: list })
  screen.getByText(groups)
})

test.each([
  ['the DM', defaultSeat, 'Combined wealth'],
  ['a player', { ...defaultSeat, role: 'player' as const, purseIds: ['ana'] }, 'Combined wealth · Ana'],
])('%s reads whose wealth is summed', async (_, seat, name) => {
  await openParty('/party?section=funds', seat)
  await screen.findByRole('heading', { name })
})

test('the DM finds what somebody has who isn’t with the party', async () => {
  // Ben is kept out of the party by his position in the world, so his key is missing from the list
  // itself and is named as being elsewhere.
  const world = { ...readWorld(undefined), characterPositions: [position({ purseId: 'ben', inParty: false })] }
  const key = holding({ id: 'key', name: 'Silver key', purseId: 'ben' })
  const stores = { purses: [purse(), purse({ id: 'ben', name: 'Ben' })], holdings: [holding(), key] }
  await openParty('/party?section=funds', defaultSeat, world, stores)
  await userEvent.type(await screen.findByLabelText('Find inventory item'), 'silver')
  await screen.findByText('No matching holdings. Elsewhere: Silver key (Ben).')
})

test('a player who may enter their own goods is led to where that is done', async () => {
  const seat = { ...defaultSeat, role: 'player' as const, purseIds: ['ana'] }
  await openParty('/party', seat, undefined, { purses: [purse({ permissions: { equipment: true } })] })
  const way = await screen.findByRole('link', { name: 'your sheet' })
  // The colon in the id is encoded, so %3A stands between "party" and "ana".
  expect(way.getAttribute('href')).toBe('/characters?id=party%3Aana')
})

test('what the DM writes outlives the end of the turn, which is told beside it', async () => {
  // Publishing wakes mounted components, so even the tidying up is wrapped in act.
  onTestFinished(() => act(publishNoRoom))
  const room = { joined: true, role: 'dm', code: 'AAAA', live: false, lastSync: 1, status: 'synced' } as const
  publishRoomState({ ...room, mine: true })
  await openParty('/party?action=add')
  const dialog = within(await screen.findByRole('dialog'))
  const name = dialog.getByLabelText<HTMLInputElement>('Holding name')
  await userEvent.type(name, 'A silver cup')
  // While it is the DM's own turn, the dialog has no notice about turns.
  expect(dialog.queryByText(/turn/)).toBeNull()

  // Whole, since the room of an earlier test may still end meanwhile.
  act(() => publishRoomState({ ...room, mine: false, who: 'Jo' }))
  dialog.getByText(/^It is Jo’s turn\./)
  // The value alone would not prove it: the very same input must still be in the document, so the
  // form was not mounted anew when the notice came.
  expect([name.isConnected, name.value]).toEqual([true, 'A silver cup'])
})
