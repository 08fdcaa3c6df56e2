/*
 * Checks the drawn deed as text: escaping, line breaks, page height and characters that XML can't
 * hold. The tests share one deed with an empty location and no transfer, and vary its fields by
 * spreading.
 */
import { expect, test } from 'vitest'
import type { Deed } from '#model/records/property/deed.ts'
import { deedImageUrl, deedSvg, wrapText } from './deed-svg.ts'

const deed: Deed = {
  id: 'd',
  transactionId: 't',
  listingId: 'l',
  propertyName: 'Salt & <Crumb>',
  location: '',
  buyerId: 'ana',
  buyerName: 'Ana',
  ownerId: 'ben',
  ownerName: 'Ben',
  purchasedAt: 0,
  campaignDay: 3,
  unitCopper: 8000,
  totalCopper: 24_000,
  purchasedQuantity: 3,
}

test('a deed tells who owns what, and nothing in a name becomes part of the drawing', () => {
  const drawn = deedSvg(deed, 1)
  for (const text of ['Salt &amp; &lt;Crumb&gt;', 'Not recorded', '1970-01-01', '1 property unit<', 'height="1160"'])
    expect(drawn).toContain(text)
  expect(drawn).not.toContain('PREVIOUS DEED')
  // Ninety words fill fifteen lines, six on each, and the transfer adds two rows: 255 + 11 × 49 +
  // 25 × 28 + 152 = 1646.
  expect(deedSvg({ ...deed, transferId: 'x', location: 'long '.repeat(90) })).toMatch(/height="1646".*PREVIOUS DEED/s)
})

test('long words are cut, and short ones share a line', () => {
  expect(wrapText('a'.repeat(70)).map((line) => line.length)).toEqual([30, 30, 10])
  expect(wrapText('one  two\nthree')).toEqual(['one two three'])
})

test('a name with an emoji at a line’s end or a control sign in it can still be drawn', () => {
  // The first die is the thirtieth character, so it has to stay whole at the line's end.
  const drawn = decodeURIComponent(
    deedImageUrl({ ...deed, propertyName: `${'a'.repeat(29)}🎲🎲`, ownerName: 'B\u0007e\ud83cn' }),
  )
  expect(drawn).toContain(`${'a'.repeat(29)}🎲</text>`)
  expect(drawn).toContain('>Ben</text>')
})
