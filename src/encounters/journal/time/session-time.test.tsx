/*
 * Runs the whole screen against the storage of an emptied device, so that a press goes through
 * quoting, sending and reading back. `open` writes a campaign on day 3 at a given minute, shows
 * the screen at an address and waits for its heading. The tests then press what a DM would press
 * and look at the preview's text or at the campaign as stored. Because sending takes a while,
 * stored results are waited for or read after the notice.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { atSea } from '#model/testing/ship-at-sea.ts'
import { project, workingMill } from '#model/testing/working-mill.ts'
import { closeSessionSheet, isSessionSheetOpen } from '#shell/session/sheet-state.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { SessionTimeScreen } from './session-time-advance.tsx'

// Drafts outlast the screen, as the last test shows, so one left by a test could fill the form of
// the next.
beforeEach(emptyDevice)

const purses = [purse(), purse({ id: 'ben', name: 'Ben' })]
/**
 * Has no end and so counts as the running session.
 */
const evening = { id: 's', name: 'An evening', startedAt: 1 }

/**
 * The campaign has to be ready before it can be changed, and it is changed before the screen
 * renders, so the first heading found already shows day 3.
 */
async function open(minuteOfDay: number, { sessions = [evening], address = '/', table = campaign({ purses }) } = {}) {
  await ensureDeviceCampaignReady()
  const finance = { day: 3, minuteOfDay, loans: [], rules: [], downtime: [] }
  // Clock and sessions replace those of whatever table was handed in, so a mill or a ship starts
  // on day 3 as well.
  await changeCampaign(() => ({ ...table, journal: { ...table.journal, finance, sessions } }))
  // Following starts at once; what it returns is run when the test is over.
  onTestFinished(followCampaign())
  // One root route is enough, as the screen takes only the hours from the address.
  const routeTree = createRootRoute({ component: SessionTimeScreen })
  const history = createMemoryHistory({ initialEntries: [address] })
  render(<RouterProvider router={createRouter({ routeTree, history }) as never} />)
  await screen.findByRole('heading', { name: /^Campaign day 3/ })
}

/**
 * Waits for the button. That matters for approving twice in a row, since the button reads
 * “Saving…” while the first command is under way.
 */
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
const preview = () => screen.getByRole('region', { name: 'Time & settlement preview' }).textContent
const approve = () => press('Approve & advance session time')

// Before 06:00, on it, and late in the evening. Only the first lands off the hour: the 30 minutes
// left are rounded up to a full one, so 05:30 becomes 06:30.
test.each([
  [330, 'Day 3, 05:30 → Day 3, 06:30'],
  [360, 'Day 3, 06:00 → Day 4, 06:00'],
  [1380, 'Day 3, 23:00 → Day 4, 06:00'],
])('from minute %i, the next morning is the first one after it', async (minute, span) => {
  await open(minute)
  await press('Next morning')
  expect(preview()).toContain(span)
})

test('whoever has died in the party rises from no rest, unless the DM ticks them', async () => {
  // Both lie at 0 HP, but only Ana has three failed death saves and counts as dead. The first rest
  // therefore brings back Ben alone.
  const sheet = { ...blankCharacterSheet(), hp: 0, maxHp: 67 }
  const fallen = [purse({ sheet: { ...sheet, deathFailures: 3 } }), purse({ id: 'ben', name: 'Ben', sheet })]
  await open(0, { table: campaign({ purses: fallen }) })
  const left = async () => (await readCampaign()).purses.map(({ sheet }) => sheet?.hp)
  await press(/^Long rest/)
  await approve()
  await waitFor(async () => expect(await left()).toEqual([0, 67]))
  // The rest was settled with the first advance, so it has to be chosen again, which leaves Ana
  // unticked once more until the next line.
  await press(/^Long rest/)
  await userEvent.click(screen.getByRole('checkbox', { name: 'Ana (dead)' }))
  await approve()
  await waitFor(async () => expect(await left()).toEqual([67, 67]))
})

test('a rest is for the party, for whoever of it is chosen, and for somebody', async () => {
  await open(1200, { address: '/?hours=2' })
  expect(preview()).toContain('Day 3, 22:00')
  await userEvent.selectOptions(screen.getByLabelText('Award rest'), 'Short rest')
  // Nobody here is dead, so leaving “No rest” ticks the whole party.
  for (const name of ['Ana', 'Ben']) expect(screen.getByRole<HTMLInputElement>('checkbox', { name }).checked).toBe(true)
  await press(/^Long rest/)
  await userEvent.click(screen.getByRole('checkbox', { name: 'Ana' }))
  await userEvent.click(screen.getByRole('checkbox', { name: 'Ben' }))
  await approve()
  // The refusal keeps the draft, so ticking Ben is all that is needed for the next try.
  await screen.findByText('Choose rest recipients.')
  await userEvent.click(screen.getByRole('checkbox', { name: 'Ben' }))
  await approve()
  await screen.findByText('Recorded. It is now Day 4, 04:00.')
  // 20:00 and 8 hours make 1200 + 480 = 1680 minutes, which is 240 past midnight.
  expect((await readCampaign()).journal.finance).toMatchObject({ day: 4, minuteOfDay: 240 })
  // They walk on: nobody rests once more, and a night that the address asked for is over.
  expect(preview()).toContain('Day 4, 05:00')
  // A night chosen and then “+1 h” ends without a rest, so the second receipt names nobody.
  await press(/^Long rest/)
  await press('+1 h')
  await approve()
  // Receipts are stored with the oldest first; the list on the screen turns them round.
  await waitFor(async () =>
    expect((await readCampaign()).journal.world?.timeHistory).toMatchObject([
      { hours: 8, rest: 'long', purseIds: ['ben'] },
      { hours: 1, rest: 'none', purseIds: [] },
    ]),
  )
})

test('what a rest leaves used up is named before it is awarded', async () => {
  // Only “Ki” is both empty and manual. The wand is manual but full, and “Rage” is empty but comes
  // back with a long rest.
  const store = { max: 2, current: 0, recovery: 'manual' } as const
  const resources = [
    { ...store, name: 'Ki' },
    { ...store, name: 'Wand', current: 2 },
    { ...store, name: 'Rage', recovery: 'long' as const },
  ]
  const monk = purse({ sheet: { ...blankCharacterSheet(), resources } })
  await open(1200, { table: campaign({ purses: [monk, purse({ id: 'ben', name: 'Ben' })] }) })
  await press(/^Long rest/)
  screen.getByText(/^This rest doesn’t restore: Ana \(Ki\)\./)
  // Once Ana is unticked she is no recipient, and nothing is left to warn of.
  await userEvent.click(screen.getByRole('checkbox', { name: 'Ana' }))
  expect(screen.queryByText(/^This rest doesn’t restore/)).toBeNull()
  // Whoever joins them now rests, too.
  await changeCampaign((now) => ({ ...now, purses: [...now.purses, purse({ id: 'cara', name: 'Cara' })] }))
  // Brings the stored change to the screen. Cara's id isn't among those who stay awake, so she is
  // ticked without anybody doing so.
  await act(showNewest)
  expect((await screen.findByRole<HTMLInputElement>('checkbox', { name: 'Cara' })).checked).toBe(true)
})

test('characters work at properties meanwhile if the DM lets them', async () => {
  // Ana is the only one on the job, so its labor shows whether characters may work: none at first,
  // then 6 of 24 hours, a quarter of a day.
  const jobs = [project({ name: 'Barn', assignments: [{ purseId: 'ana', share: 100 }] })]
  await open(0, { table: workingMill({ jobs }), address: '/?hours=6' })
  expect(preview()).toContain('Barn: 0 labor days')
  await userEvent.click(screen.getByRole('checkbox', { name: /^Allow assigned characters/ }))
  expect(preview()).toContain('Barn: 0.25 labor days · active')
  await approve()
  await screen.findByText(/^Recorded/)
  // Stored in hundredths of a labor day, so 0.25 is kept as 25.
  expect((await readCampaign()).journal.propertyOperations?.jobs).toMatchObject([{ progress: 25 }])
})

test('a ship at sea stays where it is, and says so', async () => {
  // Even the longest advance the form takes doesn't move the voyage on.
  await open(0, { table: atSea(), address: '/?hours=24' })
  expect(preview()).toContain('Voyages, journeys and ordered work wait for downtime days.')
})

test('hours that can’t pass say why', async () => {
  // Two things are wrong at once. The hours are refused in the preview right away, while the
  // missing session is told only on approval.
  await open(0, { sessions: [], address: '/?hours=25' })
  expect(screen.getByRole('alert').textContent).toBe('Advance between 1 and 24 hours at a time.')
  await press('+1 h')
  expect(screen.queryByRole('alert')).toBeNull()
  await approve()
  await screen.findByText('Start a recorded session first.')
  // The sheet's state lives outside the rendered screen, so it would stay open for later tests.
  onTestFinished(closeSessionSheet)
  await press('Start a recorded session')
  expect(isSessionSheetOpen()).toBe(true)
})

test('a note whose page ends stands there again', async () => {
  const note = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Time advance note' })
  await open(0)
  await userEvent.type(note(), 'Through the marsh')
  // Takes the screen away as leaving the page would. The campaign is then written anew, so the
  // note can only come from the draft.
  cleanup()
  await open(0)
  await waitFor(() => expect(note().value).toBe('Through the marsh'))
})
