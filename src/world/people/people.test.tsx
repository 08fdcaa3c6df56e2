import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { person, serviceTown } from '#model/testing/services.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { LocationNpcs } from './people-screen.tsx'

beforeEach(emptyDevice)
afterEach(() => setSeat(defaultSeat))

const said = { author: 'character', at: 1 } as const
const messages = [
  { ...said, id: 'r-rumour', author: 'npc' as const, text: 'A ghost ship.' },
  { ...said, id: 'o-letter', text: 'Come home.' },
]

/** Ana once bought a rumour from Elm, whom Ben speaks for, and wrote to him far away. */
async function open(purseId: string) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() =>
    serviceTown({
      providers: [],
      people: [person('elm', { locationId: 'mill', controllerPurseId: 'ben' })],
      world: { conversations: [{ id: 'elm:ana', npcId: 'elm', purseId: 'ana', messages }] },
    }),
  )
  setSeat({ ...defaultSeat, role: 'player', purseIds: [purseId] })
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: () => <LocationNpcs dm={false} /> })
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  await userEvent.click(await screen.findByRole('button', { name: 'Elm' }))
}

test('what was heard and written stays readable far away, but only a visit lets one say more', async () => {
  await open('ana')
  const rumour = screen.getByText('A ghost ship.', { exact: false })
  within(rumour).getByRole('button', { name: 'Share in party chat' })
  screen.getByText('Come home.', { exact: false })
  expect(screen.queryByLabelText('Message')).toBeNull()
})

test('whoever speaks for somebody far away answers a letter to them', async () => {
  await open('ben')
  await userEvent.type(screen.getByLabelText('Message'), 'Soon.')
  await userEvent.click(screen.getByRole('button', { name: 'Send NPC response' }))
  await screen.findByText('Soon.', { exact: false, selector: 'li' })
  const [thread] = (await readCampaign()).journal.world?.conversations ?? []
  expect(thread?.messages.at(-1)).toMatchObject({ author: 'npc', text: 'Soon.' })
})
