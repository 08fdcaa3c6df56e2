/*
 * Runs the group panels against the device's real storage, from pressing buttons to reading back
 * what was saved. Most tests build a campaign, hand it to open, go through the split or edit
 * dialog by its accessible names, and then check the stored groups. Some change the campaign
 * through meanwhile while a dialog is open, to see how it copes with news from elsewhere. Storage
 * and the seat outlive a single test, so both are put back.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { PartyGroup } from '#model/records/party/party-group.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, position, purse } from '#model/testing/campaign.ts'
import { atSea } from '#model/testing/ship-at-sea.ts'
import { whenReady } from '#platform/testing/when-ready.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { PartyGroupsPanel } from './party-groups-panel.tsx'
import { PlayerGroupPanel } from './player-group-panel.tsx'
import { SplitPartyButton } from './split-party-button.tsx'

// The campaign is kept on the device, so without this a test would start with the groups that the
// one before it saved.
beforeEach(emptyDevice)

/**
 * Has no place of its own. Tests that need one, or need the group hidden, override the fields.
 */
const scouts: PartyGroup = {
  id: 'scouts',
  name: 'Scouts',
  colour: 'blue',
  letter: 'B',
  status: 'active',
  locationId: null,
  createdAt: 1,
}

/**
 * Four characters: the default one, whom tests below call ana, and three whose name is the same as
 * their id. That lets a row be found by 'Group for cleo'.
 */
const purses = [purse(), ...['ben', 'cleo', 'dara'].map((id) => purse({ id, name: id }))]

/** Ben is with the scouts, everybody else with the main group. */
const split = (fields: Partial<PartyGroup> = {}) =>
  campaign({
    purses,
    journal: {
      world: {
        ...readWorld(undefined),
        groups: [{ ...scouts, ...fields }],
        mainGroup: { name: 'Guards', colour: 'green' },
        characterPositions: [
          { purseId: 'ben', inParty: true, groupId: 'scouts', locationId: null, visible: true, sheetVisible: true },
        ],
      },
    },
  })

/**
 * The order matters: the device gets its campaign first, and then the test's table replaces it.
 * Following starts after that and ends with the test.
 */
async function open(table = split()) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
  onTestFinished(followCampaign())
  const component = () => (
    <>
      <SplitPartyButton />
      <PartyGroupsPanel onPlacement={() => {}} />
    </>
  )
  // A single root route with its history in memory is enough for components that need a router
  // around them.
  const routeTree = createRootRoute({ component })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
}

/** What another window did. */
async function meanwhile(table: CampaignTable) {
  // Writes past the screen, straight to storage. showNewest runs inside act so that React has
  // drawn the news before the test goes on.
  await changeCampaign(() => table)
  await act(showNewest)
}

const press = async (name: string | RegExp) =>
  userEvent.click(await whenReady(() => screen.getByRole('button', { name })))
/**
 * Reads storage rather than the screen, so expectations on it are about what was really saved.
 */
const groups = async () => readWorld((await readCampaign()).journal.world).groups ?? []

test('saving the groups keeps what was done to them elsewhere meanwhile', async () => {
  await open()
  await press('Edit groups…')
  const name = await screen.findByLabelText('Group B name')
  await userEvent.clear(name)
  await userEvent.type(name, 'Riders')
  // Comes after the name was typed but before it is saved, and changes two other fields of the
  // same group.
  await meanwhile(split({ hidden: true, colour: 'plum' }))
  // Waits until the open dialog shows the news. Saving sooner would not test an editor that holds
  // both changes.
  await waitFor(() => expect(within(screen.getByRole('dialog')).getByRole('checkbox')).toHaveProperty('checked', true))
  await press('Save groups')
  // Each field keeps its latest change: the name from this dialog, the colour and the hiding from
  // the other window.
  await waitFor(async () => expect(await groups()).toMatchObject([{ name: 'Riders', hidden: true, colour: 'plum' }]))
})

test('a party that changed since the split was reviewed is split only after another look', async () => {
  await open(campaign({ purses }))
  await press('Split the party into groups')
  await userEvent.type(await screen.findByLabelText('Group B name'), 'Riders')
  const cleo = screen.getByRole('group', { name: 'Group for cleo' })
  await userEvent.click(within(cleo).getByRole('button', { name: /group B/ }))
  await press('Review split…')
  // The review was opened for a party that was whole. Now the scouts exist, so the same split
  // makes three groups: the main one, Scouts and Riders.
  await meanwhile(split())
  await screen.findByText('Split the party into 3 groups?')
  const confirm = () =>
    userEvent.click(within(screen.getByRole('dialog')).getByRole('button', { name: 'Split the party' }))
  await confirm()
  // Seeing the new count isn't enough: the first confirmation is refused, and storage still holds
  // the scouts alone.
  await screen.findByText(/The party's groups changed/)
  expect(await groups()).toHaveLength(1)

  await press('Back')
  // The scouts are blue, so plum is free for the new group.
  await userEvent.click(await screen.findByRole('radio', { name: 'Plum' }))
  await press('Review split…')
  await confirm()
  await screen.findByText('The party is split')
  // Riders was drafted as group B, but the scouts hold that letter by now, so it is saved as C.
  expect(await groups()).toMatchObject([{ name: 'Scouts' }, { name: 'Riders', letter: 'C' }])
})

test('whoever splits off from a hidden group stays hidden unless the DM decides otherwise', async () => {
  // Only ben and cleo have positions, which leaves ana and dara with the main group. Letters A and
  // B are in use, so the new group is C.
  const characterPositions = ['ben', 'cleo'].map((purseId) => position({ purseId, groupId: 'scouts' }))
  const world = { ...readWorld(undefined), groups: [{ ...scouts, hidden: true }], characterPositions }
  await open(campaign({ purses, journal: { world } }))
  await press('Split off a group')
  await userEvent.type(await screen.findByLabelText('Group C name'), 'Thieves')
  const cleo = screen.getByRole('group', { name: 'Group for cleo' })
  await userEvent.click(within(cleo).getByRole('button', { name: /Thieves/ }))
  await press('Review split…')
  // Nobody touched the checkbox: it is ticked because cleo comes from the hidden scouts.
  expect(within(screen.getByRole('dialog')).getByRole('checkbox')).toHaveProperty('checked', true)
})

test('whoever is somewhere alone begins a group there, in one step with the split', async () => {
  const alone = { purseId: 'dara', inParty: false, locationId: 'mill', visible: true, sheetVisible: true }
  const mill = { id: 'mill', kind: 'region', parentId: null, name: 'Mill', description: '' } as const
  // The party itself has no current location, so a new group at the mill can only have got it from
  // dara.
  const market = { locations: [mill], currentLocationId: null }
  const world = { ...readWorld(undefined), characterPositions: [alone] }
  await open(campaign({ purses, journal: { market, world } }))
  await press('Split the party into groups')
  await userEvent.type(await screen.findByLabelText('Group B name'), 'Millers')
  const dara = await screen.findByRole('group', { name: 'Group for dara' })
  // She is in no group yet, so none of the letters is pressed.
  expect(within(dara).queryByRole('button', { pressed: true })).toBeNull()
  await userEvent.click(within(dara).getByRole('button', { name: /group B/ }))
  await press('Review split…')
  // Choosing a group and opening the review write nothing. Her position changes only with the
  // confirmation, together with the new group.
  expect(readWorld((await readCampaign()).journal.world).characterPositions).toEqual([alone])
  await userEvent.click(within(screen.getByRole('dialog')).getByRole('button', { name: 'Split the party' }))
  await screen.findByText('The party is split')
  const [millers] = await groups()
  expect(millers).toMatchObject({ name: 'Millers', locationId: 'mill' })
  const { characterPositions } = readWorld((await readCampaign()).journal.world)
  // The id ties her position to the very group that was just made, and inParty has turned true.
  expect(characterPositions).toMatchObject([{ purseId: 'dara', inParty: true, groupId: millers?.id }])
})

test('whoever splits off from another group stays where that one is, and whoever was alone comes to them', async () => {
  const [inn, mill] = ['inn', 'mill'].map(
    (id) => ({ id, kind: 'region', parentId: null, name: id, description: '' }) as const,
  )
  const { journal, ...table } = split({ locationId: 'mill' })
  // The main group's place is the inn while the scouts are at the mill, so the two can't be
  // mistaken for each other in the result.
  const market = readMarket({ locations: [inn, mill], currentLocationId: 'inn' })
  // Replaces the positions that split gave: dara is now with the scouts at the mill, and cleo is
  // alone at the inn.
  const characterPositions = [
    ...['ben', 'dara'].map((purseId) => position({ purseId, groupId: 'scouts' })),
    position({ purseId: 'cleo', inParty: false, locationId: 'inn' }),
  ]
  const world = { ...readWorld(journal.world), characterPositions }
  await open({ ...table, journal: { ...journal, market, world } })
  await press('Split off a group')
  await userEvent.type(await screen.findByLabelText('Group C name'), 'Stray')
  for (const name of ['dara', 'cleo']) {
    const who = screen.getByRole('group', { name: `Group for ${name}` })
    await userEvent.click(within(who).getByRole('button', { name: /group C/ }))
  }
  // The place offered is dara's, though cleo was at the inn. Waiting for it makes sure both
  // choices have been taken in before the review.
  await screen.findByRole('option', { name: 'Stays here: mill' })
  await press('Review split…')
  await userEvent.click(within(screen.getByRole('dialog')).getByRole('button', { name: 'Split the party' }))
  await screen.findByText('The party is split')
  // Stray stays at the mill with dara, which means cleo came over from the inn, and the scouts
  // have not moved.
  expect(await groups()).toMatchObject([{ locationId: 'mill' }, { name: 'Stray', locationId: 'mill' }])
})

test('some go ashore while another group is at sea, and nobody seems to join it', async () => {
  const { purses: crew, ...table } = atSea()
  await open({ ...table, purses: [...crew, ...['dara', 'emil'].map((id) => purse({ id, name: id }))] })
  await press('Split off a group')
  await userEvent.type(await screen.findByLabelText('Group C name'), 'Stray')
  const emil = within(screen.getByRole('group', { name: 'Group for emil' }))
  emil.getByRole('button', { name: /group A/, pressed: true })
  // The query gives null where get would throw. emil can stay in group A or go to C, but the group
  // at sea isn't offered to him.
  expect(emil.queryByRole('button', { name: /Scouts/ })).toBeNull()
  await userEvent.click(emil.getByRole('button', { name: /group C/ }))
  await press('Review split…')
  const dialog = within(screen.getByRole('dialog'))
  dialog.getByText('Ben,')
  await userEvent.click(dialog.getByRole('button', { name: 'Split the party' }))
  await screen.findByText('The party is split')
  // The list has only the groups besides the main one, so two entries mean three groups in all.
  expect(await groups()).toMatchObject([{ name: 'Scouts' }, { name: 'Stray' }])
})

test('a main group that everybody left stands nowhere, and holds up nobody who splits off', async () => {
  const { journal, ...table } = split()
  const world = readWorld(journal.world)
  // Everybody but ben has left the party, and he is with the scouts, so the main group has no
  // members.
  const left = ['ana', 'cleo', 'dara'].map((purseId) => position({ purseId, inParty: false }))
  const characterPositions = [...world.characterPositions, ...left]
  await open({ ...table, journal: { ...journal, world: { ...world, characterPositions } } })
  within(await screen.findByRole('article', { name: /group A/ })).getByText(/nobody there now/)
  await press('Split off a group')
  await userEvent.type(await screen.findByLabelText('Group C name'), 'Stray')
  // Looking for a button without a name throws if there is more than one. So this also checks that
  // dara can go only to the new group, not to the main group or the scouts.
  await userEvent.click(within(screen.getByRole('group', { name: 'Group for dara' })).getByRole('button'))
  await press('Review split…')
  // The main group still counts although nobody is in it: with Scouts and Stray that makes three.
  await screen.findByText('Split the party into 3 groups?')
})

test('whoever is away from a split party reads where they are, not that they are with a group', async () => {
  const { journal, ...stores } = split()
  const world = readWorld(journal.world)
  const thrum = { id: 'thrum', name: 'Thrum', kind: 'region', parentId: null, description: '' } as const
  const market = { locations: [thrum], currentLocationId: null }
  // The scouts still exist, so the party is split, but ana is outside it with a place of her own.
  const ana = position({ inParty: false, locationId: 'thrum' })
  const characterPositions = [...world.characterPositions, ana]
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ ...stores, journal: { world: { ...world, characterPositions }, market } }))
  onTestFinished(followCampaign())
  // The seat belongs to the device rather than to the campaign, so it is set apart from the table
  // and put back when the test ends.
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  onTestFinished(() => setSeat(defaultSeat))
  render(<PlayerGroupPanel />)
  const own = within(await screen.findByRole('region', { name: 'Your group' }))
  own.getByText("You're away from the party")
  own.getByText('Thrum')
  // The panel must not claim a group as well as saying that she is away.
  expect(own.queryByText(/^You're with/)).toBeNull()
})
