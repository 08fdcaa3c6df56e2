/*
 * Tests reading the finance section, naming a loan after a request, and the range of amounts. One
 * valid loan, rule and receipt serve as the base, and each refusal changes as little of them as it
 * needs to break a single rule.
 */
import { expect, test } from 'vitest'
import { deepFreeze } from '../../base/frozen.ts'
import { checkFinanceAmount } from './finance-fields.ts'
import { debtFromLoanRequest } from './finance-loan.ts'
import { parseFinance } from './finance-state.ts'

/**
 * 500 copper of principal and no interest, so 501 due is the smallest excess.
 */
const loan = debtFromLoanRequest({ id: 'r1', purseId: 'ana', copper: 500, note: 'A boat' })
/**
 * Six carried days are the most that a period of seven allows; the refusal below raises them to
 * seven.
 */
const rule = {
  id: 'rent',
  name: 'Rent',
  purseId: 'ana',
  kind: 'expense',
  copper: 100,
  periodDays: 7,
  holdingId: '',
  active: true,
  carryDays: 6,
  arrears: 0,
}
const receipt = (id: string, status: string) => ({
  id,
  days: 3,
  fromDay: 0,
  name: 'Rest',
  status,
  quote: { loans: [], rules: [], lines: [], balances: [] },
  at: 1.5,
})

// Reading a complete frozen section must return the very same object, hence toBe. With the unknown
// key `bank` the result is only equal, since that key has to be dropped. Several applied receipts
// beside one pending one are allowed.
test('the clock stands at the first day, and agreements read as they are', () => {
  expect(parseFinance(undefined)).toEqual({ day: 0, loans: [], rules: [], downtime: [] })
  const downtime = [receipt('d1', 'applied'), receipt('d2', 'applied'), receipt('d3', 'pending')]
  const finance = deepFreeze({ day: 4, minuteOfDay: 60, loans: [loan], rules: [rule], downtime })
  expect(parseFinance(finance)).toBe(finance)
  expect(parseFinance({ ...finance, bank: 'old' })).toEqual(finance)
})

// Sections left out of a row take their defaults, so only the part shown can fail. In the row
// beyond all coins, 1e12 is still a valid principal by itself, and the one copper of interest
// takes the sum over the limit.
test.each([
  [
    'a loan and a rule of one id',
    { loans: [loan], rules: [{ ...rule, id: loan.id }] },
    'Finance agreement IDs must be unique.',
  ],
  ['a request tracked twice', { loans: [loan, { ...loan, id: 'x' }] }, 'A loan request cannot be tracked twice.'],
  [
    'two receipts of one id',
    { downtime: [receipt('d', 'applied'), receipt('d', 'applied')] },
    'Downtime receipt IDs must be unique.',
  ],
  [
    'two downtimes at once',
    { downtime: [receipt('d1', 'pending'), receipt('d2', 'pending')] },
    'Only one downtime preview may be pending.',
  ],
  ['more due than owed', { loans: [{ ...loan, due: 501 }] }, 'Invalid debt balance.'],
  ['a debt beyond all coins', { loans: [{ ...loan, principal: 1e12, interest: 1 }] }, 'Invalid debt balance.'],
  ['a loan to oneself', { loans: [{ ...loan, lenderId: 'ana' }] }, 'Borrower and lender must be different accounts.'],
  [
    'a period carried whole',
    { rules: [{ ...rule, carryDays: 7 }] },
    'Carried days must be shorter than the finance period.',
  ],
  ['a list for a section', [], 'must be a record'],
  ['a minute of another day', { minuteOfDay: 1440 }, '"minuteOfDay" must be at most 1439.'],
])('%s is refused', (_, finance, sentence) => {
  expect(() => parseFinance(finance)).toThrow(sentence)
})

// The die takes two UTF-16 units, the 100th and the 101st. A plain cut at 100 would leave half of
// it, so the name ends after the 99 letters.
test('a request’s long note becomes a name that a loan can have', () => {
  const { name } = debtFromLoanRequest({ id: 'r', purseId: 'ana', copper: 1, note: `${'a'.repeat(99)}🎲!` })
  expect(name).toBe('a'.repeat(99))
})

test.each([-1, 0.5, 1e12 + 1, Number.NaN])('%s copper is no balance', (amount) => {
  expect(() => checkFinanceAmount(amount)).toThrow('Finance amount exceeds the supported coin limit.')
})
