/*
 * Runs handovers through `applyCommand` and checks both the records that come out and what
 * different players can read of them afterwards. The constants up here are records tied to the
 * property `mill` and mostly to its owner `ana`; the tests place them in a table, hand the mill to
 * `ben` and compare. Reading goes through `playerView`, and `toldAnswers` on top of it gives the
 * news a player gets. Later cases cover guests, a mill of the party, planned work and a ship.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { EstateLetter } from '../../records/estates/estate-post.ts'
import type { StandingOrder } from '../../records/estates/manager-order.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { StorageWithdrawal } from '../../records/estates/property-site.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { defaultShipConfig } from '../../records/fleet/default-ship-config.ts'
import { emptyFleet } from '../../records/fleet/fleet-state.ts'
import type { Voyage } from '../../records/fleet/voyage.ts'
import { dm, holding, player, purse } from '../../testing/campaign.ts'
import { barnJob, estate } from '../../testing/estate.ts'
import { greta, staffedMill } from '../../testing/staffed-mill.ts'
import { toldAnswers } from '../../rules/answers/told-answers.ts'
import { playerView } from '../../view/player-view.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'

const handover = {
  id: 'h',
  kind: 'estate-handover',
  propertyId: 'mill',
  toId: 'ben',
  reason: 'A debt of honour',
} satisfies CommandInput
/**
 * Custody that marks goods as stored at the mill; a holding without it counts as being elsewhere,
 * whoever owns it.
 */
const there = { kind: 'property', propertyId: 'mill' } as const
const order: StandingOrder = {
  id: 'o',
  propertyId: 'mill',
  managerId: 'greta',
  order: { kind: 'report' },
  budgetCopper: 0,
  periodDays: 7,
  nextDay: 6,
  active: true,
  receipt: '',
}
/**
 * Sent on day 5 and due on day 7, so on the table's day 5 it is still on its way and the handover
 * has something to stop.
 */
const letter: EstateLetter = {
  id: 'l',
  propertyId: 'mill',
  senderId: 'ana',
  ownerId: 'ana',
  managerId: 'greta',
  originId: 'docks',
  sentDay: 5,
  dueDay: 7,
  feeCopper: 0,
  budgetCopper: 0,
  order: { kind: 'report' },
  status: 'in-transit',
  receipt: '',
}
/**
 * A text distinctive enough to search for in Ben's whole serialized view.
 */
const words = { kind: 'message', text: 'Ben must never hear of the gold under the floor.' } as const
const request: StorageWithdrawal = {
  id: 'w',
  propertyId: 'mill',
  holdingId: 'flour',
  purseId: 'ana',
  requestedBy: 'seat',
  quantity: 1,
  itemBefore: '',
  status: 'pending',
  reason: '',
}
/**
 * The odd 3 days carried and 20 copper in arrears are there to show that a handover changes who
 * pays and leaves the running account alone.
 */
const wage = {
  id: 'estate-wage-greta',
  estateOperation: 'wage',
  name: 'Greta: Manager',
  purseId: 'ana',
  kind: 'expense',
  copper: 10,
  periodDays: 7,
  holdingId: 'mill',
  active: true,
  carryDays: 3,
  arrears: 20,
} as const

test('a mill passes on with its goods, debts and people, and waits for its new owner', () => {
  const [building] = staffedMill().holdings
  const table = staffedMill({
    holdings: [
      { ...holding(), ...building },
      holding({ id: 'flour', custody: there }),
      holding({ id: 'fund-sacks', purseId: 'fund', custody: there }),
      holding({ id: 'rope' }),
    ],
    operations: {
      letters: [
        { ...letter, order: words },
        { ...letter, id: 'read', status: 'delivered' },
      ],
      withdrawals: [request],
      standingOrders: [order],
    },
    journal: { finance: { ...emptyFinance(), day: 5, rules: [wage] } },
  })
  const after = applyCommand(table, dm, handover)
  const { holdings, journal } = after
  // Owner and place must both match for goods to move: the flour is Ana's and at the mill, the
  // sacks are at the mill but belong to the fund, and the rope is Ana's but not stored there.
  expect(Object.fromEntries(holdings.map(({ id, purseId }) => [id, purseId]))).toEqual({
    mill: 'ben',
    flour: 'ben',
    'fund-sacks': 'fund',
    rope: 'ana',
  })
  expect(journal.finance?.rules).toEqual([{ ...wage, purseId: 'ben' }])
  // The letter already delivered keeps its status, while the one in transit is blocked. Greta
  // stays on the staff, though her standing order stops.
  expect(journal.propertyOperations).toMatchObject({
    staff: [greta],
    letters: [{ status: 'blocked' }, { status: 'delivered' }],
    withdrawals: [{ status: 'cancelled' }],
    standingOrders: [{ active: false }],
  })
  expect(journal.events).toContainEqual(
    expect.objectContaining({ id: 'h-handover', purseId: 'ben', summary: expect.stringContaining('Old mill to Ben') }),
  )
  expect(JSON.stringify(playerView(after, player('ben')))).not.toContain(words.text)
  const toldTo = (purseId: string) => toldAnswers(playerView(after, player(purseId)), [purseId])
  // One lot is listed although two lie at the mill, because the fund's sacks don't change hands.
  const told = { text: 'Old mill now belongs to Ben: A debt of honour', lines: ['Goods there: 1 × Rope'] }
  const owes = 'Greta: Manager: −1 sp every 7 days'
  expect(toldTo('ben')).toContainEqual(expect.objectContaining({ ...told, lines: [...told.lines, owes] }))
  expect(JSON.stringify(toldTo('ben'))).not.toContain('came to nothing')
  // `toMatchObject` also compares array lengths, so Ana gets exactly one answer: the handover, her
  // withdrawal and her letter are gathered under it. The delivered letter adds no line.
  expect(toldTo('ana')).toMatchObject([
    { ...told, lines: [...told.lines, 'Your withdrawal ended: 1 × Rope', expect.stringContaining('Your letter')] },
  ])
  expect(() => applyCommand(table, dm, { ...handover, toId: 'ana' })).toThrow('Choose a different campaign owner.')
})

// Both ways of passing on the mill must hide the old letters, but they differ in guests: after a
// gift none is left, while a handover by the DM keeps Cleo and drops Ana.
test.each([
  [
    'gives it away',
    { id: 'g', kind: 'give', fromId: 'ana', toId: 'ben', holdingId: 'mill', quantity: 1, copper: 0 },
    [],
  ],
  ['has the DM hand it over', handover, ['cleo']],
] as const)('who %s reads nothing more at a mill, nor does the new owner read their letters', (_, command, guests) => {
  const table = staffedMill({
    purses: ['ana', 'ben', 'cleo'].map((id) => purse({ id, name: id })),
    site: { access: 'selected', accessPurseIds: ['ana', 'cleo'] },
    operations: { staff: [], letters: [{ ...letter, order: words, status: 'delivered' }] },
  })
  const readBy = (campaign: CampaignTable) =>
    ['ana', 'ben', 'cleo'].flatMap((id) => {
      // Gives one entry for each site the player can see, so somebody shut out is missing from the
      // list, while `ben: 0` means that he sees the mill but no letters.
      const { sites, letters } = readPropertyOperations(playerView(campaign, player(id)).journal.propertyOperations)
      return sites.map(() => `${id}: ${letters.length}`)
    })
  expect(readBy(table)).toEqual(['ana: 1', 'cleo: 1'])
  const after = applyCommand(table, dm, command)
  expect(readBy(after)).toEqual(['ben: 0', ...guests.map((id) => `${id}: 0`)])
})

// Ana is not the owner here, so access decides: with `party-members` she hears of it once for
// herself, with `owner` not at all. Asked together with the fund, she hears it once in both cases.
test.each([
  ['whoever was let in', 'party-members', 1],
  ['nobody who never knew of it', 'owner', 0],
] as const)('that a mill of the party is given away, %s hears', (_, access, count) => {
  const after = applyCommand(estate({ site: { access } }), dm, handover)
  const toldTo = (...purseIds: string[]) => toldAnswers(playerView(after, player(...purseIds)), purseIds)
  const told = { text: 'Old mill now belongs to Ben: A debt of honour' }
  expect(toldTo('ana').filter(({ text }) => text === told.text)).toHaveLength(count)
  // Once, through however many purses.
  expect(toldTo('ana', 'fund').filter(({ text, toldByOther }) => text === told.text && !toldByOther)).toHaveLength(1)
})

// Approved and completed work give the same answer, since both tell the planner that the DM
// agreed.
test.each([
  ['denied', 'The DM declined work at a property that is closed to you by now: A barn'],
  ['active', 'Work approved at a property that is closed to you by now: A barn'],
  ['completed', 'Work approved at a property that is closed to you by now: A barn'],
] as const)('whoever planned work at a mill that is Ben’s by now hears that it is %s', (status, answer) => {
  const planned = barnJob({ purseId: 'fund', message: 'Awaiting materials and any required DM checks.' })
  const given = applyCommand(estate({ operations: { jobs: [planned] } }), dm, handover)
  // Ben pays for it from now on.
  const before = { ...planned, purseId: 'ben' }
  // Completion goes through a resolution command, the other two outcomes through an edited job.
  // Both carry `before`, the job as it stands after the handover, with Ben as its payer.
  const correction = { kind: 'estate-job-resolution', jobId: before.id, stage: 0, progress: 0, reason: 'Done' } as const
  const decide: CommandInput =
    status === 'completed'
      ? { id: 'no', ...correction, before, action: 'complete' }
      : { id: 'no', kind: 'estate-job', before, job: { ...before, status } }
  const after = applyCommand(given, dm, decide, { playerSeats: [player('ana', 'fund')] })
  const texts = toldAnswers(playerView(after, player('ana')), ['ana']).map(({ text }) => text)
  expect(texts.filter((text) => text === answer)).toHaveLength(1)
})

describe('a ship', () => {
  const voyage: Voyage = {
    id: 'v',
    propertyId: 'mill',
    originId: 'port',
    destinationId: 'mill',
    destinationFacilityId: null,
    durationMinutes: 60,
    elapsedMinutes: 0,
    budgetCopper: 0,
    spentCopper: 0,
    travelExpenseRemainder: 0,
    payerId: 'ana',
    captainId: null,
    crewPurseIds: [],
    status: 'proposed',
    message: '',
    requestedBy: 'seat',
    routeVersion: 1,
    routeNotes: '',
  }
  // The ship is the property `mill` itself, so the same `handover` command applies to it.
  const vessel = {
    ...defaultShipConfig(),
    propertyId: 'mill',
    facilityId: null,
    installed: [],
    mode: 'docked' as const,
  }
  const afloat = (status: Voyage['status']) =>
    staffedMill({
      journal: {
        fleet: {
          ...emptyFleet(),
          vessels: [{ ...vessel, arrearsCopper: 0, expenseRemainder: 0, dmNotes: '' }],
          voyages: [{ ...voyage, status }],
        },
      },
    })

  test('changes hands in port, and drops the voyage that its owner thought of', () => {
    expect(applyCommand(afloat('proposed'), dm, handover).journal.fleet?.voyages[0]?.status).toBe('cancelled')
    // A blocked voyage still counts as under way, so the ship can't change hands until it is
    // finished or teleported.
    expect(() => applyCommand(afloat('blocked'), dm, handover)).toThrow('Finish or teleport the voyage')
  })
})
