/*
 * Drives the campaign page as a user would, inside a router that lives in memory, and reads the
 * outcome from the campaign registry, the spied error toasts and the open dialog. Each test starts
 * signed out with one campaign, “Party overview”, whose id is main. Sign-in, room link and saved
 * seats are set by hand to bring about the case at hand. Teardown has to undo them, because the
 * tests share storage and state.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { getDialog, settleDialog } from '#platform/dialogs.ts'
import { toast } from '#platform/toasts.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getCampaignRegistry, openCampaign } from '#storage/device/campaign-registry.ts'
import { saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { CampaignManager } from './campaign-manager.tsx'

const user = userEvent.setup()
/**
 * The same user as the owner of main and the holder of the seats saved below.
 */
const signIn = () => sessionStorage.setItem('coinreckon.verified-account', 'ann')
const names = () => getCampaignRegistry().campaigns.map(({ name }) => name)

beforeEach(async () => {
  localStorage.setItem('velto.owner.main', 'ann')
  const router = createRouter({
    routeTree: createRootRoute({ component: CampaignManager }),
    history: createMemoryHistory(),
  })
  await router.load()
  render(<RouterProvider router={router as never} />)
})
// The room link goes before main is opened again, since a test may end in a room with another
// campaign open. Storage is cleared last, which also takes away this sign-in.
afterEach(() => {
  signIn()
  act(() => {
    setRoomLink(undefined)
    setSeat(defaultSeat)
    openCampaign('main')
  })
  localStorage.clear()
  sessionStorage.clear()
  vi.restoreAllMocks()
})

test('a campaign is made, named, and left again', async () => {
  const refused = vi.spyOn(toast, 'error')
  await user.type(screen.getByLabelText('Campaign name'), 'Frost{Enter}')
  expect(refused).toHaveBeenCalledWith('Sign in before creating a campaign.')
  signIn()
  // Nothing is typed again: the refused name is still in the field, so the click makes “Frost”.
  await user.click(screen.getByRole('button', { name: 'New campaign' }))
  expect(names()).toEqual(['Party overview', 'Frost'])

  const field = screen.getByLabelText(/^Open campaign/)
  // Typing goes on at the end of the name, so “Frost” becomes “Frostbite”. The emptied field is
  // then left without a name, which changes nothing and brings “Frostbite” back.
  await user.type(field, 'bite{Enter}')
  await user.clear(field)
  await user.tab()
  expect(names()).toEqual(['Party overview', 'Frostbite'])
  expect(field).toHaveProperty('value', 'Frostbite')

  await user.click(screen.getByRole('button', { name: 'Open Party overview' }))
  expect(screen.getByLabelText(/^Open campaign/)).toHaveProperty('value', 'Party overview')
  expect(screen.getByText('Not opened on this device yet')).toBeTruthy()
})

test('the campaign of a shared room can’t be deleted under it', async () => {
  act(() => setRoomLink({ joined: true, mine: true, live: true, who: '' }))
  await user.click(screen.getByRole('button', { name: /^Danger zone/ }))
  await user.click(screen.getByRole('button', { name: 'Delete current campaign' }))
  expect(screen.getByRole('alert').textContent).toContain('Leave or end the room in Multiplayer')
})

test('a DM in a room hears how to leave it before another campaign can open or go', async () => {
  const refused = vi.spyOn(toast, 'error')
  signIn()
  // Making “Frost” opens it, which leaves “Party overview” as one that can be removed.
  await user.type(screen.getByLabelText('Campaign name'), 'Frost{Enter}')
  act(() => setRoomLink({ joined: true, mine: true, live: true, who: '' }))
  await user.type(screen.getByLabelText('Campaign name'), 'Thaw{Enter}')
  // Before any question.
  await user.click(screen.getByRole('button', { name: 'Remove Party overview' }))
  // One refusal is for making “Thaw”, one for the removal.
  expect(refused.mock.calls).toEqual(Array(2).fill([expect.stringContaining('“Leave room online”')]))
})

test('a DM with two rooms goes from one to the other, and ends no play for it', async () => {
  signIn()
  await user.type(screen.getByLabelText('Campaign name'), 'Frost{Enter}')
  const seat = { code: 'K7MQ2P', token: 't', seatId: 's', role: 'dm', purseIds: [], userId: 'ann' } as const
  // The seat belongs to main while “Frost” is open, so the way leads from one room to another.
  saveRoomSeat({ ...seat, revision: 1, pending: [], batchId: 'b' }, 'main')
  act(() => setRoomLink({ joined: true, mine: true, live: true, who: '' }))
  const asked = vi.fn<typeof fetch>(async () => Response.json({ message: 'Not now.' }, { status: 403 }))
  vi.stubGlobal('fetch', asked)
  const refused = vi.spyOn(toast, 'error')
  await user.click(screen.getByRole('button', { name: 'Open Party overview' }))
  await waitFor(() => expect(refused.mock.calls).toEqual([[expect.stringMatching(/^Not now\..* in My account\.$/)]]))
  // The whole list is compared: a request that ended play in the room being left would fail here.
  expect(asked.mock.calls.map(([address, init]) => [address, init?.body])).toEqual([
    [expect.stringMatching(/resume$/), '{"code":"K7MQ2P"}'],
  ])
  // Where the line breaks, My account has no way in either.
  asked.mockRejectedValue(new TypeError('Failed to fetch'))
  await user.click(screen.getByRole('button', { name: 'Open Party overview' }))
  await waitFor(() =>
    expect(refused).toHaveBeenLastCalledWith(expect.stringMatching(/^There is no connection\..* try again\.$/)),
  )
})

test('whoever removes a campaign reads that it is in a room', async () => {
  signIn()
  await user.type(screen.getByLabelText('Campaign name'), 'Frost{Enter}')
  const seat = { code: 'K7MQ2P', token: 't', seatId: 's', role: 'dm', purseIds: [], userId: 'ann' } as const
  saveRoomSeat({ ...seat, revision: 1, pending: [], batchId: 'b' }, 'main')
  await user.click(screen.getByRole('button', { name: 'Remove Party overview' }))
  // The dialog comes late, as the campaign's contents are read from its database first.
  await waitFor(() => expect(getDialog()?.options.body).toContain('leaves the campaign’s room K7MQ2P'))
  // A no ends the deletion before anything is removed, so both names remain.
  settleDialog(getDialog()?.id ?? 0, false)
  await waitFor(() => expect(getDialog()).toBeNull())
  expect(names()).toEqual(['Party overview', 'Frost'])
})

test('players manage nothing', () => {
  act(() => setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] }))
  expect(screen.getByText(/Only the DM can manage campaigns\.$/)).toBeTruthy()
  // Passes only if the page has no button at all.
  expect(screen.queryByRole('button')).toBeNull()
})
