/*
 * Covers the checks a backup goes through: library lists, the table's records, and references
 * between them. Most cases take a sound campaign or library, spoil one thing and expect the
 * matching sentence. The rest show what has to be let through: unknown fields, lists from before
 * their time, replaced records and history whose purse is gone.
 */
import { describe, expect, test } from 'vitest'
import { type FinanceState, parseFinance } from '../../records/finance/finance-state.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import type { Holding } from '../../records/items/holding.ts'
import { debtFromLoanRequest } from '../../records/finance/finance-loan.ts'
import { campaign, holding, purse, stockLine } from '../../testing/campaign.ts'
import { checkBackupRecords } from '../check-backup-records.ts'
import { checkBackupLibrary } from './check-backup-library.ts'
import { checkBackupReferences } from './check-backup-references.ts'

const noBooks = { books: [], articles: [] }
/**
 * The shelf is a field that the schema doesn't know; it must not make the book invalid.
 */
const book = { id: 'b', title: '', fileName: '', pageCount: 1, articleCount: 1, importedAt: 1, shelf: 'extra' }
const article = { id: 'a', bookId: 'b', title: '', text: '', pageStart: 1, pageEnd: 1 }

test('a library may lack its newer lists, and keep fields that nobody knows', () =>
  expect(() => checkBackupLibrary({ books: [book], articles: [article] })).not.toThrow())

// Missing books are refused though a missing catalog is not: only catalog and lexicon may be left
// out. A catalog that is there but no list is refused as well.
test.each([
  ['an article before its book', { articles: [{ ...article, pageStart: -1 }] }, 'The articles contain invalid'],
  ['the same book twice', { books: [book, book] }, 'The books contain duplicate IDs.'],
  ['a catalog that is no list', { catalog: {} }, 'The catalog contains invalid'],
  ['no books at all', { books: undefined }, 'The books contain invalid'],
])('a library with %s is refused', (_, fields, sentence) =>
  expect(() => checkBackupLibrary({ books: [book], articles: [article], ...fields })).toThrow(sentence),
)

test.each([
  ['an invalid purse', { purses: [{ ...purse(), coins: {} }] }, 'The purses contain invalid or missing data.'],
  ['the same item twice', { holdings: [holding(), holding()] }, 'The holdings contain duplicate IDs.'],
  ['a missing store', { ledger: undefined }, 'The ledger contains invalid or missing data.'],
])('a table with %s is refused', (_, stores, sentence) =>
  expect(() => checkBackupRecords({ ...campaign(), ...stores } as never)).toThrow(sentence),
)

// With an earlier table at hand only changed records are inspected, so a double could hide among
// the unchanged ones. These lists are short enough for the lookup one by one, not the count of all
// ids.
test('a change that leaves an id twice is refused, whatever it replaces', () => {
  const [boat, mule] = [Object.freeze(holding({ id: 'boat' })), Object.freeze(holding({ id: 'mule' }))]
  // The list must be frozen, or the check below wouldn't remember it as sound and the later calls
  // would go through the whole list.
  const before = { ...campaign(), holdings: Object.freeze([boat, mule]) }
  checkBackupRecords(before)
  const check = (...holdings: Holding[]) => checkBackupRecords({ ...before, holdings }, before)
  // The new boat takes the place of the removed one, so its id still stands once.
  expect(() => check({ ...boat, quantity: 2 }, mule)).not.toThrow()
  // Three ways to a double: a copy added beside its original with nothing removed, two new records
  // with the same id, and a copy of the boat put where the mule was. In the last, a record was
  // removed, but not one with the boat's id.
  for (const doubled of [
    [boat, mule, { ...mule }],
    [{ ...boat }, { ...boat }],
    [boat, { ...boat }],
  ])
    expect(() => check(...doubled)).toThrow('The holdings contain duplicate IDs.')
})

describe('references', () => {
  const loan = debtFromLoanRequest({ id: 'l', purseId: 'gone', copper: 5, note: 'Boat' })
  // Paused and without arrears, the rule is mere history. The payer case switches it on, and only
  // then must its purse exist.
  const rule = {
    id: 'u',
    name: 'Upkeep',
    kind: 'expense',
    copper: 5,
    periodDays: 30,
    carryDays: 0,
    purseId: 'gone',
    active: false,
    arrears: 0,
    holdingId: '',
  } satisfies FinanceRule
  // Lays the given fields over the finance state that parseFinance makes of nothing, so a case
  // names only what it is about.
  const finance = (fields: Partial<FinanceState>) =>
    campaign({ journal: { finance: { ...parseFinance(undefined), ...fields } } })

  test.each([
    ['an owner', campaign({ holdings: [holding({ purseId: 'gone' })] }), 'holding owner'],
    ['a shop', campaign({ stock: [stockLine({ shopId: 'gone' })] }), 'stock shop'],
    ['a borrower', finance({ loans: [loan] }), 'borrower'],
    ['a payer', finance({ rules: [{ ...rule, active: true }] }), 'finance account'],
  ])('%s that is missing refuses the backup', (_, table, reference) =>
    expect(() => checkBackupReferences(table, noBooks)).toThrow(`The backup has a missing ${reference} reference.`),
  )

  test('history outlives its purse, with a warning', () => {
    // With nothing left to pay, the loan no longer needs its borrower. Neither it nor the paused
    // rule leaves a warning.
    const paidOff = { ...loan, principal: 0 }
    expect(checkBackupReferences(finance({ loans: [paidOff], rules: [rule] }), noBooks)).toEqual([])
    const request = {
      id: 'r',
      at: 1,
      purseId: 'gone',
      purseName: 'Gone',
      copper: 5,
      note: 'Boat',
      status: 'denied',
    } as const
    // A request warns whatever its status: this one was denied, and its purse is still looked up.
    expect(checkBackupReferences(campaign({ loans: [request] }), noBooks)).toEqual([
      'Retained financial request history for removed account gone.',
    ])
  })
})
