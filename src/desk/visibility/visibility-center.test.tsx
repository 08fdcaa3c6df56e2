/*
 * Walks the visibility screen as a DM would, from the sums at the top through one switch to the
 * start of a player preview. The campaign is written to an emptied device and followed through the
 * ledger, so a press on the switch has to travel through storage before the text changes.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { campaign, purse, shop } from '#model/testing/campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { getPlayerPreview, stopPlayerPreview } from '#storage/state/preview.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { VisibilityCenter } from './visibility-center.tsx'

test('a switch tells how it stands now, and a player’s eyes are one press away', async () => {
  await emptyDevice()
  setSeat(defaultSeat)
  // Mira is an NPC, so she accounts for the hidden companion funds and must get no preview button;
  // Zoe gets one.
  const people = [purse({ id: 'zoe', name: 'Zoe' }), purse({ id: 'mira', name: 'Mira', control: 'npc' })]
  await changeCampaign(() => campaign({ purses: people, shops: [shop({ blackMarket: true })] }))
  // What followCampaign returns is run when the test ends, while stopPlayerPreview is itself
  // handed over uncalled, so that no preview outlasts the test.
  onTestFinished(followCampaign())
  onTestFinished(stopPlayerPreview)
  const routeTree = createRootRoute({ component: VisibilityCenter })
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />)

  // The number stands in an element of its own, so the whole sentence is only found by comparing
  // textContent.
  await screen.findByText((_, element) => element?.textContent === '1 hidden or DM-only record.')
  screen.getByText('Also hidden from players: companion NPC funds and the black market.')
  // Narrowed to the one row, as other rows can hold the same words.
  const blackMarket = within(screen.getByText('Black market').closest('li') ?? document.body)
  await userEvent.click(blackMarket.getByRole('button', { name: 'Reveal black market' }))
  await blackMarket.findByText('Saved.')
  // Its vendor is no secret any more.
  await screen.findByText('Hidden from players: companion NPC funds.')
  blackMarket.getByText('Available')
  blackMarket.getByRole('button', { name: 'Hide black market' })

  expect(screen.queryByRole('button', { name: 'Preview as Mira' })).toBeNull()
  await userEvent.click(screen.getByRole('button', { name: 'Preview as Zoe' }))
  expect(getPlayerPreview()).toMatchObject({ name: 'Zoe', purseIds: ['zoe'] })
  // The router settles after the press, hence the wait; the preview itself is already set by then.
  await waitFor(() => expect(router.state.location.href).toBe('/?view=home'))
})
