/*
 * Drives the form that starts and ends sessions from its buttons and checks what ends up in
 * storage. Each test fills an emptied device through open, presses buttons by name and reads the
 * journal back with journal or sessions. What another DM does is played by writing to the campaign
 * with changeCampaign and then calling showNewest, so the form meets changes it didn't make
 * itself. Where a press depends on how much time has passed, performance.now is replaced by a
 * clock that stands still until the test moves it.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createEncounter } from '#ledger/encounters/create-encounter.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import type { DowntimeReceipt } from '#model/records/finance/downtime-receipt.ts'
import type { FinanceRule } from '#model/records/finance/finance-rule.ts'
import { emptyFinance } from '#model/records/finance/finance-state.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import type { ZoneRequest } from '#model/records/party/zone-request.ts'
import { isReturn, tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { campaign, mapRecord, purse } from '#model/testing/campaign.ts'
import { whenReady } from '#platform/testing/when-ready.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { SessionForm } from './session-form.tsx'

beforeEach(emptyDevice)

/**
 * Costs 40 gp a day at 100 copper to the gold piece. Three days of downtime therefore come to 120
 * gp, the sum the finance test below reckons with.
 */
const rent: FinanceRule = {
  id: 'room',
  name: 'A room',
  purseId: 'ana',
  kind: 'expense',
  copper: 4000,
  periodDays: 1,
  holdingId: '',
  active: true,
  carryDays: 0,
  arrears: 0,
}

/**
 * The order matters: the device's campaign has to be ready before its content is replaced, and the
 * content has to be there before the form is rendered. The form sits in a router of its own
 * because it contains links. Tests pass just the parts of the journal they care about.
 */
async function open(journal: Partial<Journal> = {}) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })], journal }))
  // What followCampaign returns is run as the test finishes, so one test doesn't go on following
  // the campaign during the next.
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: SessionForm })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
}

/**
 * A name given as a string has to match in full, so “Start session” doesn't find “Approve downtime
 * & start session”.
 */
const press = async (name: string) => userEvent.click(await whenReady(() => screen.getByRole('button', { name })))
/**
 * Read from storage and not from the screen, so an expectation holds once something has been
 * saved, not when it merely looks that way.
 */
const journal = async () => (await readCampaign()).journal
const sessions = async () => (await journal()).sessions.map(({ name }) => name)

test('who let players edit reads that it ends with the session', async () => {
  await open({ sessions: [{ id: 'first', name: 'Session 1', startedAt: 1, startLedgerIds: [] }] })
  const hint = await screen.findByText(/^Ending a session/)
  expect(hint.textContent).not.toContain('character editing')
  // The first table had no purse with editing allowed. The paragraph found before is checked
  // again, so its text has to change in place.
  await changeCampaign((table) => ({ ...table, purses: [purse({ editingAllowed: true })] }))
  await act(showNewest)
  await waitFor(() => expect(hint.textContent).toContain('“Allow character editing” goes off'))
})

test('an evening begins without downtime once that is said, and asks no more', async () => {
  // With the clock standing still, two presses are zero milliseconds apart, however slow the
  // machine is.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(1_700_000_000_000)
  onTestFinished(() => clock.mockRestore())
  await open()
  await press('Start session')
  // No days have passed since an earlier session, so this answer also switches the reminder off.
  // That is why “End & start next” below leads straight to Session 2 without a question.
  await press('Use 0 days & start session')
  await waitFor(async () => expect(await sessions()).toEqual(['Session 1']))
  await screen.findByRole('button', { name: 'End recorded session' })
  // A double press would end what it began.
  await press('End & start next')
  expect(await sessions()).toEqual(['Session 1'])
  // One second later is beyond the 700 ms pause of the form, so the same press now counts.
  clock.mockReturnValue(1_700_000_001_000)
  await press('End & start next')
  await waitFor(async () => expect(await sessions()).toEqual(['Session 1', 'Session 2']))
  // What it still does would reach the next test.
  await whenReady(() => screen.getByRole('button', { name: 'End recorded session' }))
})

test('what one DM was about to do is dropped once another one has begun the evening: it would end that one', async () => {
  const clock = vi.spyOn(performance, 'now').mockReturnValue(1_700_000_000_000)
  onTestFinished(() => clock.mockRestore())
  await open()
  await press('Start session')
  await screen.findByRole('button', { name: 'Use 0 days & start session' })
  // Has no endedAt, which makes it the session that goes on. Its id differs from the empty one
  // under which the question was opened.
  const begun = { id: 'theirs', name: 'Session 1', startedAt: 1, startLedgerIds: [] }
  const record = async (theirs: Journal['sessions']) => {
    await changeCampaign((table) => ({ ...table, journal: { ...table.journal, sessions: theirs } }))
    await act(showNewest)
  }
  await record([begun])
  await screen.findByRole('button', { name: 'End & start next' })
  expect(screen.queryByRole('dialog')).toBeNull()
  // The clock hasn't moved since their session appeared, so this press falls into the pause and
  // must do nothing. The button staying enabled shows that no command was sent.
  await press('End recorded session')
  expect(screen.getByRole('button', { name: 'End recorded session' })).toHaveProperty('disabled', false)
  // With their session over, none is running, just as when the question was opened. It must not
  // come back on that account.
  await record([{ ...begun, endedAt: 2 }])
  await screen.findByRole('button', { name: 'Start session' })
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('days before an evening pass as they were reviewed, or are worked out again', async () => {
  await open({
    finance: {
      day: 0,
      loans: [],
      downtime: [],
      rules: [rent],
    },
  })
  const name = await screen.findByLabelText('Name of the next session')
  await userEvent.clear(name)
  // The longest name the field takes. “Before ” has 7 characters, so 93 of these 100 are left in
  // the name of the plan, which is cut to 100.
  await userEvent.type(name, 'x'.repeat(100))
  await press('Start session')
  await userEvent.clear(await screen.findByLabelText('Downtime days'))
  await userEvent.type(screen.getByLabelText('Downtime days'), '3')
  await press('Preview downtime calculations')
  const sums = async () => {
    const days = await screen.findByRole('region', { name: 'Downtime before this session' })
    return days.querySelector('dl')?.textContent
  }
  // Of the 120 gp due for three days, the purse covers 100 gp and 20 gp stay owed.
  expect(await sums()).toBe('Expenses paid100 gpUnpaid obligations20 gp')
  expect((await journal()).finance?.downtime[0]?.name).toBe(`Before ${'x'.repeat(93)}`)

  const start = screen.getByRole('button', { name: 'Approve downtime & start session' })
  expect(start.hasAttribute('disabled')).toBe(true)
  const approve = async () => {
    await userEvent.click(await whenReady(() => screen.getByLabelText('I approve the downtime plan.')))
    await userEvent.click(start)
  }
  // Changes the purse and adds a second rule behind the reviewed plan, so its figures no longer
  // fit the campaign and approving it has to fail.
  await changeCampaign(({ journal: { finance = emptyFinance(), ...others }, ...table }) => ({
    ...table,
    purses: [purse({ copper: 500_000 })],
    journal: { ...others, finance: { ...finance, rules: [rent, { ...rent, id: 'stall' }] } },
  }))
  await act(showNewest)
  await approve()
  await screen.findByText(/Recalculate downtime before approving/)
  await press('Recalculate downtime')
  // Two rules at 40 gp for three days make 240 gp. The purse now holds 5,000 gp, so nothing stays
  // unpaid.
  await waitFor(async () => expect(await sums()).toBe('Expenses paid240 gp'))
  // The box has to be ticked again: approval belongs to the id of one plan, and the recalculated
  // one has another.
  await approve()
  await waitFor(async () => expect(await sessions()).toEqual(['x'.repeat(100)]))
  expect((await journal()).finance).toMatchObject({ day: 3, rules: [{ arrears: 0 }, { arrears: 0 }] })
})

test('days that were approved since the last evening aren’t offered again', async () => {
  // A plan of 30 days that has been applied. The quote is empty, since just its days and the
  // moment of applying matter here.
  const days = (id: string, appliedAt: number): DowntimeReceipt => ({
    id,
    name: id,
    days: 30,
    fromDay: 0,
    status: 'applied',
    quote: { loans: [], rules: [], lines: [], balances: [] },
    at: appliedAt,
    appliedAt,
  })
  await open({
    sessions: [{ id: 's', name: 'The ferry', startedAt: 5, endedAt: 7 }],
    downtimePrompt: { enabled: true, days: 30 },
    // The first ones passed as the last evening began.
    finance: { day: 60, loans: [], rules: [rent], downtime: [days('before', 5), days('after', 9)] },
  })
  await press('Start session')
  // Shows 30 and not 60: the plan applied at 5, when the last session started, doesn't count,
  // while the one applied at 9 does.
  await screen.findByText('Approved since the last session: 30 in-game days.')
  await press('Use 0 days & start session')
  // “The ferry” has no number in it, so the sessions are counted: one so far makes the next one
  // Session 2.
  await waitFor(async () => expect(await sessions()).toEqual(['The ferry', 'Session 2']))
  // No more days this time isn't a wish never to be asked again.
  expect(await journal()).toMatchObject({ finance: { day: 60 }, downtimePrompt: { enabled: true } })
})

test('the end of an evening decides who leaves the party', async () => {
  // Open, and due at the end of the session unless the fields say otherwise. Its target map “gone”
  // isn't in the campaign.
  const request = (id: string, fields: Partial<ZoneRequest>): ZoneRequest => ({
    id,
    seatId: id,
    purseId: id,
    fromMapId: null,
    toMapId: 'gone',
    at: { column: 0, row: 0 },
    fromZone: 'loc:a',
    toZone: 'loc:b',
    mode: 'session-end',
    status: 'open',
    createdAt: 1,
    ...fields,
  })
  await open({
    sessions: [{ id: 's', name: 'The ferry', startedAt: 1 }],
    world: {
      ...readWorld(undefined),
      zoneRequests: [
        request('ana', {}),
        request('ben', { mode: 'vote' }),
        request('late', { mode: 'vote', deadline: 9 }),
      ],
    },
  })
  // Two of three: a vote with a deadline of its own isn't decided with the session.
  await screen.findByText('2 party-split requests for the session’s end')
  // Unticks Ben's request, which turns its decision into a refusal.
  await userEvent.click(screen.getByLabelText(/^Apply: Ben/))
  await press('End recorded session')
  await waitFor(async () => expect((await journal()).sessions[0]?.endedAt).toBeGreaterThan(1))
  const { world } = await journal()
  // There is no such place any more, which ends what was approved.
  expect(world?.zoneRequests?.map(({ status }) => status)).toEqual(['cancelled', 'rejected', 'open'])
})

test('with the evening, a fight whose loot is given leaves its map: it would hold the tokens there', async () => {
  // Combat and presentation both name the map “field”, which is also the one to return to. The
  // encounter's id is passed in because it is known only after the encounter was created.
  const fight = (encounterId: string) => {
    const seen = {
      encounterRevision: 0,
      mode: 'theatre',
      phase: 'active',
      scaleConfirmed: false,
      showPlayers: false,
    } as const
    const back = { returnMapId: 'field', returnCamera: { x: 0.5, y: 0.5, zoom: 1 } }
    return {
      ...emptyWorld(),
      maps: [mapRecord('field')],
      tabletop: {
        ...tabletopSessionOf({}),
        activeMapId: 'field',
        presentation: { id: 'fight', mapId: 'field', mode: 'theatre' as const },
      },
      combat: { id: 'fight', encounterId, mapId: 'field', ...seen, ...back },
    }
  }
  await open({ sessions: [{ id: 'first', name: 'Session 1', startedAt: 1, startLedgerIds: [] }] })
  const id = await createEncounter('device', { ...newEncounter(), name: 'Ambush' })
  // Each step names the revision it builds on: concluding takes 0, awarding takes 1. The fight
  // enters the world after both, so its loot is already given when the session ends.
  await encounterRequest('encounters/conclude', { id, revision: 0 })
  await encounterRequest('encounters/award', { id, revision: 1 })
  await changeCampaign((table) => ({ ...table, journal: { ...table.journal, world: fight(id) } }))
  await act(showNewest)
  await press('End recorded session')
  // Has to be waited for, since the form clears the fight after the session was recorded and
  // doesn't wait for it itself.
  await waitFor(async () => expect(readWorld((await journal()).world).combat).toBeUndefined())
  // Nor does it call the players, who are packing up.
  expect(isReturn(readWorld((await journal()).world).tabletop?.activationId ?? '')).toBe(true)
})
