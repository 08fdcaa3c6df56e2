/*
 * Vitest checks of what happens to a campaign's money between and during evenings of play: loans,
 * recurring schedules, downtime, property plans and sessions. Nearly all of them send commands
 * through applyCommand, which returns a new table, so one starting table can branch into several
 * outcomes without any of them disturbing another. Results are read from purses and the journal
 * directly, or through playerView and daysNews where it matters who may see what. Two loan tests
 * drive Agreements and Balances day by day without commands, to pin down the interest arithmetic
 * and the order of payments.
 */
import { describe, expect, test } from 'vitest'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import { mendedGoods } from '../../checks/mended-goods.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { FinanceLoan } from '../../records/finance/finance-loan.ts'
import { debtFromLoanRequest } from '../../records/finance/finance-loan.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { Balances } from '../../rules/finance/balances.ts'
import { checkAccountRemoval } from '../../rules/party/assert-purse-removable.ts'
import { loanBorrowerLine } from '../../rules/finance/loan-repayment.ts'
import { Agreements } from '../../rules/finance/agreements.ts'
import { scheduleGrounds } from '../../rules/estates/operating-readiness.ts'
import { daysNews } from '../../rules/answers/days-news.ts'
import { playerView } from '../../view/player-view.ts'
import { loanEnd } from '../../rules/finance/loan-repayment.ts'
import { campaign, dm, holding, money, player, position, purse, shop, stockLine } from '../../testing/campaign.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

const ben = purse({ id: 'ben', name: 'Ben', copper: 1000 })
/**
 * Fifty copper leave Ana's purse every seven days. Tests spread this and override single fields,
 * so changing the amount or the period here shifts the expected sums in the downtime tests as
 * well.
 */
const schedule: FinanceRule = {
  carryDays: 0,
  arrears: 0,
  id: 'rent',
  name: 'Rent',
  purseId: 'ana',
  kind: 'expense',
  copper: 50,
  periodDays: 7,
  holdingId: '',
  active: true,
}
/**
 * The command id stays "r" unless a test spreads another over it, as the one with Ben's lodging
 * does to send a second rule.
 */
const rule = (fields: Partial<FinanceRule> = {}) =>
  ({ id: 'r', kind: 'finance-rule', rule: { ...schedule, ...fields } }) satisfies CommandInput

test('what nobody will pay any more is written off, and holds no character back', () => {
  const owed: FinanceRule = { ...schedule, id: 'r', active: false, carryDays: 0, arrears: 70 }
  const loan = debtFromLoanRequest({ id: 'l', purseId: 'ana', copper: 900, note: 'Boat' })
  // Ana holds 30 copper but owes 70 on an inactive schedule and 900 on a loan, so each hindrance
  // can be cleared in turn while the others still stand.
  let table = campaign({
    purses: [purse({ copper: 30 }), ben],
    journal: { finance: { ...emptyFinance(), rules: [owed], loans: [loan] } },
  })
  // Each result replaces the table, so the steps below build on one another. The id is made from
  // the command's own text, which keeps different commands apart.
  const run = (command: object) => {
    table = applyCommand(table, dm, unchecked({ id: `c${JSON.stringify(command)}`, ...command }))
  }
  // A closure rather than a value: it reads the table when called, so the same check can be
  // repeated after every step.
  const removal = () => checkAccountRemoval(table, 'ana')
  expect(removal).toThrow('in Bank')
  run({ kind: 'finance-write-off', agreementId: loan.id })
  expect(table.journal.finance?.loans.map(loanEnd)).toEqual(['Written off: 9 gp'])
  expect(removal).toThrow(/in Financial Settings\.$/)
  // The same arrears tied to a holding lead to a different refusal, checked on a separate campaign
  // so that the running table isn't touched.
  const ofShip = { finance: { ...emptyFinance(), rules: [{ ...owed, holdingId: 'ship' }] } }
  expect(() => checkAccountRemoval(campaign({ journal: ofShip }), 'ana')).toThrow('DM handover')
  // Paying 30 empties the purse and leaves 70 − 30 = 40 owed. That is why the rule still can't be
  // deleted, and why the later write-off reports 4 sp rather than 7.
  run({ kind: 'finance-arrears', ruleId: 'r', copper: 30 })
  const remove = { kind: 'finance-rule-delete', ruleId: 'r' }
  expect(() => run(remove)).toThrow('Pay what is owed, or write it off')
  run({ kind: 'finance-write-off', agreementId: 'r' })
  // The account is free as soon as nothing is owed, although the inactive rule is still in the
  // list. Deleting it is a separate step.
  expect(removal).not.toThrow()
  run(remove)
  expect(table.journal.finance?.rules).toEqual([])
  expect([money(table, 'ana'), table.journal.news?.map(({ text }) => text)]).toEqual([
    0,
    ['Written off: 9 gp, Boat', '3 sp paid that was owed: Rent', 'Written off: 4 sp, Rent'],
  ])
})

describe('a loan', () => {
  // With a period of one day, every passDay call in these tests completes a period, so the days in
  // each case equal the number of times interest and payments are worked out.
  const debt = (fields: Partial<FinanceLoan>): FinanceLoan => ({
    ...debtFromLoanRequest({ id: 'l', purseId: 'ana', copper: 1001, note: 'Boat' }),
    periodDays: 1,
    ...fields,
  })

  // At 1 basis point, 1001 copper earn 1001 ten-thousandths a day, so ten days give 10010: one
  // whole copper and a remainder of 10. At 150, a principal of 10,000 earns 150; a payment of 1000
  // covers that first and takes 850 off the principal, leaving 9150. In the last case interest
  // stops at 2, where the whole debt reaches 1,000,000,000,000, however many days follow.
  test.each([
    ['runs up its fraction of a copper', { rateBps: 1 }, 10, { interest: 1, interestRemainder: 10, paid: 0 }],
    [
      'is paid back, interest first',
      { principal: 10_000, rateBps: 150, payment: 1000 },
      1,
      { interest: 0, principal: 9150, due: 0 },
    ],
    ['asks no more than is owed', { payment: 5000 }, 1, { principal: 0, due: 0, paid: 1001 }],
    ['grows no further than coins are counted', { principal: 999_999_999_998, rateBps: 100 }, 9, { interest: 2 }],
  ])('%s', (_, fields, days, after) => {
    const agreements = new Agreements({ ...emptyFinance(), loans: [debt(fields)] }, new Balances([purse()]))
    for (let day = 0; day < days; day += 1) agreements.passDay(scheduleGrounds(campaign()))
    expect(agreements.outcome().loans[0]).toMatchObject(after)
  })

  // Ben starts with nothing, and his debt to Cleo stands first in the list. He can pay it only if
  // Ana's 100 reach him on the same day, and only if his rent of 50 doesn't take its share first.
  // Cleo ending with exactly 100 proves both.
  test('is paid on its day with what another one brings then, before any expense', () => {
    const [owed, due] = [{ payment: 100, lenderId: 'cleo' }, { payment: 100 }]
    const loans = [debt({ ...owed, purseId: 'ben' }), debt({ ...due, id: 'm', lenderId: 'ben' })]
    const rules = [{ ...schedule, purseId: 'ben', periodDays: 1 }]
    const purses = [purse(), purse({ id: 'ben', copper: 0 }), purse({ id: 'cleo', copper: 0 })]
    const balances = new Balances(purses)
    const agreements = new Agreements({ ...emptyFinance(), loans, rules }, balances)
    agreements.passDay(scheduleGrounds(campaign()))
    expect([agreements.outcome().loans.map((loan) => loan.due), balances.of('cleo')]).toEqual([[0, 0], 100])
  })

  const terms = {
    name: 'Boat',
    purseId: 'ana',
    lenderId: 'ben',
    rateBps: 0,
    periodDays: 30,
    compound: false,
    payment: 0,
  }
  const start = campaign({ purses: [purse({ copper: 0 }), ben] })
  // Every call starts from the same table, where Ana has nothing and Ben 1000, so the loans made
  // by different tests never add up. After the default loan Ana holds 600 and Ben 400.
  const lend = (fields: object = {}) =>
    applyCommand(start, dm, { id: 'l', kind: 'finance-loan', terms: { ...terms, ...fields }, principal: 600 })

  test('moves between purses, and back with its interest', () => {
    const lent = lend()
    expect([money(lent, 'ana'), money(lent, 'ben')]).toEqual([600, 400])
    const text = 'Ben lent Ana 6 gp: Boat'
    expect(lent.journal.news).toMatchObject([
      { purseId: 'ben', text },
      { purseId: 'ana', text },
    ])
    const back = applyCommand(lent, player('ana'), { id: 'b', kind: 'bank-repay', loanId: 'l', copper: 150 })
    expect([money(back, 'ana'), money(back, 'ben')]).toEqual([450, 550])
    expect(back.journal.finance?.loans[0]).toMatchObject({ principal: 450, paid: 150 })
    // Reads the news through the player's own view, since the question is what each of them is
    // told and not what the journal holds.
    const toldTo = (table: CampaignTable, purseId: string) =>
      playerView(table, player(purseId)).journal.news?.map((entry) => entry.text)
    const repaid = 'Ana paid back 1 gp, 5 sp to Ben: Boat'
    // Both hear of the loan, which the DM recorded, but only Ben hears of the repayment: Ana made
    // it herself.
    expect([toldTo(back, 'ana'), toldTo(back, 'ben')]).toEqual([[text], [text, repaid]])
    const owed = playerView(back, player('ben')).journal.finance?.loans
    expect(owed).toMatchObject([{ purseId: 'ana', principal: 450, paid: 150 }])
    // The DM, who saw nothing paid yet, notes the same coins.
    const again = { id: 'n', kind: 'finance-repay', loanId: 'l', copper: 150, paid: 0 } as const
    // The command says nothing had been paid when it was decided, while the loan already records
    // 150. It is refused instead of taking the coins twice, and the message names the 450 still
    // owed.
    expect(() => applyCommand(back, dm, again)).toThrow('meanwhile. 4 gp, 5 sp is still owed.')
    // With the paid amount brought up to date, the same command counts as a second, intended
    // repayment: 450 − 150 leaves Ana 300.
    expect(money(applyCommand(back, dm, { ...again, paid: 150 }), 'ana')).toBe(300)
    // No paid amount is sent here, so nothing is compared. Exactly 450 clears the debt, while 451
    // just below is one copper too many.
    const settled = applyCommand(back, dm, { id: 's', kind: 'finance-repay', loanId: 'l', copper: 450 })
    expect([money(settled, 'ana'), money(settled, 'ben')]).toEqual([0, 1000])
    expect(() => applyCommand(back, dm, { id: 'x', kind: 'bank-repay', loanId: 'l', copper: 451 })).toThrow(
      'Repayment exceeds the outstanding debt.',
    )
    expect(() => applyCommand(start, dm, { id: 'l', kind: 'finance-loan', terms, principal: 1001 })).toThrow(
      'Insufficient funds: Ben holds only 10 gp, not 10 gp, 1 cp.',
    )
    expect(() => lend({ lenderId: 'ana' })).toThrow('Borrower and lender must be different accounts.')
  })

  test('is paid back on the borrower’s device, though that doesn’t know every lender', () => {
    // The copy holds Ana's purse alone, with the default 10,000 copper, while the loan still names
    // Ben as its lender. The preview must take her 150 without finding a purse to credit.
    const copy = { ...lend(), purses: [purse()] }
    const repayment = { id: 'b', kind: 'bank-repay', loanId: 'l', copper: 150 } as const
    expect(money(applyCommand(copy, player('ana'), repayment, { preview: true }), 'ana')).toBe(9850)
    // The lender's name is stored on the loan itself, so it can be shown even where Ben's purse is
    // absent.
    expect(copy.journal.finance?.loans).toMatchObject([{ lenderName: 'Ben' }])
  })

  test('is paid to its lender as the days pass', () => {
    // Seventy-five days hold two full periods of 30 and leave 15 days over. Payments of 100 bring
    // Ben 200, and payments of 300 clear the whole 600.
    const winter = (payment: number) => {
      const days = { id: 'd', kind: 'downtime-plan', name: 'Winter', days: 75 } as const
      const approval = { id: 'a', kind: 'downtime-apply', downtimeId: 'd', endSession: false } as const
      return applyCommand(applyCommand(lend({ payment }), dm, days), dm, approval)
    }
    const paid = winter(100)
    expect([money(paid, 'ana'), money(paid, 'ben')]).toEqual([400, 600])
    const told = ['ana', 'ben'].map((id) => playerView(paid, player(id)).journal.finance?.downtime[0]?.brought?.ledger)
    expect(told).toMatchObject([[{ copper: -200 }], [{ copper: 200 }]])
    expect([paid, winter(300)].map((table) => daysNews(playerView(table, player('ana')))[0]?.lines)).toEqual([
      ['Boat: −2 gp', 'Boat: 4 gp owed.'],
      ['Boat: −6 gp', 'Boat: paid back.'],
    ])
    // No earlier terms are sent along, so the new ones replace the old outright, including the
    // payment, which falls back to 0.
    const change = (fields: object) => () =>
      applyCommand(paid, dm, { id: 't', kind: 'finance-terms', loanId: 'l', terms: { ...terms, ...fields } })
    expect(change({ rateBps: 50 })().journal.finance?.loans).toMatchObject([
      { rateBps: 50, principal: 400, carryDays: 15 },
    ])
    // The 15 days already run exceed a week, so they are cut to 6, one short of the new period.
    // The change itself therefore doesn't make a payment due at once.
    expect(change({ periodDays: 7 })().journal.finance?.loans).toMatchObject([{ periodDays: 7, carryDays: 6 }])
    expect(change({ lenderId: '' })).toThrow('Borrower and lender cannot change')
  })

  test('keeps what another device has changed since its terms were read, and refuses to overrule it', () => {
    // Each edit claims to have started from the original terms, as a device would that hasn't seen
    // the other change. Different fields merge, but a rate of 90 clashes with the 50 already
    // saved.
    const from = (table: CampaignTable, fields: object) =>
      applyCommand(table, dm, {
        id: 't',
        kind: 'finance-terms',
        loanId: 'l',
        terms: { ...terms, ...fields },
        before: terms,
      })
    const theirs = from(lend(), { rateBps: 50 })
    expect(from(theirs, { name: 'Two mules' }).journal.finance?.loans).toMatchObject([
      { rateBps: 50, name: 'Two mules' },
    ])
    expect(() => from(theirs, { rateBps: 90 })).toThrow('These loan terms changed elsewhere.')
  })
})

describe('downtime', () => {
  const plan = { id: 'd', kind: 'downtime-plan', name: 'A fortnight', days: 14 } satisfies CommandInput
  const apply = { id: 'a', kind: 'downtime-apply', downtimeId: 'd', endSession: false } satisfies CommandInput
  // The shop opens on one day of its seven-day cycle and restocks weekly, so fourteen days pass
  // two restocks and the result shows purse, stock and opening state together.
  const market = {
    shops: [
      shop({
        merchantPurse: 100,
        merchantPurseRefill: 700,
        schedule: { cycleDays: 7, openDays: [1], restockEveryDays: 7, restockQuantity: 9, lastRestockDay: 0 },
      }),
    ],
    stock: [stockLine({ quantity: 1 })],
  }
  // Ana holds 60 and owes 50 a week. In fourteen days the first rent is paid in full and the
  // second gets the last 10, which leaves arrears of 40. Most tests below start from this table or
  // from the one with the pending plan.
  const start = applyCommand(campaign({ purses: [purse({ copper: 60 })], ...market }), dm, rule())
  const planned = applyCommand(start, dm, plan)

  test('does what was reviewed, once', () => {
    // Planning only works out a quote. No coins move until the plan is applied.
    expect(planned.purses).toEqual(start.purses)
    const done = applyCommand(planned, dm, apply)
    expect(money(done, 'ana')).toBe(0)
    expect(done.journal.finance).toMatchObject({ day: 14, rules: [{ arrears: 40 }], downtime: [{ status: 'applied' }] })
    expect(done.shops[0]).toMatchObject({ closed: true, merchantPurse: 700, schedule: { lastRestockDay: 14 } })
    // Restocking brings the line up to 9. It doesn't add 9 to the 1 that was there, nor add twice
    // for two weeks.
    expect(done.stock[0]?.quantity).toBe(9)
    expect(() => applyCommand(done, dm, apply)).toThrow('already been decided')
  })

  test('brings no reminder back that the DM has turned off', () => {
    expect(planned.journal.downtimePrompt).toEqual({ enabled: true, days: 14 })
    const quiet = applyCommand(start, dm, { id: 'q', kind: 'downtime-preference', days: 0 })
    // A later plan updates the remembered length but leaves the reminder off. Only the DM's
    // preference decides whether it is shown.
    expect(applyCommand(quiet, dm, plan).journal.downtimePrompt).toEqual({ enabled: false, days: 14 })
  })

  test('leaves little behind, however many people and agreements there are', () => {
    const many = Array.from({ length: 130 }, (_, index) => index)
    // Periods run from 1 to 130 days, so the set of schedules that fall due changes from day to
    // day.
    const agreed = (index: number) => ({ ...schedule, id: `r${index}`, kind: 'income' as const, periodDays: 1 + index })
    const purses = [purse(), ...many.slice(0, 50).map((index) => purse({ id: `p${index}` }))]
    // Plans and applies a single day under its own ids. It also serves as the reducer, taking the
    // day's number from the list.
    const pass = (table: CampaignTable, day: number) => {
      const prepared = applyCommand(table, dm, { ...plan, id: `d${day}`, days: 1 })
      return applyCommand(prepared, dm, { ...apply, id: `a${day}`, downtimeId: `d${day}` })
    }
    const size = ({ journal }: CampaignTable) => JSON.stringify([journal.finance, journal.downtimeActivities]).length
    const town = campaign({ purses, journal: { finance: { ...emptyFinance(), rules: many.map(agreed) } } })
    const before = many.slice(0, 110).reduce(pass, town)
    const after = many.slice(110).reduce(pass, before)
    // Only the growth over the last twenty days is measured, after 110 have passed, so the size of
    // the setup doesn't count. On average a day may add less than 500 characters, though there are
    // 130 schedules and 51 purses.
    expect(size(after) - size(before)).toBeLessThan(20 * 500)
  })

  test('is kept shorter than older versions did', () => {
    const { finance = emptyFinance(), ...journal } = applyCommand(planned, dm, apply).journal
    // A quote line for an agreement on which nothing happened: no periods, no amounts, nothing
    // unpaid. Mending must drop such lines and keep the rest.
    const idle = { ...schedule, periods: 0, interest: 0, due: 0, paid: 0, unpaid: 0, balance: 0 }
    const downtime = finance.downtime.map((days) => ({
      ...days,
      quote: { ...days.quote, lines: [...days.quote.lines, idle] },
    }))
    const mended = (days: typeof downtime) =>
      mendedGoods({ ...planned, journal: { ...journal, finance: { ...finance, downtime: days } } }).journal.finance
        ?.downtime
    expect(mended(downtime)).toEqual(finance.downtime)
    // toBe checks identity: when there is nothing to drop, the same array comes back, not an equal
    // copy.
    expect(mended(finance.downtime)).toBe(finance.downtime)
  })

  test('brings those back whose time away is over', () => {
    const study = { id: 'study', name: 'Study', startedMinute: 0, returnInParty: true, returnLocationId: null }
    // Fourteen days are 14 × 1440 = 20,160 minutes. A stay ending on that very minute is over, and
    // one ending a minute later keeps the character away.
    const after = (finishMinute: number) => {
      const away = position({ inParty: false, downtime: { ...study, finishMinute } })
      const world = { ...emptyWorld(), characterPositions: [away] }
      const table = applyCommand({ ...start, journal: { ...start.journal, world } }, dm, plan)
      return applyCommand(table, dm, apply)
    }
    const back = after(14 * 1440)
    expect(back.journal.world?.characterPositions).toEqual([position()])
    expect(back.journal.events).toContainEqual(
      expect.objectContaining({ summary: 'Ana: completed Study; previous placement restored.', dmOnly: true }),
    )
    // The news gives the return without naming Study. The name appears only in the event marked
    // for the DM.
    expect(daysNews(back)[0]?.lines).toContain('Ana is back from downtime.')
    expect(after(14 * 1440 + 1).journal.world?.characterPositions).toMatchObject([{ inParty: false }])
  })

  test('passes beside what people buy, and is worked out anew when anything else changed', () => {
    // A purchase doesn't make the plan stale. The quote is worked out again on 59 copper, so 59
    // are paid and 41 stay owed, instead of the 60 and 40 first shown. Removing the shops does
    // make it stale, and applying is refused.
    const spent = applyCommand(planned, dm, { id: 'p', kind: 'post', purseId: 'ana', copper: -1, summary: 'Ale' })
    expect(applyCommand(spent, dm, apply).journal.finance).toMatchObject({
      rules: [{ arrears: 41 }],
      downtime: [{ quote: { lines: [{ paid: 59, unpaid: 41 }] } }],
    })
    const moved = { ...planned, shops: [] }
    expect(() => applyCommand(moved, dm, apply)).toThrow('Campaign finances changed after this preview.')
    const newer = applyCommand(planned, dm, { ...plan, id: 'e' })
    // At most one plan waits at a time: a new one cancels the pending one, which stays in the list
    // as a receipt.
    expect(newer.journal.finance?.downtime.map((receipt) => receipt.status)).toEqual(['cancelled', 'pending'])
    expect(() => applyCommand(newer, dm, rule({ name: 'Other' }))).toThrow('Cancel the pending downtime')
    const cancelled = applyCommand(newer, dm, { id: 'x', kind: 'downtime-cancel', downtimeId: 'e' })
    expect(() => applyCommand(cancelled, dm, { ...apply, downtimeId: 'e' })).toThrow('already been decided')
  })

  test('can pass as the next evening begins, and isn’t forgotten then', () => {
    const evening = { id: 's', kind: 'session', name: 'The next', end: false } satisfies CommandInput
    // Starting a session with the plan's id applies it on the way. Without that id the pending
    // plan blocks the start, so it can't be overlooked.
    expect(applyCommand(planned, dm, { ...evening, downtimeId: 'd' }).journal.finance?.day).toBe(14)
    expect(() => applyCommand(planned, dm, evening)).toThrow('Review and approve or cancel pending downtime')
    const playing = applyCommand(applyCommand(start, dm, evening), dm, plan)
    const over = applyCommand(playing, dm, { ...apply, endSession: true })
    expect([over.journal.reports?.length, over.journal.finance?.day]).toEqual([1, 14])
    expect(() => applyCommand(planned, dm, { ...apply, endSession: true })).toThrow('There is no recorded session')
  })

  test('is told to each player, also once the session’s records are put away', () => {
    const lodging = rule({ id: 'bens', purseId: 'ben', name: 'A secret debt' })
    const party = { ...start, purses: [...start.purses, ben] }
    const begun = applyCommand(applyCommand(party, dm, { ...lodging, id: 'b' }), dm, {
      id: 's',
      kind: 'session',
      name: 'One',
      end: false,
    })
    const over = applyCommand(applyCommand(begun, dm, plan), dm, { ...apply, endSession: true })
    const told = playerView(over, player('ana'))
    // Ana sees her two rent payments summed to −60, under the neutral name "Downtime" instead of
    // the DM's own title. Ben's schedule must not appear anywhere in her journal.
    expect(told.journal.finance?.downtime).toMatchObject([
      { days: 14, name: 'Downtime', brought: { ledger: [{ purseId: 'ana', summary: 'Rent', copper: -60 }] } },
    ])
    expect(daysNews(told)).toMatchObject([{ days: 14, lines: ['Rent: −6 sp'] }])
    // Once a player holds more than one purse, each line starts with its owner's name. Ben paid
    // two full rents, hence 1 gp.
    const ofBoth = ['Ana · Rent: −6 sp', 'Ben · A secret debt: −1 gp']
    expect(daysNews(playerView(over, player('ana', 'ben')))).toMatchObject([{ lines: ofBoth }])
    // A device looks at its copy through the same view again.
    expect(playerView(told, player('ana')).journal.finance).toEqual(told.journal.finance)
    expect(JSON.stringify(told.journal)).not.toContain('debt')

    const later = Array.from({ length: 5 }, (_, index) => `${index}`).reduce(
      (table, id) =>
        applyCommand(applyCommand(table, dm, { ...plan, id }), dm, { ...apply, id: `a${id}`, downtimeId: id }),
      over,
    )
    // Five further downtimes push the first one's details out. Its entry remains, but only the
    // latest five keep what they brought.
    expect(later.journal.finance?.downtime.map(({ brought }) => brought !== undefined)).toEqual([
      false,
      ...Array.from({ length: 5 }, () => true),
    ])
  })

  test.each([
    [{ purseId: 'ben' }, 'Keep the original account'],
    [{ kind: 'income' as const }, 'Create a new schedule to change'],
    [{ holdingId: 'other' }, 'Choose inventory owned by this campaign account.'],
  ])('a schedule doesn’t change under way: %o', (fields, sentence) => {
    // Three of the seven days have passed, so the schedule is under way when the change is tried.
    const days = applyCommand(applyCommand(start, dm, { ...plan, days: 3 }), dm, apply)
    const table = { ...days, purses: [...days.purses, ben] }
    expect(() => applyCommand(table, dm, rule(fields))).toThrow(sentence)
  })
})

describe('a property plan', () => {
  const house = holding({ id: 'house', name: 'House', kind: 'property' as const, quantity: 1 })
  const plan = (income: number, upkeep: number, id: string) =>
    ({
      id,
      kind: 'property-plan',
      holdingId: 'house',
      income,
      upkeep,
      periodDays: 30,
      active: true,
    }) satisfies CommandInput

  test('keeps one schedule for each way that money goes', () => {
    const let_ = applyCommand(campaign({ purses: [purse(), ben], holdings: [house] }), dm, plan(50, 0, 'p'))
    expect(let_.journal.finance?.rules).toMatchObject([{ id: 'p-income', name: 'House: revenue', copper: 50 }])
    // Both ways of parting with the house are refused while its revenue schedule is active, since
    // the income would otherwise go on without the property.
    for (const [kind, to] of Object.entries({
      sell: { shopId: 'shop' },
      give: { fromId: 'ana', toId: 'ben', copper: 0 },
    }))
      expect(() =>
        applyCommand(let_, dm, unchecked({ id: 'x', kind, holdingId: 'house', quantity: 1, ...to })),
      ).toThrow('House: Resolve its schedules in Financial Settings before')
    // Setting both amounts to 0 switches the existing schedule off. It keeps its id and its 50
    // copper, and the new command's id "q" creates nothing.
    const empty = applyCommand(let_, dm, plan(0, 0, 'q'))
    expect(empty.journal.finance?.rules).toMatchObject([{ id: 'p-income', copper: 50, active: false }])
  })
})

describe('an evening of play', () => {
  const begin = { id: 's1', kind: 'session', name: 'The first evening', end: false } satisfies CommandInput

  test('leaves a report and an empty ledger behind', () => {
    const editing = purse({ editingAllowed: true, rolls: [{ total: 20 }] })
    const started = applyCommand(campaign({ purses: [editing] }), dm, begin)
    expect(() => applyCommand(started, player('ana'), { ...begin, id: 'x' })).toThrow('Only the DM')
    const paid = applyCommand(started, dm, { id: 'p', kind: 'post', purseId: 'ana', copper: -1, summary: 'Ale' })
    // Starting the second session closes the first: ledger, rolls and editing permission are
    // cleared from the table, and the report keeps them as they were.
    const ended = applyCommand(paid, dm, { id: 's2', kind: 'session', name: 'The second', end: false })
    // By the lines of others, a player could count what they do.
    expect(JSON.stringify(playerView(ended, player('ben')).journal.sessions)).not.toContain('LedgerIds')
    expect(ended.ledger).toEqual([])
    expect(ended.purses[0]).toMatchObject({ editingAllowed: false, rolls: [] })
    expect(ended.journal.sessions).toMatchObject([{ endLedgerIds: ['p'] }, { id: 's2', startLedgerIds: [] }])
    expect(ended.journal.events.map((event) => event.summary)).toEqual(['Started session: The second'])
    const [report] = ended.journal.reports ?? []
    // The snapshot is a whole table stored as text, so it has to be parsed before its ledger and
    // rolls can be compared.
    const kept = JSON.parse(report?.snapshot ?? '') as CampaignTable
    expect(report).toMatchObject({ id: 's1', name: 'The first evening' })
    expect(kept).toMatchObject({ ledger: [{ id: 'p' }], purses: [{ rolls: [{ total: 20 }] }] })
    expect(kept.journal.editReports).toMatchObject([{ purseId: 'ana' }])
  })

  test.each([true, false])('is ended (%s) or followed only by who has seen it', (end) => {
    const playing = applyCommand(campaign(), dm, { ...begin, before: null })
    // The before value names the running session the sender knew of, with null for none. A sender
    // who knew of none is refused while one is running.
    const send = (table: CampaignTable, before: string | null) =>
      applyCommand(table, dm, { ...begin, id: 's2', name: 'Late', end, before }).journal.sessions
    expect(() => send(playing, null)).toThrow('begun meanwhile. “The first evening” goes on.')
    expect(send(playing, 's1')[0]?.endedAt).toBeDefined()
    // The session the sender knew is already gone here. Ending it does nothing more, while
    // starting a new one still works.
    expect(send(campaign(), 's1')).toHaveLength(end ? 0 : 1)
  })

  test('can end without having begun', () => {
    // Without a running session, ending leaves only an event. There is nothing to report, so no
    // report is made.
    const ended = applyCommand(campaign(), dm, { ...begin, end: true })
    expect(ended.journal.events).toMatchObject([{ summary: 'Ended session: The first evening' }])
    expect(ended.journal.reports).toBeUndefined()
    // On one device of the DM and then on another, it has ended once.
    expect(applyCommand(ended, dm, { ...begin, id: 'other', end: true, before: 's0' })).toEqual(ended)
  })
})

test('a loan leads to the money that came of it, unless it could be another one’s', () => {
  const ask = (id: string) => ({ kind: 'loan', id, purseId: 'ana', copper: 500, note: id }) satisfies CommandInput
  const grant = (loanId: string) =>
    ({ kind: 'decision', id: `grant-${loanId}`, loanId, status: 'approved' }) satisfies CommandInput
  const terms = { name: 'Cart', purseId: 'ana', lenderId: '', rateBps: 0, periodDays: 7, compound: false, payment: 0 }
  // Gives the ledger line found for each loan, in the order of the loans, with undefined where
  // none can be told for sure.
  const lineIds = (table: CampaignTable) =>
    table.journal.finance?.loans.map((loan) => loanBorrowerLine(loan, table)?.id)
  const lent = [
    ask('boat'),
    grant('boat'),
    { kind: 'finance-loan', id: 'cart', terms, principal: 500 } satisfies CommandInput,
  ].reduce((table, command) => applyCommand(table, dm, command), campaign())
  expect(lineIds(lent)).toEqual(['grant-boat', 'cart-borrower'])
  const again = [ask('mast'), grant('mast')].reduce((table, command) => applyCommand(table, dm, command), lent)
  // The mast's loan has the same borrower and amount as the boat's, so neither can be matched to
  // its line any more. The cart's is still found, because its line id is derived from the loan's
  // own id.
  expect(lineIds(again)).toEqual([undefined, 'cart-borrower', undefined])
})
