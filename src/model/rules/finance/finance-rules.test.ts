/*
 * Checks what days do to loans, recurring rules and rent, going through quoteDowntimeFinances.
 * Small builders make a campaign in which everything runs smoothly, and each test changes the few
 * fields that it is about. Expected numbers are written out, so a change in rounding, in order of
 * payment or in what holds a rule back shows up here.
 */
import { describe, expect, test } from 'vitest'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { debtFromLoanRequest, type FinanceLoan } from '../../records/finance/finance-loan.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import type { PropertyCondition } from '../../records/property/property-particulars.ts'
import { campaign, holding, purse } from '../../testing/campaign.ts'
import { greta } from '../../testing/staffed-mill.ts'
import { wageRuleId } from '../estates/operating-readiness.ts'
import { quoteDowntimeFinances } from './quote-downtime.ts'

/**
 * A debt of 1000 copper. Its id becomes `debt-l` in the quote's lines.
 */
const debt = (fields: Partial<FinanceLoan>): FinanceLoan => ({
  ...debtFromLoanRequest({ id: 'l', purseId: 'ana', copper: 1000, note: 'Boat' }),
  ...fields,
})
/**
 * An expense of 100 copper every 7 days, tied to no holding and with nothing carried over.
 */
const rule = (fields: Partial<FinanceRule>): FinanceRule => ({
  id: 'r',
  name: 'Rent',
  purseId: 'ana',
  kind: 'expense',
  copper: 100,
  periodDays: 7,
  holdingId: '',
  active: true,
  carryDays: 0,
  arrears: 0,
  ...fields,
})
/**
 * Ana holds the given copper and Ben nothing, so whatever Ben has in the end was paid to him in
 * these days.
 */
const after = (copper: number, days: number, finance: { loans?: FinanceLoan[]; rules?: FinanceRule[] }) =>
  quoteDowntimeFinances(
    campaign({
      purses: [purse({ copper }), purse({ id: 'Ben', name: 'Ben', copper: 0 })],
      journal: { finance: { day: 0, downtime: [], loans: [], rules: [], ...finance } },
    }),
    days,
  )

// In the second case, 5% of 1000 is 50, and a payment of 100 leaves 950. The next interest is
// 47.5: 47 is charged and the half carried on, which makes 97 in all and leaves 897. In the fifth,
// 250 covers the first interest of 100 and 150 of the principal. The next interest is 85 on 850,
// nothing more can be paid, and 935 stays owed.
describe('a loan over some days', () => {
  test.each([
    ['pays interest, then principal', 1000, 30, { rateBps: 500, payment: 100 }, [1, 50, 100, 100, 0, 950]],
    ['carries parts of a copper', 1000, 65, { rateBps: 500, payment: 100 }, [2, 97, 200, 200, 0, 897]],
    ['bears interest on interest', 0, 60, { rateBps: 1000, compound: true }, [2, 210, 0, 0, 0, 1210]],
    ['or on what was lent alone', 0, 60, { rateBps: 1000 }, [2, 200, 0, 0, 0, 1200]],
    ['leaves due what the purse lacks', 250, 60, { rateBps: 1000, payment: 300 }, [2, 185, 600, 250, 350, 935]],
    [
      'ends no days by growing beyond all numbers',
      5000,
      365,
      { periodDays: 1, rateBps: 1000, compound: true, payment: 10 },
      [365, 1e12, 3650, 3650, 0, 1e12 - 10],
    ],
    ['ends where nothing is owed', 5000, 3650, { periodDays: 1, payment: 400 }, [3650, 0, 1000, 1000, 0, 0]],
  ])('%s', (_, copper, days, fields, [periods, interest, due, paid, unpaid, balance]) => {
    // With Ben as the lender, payments must arrive in his purse, so the balances below also show
    // that no copper is lost on the way.
    const { lines, balances } = after(copper, days, { loans: [debt({ lenderId: 'Ben', ...fields })] })
    expect(lines).toMatchObject([{ periods, interest, due, paid, unpaid, balance }])
    // Purses stand in one order on every device: capitals first.
    expect(balances.map(({ purseId, after: left }) => [purseId, left])).toEqual([
      ['Ben', paid],
      ['ana', copper - Number(paid)],
    ])
  })

  test('is counted exactly where its interest leaves the range of numbers', () => {
    // The product is about 9.05e15, just above the largest integer that a number holds exactly
    // (about 9.007e15). The expected values are therefore worked out with BigInt. The empty purse
    // keeps payments from lowering the interest.
    const loan = debt({ principal: 94_456_789_013, rateBps: 95_777, interestRemainder: 9998, periodDays: 1 })
    const [settled] = after(0, 1, { loans: [loan] }).loans
    const exact = 94_456_789_013n * 95_777n + 9998n
    expect([settled?.interest, settled?.interestRemainder]).toEqual([Number(exact / 10_000n), Number(exact % 10_000n)])
  })
})

test('income pays the debts and expenses of the same days, in this order', () => {
  // The income has run 35 of its 30 days and brings 150. The debt takes 100 of it, so 50 is left
  // for the rent of 100. The expense stands first in the list on purpose: lines come in order of
  // payment, rules in stored order.
  const rules = [rule({}), rule({ id: 'i', kind: 'income', copper: 150, periodDays: 30, carryDays: 25 })]
  const { lines, rules: left } = after(0, 10, { rules, loans: [debt({ due: 100 })] })
  expect(lines.map(({ id, paid, unpaid }) => [id, paid, unpaid])).toEqual([
    ['i', 150, 0],
    ['debt-l', 100, 0],
    ['r', 50, 50],
  ])
  expect(left).toMatchObject([
    { carryDays: 3, arrears: 50 },
    { carryDays: 5, arrears: 0 },
  ])
})

test('a schedule stands still once the goods that it lives on are gone, or another’s', () => {
  // No holding has this id. The purse could pay and the 7 days would complete a period, so only
  // the missing source explains why nothing falls due.
  const tied = rule({ holdingId: 'mule' })
  const lines = [{ periods: 0, paid: 0, held: 'what it lives on is gone or with somebody else' }]
  expect(after(200, 7, { rules: [tied] })).toMatchObject({ lines, rules: [{ active: true, carryDays: 0 }] })
})

describe('rent', () => {
  const site = {
    propertyId: 'mill',
    templateKey: 'mill',
    enabled: true,
    access: 'owner' as const,
    accessPurseIds: [],
    capacityWeight: null,
    completedTemplates: [],
    notes: '',
  }
  const rental = {
    propertyId: 'mill',
    tenant: 'Mira',
    occupied: true,
    active: true,
    incomeCopper: 100,
    upkeepCopper: 0,
    periodDays: 7,
    notes: '',
  }
  // Only matters where a test passes the template: then the mill needs one miller to run.
  const miller = { role: 'Miller', minimum: 1, wageCopper: 5, periodDays: 7, purpose: 'operation' as const }
  const template = { key: 'mill', name: 'Mill', propertyType: 'workshop', capabilities: [], staff: [miller] }
  const rent = rule({ kind: 'income', estateOperation: 'rent', holdingId: 'mill' })
  // Paused, so it gets no line and its arrears stay owed even when the purse could pay them.
  const upkeep = rule({ id: 'u', estateOperation: 'upkeep', holdingId: 'mill', active: false })
  // Quotes 7 days, exactly one rent period, for a mill that is let, in good repair and owes
  // nothing unless a test says otherwise.
  const collected = ({
    rentals = [rental],
    condition = 'ready' as PropertyCondition,
    arrears = 0,
    carryDays = 0,
    templates = [] as object[],
    wages = [] as FinanceRule[],
    copper = 10_000,
  }) => {
    // One miller for each wage rule, so without wages the mill has no staff.
    const staff = wages.map(() => ({ ...greta, role: 'Miller' }))
    const journal = {
      propertyOperations: readPropertyOperations({ sites: [site], rentals, templates, staff }),
      finance: { day: 0, loans: [], downtime: [], rules: [{ ...rent, carryDays }, { ...upkeep, arrears }, ...wages] },
    }
    const mill = holding({ id: 'mill', kind: 'property', property: { type: 'workshop', condition } })
    return quoteDowntimeFinances(campaign({ purses: [purse({ copper })], holdings: [mill], journal }), 7)
  }

  test('comes in from a tenant', () => expect(collected({}).lines).toMatchObject([{ id: 'r', paid: 100 }]))

  test('pays those who got nothing since the last one', () => {
    const daily = {
      id: wageRuleId('greta'),
      estateOperation: 'wage',
      holdingId: 'mill',
      copper: 5,
      periodDays: 1,
    } as const
    // The purse is empty until the rent comes on the seventh day. By then seven wages of 5 have
    // fallen due, and the 100 pays all 35. Wages left open within the period must not hold back
    // the very rent that pays them.
    const { lines } = collected({ templates: [template], wages: [rule(daily)], copper: 0 })
    expect(lines.map(({ paid, unpaid }) => [paid, unpaid])).toEqual([
      [100, 0],
      [35, 0],
    ])
  })

  // Six days are carried, so the first day completes the period, and the 900 owed doesn't stop it.
  // With no days carried, a single copper owed does, as the cases below show.
  test('comes at the end of its period, however much fell due within it before the terms were changed', () =>
    expect(collected({ carryDays: 6, arrears: 900, copper: 0 }).lines).toMatchObject([{ id: 'r', paid: 100 }]))

  // The first entry of each case is both its title and the exact reason expected in `held`. The
  // rule must stay active with no days counted. The empty object stands for the upkeep rule, whose
  // fields don't matter here.
  test.each([
    ['nobody lives there', { rentals: [{ ...rental, occupied: false }] }],
    ['the property needs repairs', { condition: 'ruin' as const }],
    ['wages or upkeep are owed', { arrears: 1 }],
    ['the property lacks staff', { templates: [template] }],
  ])('waits while %s, says so, and goes on afterwards', (held, fields) =>
    expect(collected(fields)).toMatchObject({
      lines: [{ paid: 0, held }],
      rules: [{ active: true, carryDays: 0 }, {}],
    }),
  )
})

// A purse that nothing touches is still listed, with the same amount before and after.
test('days without any business leave every purse as it is', () =>
  expect(quoteDowntimeFinances(campaign(), 3)).toMatchObject({
    loans: [],
    rules: [],
    lines: [],
    balances: [{ purseId: 'ana', before: 10_000, after: 10_000 }],
  }))
