/*
 * Checks the refusing and the mending of property faults against each other. Each row of the table
 * breaks a working mill in one way, expects the change to be refused with a given sentence, and
 * then expects the mended table to pass in full with a given result. Around that stand two cases
 * in which nothing may be mended: a mill in order, and a player's copy that lacks the property its
 * goods lie in.
 */
import { describe, expect, test } from 'vitest'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { deepFreeze } from '../../base/frozen.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { emptyPropertyOperations, type PropertyOperationsState } from '../../records/estates/property-operations.ts'
import type { Holding } from '../../records/items/holding.ts'
import { campaign } from '../../testing/campaign.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { barnRecipe } from '../../testing/estate.ts'
import { millJob, workingMill } from '../../testing/mill.ts'
import { assertCampaign } from '../assert-campaign.ts'
import { mendedTable } from '../mended-table.ts'

/**
 * Gets the property operations at hand, since most rows touch only those, and the whole draft for
 * holdings.
 */
type Change = (operations: PropertyOperationsState, draft: TableDraft) => void

/**
 * Applies one change to a draft of the table and returns the finished result. The mill is shared
 * by the rows and also serves as the state before the change, so a row must write to the draft and
 * not to the mill itself.
 */
function changed(table: CampaignTable, change: Change): CampaignTable {
  const draft = createDraft(table) as TableDraft
  // The fallback is not attached to the draft: what a change writes to it would reach no table.
  change(draft.journal.propertyOperations ?? emptyPropertyOperations(), draft)
  return finishDraft(draft) as CampaignTable
}

/**
 * Overwrites fields of the first job, the barn. If there were none, the fields would land on a
 * spare object, the table would stay sound and the row would fail for want of a refusal.
 */
const firstJob =
  (fields: object): Change =>
  ({ jobs: [barn] }) =>
    void Object.assign(barn ?? {}, fields)
/**
 * Does the same for the first site, which is the mill's.
 */
const firstSite =
  (fields: object): Change =>
  ({ sites: [site] }) =>
    void Object.assign(site ?? {}, fields)
/**
 * The holdings stand in a fixed order that the rows rely on: the mill at 0, the beams at 1, the
 * boards on their way at 2.
 */
const beams =
  (fields: Partial<Holding>): Change =>
  (_, { holdings }) =>
    void Object.assign(holdings[1] ?? {}, fields)

test('what runs as it should passes', () => {
  assertCampaign(workingMill)
  // The same list and not merely an equal one: mending must leave a sound table's holdings alone.
  expect(mendedTable(workingMill).holdings).toBe(workingMill.holdings)
})

describe('a fault is refused when it comes up, and mended where it was stored', () => {
  // A row holds its name, the change, the sentence of the refusal, what to look at after mending
  // and what should be there. Some results show how far one fault reaches: a payer who is gone
  // cancels the job and also frees the beams reserved for it. Others show a limit: progress of 801
  // is cut to 800, and a job put at stage 2 returns to stage 1 with its full 200.
  test.each<[string, Change, string, (mended: CampaignTable) => unknown, unknown]>([
    [
      'a building that nobody defined',
      ({ templates }) => void templates.pop(),
      'A recipe refers to a missing result template.',
      ({ journal }) => journal.propertyOperations?.templates.map(({ key }) => key),
      ['mill', 'stone-barn'],
    ],
    [
      'a material that nobody defined',
      ({ materials }) => void materials.pop(),
      'A recipe refers to an unknown material.',
      ({ holdings, journal }) => [holdings[1]?.materialKey, journal.propertyOperations?.materials],
      ['timber', [{ key: 'timber', name: 'timber', unit: 'piece' }]],
    ],
    [
      'two parcels that run as one',
      (_, { holdings: [mill] }) => void Object.assign(mill ?? {}, { quantity: 3 }),
      'An operating property must identify one legal parcel.',
      ({ holdings }) => holdings.filter(({ kind }) => kind === 'property').map(({ id, quantity }) => [id, quantity]),
      [
        ['mill', 1],
        ['mill-others', 2],
      ],
    ],
    [
      'somebody let in who is no character',
      firstSite({ accessPurseIds: ['ben', 'zoe', 'fund'] }),
      'A property permission refers to a missing character.',
      ({ journal }) => journal.propertyOperations?.sites[0]?.accessPurseIds,
      ['ben'],
    ],
    [
      'a house used as timber',
      (_, { holdings: [mill] }) => void Object.assign(mill ?? {}, { materialKey: 'timber' }),
      'Only ordinary items can be stored, reserved or marked as materials.',
      ({ holdings: [mill] }) => mill,
      workingMill.holdings[0],
    ],
    [
      'stored goods in somebody’s hands',
      beams({ equipped: true }),
      'Stored goods need an existing property and cannot be equipped.',
      ({ holdings }) => holdings[1],
      workingMill.holdings[1],
    ],
    [
      'goods set aside for work that has ended',
      firstJob({ status: 'cancelled' }),
      'Reserved materials need an active property project.',
      ({ holdings }) => [holdings[1]?.reservedFor, holdings[1]?.custody?.propertyId],
      [undefined, 'mill'],
    ],
    [
      'goods on their way that have arrived',
      ({ shipments: [cart] }) => void Object.assign(cart ?? {}, { status: 'delivered' }),
      'Goods in transit need their delivery receipt.',
      ({ holdings }) => holdings[2]?.custody,
      { kind: 'property', propertyId: 'mill' },
    ],
    [
      'goods on their way by no cart',
      ({ shipments }) => void shipments.pop(),
      'Goods in transit need their delivery receipt.',
      ({ holdings }) => holdings[2],
      { ...workingMill.holdings[2], custody: undefined },
    ],
    [
      'work that nobody pays for',
      firstJob({ purseId: 'zoe' }),
      'A project has missing property, payer or worker records.',
      ({ holdings, journal }) => [journal.propertyOperations?.jobs[0]?.status, holdings[1]?.reservedFor],
      ['cancelled', undefined],
    ],
    [
      'work done by somebody who is gone',
      firstJob({ assignments: [{ purseId: 'zoe', share: 100 }] }),
      'A project has missing property, payer or worker records.',
      ({ journal }) => journal.propertyOperations?.jobs[0],
      { ...millJob('barn'), assignments: [] },
    ],
    [
      'more work than there was to do',
      firstJob({ progress: 801 }),
      'Invalid project stage progress.',
      ({ journal }) => journal.propertyOperations?.jobs[0]?.progress,
      800,
    ],
    [
      'work beyond the last stage',
      firstJob({ stage: 2, progress: 0 }),
      'Invalid project stage progress.',
      ({ journal }) => journal.propertyOperations?.jobs[0],
      { ...millJob('barn'), stage: 1, progress: 200 },
    ],
    [
      'what is to be built by a recipe of its own',
      firstJob({ recipe: { ...barnRecipe, resultTemplateKey: 'castle' } }),
      'Missing building result template.',
      ({ journal }) => journal.propertyOperations?.templates.at(-1)?.name,
      'castle',
    ],
    [
      'goods for somebody who is gone',
      ({ withdrawals: [wish] }) => void Object.assign(wish ?? {}, { purseId: 'zoe' }),
      'Cancel pending storage withdrawals before removing their receiving character.',
      ({ journal }) => journal.propertyOperations?.withdrawals[0]?.status,
      'cancelled',
    ],
    [
      'two jobs that take more than a day',
      ({ jobs: [, shed] }) => void Object.assign(shed ?? {}, { status: 'active' }),
      'A character cannot be booked for more than one full downtime day across active projects.',
      ({ journal }) => journal.propertyOperations?.jobs.map(({ status }) => status),
      ['active', 'paused'],
    ],
    [
      'somebody who works where nothing runs',
      ({ staff }) => void staff.push(...staff.map((greta) => ({ ...greta, id: 'ivo', propertyId: 'farm' }))),
      'An operating agreement refers to a missing property.',
      ({ journal }) => journal.propertyOperations?.staff.map(({ status }) => status),
      ['active', 'dismissed'],
    ],
    [
      'whatever went on at a mill that is gone',
      (_, { holdings }) => void holdings.shift(),
      'This property no longer exists.',
      ({
        holdings,
        journal: { propertyOperations: { sites, jobs, staff, withdrawals } = emptyPropertyOperations() },
      }) => [
        holdings.map(({ id, custody, reservedFor }) => [id, custody, reservedFor]),
        sites,
        [...jobs, ...staff, ...withdrawals].map(({ status }) => status),
      ],
      [
        [
          ['beams', undefined, undefined],
          ['boards', undefined, undefined],
        ],
        [],
        ['cancelled', 'cancelled', 'dismissed', 'cancelled'],
      ],
    ],
  ])('%s', (_, change, sentence, look, kept) => {
    // The state before is sound, so whatever is wrong in the broken table is new and has to be
    // refused.
    const broken = changed(workingMill, change)
    // The sentence has to be part of the message, so a refusal for another reason does not pass.
    expect(() => assertCampaign(broken, { before: workingMill })).toThrow(sentence)
    // Frozen all the way down, so that the check that follows can't quietly alter what is looked
    // at afterwards.
    const mended = deepFreeze(mendedTable(broken))
    // With no earlier state given, nothing is excused as old: the mended table must stand on its
    // own.
    assertCampaign(mended)
    // toEqual treats a key set to undefined like one that is absent. That is why a row may expect
    // custody to be undefined where mending leaves the key out.
    expect(look(mended)).toEqual(kept)
  })
})

test('a player’s copy may hold less', () => {
  // Everything but the mill, so the goods name a property that the copy does not hold.
  const [, ...goods] = workingMill.holdings
  assertCampaign(workingMill, { relaxed: true })
  // On a player's own device, and in a shared campaign.
  const world = { ...emptyWorld(), partyCharacters: [] }
  const propertyOperations = emptyPropertyOperations()
  // Each journal is known as a copy by another sign: the first has no property operations, the
  // second has them but also lists party characters. An empty list is enough, as only undefined
  // counts as absent.
  for (const journal of [{}, { world, propertyOperations }]) {
    const copy = campaign({ purses: workingMill.purses, holdings: goods, journal })
    // Relaxed is not passed here, so the check has to recognise the copy by itself.
    assertCampaign(copy)
    // Strict mending would take custody from these goods, because their site is not in the copy.
    expect(mendedTable(copy).holdings).toBe(copy.holdings)
  }
})
