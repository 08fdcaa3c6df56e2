/*
 * Plays through the offer to send tokens after the party from one place to another, from the
 * stored campaign to the button in the message. Two places have a map each, and a single token
 * stands on the first. The party's location changes by a command that leaves the token alone,
 * which is what makes the offer appear; pressing its button must then move the token.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { runCommand } from '#ledger/run.ts'
import { followCampaign, getSnapshot } from '#ledger/snapshot.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { campaign, mapRecord, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { RouteToaster } from '#ui/messages/route-toaster.tsx'
import { LeftTokensOffer } from './left-tokens-offer.tsx'

beforeEach(emptyDevice)

const place = (id: string) => ({ id, name: id, kind: 'region', parentId: null, description: '' }) as const
/**
 * Ties a map to a place by `locationId`, so the map for Haven is Haven-map, named Streets of
 * Haven.
 */
const map = (id: string, tokens: object[]) =>
  mapRecord(`${id}-map`, { name: `Streets of ${id}`, locationId: id, grid: { columns: 10, rows: 10 }, tokens })
const token = { id: 'a', label: 'Ana', kind: 'character', entityId: 'ana', column: 1, row: 1, visibility: 'party' }

test('the DM hears whose tokens stayed when the party moved, and sends them along', async () => {
  await ensureDeviceCampaignReady()
  await changeCampaign(() =>
    campaign({
      purses: [purse()],
      journal: {
        market: { locations: [place('Haven'), place('Reef')], currentLocationId: 'Haven' },
        world: { ...emptyWorld(), maps: [map('Haven', [token]), map('Reef', [])] },
      },
    }),
  )
  onTestFinished(followCampaign())
  // The offer needs an earlier place to compare with. If the party moved before the table was
  // there, the new place would be the first one seen and nothing would count as a move.
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  const component = () => (
    <>
      <LeftTokensOffer />
      <RouteToaster />
    </>
  )
  const router = createRouter({ routeTree: createRootRoute({ component }), history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  // Tokens on each map, in stored order: [1, 0] before sending and [0, 1] after it.
  const tokens = () => readWorld(getSnapshot().table?.journal.world).maps.map((each) => each.tokens?.length)
  await runCommand({ kind: 'party-location', before: 'Haven', locationId: 'Reef' })
  await screen.findByText('The token of Ana stayed on Streets of Haven')
  await userEvent.click(screen.getByRole('button', { name: 'Send to Streets of Reef' }))
  await waitFor(() => expect(tokens()).toEqual([0, 1]))
})
