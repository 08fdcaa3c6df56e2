/*
 * Puts a player whose character is away in front of a campaign that does have a party fund with a
 * pooled item, and checks which of the two banners appears. Seat and stored table are set up
 * before rendering, because the section reads both.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen } from '@testing-library/react'
import { expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, holding, player, position, purse } from '#model/testing/campaign.ts'
import { playerView } from '#model/view/player-view.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { PoolSection } from './pool-section.tsx'

test('a player who is away reads that, and not that the party had no fund', async () => {
  await emptyDevice()
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  onTestFinished(() => setSeat(defaultSeat))
  const table = campaign({
    purses: [purse(), purse({ id: 'fund', kind: 'party' })],
    holdings: [holding({ purseId: 'fund', pool: { at: 1, source: 'dm' } })],
    journal: { world: { ...emptyWorld(), characterPositions: [position({ inParty: false })] } },
  })
  // The table is stored as this player's view of it, not in full, so the section works with what a
  // player gets.
  await changeCampaign(() => playerView(table, player('ana')))
  onTestFinished(followCampaign())
  const component = () => <PoolSection onSellSplit={() => {}} />
  const routeTree = createRootRoute({ component })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  await screen.findByText('Away from the party.')
  // Checked only after the other banner was found; while the section still waits for its table,
  // this text would be missing anyway.
  expect(screen.queryByText(/This campaign has none/)).toBeNull()
})
