/*
 * Tests the finance screens through what is read and clicked on them, first as the DM and then as
 * a player who holds certain purses. Each test builds a campaign table, stores it on an emptied
 * device and renders one screen that follows the stored campaign. Amounts are given in copper and
 * expected as coins, 100 copper to the gp and 10 to the sp. Some tests also read the stored
 * campaign again, or change it as the DM while the screen is open.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { followCampaign, publishTable } from '#ledger/snapshot.ts'
import type { CommandInput } from '#model/engine/vocabulary.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { debtFromLoanRequest, type FinanceLoan } from '#model/records/finance/finance-loan.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { campaign, dm, holding, money, purse } from '#model/testing/campaign.ts'
import { serviceProvider, serviceTown } from '#model/testing/services.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { BankScreen } from '../bank-screen.tsx'
import { LoanRequestPanel } from '../loan-request-panel.tsx'
import { EconomyHealth } from './economy-health.tsx'
import { FinancialOverview } from './financial-overview.tsx'
import { PlayerFinances } from './player-finances.tsx'

beforeEach(emptyDevice)
// Puts back the seat that open() may have given to a player, so that the next test starts from the
// default one.
afterEach(() => setSeat(defaultSeat))

/**
 * Unless told otherwise, 5 gp that Ana received at moment 5. The given fields are spread last and
 * so replace these.
 */
const line = (fields: Partial<LedgerLine>): LedgerLine => ({
  id: 'line',
  purseId: 'ana',
  shopId: null,
  summary: 'Found',
  copper: 500,
  at: 5,
  transactionType: 'payment',
  ...fields,
})
/**
 * Together 1200 copper, the 12 gp of net worth that the DM's tests expect. Ana's 300 are also the
 * limit of what she can repay.
 */
const purses = [purse({ copper: 300 }), purse({ id: 'ben', name: 'Ben', copper: 900 })]

/**
 * The order matters: the campaign must be ready before its table is replaced, and seat and table
 * must be set before the screen is first drawn. Following the campaign ends with the test. The
 * router is there because screens contain links, and its memory history leaves the address of the
 * test page alone. Without purseIds the default seat stays.
 */
async function open(table: CampaignTable, Screen: () => React.ReactNode, purseIds?: string[]) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
  if (purseIds) setSeat({ ...defaultSeat, role: 'player', purseIds })
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: Screen })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
}

describe('the DM', () => {
  const session = { id: 's1', name: 'The harbour', startedAt: 1, endedAt: 9 }
  // What the first evening left in the archive: a sale of 5 gp at moment 5, between the session's
  // start at 1 and its end at 9.
  const archived = campaign({ purses, ledger: [line({ transactionType: 'sale' })], journal: { sessions: [session] } })
  // The second snapshot is a lone brace, which JSON can't parse, so that evening is known by name
  // but its money isn't.
  const reports = [
    { id: 's1', name: 'The harbour', at: 9, snapshot: JSON.stringify(archived) },
    { id: 's2', name: 'The lost page', at: 19, snapshot: '{' },
  ]
  const lost = { ...session, id: 's2', name: 'The lost page', startedAt: 10, endedAt: 19 }
  // The purchase at moment 20 comes after the last session ended at 19, so it belongs to no
  // session and falls under 'Since the last session'.
  const table = campaign({
    purses,
    ledger: [line({ id: 'b', transactionType: 'purchase', copper: -200, at: 20 })],
    journal: { sessions: [session, lost], reports },
  })

  test('sees evening by evening what came in and went out, and which one can’t be read', async () => {
    await open(table, EconomyHealth)
    const rows = within(await screen.findByRole('table')).getAllByRole('row')
    // The header row is cut off, and three rows must remain, the unreadable evening among them.
    // The 500 copper sold read as 5 gp in, the 200 spent as 2 gp out. Patterns are used where a
    // row holds more cells than the test cares for.
    expect(rows.slice(1).map(({ textContent }) => textContent)).toEqual([
      expect.stringMatching(/^Session 1 · The harbourIn 5 gpOut 0 cpNet \+5 gp.*Net worth at end 12 gp$/),
      'Session 2 · The lost pageThis archive cannot be read',
      expect.stringMatching(/^Since the last sessionIn 0 cpOut 2 gpNet −2 gp/),
    ])
    screen.getByText('1 archived session cannot be read and is not counted.')
    // Both ends of the chart are 12 gp, because the archived campaign and the present one have the
    // same purses.
    screen.getByRole('img', { name: 'Party net worth by session, from 12 gp to 12 gp' })
    await userEvent.click(screen.getByRole('button', { name: 'By in-game week' }))
    await screen.findByRole('rowheader', { name: 'Week 1 · days 1–7' })
  })

  test('measures the party’s wealth by a target, and drops it again', async () => {
    await open(table, EconomyHealth)
    const note = await screen.findByRole('note')
    const field = within(note).getByRole('textbox')
    await userEvent.type(field, '15 gp')
    await userEvent.click(within(note).getByRole('button', { name: 'Use target' }))
    // 30 gp in all at 15 gp a level means two character levels in the party. Its 12 gp are 40% of
    // that.
    expect(note.textContent).toContain(
      'Your target: 15 gp per character level, 30 gp in all. The party holds 40% of that.',
    )
    // Confirming an emptied field takes the target away, and the note goes back to what it says
    // without one.
    await userEvent.clear(field)
    await userEvent.click(within(note).getByRole('button', { name: 'Use target' }))
    expect(note.textContent).toContain('suggests no extra starting gold')
  })

  test('finds what the bank decided', async () => {
    const request = (id: string, status: 'approved' | 'denied' | 'pending') => {
      return { id, at: 1, purseId: 'ana', purseName: 'Ana', copper: 100, note: id, status }
    }
    // Three requests but two decisions: the pending one isn't counted, so the filter for denied
    // ones reads '1 of 2'.
    const loans = [request('boat', 'approved'), request('tower', 'denied'), request('mule', 'pending')]
    await open(campaign({ purses, loans }), FinancialOverview)
    await userEvent.click(await screen.findByRole('button', { name: /^Bank decision history/ }))
    await userEvent.selectOptions(screen.getByLabelText('Bank decision status'), 'Denied')
    screen.getByText('1 of 2 decisions. Pending loan applications remain in Bank.')
    expect(screen.getByRole('list', { name: 'Bank decisions' }).textContent).toBe('Ana · tower · 1 gp · denied')
  })
})

describe('a player', () => {
  // Ana owes 500 copper and 30 of interest, 530 in all. The 400 due are more than the 300 she has,
  // so the amount overdue can't be paid in full.
  const loan: FinanceLoan = {
    ...debtFromLoanRequest({ id: 'l', purseId: 'ana', copper: 500, note: 'Boat' }),
    interest: 30,
    due: 400,
  }
  const bens = { ...loan, id: 'bens', purseId: 'ben', name: 'A secret' }
  // The copy for Ben would otherwise name the same loan request as Ana's debt does. Without that
  // id the two are separate debts.
  const { sourceLoanId: _, ...untracked } = bens
  const finance = { day: 40, loans: [loan, untracked], rules: [], downtime: [] }

  test('pays back what there is, and no more', async () => {
    await open(campaign({ purses, journal: { finance } }), () => <BankScreen dm={false} />, ['ana'])
    const form = within(await screen.findByRole('region', { name: 'Boat' }))
    // Ben's loan is in the same finance state, but Ana's seat must not get to read it.
    expect(document.body.textContent).not.toContain('A secret')
    const pay = form.getByRole('button', { name: 'Make repayment' })
    const field = form.getByRole('textbox')
    // One copper more than Ana has, nothing at all, and a fraction of a copper. A bare number in
    // the field counts as copper.
    for (const refused of ['301', '0', '1.5']) {
      await userEvent.clear(field)
      await userEvent.type(field, refused)
      form.getByText(/^Choose a whole-copper amount within available coins and outstanding debt/)
      expect(pay).toHaveProperty('disabled', true)
    }
    // The overdue 400 are cut to the 300 at hand. Interest takes 30 of them (3 sp) and the
    // principal the other 270 (2 gp, 7 sp), which leaves 500 − 270 = 230 owed, or 2 gp, 3 sp.
    await userEvent.click(form.getByRole('button', { name: 'Pay overdue amount' }))
    form.getByText(
      'Preview: 3 sp interest + 2 gp, 7 sp principal. Remaining debt 2 gp, 3 sp; available coins afterward 0 cp.',
    )
    await userEvent.click(pay)
    await form.findByText('Repayment recorded.')
    // Read from storage again, so that the repayment is proved to be recorded and not just
    // announced on the screen.
    const table = await readCampaign()
    expect([money(table, 'ana'), table.journal.finance?.loans[0]]).toMatchObject([0, { principal: 230, interest: 0 }])
  })

  test('sees what was lent to others, and nothing to repay there', async () => {
    // Ana is the lender here and Ben owes. With interest and due at 0, the text speaks of no
    // interest and no scheduled payments.
    const lent = { ...loan, interest: 0, due: 0, lenderId: 'ana', purseId: 'ben', name: 'Mule' }
    const table = campaign({ purses, journal: { finance: { ...finance, loans: [lent] } } })
    await open(table, () => <BankScreen dm={false} />, ['ana'])
    const owed = await screen.findByRole('region', { name: 'Mule' })
    expect(owed.textContent).toMatch(/^Ben: MulePrincipal5 gpNo interest and no scheduled payments/)
    // Repaying is up to the debtor, so the lender finds the loan but no button for it.
    expect(screen.queryByRole('button', { name: 'Make repayment' })).toBeNull()
  })

  test('reads who lent something, also where nobody here knows them any more', async () => {
    const { sourceLoanId: _, ...lent } = loan
    // Ben has a purse in the campaign and his name is found there. Mira has none, so her name can
    // come from nowhere but the loan itself.
    const loans = [
      { ...lent, id: 'b', lenderId: 'ben' },
      { ...lent, id: 'm', lenderId: 'mira', lenderName: 'Mira' },
    ]
    await open(campaign({ purses, journal: { finance: { ...finance, loans } } }), PlayerFinances, ['ana'])
    await screen.findByText('Lent by Ben')
    screen.getByText('Lent by Mira')
  })

  test('reads once why everything at the bank waits', async () => {
    // Joined to a room where the turn is Jo's. The link outlives the render, so it is cleared when
    // the test is done.
    setRoomLink({ joined: true, code: 'ABCD', mine: false, live: false, who: 'Jo' })
    onTestFinished(() => setRoomLink())
    await open(campaign({ purses, journal: { finance } }), () => <BankScreen dm={false} />, ['ana'])
    // Everything that can be done at the bank waits for the same reason; the count makes sure that
    // it isn't repeated for each part.
    expect(await screen.findAllByText("Waiting for the end of Jo's turn.")).toHaveLength(1)
  })

  test('reads of a loan request, and why a repayment was refused, only while it holds', async () => {
    await open(campaign({ purses, journal: { finance } }), () => <BankScreen dm={false} />, ['ana'])
    // Changes the stored campaign as the DM would and returns the new table, which the test then
    // hands to the open screen with publishTable.
    const asDm = (command: CommandInput) => changeCampaign((now) => applyCommand(now, dm, command))
    const form = within(await screen.findByRole('region', { name: 'Boat' }))
    await userEvent.click(form.getByRole('button', { name: 'Pay overdue amount' }))
    // The downtime is in storage before the repayment is sent, and while it is pending the
    // repayment is refused.
    const planned = await asDm({ kind: 'downtime-plan', id: 'rest', days: 1, name: 'Rest' })
    await userEvent.click(form.getByRole('button', { name: 'Make repayment' }))
    const refusal = await form.findByText('The DM must settle or cancel pending downtime before repayment.')
    await act(async () => publishTable(planned))
    await userEvent.type(screen.getByRole('textbox', { name: 'Loan amount' }), '5 gp')
    await userEvent.type(screen.getByRole('textbox', { name: 'Loan reason' }), 'A horse')
    await userEvent.click(screen.getByRole('button', { name: 'Request loan' }))
    const request = await screen.findByText('Loan request recorded; funds wait for DM approval.')
    // The refusal must outlast an unrelated success, since the downtime that caused it is still
    // pending.
    expect(refusal.isConnected).toBe(true)
    // With the downtime cancelled the reason is gone, and so must the refusal be. The message
    // about the loan request stays, as that one is still undecided.
    const settled = await asDm({ kind: 'downtime-cancel', id: 'no-rest', downtimeId: 'rest' })
    await act(async () => publishTable(settled))
    await waitFor(() => expect(refusal.isConnected).toBe(false))
    expect(request.isConnected).toBe(true)
    // The one request in the table is the loan of 5 gp just asked for. Its id was made by the
    // screen, so it has to be read from there.
    const { id: loanId = '' } = settled.loans[0] ?? {}
    // A decision ends the wait that the message speaks of, so the message goes, here with a
    // denial.
    const decided = await asDm({ kind: 'decision', id: 'yes', loanId, status: 'denied' })
    await act(async () => publishTable(decided))
    await waitFor(() => expect(request.isConnected).toBe(false))
  })

  test('borrows at a bank’s terms, also with a reason written over the bank’s name', async () => {
    const bank = serviceProvider('temple', { kind: 'bank', name: 'The Counting House', offers: [] })
    const Bank = () => <LoanRequestPanel bankProviderId={bank.id} />
    await open(serviceTown({ providers: [bank], purses }), Bank, ['ana'])
    const reason = await screen.findByRole('textbox', { name: 'Loan reason' })
    // The field is emptied before typing, so whatever it was filled with is lost. The stored note
    // must still name the bank, ahead of the player's own reason.
    await userEvent.clear(reason)
    await userEvent.type(reason, 'A horse')
    await userEvent.type(screen.getByRole('textbox', { name: 'Loan amount' }), '5 gp')
    await userEvent.click(screen.getByRole('button', { name: 'Request loan' }))
    await screen.findByText('Loan request recorded; funds wait for DM approval.')
    expect((await readCampaign()).loans).toMatchObject([{ note: 'Loan from The Counting House (Mira). A horse' }])
  })

  test('finds every coin again, a page at a time, and what it bought', async () => {
    const bought = line({ id: 'b', transactionType: 'purchase', copper: -100, at: 90, summary: 'Bought 1 Rope' })
    // Twenty-five entries of 5 gp at the moments 0 to 24 make 125 gp received. The rope at moment
    // 90 costs 1 gp and is the newest, which gives 26 records and a net of 124 gp. Ben's line must
    // be in none of these.
    const older = Array.from({ length: 25 }, (_unused, index) => line({ id: `l${index}`, at: index }))
    const ledger = [...older, line({ id: 'bens', purseId: 'ben', summary: 'A secret' }), bought]
    // Its id begins with that of the purchase, 'b', and the link of the newest entry leads to it.
    const holdings = [holding({ id: 'b-item' })]
    await open(campaign({ purses, ledger, holdings, journal: { finance } }), PlayerFinances, ['ana'])
    await screen.findByText(/^26 original records · Received 125 gp · Spent 1 gp · Net 124 gp/)
    const list = screen.getByRole('list', { name: 'Recorded transactions' })
    const [newest] = within(list).getAllByRole('listitem')
    const link = within(newest as HTMLElement).getByRole('link', { name: 'Open purchased inventory' })
    expect(link.getAttribute('href')).toBe('/party?section=funds#holding-b-item')
    // A page holds 25 entries: the rope and l24 down to l1 fill the first, so l0 is left alone on
    // the second.
    await userEvent.click(screen.getByRole('button', { name: 'Next transactions' }))
    expect(
      within(list)
        .getAllByRole('listitem')
        .map(({ id }) => id),
    ).toEqual(['transaction-l0'])
    // Typed while the second page is open, yet the match was on the first. The search has to go
    // through all entries and must not stay on a page that no longer exists.
    await userEvent.type(screen.getByRole('searchbox'), 'rope')
    expect(
      within(list)
        .getAllByRole('listitem')
        .map(({ id }) => id),
    ).toEqual(['transaction-b'])
    expect(document.body.textContent).not.toContain('A secret')
  })

  test('reads a builder’s thirty days as one entry, with each of them in it', async () => {
    // The thirty lines share their moment, purse and amount, and their summaries differ in nothing
    // but the day.
    const day = (at: number) =>
      line({ id: `d${at}`, at: 7, copper: -10, summary: `Finance: Property work: A barn, day ${at}` })
    const ledger = Array.from({ length: 30 }, (_unused, index) => day(index + 1))
    await open(campaign({ purses, ledger, journal: { finance } }), PlayerFinances, ['ana'])
    // The pattern ends right after the name, so it fits the heading of the joined entry and not
    // the single days. Thirty times 10 copper makes the 3 gp expected below.
    const [entry, ...others] = await screen.findAllByText(/^Finance: Property work: A barn$/)
    expect(others).toEqual([])
    const row = entry?.closest('li')
    expect(row?.textContent).toMatch(/3 gp.*30 original records.*day 1 · −1 sp.*day 2 · −1 sp.*day 30 · −1 sp/)
  })

  test('reads whose money it was, among the own and the party’s', async () => {
    // Both lines have the same moment, so their place in the ledger decides: the later one, Ben's,
    // is listed first.
    const ledger = [line({ id: 'own' }), line({ id: 'bens', purseId: 'ben' })]
    await open(campaign({ purses, ledger, journal: { finance } }), PlayerFinances, ['ana', 'ben'])
    const list = within(await screen.findByRole('list', { name: 'Recorded transactions' }))
    expect(list.getAllByText(/^(Ana|Ben)$/).map(({ textContent }) => textContent)).toEqual(['Ben', 'Ana'])
  })

  test.each([
    ['paid from day to day', true, 1],
    ['kept while its schedule is paused', false, 0],
  ])('reads that what is owed is %s', async (_, active, times) => {
    const rent = {
      id: 'r',
      name: 'Rent',
      kind: 'expense',
      copper: 50,
      periodDays: 7,
      purseId: 'ana',
      holdingId: '',
    } as const
    // Arrears of 50 copper are the 5 sp on the button, whether or not the rule is active. With
    // carryDays at 0, the details read '0 days carried'.
    const rules = [{ ...rent, active, carryDays: 0, arrears: 50 }]
    await open(campaign({ purses, journal: { finance: { ...finance, rules } } }), PlayerFinances, ['ana'])
    await userEvent.click(await screen.findByRole('button', { name: /Owed 5 sp/ }))
    screen.getByText(/^0 days carried/)
    // The promise of daily payment may stand there once for an active rule and not at all for a
    // paused one.
    expect(screen.queryAllByText(/Each approved day pays what is owed/)).toHaveLength(times)
  })

  // In the first case no session is recorded, just the report. In the second the session starts at
  // 7, after the coins were found at 5. Either way they lie outside any session's span and must
  // still be found under the report's name.
  test.each([
    ['of play that ended without a named session', []],
    ['that came before a session', [{ id: 'r1', name: 'Harbour', startedAt: 7, endedAt: 9 }]],
  ])('finds the coins %s', async (_, sessions) => {
    // The coins are put into the archived snapshot and not into the present ledger, so they have
    // to be read from the archive.
    const snapshot = JSON.stringify(campaign({ purses, ledger: [line({ summary: 'Found coins', at: 5 })] }))
    const reports = [{ id: 'r1', name: 'Harbour', at: 9, snapshot }]
    await open(campaign({ purses, journal: { sessions, reports } }), PlayerFinances, ['ana'])
    await userEvent.selectOptions(await screen.findByLabelText('Financial session'), 'Harbour')
    await screen.findByText('Found coins')
  })

  test('reads no sums of an evening that can’t be read', async () => {
    const sessions = [{ id: 's1', name: 'The lost page', startedAt: 1, endedAt: 9 }]
    const reports = [{ id: 's1', name: 'The lost page', at: 9, snapshot: '{' }]
    // The present ledger has a line of 5 gp, so that sums are on the screen before the unreadable
    // evening is chosen. After that, its message must stand without a count of records.
    await open(campaign({ purses, ledger: [line({})], journal: { sessions, reports } }), PlayerFinances, ['ana'])
    await screen.findByText(/^1 original record · Received 5 gp/)
    await userEvent.selectOptions(screen.getByLabelText('Financial session'), 'The lost page')
    await screen.findByText(/^This archived report cannot be read/)
    expect(screen.queryByText(/original records/)).toBeNull()
  })
})
