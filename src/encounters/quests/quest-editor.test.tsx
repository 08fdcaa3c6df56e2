/*
 * Drives the quest screen as the DM would, with a campaign in real storage, and checks either what
 * the screen says or what ends up stored. `openQuest` prepares each test: it empties the device,
 * writes a campaign with one quest and then renders the screen with that quest open. Several tests
 * leave a field unsaved on purpose, to show that the next step saves it first.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { Quest } from '#model/records/quests/quest.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, faction, purse, quest } from '#model/testing/campaign.ts'
import { person } from '#model/testing/services.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { QuestsScreen } from './quests-screen.tsx'

/**
 * Waits for the button to appear, so it can follow straight after a step that loads or saves
 * something. A plain string has to match the whole accessible name, including the "…" or "→" in
 * it.
 */
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))

/**
 * The order counts: the storage is emptied before the campaign is written, and the campaign is
 * there before the screen starts to read it.
 */
async function openQuest(given: Quest, reports: CampaignReport[] = []) {
  await emptyDevice()
  const place = { kind: 'region' as const, parentId: null, description: '' }
  // Ids equal names here, so a test can pass `Coast` as a location id and look for the same word
  // on the screen.
  const locations = ['Coast', 'Hills'].map((name) => ({ ...place, id: name, name }))
  const market = { locations, currentLocationId: 'Hills' }
  // Two people share the name Guard and differ only in their place, which the last test depends
  // on.
  const guards = locations.map(({ id }) => person(id, { name: 'Guard', locationId: id }))
  const world = { ...emptyWorld(), npcs: guards.map(({ npc }) => npc) }
  const journal = { quests: { quests: [given] }, factions: [faction()], reports, market, world }
  await changeCampaign(() => campaign({ purses: [purse(), ...guards.map((guard) => guard.purse)], journal }))
  // `followCampaign` runs at once; what it returns is called when the test ends, so one test's
  // subscription doesn't reach into the next.
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: () => <QuestsScreen dm /> })
  // The quest's id in the address makes the desk open the editor right away.
  const history = createMemoryHistory({ initialEntries: [`/?quest=${given.id}`] })
  render(<RouterProvider router={createRouter({ routeTree, history }) as never} />)
}

test('a reward in renown that was only typed is saved before its quest is completed, which pays it', async () => {
  await openQuest(quest())
  await press('Add a renown reward')
  // The reward hasn't been saved at this point. Pressing this has to save it before the sheet
  // opens.
  await press('Close quest…')
  // The sentence counts the rewards of the stored quest, so it appears only if the typed reward
  // was saved before.
  await screen.findByText(/^Completing applies this quest's renown reward now/)
  await press('Mark completed')
  // Reads the storage anew at each call, so that `waitFor` sees the change once it has arrived.
  const standing = async () => (await readCampaign()).journal.factions?.[0]?.standing
  await waitFor(async () => expect(await standing()).toMatchObject({ ana: [10, 10] }))
})

test('renown that is given after a secret quest doesn’t tell its title', async () => {
  await openQuest(quest({ status: 'completed' }))
  await userEvent.selectOptions(await screen.findByLabelText('Offer faction'), 'The Guild')
  await press('Apply renown')
  const news = async () => JSON.stringify((await readCampaign()).journal.news)
  // The news must have arrived before the next check. On empty news, the title would be absent for
  // the wrong reason and the test would prove nothing.
  await waitFor(async () => expect(await news()).toMatch(/Quest reward/))
  expect(await news()).not.toContain('missing ledger')
})

test('what was only typed of a draft is saved before players are told of it', async () => {
  await openQuest(quest())
  await userEvent.type(await screen.findByLabelText('What the players read'), 'The abbot wants his bell back.')
  // No Save was pressed, so the text reaches the storage only if this button saves the draft
  // before it opens the sheet.
  await press('Reveal…')
  await press('Reveal to the party')
  const stored = async () => (await readCampaign()).journal.quests?.quests[0]
  const told = { audience: { kind: 'party' }, summary: expect.stringContaining('The abbot wants his bell back.') }
  await waitFor(async () => expect(await stored()).toMatchObject(told))
})

test('nobody is told to pay again what they gave by hand, or before the session ended', async () => {
  // The half sentence about ended sessions appears only when the journal holds a report, so one is
  // supplied.
  await openQuest(quest(), [{ id: 'evening', name: 'Evening 1', at: 1, snapshot: JSON.stringify(campaign()) }])
  await press('Link a receipt')
  await screen.findByText(/^Items .* no receipt, and sessions that have ended .* needn’t be paid again/)
})

test('who wrote one quest and comes back is led from the empty list in play to the drafts', async () => {
  await openQuest(quest())
  // The desk opens at the list of its open quest, here Drafts, so the test first has to go to the
  // empty one.
  await userEvent.click(await screen.findByRole('tab', { name: /^In play/ }))
  // Nothing was typed in the search, and the link to the other list must appear all the same.
  await press('1 in Drafts →')
  await screen.findByRole('button', { name: /^The missing ledger/ })
})

test('a search finds a quest that is done from the list of those in play', async () => {
  await openQuest(quest({ title: 'The forged will', status: 'completed' }))
  await userEvent.click(await screen.findByRole('tab', { name: /^In play/ }))
  // The finished quest isn't in the chosen list, so the hit can only show up as a link to Done.
  await userEvent.type(screen.getByRole('searchbox'), 'forged')
  await press('1 in Done →')
  await screen.findByRole('button', { name: /^The forged will/ })
})

test('whoever reads a quest far away reads where it is', async () => {
  await openQuest(quest({ locationIds: ['Coast'] }))
  await press('View as player')
  // The preview is loaded when it is first needed, so the text has to be awaited.
  await screen.findByText('Where: Coast')
})

test('who gives a quest is told from others of the same name by where they are', async () => {
  await openQuest(quest())
  const giver = await screen.findByLabelText('Given by')
  // Compares the whole list in order, with the empty choice first. Two bare entries "Guard" would
  // fail it.
  expect([...giver.querySelectorAll('option')].map(({ text }) => text)).toEqual([
    'Nobody in particular',
    'Guard · Coast',
    'Guard · Hills',
  ])
})
