/*
 * Hands the device over twice, from the role button to the seat that is kept. The first round
 * picks two of three players and ends at Home, since it began on a screen that players don't have;
 * the second picks everybody, fails once for want of storage, and stays at the market. Both rounds
 * share one campaign, lock and router, so their order counts.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { toast } from '#platform/toasts.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { campaign, purse, shop } from '#model/testing/campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, getSeat, setSeat } from '#storage/device/seat.ts'
import { createSeatLock, writeSeatLock } from '#storage/lock/seat-lock.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { RoleChip } from './role-chip.tsx'

test('each time, the DM hands the device to those who play on it, with the shops that are open to them', async () => {
  await emptyDevice()
  await ensureDeviceCampaignReady()
  // The guard is played by nobody at the table, so `control: 'npc'` must keep it out of the boxes
  // below.
  const purses = [
    ...['ana', 'ben', 'cleo'].map((id) => purse({ id, name: id })),
    purse({ id: 'guard', name: 'guard', control: 'npc' }),
  ]
  // Only `open` may reach the player's seat; the black market is left out of their view.
  const shops = [shop({ id: 'open' }), shop({ id: 'hidden', blackMarket: true })]
  await changeCampaign(() => campaign({ purses, shops }))
  // Without a lock, the DM would be told to set a password and never see the hand-over dialog.
  await writeSeatLock(await createSeatLock('Speak, friend'))
  onTestFinished(followCampaign())
  // As the root's component, the button is there whatever the path.
  const routeTree = createRootRoute({ component: RoleChip })
  const router = createRouter({ routeTree, history: createMemoryHistory({ initialEntries: ['/encounters'] }) })
  await router.load()
  render(<RouterProvider router={router as never} />)

  // Ana had it last.
  act(() => setSeat({ ...defaultSeat, purseIds: ['ana'] }))
  await userEvent.click(await screen.findByRole('button', { name: /Change role/ }))
  const handOver = await screen.findByRole('button', { name: 'Switch to player' })
  // One player alone would be ticked beforehand; with three, none is, not even Ana, and the button
  // waits.
  expect(handOver).toHaveProperty('disabled', true)
  expect((await screen.findAllByRole('checkbox')).map((box) => box.closest('label')?.textContent)).toEqual([
    'ana',
    'ben',
    'cleo',
  ])
  for (const name of ['ben', 'cleo']) await userEvent.click(screen.getByRole('checkbox', { name }))
  toast('The dragon has 400 gp.')
  await userEvent.click(handOver)
  expect(toast.getToasts()).toEqual([])
  const seat = { role: 'player', purseIds: ['ben', 'cleo'], shopIds: ['open'], handedOver: true }
  expect(getSeat()).toEqual({ ...defaultSeat, ...seat })
  // Players have no encounters: there, they would read that the device is lent.
  expect(router.state.location.pathname).toBe('/')

  // The seat is set back directly, as the way back by password isn't tried here.
  act(() => setSeat(defaultSeat))
  await act(() => router.navigate({ href: '/market' }))
  await userEvent.click(await screen.findByRole('button', { name: /Change role/ }))
  await userEvent.click(await screen.findByRole('button', { name: 'Everybody' }))
  // What isn't kept would be forgotten with the page, and its player would have the DM's.
  const full = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError')
  })
  await userEvent.click(screen.getByRole('button', { name: 'Switch to player' }))
  // The failed write must leave the DM's seat in force.
  expect(getSeat().role).toBe('dm')
  full.mockRestore()
  // The dialog is still open, with everybody ticked: it closes only after `lendDevice` has
  // succeeded.
  await userEvent.click(screen.getByRole('button', { name: 'Switch to player' }))
  expect(getSeat().purseIds).toEqual(['ana', 'ben', 'cleo'])
  expect(router.state.location.pathname).toBe('/market')
})
