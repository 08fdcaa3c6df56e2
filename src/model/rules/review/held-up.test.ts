/*
 * Checks that whatever stands still at a property reaches both the DM's review queue and the
 * owners' own messages, in different words. One small estate is built per case with a single thing
 * wrong, and the last test holds the cases that must stay silent.
 */
import { expect, test } from 'vitest'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { EstateLetter } from '../../records/estates/estate-post.ts'
import type { PropertyRental } from '../../records/estates/property-rental.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { holding, player } from '../../testing/campaign.ts'
import { barnJob, estate } from '../../testing/estate.ts'
import { atSea } from '../../testing/ship-at-sea.ts'
import { greta } from '../../testing/staffed-mill.ts'
import { playerView } from '../../view/player-view.ts'
import { toldAnswers } from '../answers/told-answers.ts'
import { wageRuleId } from '../estates/operating-readiness.ts'
import { buildReviewQueue } from './review-queue.ts'

/**
 * `ownerId` has to match the mill's present purse: a letter written under an earlier owner is told
 * to the DM alone.
 */
const letter: EstateLetter = {
  id: 'letter',
  propertyId: 'mill',
  senderId: 'ana',
  ownerId: 'fund',
  managerId: 'greta',
  originId: 'port',
  sentDay: 0,
  dueDay: 2,
  feeCopper: 4,
  budgetCopper: 0,
  order: { kind: 'report' },
  status: 'blocked',
  receipt: 'The manager is not authorized for this duty.',
}
/**
 * Occupied, active and with an income above zero: if one of these failed, missing rent wouldn't be
 * reported at all.
 */
const rental: PropertyRental = {
  propertyId: 'mill',
  tenant: 'Mira',
  occupied: true,
  active: true,
  incomeCopper: 90,
  upkeepCopper: 0,
  periodDays: 7,
  notes: '',
}
/**
 * `estateOperation` together with arrears above zero makes this an owed wage. The 30 copper read
 * as 3 sp.
 */
const wages: FinanceRule = {
  id: wageRuleId('greta'),
  name: 'Greta: Manager',
  estateOperation: 'wage',
  purseId: 'fund',
  holdingId: 'mill',
  kind: 'expense',
  copper: 30,
  periodDays: 7,
  active: true,
  carryDays: 0,
  arrears: 30,
}
const finance = { ...emptyFinance(), rules: [wages] }
const spent = "Remote contractor work exceeds the manager's authorized spending cap."
/**
 * A `listingId` is what marks a property as bought; the cast spares the rest of the deed.
 */
const deed = { listingId: 'import-property-1' } as NonNullable<CampaignTable['holdings'][number]['deed']>

// Each row holds the DM's line, the table and the owners' lines. The fourth has both a debt and a
// rent pause, which must merge into one line for the property. The last tells the owners nothing
// here, as its text for them is empty.
test.each<[string, CampaignTable, string[]]>([
  [
    'Work held up: A barn',
    estate({ operations: { jobs: [barnJob({ status: 'blocked', message: spent })] } }),
    [expect.stringMatching(/^Work at Old mill is held up \(A barn\): Remote .* needs a larger budget/) as string],
  ],
  [
    'Work held up: A barn',
    estate({ operations: { jobs: [barnJob({ status: 'paused', held: true, message: 'It left.' })] } }),
    ['Work at Old mill is held up (A barn): It left.'],
  ],
  [
    'Letter to Greta came to nothing',
    estate({ operations: { letters: [letter], staff: [greta] } }),
    [expect.stringMatching(/^A letter to Old mill came to nothing: .* The DM can add the duty/) as string],
  ],
  [
    'Owes 3 sp and gets no rent',
    estate({ operations: { rentals: [rental], staff: [greta] }, journal: { finance } }),
    ['Old mill owes 3 sp and gets no rent'],
  ],
  [
    "Gets no rent: the property's operations aren't enabled",
    estate({ operations: { rentals: [rental] }, site: { enabled: false } }),
    ["Old mill gets no rent: the property's operations aren't enabled"],
  ],
  ['Bought, and nothing runs there yet', estate({ goods: [holding({ id: 'inn', kind: 'property', deed })] }), []],
])('the DM and the owners hear of what stands still: %s', (what, table, told) => {
  expect(buildReviewQueue(table).map((row) => row.what)).toEqual([what])
  // Ana reads with the purse `fund` as well, which owns the mill.
  const ana = player('ana', 'fund')
  // `stays` picks out the messages about what still stands open.
  const heard = toldAnswers(playerView(table, ana), ana.purseIds).filter(({ stays }) => stays)
  expect(heard.map(({ text }) => text)).toEqual(told)
  // What was open at a property that is gone waits for nobody.
  expect(buildReviewQueue({ ...table, holdings: [] })).toEqual([])
})

test('nothing stands still where a tenant pays, work was paused on purpose or is done, and a ship is on its way', () => {
  // Neither job counts: the first was paused without the `held` mark, and the second keeps the
  // mark but is completed.
  const jobs = [barnJob({ status: 'paused' }), barnJob({ id: 'done', status: 'completed', held: true })]
  expect(buildReviewQueue(estate({ operations: { rentals: [rental], jobs } }))).toEqual([])
  expect(buildReviewQueue(atSea())).toEqual([])
})
