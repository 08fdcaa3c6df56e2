/*
 * Tests the placement panel against real device storage, from pressing buttons to reading back
 * what was stored. Each test builds a small campaign, stores it, renders the panel in a throwaway
 * router and works it by its labels. Changes from another window are played by writing to storage
 * directly and then showing the newest state. Results are mostly read from storage, after waiting
 * for a text that proves the action has finished.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { emptyMarket } from '#model/records/places/market-state.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { campaign, holding, position, purse } from '#model/testing/campaign.ts'
import { earlyToasts } from '#platform/toasts.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { giversAway } from '../give-recipients.ts'
import { CharacterPlacementPanel } from './character-placement-panel.tsx'

// Storage outlives a single test, so each one begins with an emptied device.
beforeEach(emptyDevice)

const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 0 })
/**
 * The only location and also the market's current one, so the party stands here and whoever leaves
 * it starts out here.
 */
const inn = { id: 'inn', name: 'Inn', kind: 'region', parentId: null, description: '' } as const
/**
 * The summaries count these as 2 items, since five torches are one holding. The ring is attuned so
 * that a test can see the attunement end on its return.
 */
const goods = [
  holding({ id: 'ring', name: 'Ring', requiresAttunement: 'Yes', attuned: true }),
  holding({ id: 'torch', name: 'Torch', quantity: 5 }),
]

/**
 * The given stores replace the default purses or holdings as a whole. The journal is set after
 * them, so one passed in there would be overwritten. Without a place no position is stored, and
 * the characters count as in the party.
 */
const start = (stores: Partial<CampaignTable> = {}, place?: Parameters<typeof position>[0]) =>
  campaign({
    purses: [purse(), purse({ id: 'ben', name: 'Ben', copper: 0 }), fund],
    holdings: goods,
    ...stores,
    journal: {
      market: { ...emptyMarket(), locations: [inn], currentLocationId: 'inn' },
      world: { ...emptyWorld(), characterPositions: place ? [position(place)] : [] },
    },
  })

/**
 * Plays the parent that owns the selection; without it a choice in the panel would have no effect.
 */
function Screen() {
  const [selectedId, setSelectedId] = useState('ana')
  return <CharacterPlacementPanel selectedId={selectedId} onSelect={setSelectedId} />
}

async function open(table: CampaignTable, component = Screen) {
  // The order matters: storage is made ready, the test's table replaces what is there, and only
  // then is the campaign followed and rendered.
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
  // Following returns its own way to stop, which runs when the test is over, so no test listens on
  // into the next.
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  // The route and the table arrive asynchronously. The save button shows that both are there.
  await screen.findByRole('button', { name: 'Save character placement' })
}

/** What another window did. */
async function meanwhile(change: (table: CampaignTable) => CampaignTable) {
  await changeCampaign(change)
  // Wrapped in `act` so that React has rendered the new state before the test goes on.
  await act(showNewest)
}

/**
 * Ana's claim is on a gem that isn't among her goods, so adding it changes what a return would
 * cover without changing what she carries.
 */
const claim = { holdingId: 'gem', purseId: 'ana', choice: 'need', at: 1, by: 'dm', commandId: 'c' } as const
const withClaim = (table: CampaignTable) => ({
  ...table,
  journal: { ...table.journal, lootClaims: { claims: [claim] } },
})

/**
 * Waits for the button to appear, whereas `tick` expects its box to be there already.
 */
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
const tick = (name: string) => userEvent.click(screen.getByRole('checkbox', { name }))
/**
 * Typing adds to what a field holds, so it is cleared first.
 */
const write = async (label: string, text: string) => {
  await userEvent.clear(screen.getByLabelText(label))
  await userEvent.type(screen.getByLabelText(label), text)
}
/**
 * Reads from storage, not from the screen, so it proves what was saved.
 */
const placeOf = async (id: string) => characterPlacement(await readCampaign(), { id })

test('who leaves with something is asked about, and keeps it unless the DM chooses otherwise', async () => {
  await open(start())
  await tick('In party')
  await press('Save character placement')
  await screen.findByText('Ana left with 2 items and 100 gp.')
  // No location was chosen. The editor falls back on where Ana was, which is the party's inn.
  expect(await placeOf('ana')).toMatchObject({ inParty: false, locationId: 'inn' })
  await press('Keep with Ana')
  await screen.findByRole('button', { name: "Return Ana's items and coins to the party (2 items and 100 gp)" })
  // Keeping is not a change: the holdings are the same as at the start.
  expect((await readCampaign()).holdings).toEqual(goods)
  // The party's list, which had the way to part with them, is without them now.
  screen.getByRole('button', { name: 'Remove Ana' })

  await userEvent.selectOptions(screen.getByLabelText('Choose a character or NPC'), 'Ben · In party')
  // Ana's form is still mounted but hidden. Queries by role pass over hidden elements, so this
  // finds Ben's box.
  await tick('Visible to players')
  await press('Save character placement')
  await screen.findByRole('option', { name: 'Ben · In party · Hidden' })
  // Hiding Ben is reported like a departure, but he has neither goods nor coins, so no question
  // may follow. The option's new label has already shown that the save arrived.
  expect(screen.queryByRole('status', { name: 'Ben left the party' })).toBeNull()
})

test('a property stays with who leaves, which the question says, and can be given from there', async () => {
  await open(start({ holdings: [...goods, holding({ id: 'mill', name: 'Mill', kind: 'property' })] }))
  // Nobody has to give anything away while all are in the party; after leaving, Ana does.
  expect(giversAway(await readCampaign())).toEqual([])
  await tick('In party')
  await press('Save character placement')
  // The same sentence is expected twice, in the question and again in the form that replaces it.
  const stays = 'Mill is not a physical item. Properties stay with the character; transfer them with Give.'
  await screen.findByText(stays)
  await press('Choose what to return…')
  await screen.findByText(stays)
  expect(giversAway(await readCampaign()).map(({ name }) => name)).toEqual(['Ana'])
})

test('what cannot be returned any more is told, although nothing is left to choose from', async () => {
  await open(start({}, { inParty: false }))
  await press(/^Return Ana's items/)
  await press('Review return')
  // Written to storage between review and return, with the newest state shown only after the
  // press, so the return meets goods that no longer exist.
  await changeCampaign((table) => ({ ...table, purses: [purse({ copper: 0 }), fund], holdings: [] }))
  await press('Return to party')
  await act(showNewest)
  // The message is looked for among the toasts, and polled because it arrives some time after the
  // press.
  await expect
    .poll(() => earlyToasts.read())
    .toMatchObject([{ type: 'error', title: expect.stringContaining('Nothing moved.') }])
})

test('a downtime in hours ends to the minute, and until then nothing but the visibility changes', async () => {
  await open(start())
  await press(/^Start a downtime action/)
  await userEvent.type(screen.getByLabelText('Action'), 'Copying letters')
  await userEvent.selectOptions(screen.getByLabelText('Duration unit'), 'Elapsed campaign hours')
  await write('Elapsed campaign hours', '30')
  await press('Start character downtime')
  // The campaign starts at minute 0, so 30 hours end at minute 1800: one day of 1440 minutes and
  // 360 more, which is 06:00.
  await screen.findByText('Returns after 30 campaign hours, on day 1 at 06:00. Returns to the party.')
  for (const field of [
    screen.getByRole('checkbox', { name: 'In party' }),
    screen.getByLabelText('Individual location'),
  ])
    expect(field).toHaveProperty('disabled', true)
  await tick('Visible to players')
  await press('Save character placement')
  await screen.findByText('Recorded.')
  await press('Cancel character downtime & restore placement')
  await screen.findByText('Start a downtime action')
  // Cancelling restores the placement from before, but the visibility that was changed during the
  // downtime stays changed.
  expect(await placeOf('ana')).toEqual(position({ visible: false }))
})

test('who is elsewhere comes to the party with one press, and several go away for the same', async () => {
  await open(start({}, { inParty: false, locationId: null, visible: false }))
  await press('Move to where the party is')
  await screen.findByText('At a location · Inn · Hidden from players')
  // Moving takes the visibility along as it was: Ana arrives at the inn still hidden.
  expect(await placeOf('ana')).toEqual(position({ inParty: false, locationId: 'inn', visible: false }))

  await press(/^Start a downtime action/)
  await userEvent.type(screen.getByLabelText('Action'), 'Guard duty')
  await write('Campaign days', '3')
  await press('Start character downtime')
  await screen.findByText('Downtime: Guard duty')
  await userEvent.selectOptions(screen.getByLabelText('Choose a character or NPC'), 'Ben · In party')
  // Nothing is typed for Ben. Campaign time hasn't moved since Ana left, so his form is already
  // open and filled in with her action and length.
  await press('Start character downtime')
  await waitFor(async () =>
    expect((await placeOf('ben')).downtime).toMatchObject({ name: 'Guard duty', finishMinute: 3 * 1440 }),
  )
})

test('an NPC’s own screen shows nobody else, and closes the sheet to players', async () => {
  // The panel gets no selection here; the NPC's id alone decides who is shown.
  await open(start({ purses: [purse({ control: 'npc' }), fund] }), () => <CharacterPlacementPanel npcId="ana" />)
  expect(screen.queryByLabelText('Choose a character or NPC')).toBeNull()
  await tick('NPC sheet visible to players')
  await press('Save character placement')
  await screen.findByText('Recorded.')
  expect(await placeOf('ana')).toEqual(position({ sheetVisible: false }))
})

test('a draft outlives a look at somebody else, and takes over what was changed elsewhere', async () => {
  await open(start({}, { inParty: false, locationId: 'inn' }))
  await userEvent.selectOptions(screen.getByLabelText('Individual location'), 'Unassigned / NPC list')
  const choice = screen.getByLabelText('Choose a character or NPC')
  await userEvent.selectOptions(choice, 'Ben · In party')
  await userEvent.selectOptions(choice, 'Ana · Away / NPC list')
  // The other window hides Ana while the draft for her location is still unsaved.
  await meanwhile(() => start({}, { inParty: false, locationId: 'inn', visible: false }))
  await screen.findByText('At a location · Inn · Hidden from players')
  await press('Save character placement')
  await screen.findByText('Recorded.')
  // The location comes from the draft and the visibility from the other window, because a draft
  // holds only the fields that were touched.
  expect(await placeOf('ana')).toEqual(position({ inParty: false, locationId: null, visible: false }))
})

test('what changed while the DM looked at it moves nothing, keeps the choices, and can be looked at again', async () => {
  await open(start({}, { inParty: false }))
  await press(/^Return Ana's items/)
  await write('How many Torch', '2')
  await write('Coins', '0 gp')
  await press('Review return')
  // The claim arrives after the review, so what was reviewed no longer matches what is stored.
  await meanwhile(withClaim)
  await press('Return to party')
  expect((await screen.findByRole('alert')).textContent).toBe(
    "Ana's items, coins or claims changed. Nothing moved. Review the return again. Your choices are kept.",
  )
  // The refusal is complete: neither the ring nor a part of the torches has moved.
  expect((await readCampaign()).holdings).toEqual(goods)
  await press('Review return')
  // Of 5 torches 2 were chosen, so 3 stay, which also shows that the choices outlived the refusal.
  await screen.findByText('3 stay')
  await press('Return to party')
  await screen.findByRole('button', { name: "Return Ana's items and coins to the party (1 item and 100 gp)" })
  const { holdings } = await readCampaign()
  // The ring moves whole and loses its attunement. The torches are split into two holdings, 2 for
  // the fund and 3 for Ana.
  expect(holdings.map(({ name, purseId, quantity, attuned }) => [name, purseId, quantity, attuned])).toEqual([
    ['Ring', 'fund', 1, undefined],
    ['Torch', 'fund', 2, undefined],
    ['Torch', 'ana', 3, undefined],
  ])
})

test('a return needs an item, coins that are there, or a claim to withdraw', async () => {
  await open(start({}, { inParty: false }))
  await press(/^Return Ana's items/)
  // Deselects the items, so that the coins alone decide whether there is anything to review.
  await press('None')
  const canReview = async (coins: string) => {
    await userEvent.clear(screen.getByLabelText('Coins'))
    if (coins) await userEvent.type(screen.getByLabelText('Coins'), coins)
    return !screen.getByRole('button', { name: 'Review return' }).matches(':disabled')
  }
  // Nothing written, a zero, and one copper more than Ana's 100 gp are all refused. The text is
  // compared along with the result so that a failure names the amount.
  for (const coins of ['', '0 cp', '100 gp 1 cp']) expect([coins, await canReview(coins)]).toEqual([coins, false])
  expect(await canReview('3 cp')).toBe(true)
  await meanwhile(withClaim)
  // With a claim to withdraw, the same zero that was refused before is enough.
  expect(await canReview('0 cp')).toBe(true)
})
