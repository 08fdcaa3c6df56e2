/*
 * Renders the party's characters in a small router over a real campaign on the device, and checks
 * where focus goes when the placement slip closes and who is listed as away. Each test opens the
 * page with Ben outside the party and his slip already open through the address. The tests then
 * act by role and name, as a user would, and wait for parts that load late.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { emptyFleet } from '#model/records/fleet/fleet-state.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import type { CharacterPosition } from '#model/records/party/character-position.ts'
import { emptyMarket } from '#model/records/places/market-state.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, position, purse } from '#model/testing/campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { PartyCharacters } from './party-characters.tsx'

// The campaign is stored on the device, so what one test has written would otherwise be there for
// the next.
beforeEach(emptyDevice)

const ben = purse({ id: 'ben', name: 'Ben' })
const ignore = () => {}

/**
 * Takes the table from the ledger, so it renders nothing until the campaign has arrived. It leaves
 * out Ben by his id and not by his placement: Ana keeps her row even where a test puts her at sea.
 */
function Characters() {
  const table = useTable()
  const rest = { isShown: true, isLocked: false, onAdd: ignore, onAward: ignore, onInventory: ignore }
  return (
    table && (
      <PartyCharacters table={table} characters={table.purses.filter(({ id }) => id !== 'ben')} {...rest}>
        Nobody
      </PartyCharacters>
    )
  )
}

/** Shows them with the placement of Ben, who isn't with the party. */
async function open(journal: Partial<Journal> = {}, others: readonly CharacterPosition[] = [], away = ben) {
  // The world is set after the journal is spread, so a test may pass a market or fleet, but
  // positions have to come in through the second parameter.
  const world = { ...emptyWorld(), characterPositions: [position({ purseId: 'ben', inParty: false }), ...others] }
  await ensureDeviceCampaignReady()
  // Replaces the campaign that was just made ready, which is why it has to come second.
  await changeCampaign(() => campaign({ purses: [purse(), away], journal: { ...journal, world } }))
  // Following starts before the render, and what it returns is called when the test ends, so no
  // follower is left running into the next one.
  onTestFinished(followCampaign())
  const history = createMemoryHistory({ initialEntries: ['/?placement=ben'] })
  render(
    <RouterProvider
      router={createRouter({ routeTree: createRootRoute({ component: Characters }), history }) as never}
    />,
  )
}

// Goes through the three places focus can land: the list while Ben's row is folded away, his row
// once Away is open, and the menu button of Ana, whose slip was opened from a menu entry that is
// gone by then.
test('closing the slip leads back to whose it was, or to the list while they are folded away', async () => {
  await open()
  const close = async () => userEvent.click(await screen.findByRole('button', { name: 'Close placement' }))
  await close()
  const list = screen.getByRole('region', { name: 'Characters' }).parentElement
  await waitFor(() => expect(document.activeElement).toBe(list))
  await userEvent.click(screen.getByRole('button', { name: /^Away/ }))
  await userEvent.click(screen.getByRole('button', { name: 'Placement of Ben' }))
  await close()
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Placement of Ben' })))
  await userEvent.click(screen.getByRole('button', { name: 'Actions for Ana' }))
  await userEvent.click(await screen.findByRole('menuitem', { name: 'Manage placement & downtime' }))
  await close()
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Actions for Ana' })))
})

// Ana isn't in the party by her position, but she is aboard and due to return to it. Port is still
// the current location, though nobody is there.
test('a party that is at sea together isn’t away, and nobody ashore is led to the port it left', async () => {
  const port = { id: 'port', name: 'Port', kind: 'region', parentId: null, description: '' } as const
  const market = { ...emptyMarket(), locations: [port], currentLocationId: 'port' }
  const aboard = [{ purseId: 'ana', propertyId: 'gull', returnInParty: true }]
  const atSea = position({ purseId: 'ana', inParty: false, locationId: null })
  await open({ market, fleet: { ...emptyFleet(), aboard } }, [atSea])
  await screen.findByRole('button', { name: 'Save character placement' })
  // The save button was awaited first, so the slip has loaded and a missing button really means it
  // isn't offered.
  expect(screen.queryByRole('button', { name: 'Move to where the party is' })).toBeNull()
  await userEvent.click(screen.getByRole('button', { name: /^Away/ }))
  screen.getByRole('button', { name: 'Placement of Ben' })
  expect(screen.queryByRole('button', { name: 'Placement of Ana' })).toBeNull()
})

// Ben is played as an NPC here, and has to be listed as away all the same.
test('a companion who was left somewhere is found again', async () => {
  await open({}, [], { ...ben, control: 'npc' })
  await userEvent.click(await screen.findByRole('button', { name: /^Away/ }))
  screen.getByRole('button', { name: 'Placement of Ben' })
})
