/*
 * Tests the campaign's records as a whole, on a real table in the device's storage and with a
 * router around them. The open helper stores a campaign with three reports, sets the seat and
 * turns to the archived reports; each test then clicks its way on and reads the text on the
 * screen. The fixtures hold pairs of things, one that a player with Ana may read and one that is
 * Ben's or the DM's, so a leak shows as extra text.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { useSessionSummary } from '#ledger/archives/use-archives.ts'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { CommandInput } from '#model/engine/vocabulary.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper, copperToCoins } from '#model/base/money/coins.ts'
import type { CharacterRoll } from '#model/records/characters/character-roll.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { deferredReportMark } from '#model/rules/journal/deferred-report.ts'
import { campaign, dm, purse, quest } from '#model/testing/campaign.ts'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { CampaignRecords } from './campaign-records.tsx'

// Each test starts on an empty device, as the campaign is really stored.
beforeEach(emptyDevice)
// The seat is kept outside the components, so a player's seat would otherwise carry over into the
// next test.
afterEach(() => setSeat(defaultSeat))

const purses = [purse(), purse({ id: 'ben', name: 'Ben' })]
const line = (id: string, purseId: string, copper: number) => ({
  id,
  purseId,
  shopId: null,
  summary: id,
  copper,
  at: 5,
})
/**
 * Its id is what the report and the quest log entries refer to, and its end is the report's time.
 */
const session = { id: 's1', name: 'The harbour', startedAt: 1, endedAt: 9 }
/**
 * Ana receives 300 and Ben loses 70. The later line is put first, so the reader has to sort them
 * by time itself.
 */
const ledger = [line('Ana’s wages', 'ana', 300), { ...line('Ben’s secret debt', 'ben', -70), at: 4 }]
/**
 * Stays between the DM and Ben, and serves to check how the reader labels something private.
 */
const answer = { id: 'n', at: 6, from: 'dm', to: 'dm', purseId: 'ben', text: 'Nobody saw you.' } as const
const roll: CharacterRoll = {
  id: 'r',
  seq: 1,
  at: 7,
  characterId: 'ana',
  character: 'Ana',
  actor: 'Ana',
  label: 'Does the ferry run?',
  formula: '1d100',
  count: 1,
  sides: 100,
  modifier: 0,
  dice: [31],
  mode: 'normal',
  total: 31,
  source: 'device',
}
const vote = { id: 'vote', at: 6, sessionId: 's1', text: 'Four seats to three.', shared: true }
/**
 * A quest the party knows, with one entry that may be told, one that isn't shared, and one from
 * another session.
 */
const known = quest({
  title: 'The salt tax',
  audience: { kind: 'party' },
  log: [
    vote,
    { ...vote, id: 'plot', text: 'The mayor paid for it.', shared: false },
    { ...vote, id: 'old', sessionId: 's0' },
  ],
})
/**
 * Known to Ben alone, though its entry is shared and belongs to the same session.
 */
const secret = quest({
  id: 'oath',
  title: 'An oath',
  audience: { kind: 'characters', purseIds: ['ben'] },
  log: [{ ...vote, id: 'sworn' }],
})
/**
 * What the first report's snapshot holds. The rolls, the note and the quests are only in here and
 * not in the running campaign, so whatever the reader shows of them was read from the archive.
 */
const archived = campaign({
  purses: purses.map((one) => (one.id === 'ana' ? { ...one, rolls: [roll] } : one)),
  ledger,
  notes: [answer],
  journal: {
    sessions: [session],
    events: [{ id: 'saved', at: 6, kind: 'management', summary: 'Character sheet updated: Ana', purseId: 'ana' }],
    quests: { quests: [known, secret] },
  },
})

/**
 * Without purse ids the seat stays at its default, which the tests use as the DM's; with them it
 * is a player's.
 */
async function open(purseIds?: string[]) {
  const report = { id: 's1', name: 'The harbour', at: 9, snapshot: JSON.stringify(archived) }
  // One report for each outcome: a readable one, one whose snapshot is broken JSON, and a deferred
  // one. All have the same time, so sorting leaves them in this order.
  const reports = [
    report,
    { ...report, id: 's2', name: 'The lost page', snapshot: '{' },
    {
      ...report,
      id: 's3',
      name: 'The far shore',
      snapshot: `${deferredReportMark}s3 {"ledger":[],"events":[],"tradeLineIds":[],"unidentifiedIds":[]}`,
    },
  ]
  await changeCampaign(() => campaign({ purses, ledger, journal: { sessions: [session], reports } }))
  if (purseIds) setSeat({ ...defaultSeat, role: 'player', purseIds })
  // What followCampaign returns is run when the test ends, so one test doesn't go on following in
  // the next.
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({
    component: () => (
      <>
        <Sum />
        <CampaignRecords />
      </>
    ),
  })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  // The records begin at the full activity, so the archived reports have to be turned to first.
  await turnTo(/^Archived session reports/)
}

/**
 * Names are matched from their start only, which leaves room for a count after the label.
 */
const turnTo = async (name: RegExp) => userEvent.click(await screen.findByRole('tab', { name }))

/**
 * Puts the session's sums on the page as JSON, so a test can read them as text. If they aren't
 * available, the error stands there instead.
 */
function Sum() {
  const sum = useSessionSummary(session)
  return <output>{sum?.available ? JSON.stringify(sum.summary) : sum?.error}</output>
}

const list = () => screen.findByRole('list', { name: 'Archived session reports' })

test('ended sessions are read, and those that can’t be say why', async () => {
  await open()
  // 300 received less 70 spent leaves 230.
  await screen.findByText('{"net":230,"received":300,"spent":70}')
  // Finding by text fails on more than one match, so this also shows that the deferred report
  // isn't told as an error.
  await screen.findByText(/^This archived report cannot be read\./)
  // The first item is the readable report and is skipped here.
  const [, lost, far] = within(await list()).getAllByRole('listitem')
  expect(within(far as HTMLElement).getByRole('button', { name: 'Load this session' })).toBeDefined()
  expect(within(lost as HTMLElement).getByRole('button', { name: 'Download session report' })).toHaveProperty(
    'disabled',
    true,
  )
  await userEvent.selectOptions(screen.getByLabelText('Report availability'), 'Readable')
  // Both the broken and the deferred report fall away, which leaves one of three.
  await screen.findByText(/^1 of 3 reports/)
  await userEvent.click(screen.getByRole('button', { name: 'Read session report' }))
  const reader = await screen.findByRole('region', { name: 'Session report reader' })
  expect((await within(reader).findByText(/^Financial activity/)).textContent).toBe('Financial activity · 2 records')
  // The debt is from time 4 and the wages from 5, so the reader lists the earlier one first.
  expect(within(reader).getByRole('list', { name: 'Financial activity' }).textContent).toMatch(/debt.*wages/)
  within(reader).getByText(/^Dungeon master · Private, to Ben · /)
  // The roll's row begins with its total.
  expect(
    within(reader)
      .getByText(/Does the ferry run/)
      .closest('li')?.textContent,
  ).toMatch(/^31/)
})

test('a player reads of what is theirs alone, now and in the past', async () => {
  await open(['ana'])
  // Ben's 70 is missing from the sums, so net and received are both 300.
  await screen.findByText('{"net":300,"received":300,"spent":0}')
  await userEvent.click(
    (await within(await list()).findAllByRole('button', { name: 'Read session report' }))[0] as HTMLElement,
  )
  await screen.findByText('Financial activity · 1 record')
  expect(document.body.textContent).toContain('Ana’s wages')
  expect(document.body.textContent).not.toContain('secret debt')
  // An evening of decisions moves no money.
  const happened = screen.getByRole('list', { name: 'What happened' })
  // Of four log entries one is left: the second isn't shared, the third belongs to another
  // session, and the oath is Ben's. The whole list is compared, so anything extra would fail.
  expect(
    within(happened)
      .getAllByRole('listitem')
      .map(({ textContent }) => textContent),
  ).toEqual([expect.stringMatching(/^The salt tax: Four seats to three\./)])
})

test('a player who wasn’t there has no records of a session, rather than one in which nothing moved', async () => {
  await open(['ana'])
  // With neither ledger lines nor a report there is nothing to sum up; a sum of zeros would claim
  // that the player was there.
  await changeCampaign((table) => ({ ...table, ledger: [], journal: { ...table.journal, reports: [] } }))
  await act(showNewest)
  await screen.findByText('You have no records of this session.')
})

/**
 * The same slip, marked as one share of a split. Only the share is in the ledger, not the split it
 * came from.
 */
const share = { split: { id: 'rats', role: 'share' }, transactionType: 'adjustment' } as const
test.each([
  ['a movement', {}],
  ['one share of what was split', share],
])('the DM takes %s back when it turns out to be a slip, and only once', async (_, kind) => {
  // Dated after the session's end at 9, so it belongs to the running activity.
  const slip = { ...line('Ana’s slip', 'ana', -300), at: 10, ...kind }
  await open()
  await changeCampaign((table) => ({ ...table, ledger: [...table.ledger, slip] }))
  await act(showNewest)
  await turnTo(/^Full activity/)
  await userEvent.click(await screen.findByRole('button', { name: 'Undo: Ana’s slip · Ana' }))
  await answerQuestion('Undo this transaction?', true)
  await screen.findByText('Voided Ana’s slip')
  // The button has to go once the reversal is recorded. It is queried rather than got, because
  // getting it would throw when it is missing.
  await waitFor(() => expect(screen.queryByRole('button', { name: /^Undo.*slip/ })).toBeNull())
  const { purses: after } = await readCampaign()
  // The slip was only written into the ledger and never taken from the coins, so undoing -300
  // lifts the purse from 10,000 to 10,300.
  expect(after.map(({ coins }) => coinsToCopper(coins))).toContain(10_300)
})

test('the DM takes experience back that was given by mistake, and only once', async () => {
  await open()
  const award = { unit: 'xp', rule: 'each', amount: 900, purseIds: ['ana'] } satisfies Partial<CommandInput>
  // Given through the engine as the DM would give it, so the award is recorded the way the undo
  // expects.
  await changeCampaign((table) => applyCommand(table, dm, { id: 'a', kind: 'xp-award', ...award }))
  await act(showNewest)
  await turnTo(/^Full activity/)
  await userEvent.click(await screen.findByRole('button', { name: 'Undo: XP award: 900 XP each to Ana' }))
  await answerQuestion('Undo this award?', true)
  await screen.findByText('Voided XP award: 900 XP each to Ana')
  await waitFor(() => expect(screen.queryByRole('button', { name: /^Undo.*XP/ })).toBeNull())
})

test('a slip of an evening that has ended is taken back from its report, once', async () => {
  // Read from storage rather than from the screen, to see that the coins really moved.
  const money = async () => coinsToCopper(findById((await readCampaign()).purses, 'ben')?.coins ?? copperToCoins(0))
  const read = async () => {
    const buttons = await screen.findAllByRole('button', { name: 'Read session report' })
    // The list is newest first, so the last button belongs to the oldest report, the one that
    // holds Ben's debt.
    await userEvent.click(buttons.at(-1) as HTMLElement)
  }
  await open()
  /** The reports beside the first one: any that can't be read might tell of a correction. */
  const endEvening = async (...others: CampaignReport[]) => {
    // Ends an evening by hand: the ledger is emptied, and of the reports only the first stays,
    // with the given ones behind it.
    await changeCampaign(({ journal, ...table }) => {
      const reports = [...(journal.reports ?? []).slice(0, 1), ...others]
      return { ...table, ledger: [], journal: { ...journal, reports } }
    })
    await act(showNewest)
  }
  await endEvening()
  await read()
  // The line's small print ends in the undo as long as the debt stands.
  expect((await screen.findByText('Ben’s secret debt')).parentElement?.textContent).toMatch(/Ben · .* · Undo$/)
  await userEvent.click(await screen.findByRole('button', { name: 'Undo: Ben’s secret debt · Ben' }))
  await answerQuestion('Undo this transaction?', true)
  await screen.findByText(/· undone$/)
  // The debt of 70 comes back on top of 10,000.
  expect(await money()).toBe(10_070)
  await userEvent.click(screen.getByRole('button', { name: 'Return to previous view' }))
  // Opened a second time, the report still has to know of the correction, though its own snapshot
  // hasn't changed.
  await read()
  await screen.findByText(/· undone$/)
  await userEvent.click(screen.getByRole('button', { name: 'Return to previous view' }))

  // The next evening takes the correction along into its own report.
  const { ledger: played } = await readCampaign()
  // The ledger was emptied before the undo, so what was played since is the correction.
  const snapshot = JSON.stringify({ ...archived, ledger: played })
  // The running ledger is emptied again here, which leaves this snapshot as the only place where
  // the correction can be found. Its time is now, so the first report stays last in the list.
  await endEvening({ id: 's4', name: 'The next', at: Date.now(), snapshot })
  await read()
  await screen.findByText(/· undone$/)
})

test('a trade at an exchange is one entry with two accounts, taken back as one', async () => {
  // Both legs carry the same receipt, which is what makes two lines one trade.
  const trade = (id: string, purseId: string, copper: number, leg: 'owner' | 'treasury') => ({
    ...line(id, purseId, copper),
    summary: 'Bought salt',
    trade: { receiptId: 'r', leg },
  })
  await open()
  // What leaves Ana's purse arrives in Ben's, so the two amounts cancel out.
  const lines = [trade('t1', 'ana', -40, 'owner'), trade('t2', 'ben', 40, 'treasury')]
  await changeCampaign((table) => ({ ...table, ledger: lines }))
  await act(showNewest)
  await turnTo(/^Full activity/)
  // Runs of white space become one space, so the patterns don't depend on how the text is spread
  // over elements.
  const rows = async () => {
    const list = await screen.findByRole('list', { name: 'Activity' })
    return within(list)
      .getAllByRole('listitem')
      .map(({ textContent }) => textContent.replaceAll(/\s+/g, ' '))
  }
  // The rows are made a moment after the table has changed, so they are waited for.
  await waitFor(async () => expect(await rows()).toHaveLength(2))
  const [first, second] = await rows()
  // The owner's side has the full line: summary, amount, time, kind and undo. 40 copper is written
  // as 4 sp.
  expect(first).toMatch(/^Bought salt−4 spAna · .* · transaction · Undo$/)
  // The other side has no time, kind or undo, only the name and amount, with the summary read
  // aloud.
  expect(second).toMatch(/^Bought salt · Ben\+4 sp$/)
  // One button for both accounts, as the trade can't be taken back by halves.
  expect(screen.getAllByRole('button', { name: 'Undo: Bought salt · Ana' })).toHaveLength(1)
  // What somebody did is looked for by their name.
  await userEvent.type(screen.getByLabelText('Search full activity'), 'salt ana')
  // Ben's line shares the summary but not the name, so Ana's alone is left, with its text
  // unchanged.
  await waitFor(async () => expect(await rows()).toEqual([first]))
})
