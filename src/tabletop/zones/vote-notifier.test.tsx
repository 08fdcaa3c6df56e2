/*
 * Runs the vote notifier with a router, a toaster and a stored campaign, from the question to the
 * news of what came of it. The one test goes through a refused vote, a pause between sessions and
 * a change of screen before the request disappears. Its rows differ in where Ana ends up, in the
 * sentence expected and in how that message goes away.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import type { ZoneRequest } from '#model/records/party/zone-request.ts'
import { emptyWorld, type WorldState } from '#model/records/world/world-state.ts'
import { campaign, position, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { RouteToaster } from '#ui/messages/route-toaster.tsx'
import { VoteNotifier } from './vote-notifier.tsx'

beforeEach(emptyDevice)

/**
 * Ana asks and Ben may vote: `mine` is null, and if it were left out the notifier would not ask
 * him. There is no deadline, so no clock is set to count the vote.
 */
const wish: ZoneRequest = {
  id: 'r',
  purseId: 'ana',
  seatId: '',
  fromMapId: null,
  toMapId: 'elsewhere',
  at: { column: 0, row: 0 },
  fromZone: 'map:elsewhere',
  toZone: 'map:elsewhere',
  mode: 'vote',
  status: 'open',
  createdAt: 0,
  majority: 'majority',
  tally: { yes: 1, no: 0, waiting: 1, mine: null },
}

const away = { id: 'away', name: 'Scouts', colour: 'blue', status: 'active', locationId: null, createdAt: 0 } as const

/**
 * Builds the whole campaign anew on an empty world, so whatever is not passed is gone. That is how
 * a vote ends here: the next call without `zoneRequests` drops the wish.
 */
async function change(world: Partial<WorldState>) {
  const purses = [purse({ id: 'ana', name: 'Ana' }), purse({ id: 'ben', name: 'Ben' })]
  await changeCampaign(() => campaign({ purses, journal: { world: { ...emptyWorld(), ...world } } }))
  await act(showNewest)
}

/**
 * Ana stands in the group of the scouts, while Ben has no position of his own.
 */
const apart = { groups: [away], characterPositions: [position({ purseId: 'ana', groupId: 'away' })] }

// Each row gives the end of the test's title, the world after the vote, the message expected, and
// whether Ana returns before anybody closes it.
test.each<[string, Partial<WorldState>, string, boolean]>([
  ['let go until they have read it', apart, 'Ana left the party.', false],
  ['let go until she is back', apart, 'Ana left the party.', true],
  ['kept until they have read it', {}, 'Ana stays with the party.', false],
])(
  'whoever is not at a map is asked for a vote, and told that somebody was %s',
  async (_, then, verdict, comesBack) => {
    await ensureDeviceCampaignReady()
    setSeat({ ...defaultSeat, role: 'player', purseIds: ['ben'] })
    onTestFinished(() => setSeat(defaultSeat))
    // Following starts right here, and what the call returns is run when the test is over.
    onTestFinished(followCampaign())
    await change({ zoneRequests: [wish] })
    const routeTree = createRootRoute({
      component: () => (
        <>
          <RouteToaster />
          <VoteNotifier />
        </>
      ),
      notFoundComponent: () => null,
    })
    const history = createMemoryHistory({ initialEntries: ['/party'] })
    render(<RouterProvider router={createRouter({ routeTree, history }) as never} />, { wrapper: PreferencesProvider })
    await screen.findByText(/^Ana wants to leave/)
    // The question has to outlast a change of screen.
    act(() => history.push('/library'))
    // Nobody else is at this device's table: the vote is refused, and asked for again.
    await userEvent.click(screen.getByRole('button', { name: 'Let them go' }))
    await screen.findByText("You don't have a vote on this request.")
    await screen.findByText(/^Ana wants to leave/)
    // Between sessions, nobody could answer.
    act(() => setRoomLink({ joined: true, viewOnly: true, mine: false, live: true, who: '' }))
    await waitFor(() => expect(screen.queryByText(/^Ana wants to leave/)).toBeNull())
    act(() => setRoomLink())
    await screen.findByText(/^Ana wants to leave/)

    // Without the request the notifier takes the vote as over, and judges by the groups whether
    // Ana left.
    await change(then)
    await screen.findByText(verdict)
    act(() => history.push('/party'))
    await waitFor(() => expect(screen.queryByText(/^Ana wants to leave/)).toBeNull())
    // Another message may be open too, so the close button is looked up inside this one.
    const message = screen.getByText(verdict).closest('li') ?? expect.unreachable()
    // With Ana back in the party the news is out of date, and must go without a click.
    if (comesBack) await change({})
    else await userEvent.click(within(message).getByRole('button', { name: 'Close message' }))
    await waitFor(() => expect(screen.queryByText(verdict)).toBeNull())
  },
)
