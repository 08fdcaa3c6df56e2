/*
 * Covers what happens to a ship in port: ordered work and its progress, private docks, damage,
 * arrears and configuration. Work is followed from ana's order through the DM's approval to its
 * effect on the vessel, with drydock as the start and order, underWork and finish as the steps
 * between. Other tests begin from a plain harbour. Each step returns a new table, so helpers that
 * read the current job must be given the table their step will run on.
 */
import { describe, expect, test } from 'vitest'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import type { ShipUpgrade } from '../../records/fleet/ship-config.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import { simulatePropertyDays } from '../../rules/estates/days/simulate-property-days.ts'
import { Agreements } from '../../rules/finance/agreements.ts'
import { Balances } from '../../rules/finance/balances.ts'
import { shipWorkBlocker } from '../../rules/fleet/ship-work.ts'
import { dm, holding, money, player } from '../../testing/campaign.ts'
import { afterAtGull, fleetOf, gull, gullOf, harbour, type Step, tryAtGull, yard } from '../../testing/ship.ts'
import { playerView } from '../../view/player-view.ts'

const ana = player('ana', 'fund')
/**
 * The hull is taken apart from the other components so that drydock can damage it alone. It has to
 * stay first, as the tests read its hit points at index 0.
 */
const [hull, ...others] = gull.stats.components
const [expansion] = gull.upgrades
if (!hull || !expansion) throw new Error('A ship has a hull and can be enlarged.')

/** The Gull, badly hit, in the yard. */
function drydock(fields: Partial<Vessel> = {}): CampaignTable {
  // The hull is left with 100 of its 200 hit points, so at most 100 can be ordered as a repair.
  const stats = { ...gull.stats, components: [{ ...hull, hp: 100 }, ...others] } as Vessel['stats']
  const repairMaterials = [{ materialKey: 'timber', quantity: 2 }]
  // Both the mode and the facility are needed before work can be ordered. The given fields come
  // last and can replace any of the defaults.
  return harbour({ vessel: { mode: 'shipyard', facilityId: 'yard', stats, repairMaterials, ...fields } })
}

/**
 * By default ana pays and does all the labour, with no paid workers. The fields come last, so a
 * test can name another payer.
 */
const order = (fields: object): Step => [
  ana,
  { kind: 'ship-work', payerId: 'ana', assignments: [{ purseId: 'ana', share: 100 }], paidWorkers: 0, ...fields },
]
const repair = order({ componentId: 'hull', hp: 45 })
const enlarge = order({ upgradeKey: 'cargo-expansion' })
const jobOf = ({ journal }: CampaignTable) => journal.propertyOperations?.jobs.at(-1) ?? expect.fail('No project.')
/**
 * The DM completes the project outright, without days passing. The job is read from the table
 * given, so that must be the table the step is then applied to.
 */
const finish = (table: CampaignTable): Step => {
  const before = jobOf(table)
  const how = { action: 'complete', stage: 0, progress: 0, reason: 'Done' }
  return [dm, { kind: 'estate-job-resolution', jobId: before.id, before, ...how }]
}

test('a repair takes labour and materials for each hit point, and mends them', () => {
  const ordered = afterAtGull(drydock(), repair)
  // For 45 hit points the labour costs 45 × 10 = 450 copper and the timber comes to 45 × 2 = 90.
  // The days are rounded up to whole ones, here 3.
  expect(jobOf(ordered)).toMatchObject({
    name: 'Repair Hull: 45 HP',
    status: 'draft',
    requestedBy: 'seat',
    recipe: { laborDays: 3, laborCostCopper: 450, materials: [{ materialKey: 'timber', quantity: 90 }] },
  })
  const mended = afterAtGull(ordered, finish(ordered))
  // The hull goes from 100 to 145, and the work is marked as applied so that it doesn't count as
  // open any longer.
  expect([gullOf(mended).stats.components[0]?.hp, fleetOf(mended).work[0]?.applied]).toEqual([145, true])
})

test('an upgrade is fitted once, and makes room in the hold', () => {
  const ordered = afterAtGull(drydock(), enlarge)
  // The same sentence has two causes in this test: here the upgrade is still planned, and at the
  // end it is already installed.
  expect(tryAtGull(ordered, enlarge)).toMatch('Choose an available upgrade')
  const larger = afterAtGull(ordered, finish(ordered))
  const site = larger.journal.propertyOperations?.sites.find(({ propertyId }) => propertyId === 'gull')
  // The hold grows by 1,000 over the 10,000 that a ship on the Gull's terms starts with.
  expect([gullOf(larger).installed, site?.capacityWeight]).toEqual([['cargo-expansion'], 11_000])
  expect(tryAtGull(larger, enlarge)).toMatch('Choose an available upgrade')
})

/**
 * Orders the work and lets the DM activate the job, with no labour done yet. The whole job goes
 * along as "before", and only its status differs.
 */
const underWork = (fields: Partial<Vessel>, step: Step) => {
  const ordered = afterAtGull(drydock(fields), step)
  const job = jobOf(ordered)
  return afterAtGull(ordered, [dm, { kind: 'estate-job', before: job, job: { ...job, status: 'active' } }])
}

test('the days that it takes mend a ship', () => {
  const none = { propertyId: undefined, before: undefined }
  // The repair needs no materials here, so labour is all that is left to do. Three days are
  // exactly what 45 hit points take.
  const planned = afterAtGull(underWork({ repairMaterials: [] }, repair), [
    dm,
    { kind: 'downtime-plan', ...none, name: 'Repairs', days: 3 },
  ])
  const downtimeId = planned.journal.finance?.downtime.at(-1)?.id
  // Planning alone changes nothing on the ship; the days pass when the plan is applied.
  const rested = afterAtGull(planned, [dm, { kind: 'downtime-apply', ...none, downtimeId, endSession: false }])
  expect([jobOf(rested).status, gullOf(rested).stats.components[0]?.hp]).toEqual(['completed', 145])
})

describe('work that can’t go on', () => {
  /** The project after a day, as the DM reads it before that day passes. */
  function tomorrow(table: CampaignTable) {
    // The balances and agreements are built afresh from the table, and the agreements share the
    // same balances. The result may be undefined, so a missing simulation shows up as a failed
    // match.
    const finance = parseFinance(table.journal.finance)
    const balances = new Balances(table.purses)
    const agreements = new Agreements(finance, balances)
    return simulatePropertyDays({
      table,
      finance,
      days: 1,
      balances,
      agreements,
      journeyIds: [],
      market: [],
    })?.operations.jobs.at(-1)
  }

  // Both upgrades can be ordered and begun. Only fitting them fails: one armour value is out of
  // range, and one part has the identity of the existing hull.
  test.each<[string, Partial<ShipUpgrade>, string]>([
    ['armour beyond all measure', { hullAc: 90 }, 'it would exceed the limits of its stat block'],
    ['a part that is there already', { component: hull }, 'The upgrade component identity is already installed.'],
  ])('blocks its own project only: %s', (_, fields, sentence) => {
    // With one day of labour, the single simulated day reaches the point where the upgrade would
    // be fitted.
    const upgrades = [{ ...expansion, laborDays: 1, ...fields }]
    const table = underWork({ upgrades }, enlarge)
    expect(tomorrow(table)).toMatchObject({ status: 'blocked', message: expect.stringContaining(sentence) as string })
    // The DM can't force it through either: completing by hand is refused for the same reason.
    expect(tryAtGull(table, finish(table))).toMatch(sentence)
  })

  test('says why, and rests when the ship leaves', () => {
    const table = underWork({ repairMaterials: [] }, repair)
    const fleet = fleetOf(table)
    const job = jobOf(table)
    // An empty message means that nothing stands in the way of the work.
    expect(shipWorkBlocker(fleet, job)).toBe('')
    expect(shipWorkBlocker({ ...fleet, facilities: [{ ...yard, repair: false }] }, job)).toMatch('no longer supports')
    // The work record remembers the recipe it was ordered with, so a job that now claims 1 day
    // instead of 3 no longer matches it.
    expect(shipWorkBlocker(fleet, { ...job, recipe: { ...job.recipe, laborDays: 1 } })).toMatch('recipe changed')
    // The ship stays at the same yard and only its mode changes from shipyard to docked. That is
    // enough to pause the job.
    const docked = afterAtGull(table, [dm, { kind: 'ship-berth', facilityId: 'yard', mode: 'docked' }])
    expect([jobOf(docked).status, shipWorkBlocker(fleetOf(docked), job)]).toEqual([
      'paused',
      'Return the ship to its reviewed work facility before resuming this job.',
    ])
  })
})

// The hull lacks 100 hit points, so 101 is the smallest repair that is too large. The last row
// names a component and an upgrade at once.
test.each<[string, Step, string]>([
  ['at another’s cost', order({ componentId: 'hull', hp: 5, payerId: 'ben' }), 'Propose your own payer and workers.'],
  ['of more than is broken', order({ componentId: 'hull', hp: 101 }), 'Choose damaged HP within'],
  ['of everything at once', order({ componentId: 'hull', hp: 5, upgradeKey: 'cargo-expansion' }), 'Choose either a'],
])('nobody orders work %s', (_, step, sentence) => {
  expect(tryAtGull(drydock(), step)).toMatch(sentence)
})

test('players hear of a private dock only when they may use it', () => {
  const dock = { ...yard, id: 'cove', name: 'Smugglers’ cove' }
  // The DM adds the dock as a new facility, and the fields decide who may use it.
  const built = (fields: object) =>
    afterAtGull(harbour(), [
      dm,
      { kind: 'ship-facility', propertyId: undefined, before: null, facility: { ...dock, ...fields } },
    ])
  const berth: Step = [ana, { kind: 'ship-berth', facilityId: 'cove', mode: 'docked' }]
  // The whole view is searched as text, so the dock's name or id must not slip out anywhere, not
  // even in an event's summary.
  const seenBy = (table: CampaignTable) => JSON.stringify(playerView(table, ana, { directory: true }))
  const secret = built({ public: false })
  expect(seenBy(secret)).not.toContain('cove')
  // The refusal speaks of choosing an existing facility instead of a private one, so it doesn't
  // give away that the dock is there.
  expect(tryAtGull(secret, berth)).toBe('Choose an existing facility.')
  // Being private doesn't shut out a listed purse: ana's is named, so the same step now succeeds.
  expect(gullOf(afterAtGull(built({ public: false, accessPurseIds: ['ana'] }), berth)).facilityId).toBe('cove')
  expect(seenBy(built({}))).toContain('Reviewed Smugglers’ cove storage and shipyard terms.')
})

// Below 10 the hull takes nothing; from 10 on, the damage counts in full, not just the part above
// the threshold. Hit points stop at 0, while the summary still reports all 999.
test.each([
  [9, 200, 'Hull: 0 damage after threshold; 200/200 HP. A reef'],
  [10, 190, 'Hull: 10 damage after threshold; 190/200 HP. A reef'],
  [999, 0, 'Hull: 999 damage after threshold; 0/200 HP. A reef'],
])('%i damage leaves a hull with %i hit points', (damage, hp, summary) => {
  const hit = afterAtGull(harbour(), [dm, { kind: 'ship-damage', componentId: 'hull', damage, reason: 'A reef' }])
  expect([gullOf(hit).stats.components[0]?.hp, hit.journal.events.at(-1)?.summary]).toEqual([hp, summary])
})

test('a player pays what the ship owes, and no more', () => {
  const pay = (copper: number): Step => [ana, { kind: 'ship-arrears', before: undefined, payerId: 'ana', copper }]
  const owing = harbour({ vessel: { arrearsCopper: 10 } })
  const paid = afterAtGull(owing, pay(1))
  // One copper leaves both sides: the arrears drop from 10 to 9, and ana's purse from 1,000 to
  // 999.
  expect([gullOf(paid).arrearsCopper, money(paid, 'ana')]).toEqual([9, 999])
  expect(paid.ledger.at(-1)).toMatchObject({ summary: 'Finance: Ship maintenance arrears', copper: -1 })
  expect(tryAtGull(owing, pay(11))).toBe('Payment exceeds recorded arrears.')
})

test('where two devices pay what a ship owes, it counts once, and what another ship owes counts, too', () => {
  const skiff = holding({ id: 'skiff', purseId: 'fund', kind: 'property', name: 'Skiff', locationId: 'docks' })
  const vessels = ['gull', 'skiff'].map((propertyId) => ({ ...gull, propertyId, arrearsCopper: 10 }))
  // The null says that the sender has seen no payment like this one. A device that hasn't heard of
  // the other's payment would send exactly that.
  const pay = (propertyId: string): Step => [
    dm,
    { kind: 'ship-arrears', before: undefined, propertyId, payerId: 'ana', copper: 5, seenAlike: null },
  ]
  // Both payments go through although the amounts are equal, because they are for different ships:
  // 1,000 - 5 - 5 leaves 990.
  const paid = afterAtGull(harbour({ cargo: [skiff], fleet: { vessels } }), pay('gull'), pay('skiff'))
  expect(money(paid, 'ana')).toBe(990)
  // Now a matching payment for the Gull exists that the sender claims not to have seen, so it is
  // refused instead of being charged twice.
  expect(tryAtGull(paid, pay('gull'))).toMatch('Somebody else has just done the same.')
})

test('any property in a port can become a ship, with a hold of its own', () => {
  const hulk = holding({ id: 'hulk', purseId: 'fund', kind: 'property', name: 'Hulk', locationId: 'docks' })
  const start = harbour({ cargo: [hulk] })
  // The Gull's terms are reused under the hulk's id, and a "before" of null marks the ship as new.
  const fit = (fields: Partial<Vessel>): Step => [
    dm,
    { kind: 'ship-configure', propertyId: undefined, before: null, vessel: { ...gull, propertyId: 'hulk', ...fields } },
  ]
  expect(tryAtGull(start, fit({ arrearsCopper: 5 }))).toBe('New ships start docked without operating history.')
  const fitted = afterAtGull(start, fit({}))
  // Configuring the ship also creates its storage site, with a template key made from the
  // property's id.
  expect(fitted.journal.propertyOperations?.sites.at(-1)).toMatchObject({
    propertyId: 'hulk',
    templateKey: 'ship-hulk',
    access: 'party-members',
    capacityWeight: 10_000,
  })
  // Who sails another ship is still of the party that owns it.
  const board: Step = [dm, { kind: 'ship-board', purseId: 'ana', action: 'board' }]
  // While aboard the Gull, ana renames the other ship. Being on one ship must not cost her the say
  // over what the party owns.
  const rename = { kind: 'ship-name', propertyId: 'hulk', before: 'Hulk', name: 'Tern' }
  const owned = afterAtGull(fitted, board, [player('ana'), rename])
  expect(owned.holdings.find(({ id }) => id === 'hulk')?.name).toBe('Tern')
})

test('a ship’s settings are saved though a day has cost something meanwhile', () => {
  // The "before" is deliberately out of date: it lacks the arrears and remainder that the stored
  // ship has gathered since.
  const settings = { kind: 'ship-configure', propertyId: undefined, before: gull }
  const later = harbour({ vessel: { arrearsCopper: 7, expenseRemainder: 90 } })
  const saved = afterAtGull(later, [dm, { ...settings, vessel: { ...gull, dockedCopper: 3 } }])
  // The changed price is saved, and the running costs keep their stored values instead of going
  // back to those in the sent record.
  expect(gullOf(saved)).toEqual({ ...gull, arrearsCopper: 7, expenseRemainder: 90, dockedCopper: 3 })
  // Sending a different remainder is another matter: running costs can't be edited through the
  // settings, and the refusal points to other commands.
  expect(tryAtGull(later, [dm, { ...settings, vessel: { ...gull, arrearsCopper: 0, expenseRemainder: 5 } }])).toMatch(
    /^Use berth/,
  )
})
