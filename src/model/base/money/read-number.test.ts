/*
 * These tests feed `readNumber` figures in many scripts and notations, and compare either the
 * number or the exact sentence of refusal. Each text in the table is read twice, as a whole number
 * and with any fraction, because the step decides which readings remain. The last test goes the
 * other way, from `numberText` back to the number.
 */
import { expect, test } from 'vitest'
import { numberText, readNumber } from './read-number.ts'

test.each([
  ['7,200', 7200, 7200],
  ['7.000', 7000, '7.000 can mean 7,000 or 7: write which.'],
  ['2.000.000', 2_000_000, 2_000_000],
  ['1 250', 1250, 1250],
  ['1\u202F250', 1250, 1250],
  ["1'250", 1250, 1250],
  ['1,25,000', 125_000, 125_000],
  ['12,34,567.5', 'Enter a whole number.', 1_234_567.5],
  ['1.250,5', 'Enter a whole number.', 1250.5],
  ['2,5', 'Enter a whole number.', 2.5],
  ['.5', 'Enter a whole number.', 0.5],
  ['0.125', 'Enter a whole number.', 0.125],
  ['1.250', 1250, '1.250 can mean 1,250 or 1.25: write which.'],
  ['12.0', 12, 12],
  ['15.', 15, 15],
  ['2k', 2000, 2000],
  ['1.5k', 1500, 1500],
  ['1,000k', 'Enter a number.', 'Enter a number.'],
  ['１２', 12, 12],
  ['١٬٢٥٠', 1250, 1250],
  ['১,২৫৯', 1259, 1259],
  ['۷٫۵', 'Enter a whole number.', 7.5],
  ['1/4', 'Enter a number.', 0.25],
  ['½', 'Enter a number.', 0.5],
  ['1½', 'Enter a number.', 'Enter a number.'],
  ['5²', 'Enter a number.', 'Enter a number.'],
  ['+3', 3, 3],
  ['\u22123', -3, -3],
  ['–3', -3, -3],
  ['ー３', -3, -3],
  ['\u200F1,250\u200E', 1250, 1250],
  ['-0', 0, 0],
  ['007', 7, 7],
  ['', 'Enter a number.', 'Enter a number.'],
  ['1e3', 'Enter a number.', 'Enter a number.'],
  ['0x10', 'Enter a number.', 'Enter a number.'],
  ['1,00,0', 'Enter a number.', 'Enter a number.'],
  ['12 gp', 'Enter a number.', 'Enter a number.'],
  ['-1,000', 'Enter at least -100.', 'Enter at least -100.'],
  ['99999999', 'Enter at most 5,000,000.', 'Enter at most 5,000,000.'],
])('"%s" is %s as a whole number, or else %s', (text, whole, any) => {
  const read = (step: number | 'any') => {
    const { number, fault } = readNumber(text, { min: -100, max: 5_000_000, step })
    // `??` keeps a 0 that was read, where `||` would go on to the missing fault.
    return number ?? fault
  }
  expect([read(1), read('any')]).toEqual([whole, any])
})

test('a field for quarters of an hour takes only those', () => {
  const read = (text: string) => readNumber(text, { step: 0.25 }).fault
  // 1.3 / 0.25 is 5.2, which rounds to 5 steps or 1.25, and that isn't 1.3.
  expect([read('1.75'), read('87600,25'), read('1.3')]).toEqual([
    undefined,
    undefined,
    'Enter a number in steps of 0.25.',
  ])
})

test('every number that a field shows is read as that number', () => {
  // 1.125 is shown as "1.1250", since three digits behind the point could be read as thousands.
  // The minimum has to be given, as the default of 0 would refuse -4 and -12.375.
  for (const number of [0, -4, 0.1, 0.0000001, 1.125, -12.375, 0.125, 1234.567, 87_600, 2 ** 53 - 1])
    expect(readNumber(numberText(number), { min: -1000, step: 'any' })).toEqual({ number })
})
