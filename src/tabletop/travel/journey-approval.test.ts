/*
 * Follows journeys from proposal to departure or refusal: once through a test server with a
 * signed-up DM, otherwise by applying commands to a table in memory. The tests share one map and
 * one two-day journey, and vary the purses, the group and who asked. They check what is charged,
 * which day it is, the journey's status and what a player gets to see. The order in each is the
 * same: prepare the downtime, then apply or refuse it.
 */
import { expect, onTestFinished, test } from 'vitest'
import { findById } from '#model/base/index-of-id.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { Journey } from '#model/records/party/journey.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { pendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { isRefused, journeysOf } from '#model/rules/travel/journeys.ts'
import {
  campaign,
  dm as dungeonMaster,
  mapRecord,
  money,
  player,
  position,
  purse,
  shop,
} from '#model/testing/campaign.ts'
import { playerView } from '#model/view/player-view.ts'
import { planDays } from '#shell/session/plan-days.ts'
import { openWindow } from '#rooms/testing/open-window.ts'
import { signUp } from '../../../server/testing/play.ts'
import { startTestServer } from '../../../server/testing/test-server.ts'
import { approveJourney, previewJourney, refuseJourney } from './journey-approval.ts'
import { journeyDowntimePlan } from './journey-changes.ts'
import { unchecked } from '#model/testing/unchecked.ts'

/**
 * A tile of 63,360 feet is 12 miles, so ten columns make a map 120 miles wide.
 */
const land = mapRecord('land', { name: 'The land', grid: { columns: 10, rows: 10, feetPerTile: 63_360 } })
/**
 * From 0.05 to 0.45 is 0.4 of the map's width: 48 of its 120 miles. At 24 miles a day that takes
 * two days, which are the 2880 minutes expected on arrival. The tests make their variants by
 * spreading this object.
 */
const way: Journey = {
  id: 'way',
  status: 'proposed',
  requestedBy: 'dm',
  mapId: 'land',
  points: [
    { x: 0.05, y: 0.05 },
    { x: 0.45, y: 0.05 },
  ],
  legs: [{ environment: 'Wilderness', biome: 'Hills' }],
  pace: { preset: 'normal', milesPerDay: 24 },
  forcedMarchHours: 0,
  costs: { rations: true, mounts: false, payerId: 'fund', mountHoldingIds: [] },
  elapsedMinutes: 0,
  downtimeIds: [],
  createdAt: 1,
}
const schedule = { lastRestockDay: 0, restockQuantity: 1, openDays: [0, 1], cycleDays: 7, restockEveryDays: 0 }

test('in a room, a journey departs from the inbox as the DM saw it there, and once', async () => {
  const server = await startTestServer()
  // Registered before anything else can fail, so the server is closed after a failed test too.
  onTestFinished(() => server.close())
  const dm = await openWindow(server.app, await signUp(server))
  const after = await dm.run(async ({ changeCampaign, setRoomMode, readCampaign, approveInOneStep }) => {
    await changeCampaign(() =>
      campaign({
        purses: [purse(), purse({ id: 'fund', kind: 'party', copper: 100 })],
        shops: [shop({ schedule })],
        journal: { world: { ...emptyWorld(), maps: [land], journeys: [way] } },
      }),
    )
    await setRoomMode('live')
    const table = await readCampaign()
    const journey = findById(journeysOf(table), 'way')
    const preview = previewJourney(table, 'way')
    // previewJourney answers with a text when the journey can't be approved; the check also
    // narrows both types for the calls below.
    if (!journey || typeof preview === 'string') throw new Error('There is nothing to approve.')
    // Both presses use the same batch id and the same table as first seen, so they send the same
    // command ids, batch-plan and batch-apply. The second press must change nothing.
    for (let press = 0; press < 2; press += 1)
      await approveInOneStep('batch', approveJourney(table, journey, preview, 'batch'))
    return readCampaign()
  })
  // Two days of rations cost 10 of the fund's 100 copper. If the second press had counted, less
  // than 90 would be left and the day would be past 2.
  expect([money(after, 'fund'), after.journal.finance?.day]).toEqual([90, 2])
  expect(journeysOf(after)).toMatchObject([{ status: 'arrived', elapsedMinutes: 2880 }])
})

test('the DM refuses a journey that was reviewed already, and the player hears why', () => {
  // The request comes from a player here, since the end of the test looks at what that player is
  // told.
  const asked = campaign({
    purses: [purse(), purse({ id: 'fund', kind: 'party' })],
    journal: { world: { ...emptyWorld(), maps: [land], journeys: [{ ...way, requestedBy: 'ana' }] } },
  })
  const plan = { id: 'plan', kind: 'downtime-plan', name: 'Uphill', days: 2, journeyId: 'way' } as const
  // Preparing days moves the journey from proposed to planned, so the refusal below has a pending
  // downtime to cancel as well as a journey to save.
  let table = applyCommand(asked, dungeonMaster, plan)
  const [reviewed] = journeysOf(table)
  expect(reviewed?.status).toBe('planned')
  // The commands are applied in the order given, each to the table the last one left: first the
  // days are cancelled, then the journey is saved with its reason.
  for (const command of refuseJourney(table, reviewed ?? way, { text: 'Rain.', showToPlayer: true }, 'no'))
    table = applyCommand(table, dungeonMaster, unchecked(command))
  expect(pendingDowntime(table)).toBeUndefined()
  const [told] = journeysOf(playerView(table, player('ana')))
  // The refused player still receives the map and the points along with the reason.
  expect(told).toMatchObject({ reason: { text: 'Rain.' }, mapId: 'land', points: way.points })
  expect(told && isRefused(told)).toBe(true)
})

test('a group that can’t pay for setting out stays, and the days pass without it', () => {
  // The journey costs 10 copper for two days, as the first test shows, so 9 is one too few for
  // both days but enough for a single one.
  const poor = campaign({
    purses: [purse(), purse({ id: 'fund', kind: 'party', copper: 9 })],
    journal: { world: { ...emptyWorld(), maps: [land], journeys: [way] } },
  })
  const prepared = { id: 'way', kind: 'downtime-plan', name: 'Uphill', days: 2, journeyId: 'way' } as const
  let table = applyCommand(poor, dungeonMaster, prepared)
  // Stores the prepared plan in the outer table but only returns the table after the days have
  // passed. The next call therefore starts on day 0 again, not on the day the last one reached.
  const passDays = (id: string, days: number) => {
    const plan = planDays(table, { name: 'Some days', days, advanceSeason: false })
    table = applyCommand(table, dungeonMaster, unchecked({ ...plan, id }))
    const approval = { id: `${id}-go`, kind: 'downtime-apply', downtimeId: id, endSession: false } as const
    return applyCommand(table, dungeonMaster, approval)
  }
  const standing = (after: typeof table) => [after.journal.finance?.day, journeysOf(after)[0]?.status]
  expect(standing(passDays('two', 2))).toEqual([2, 'planned'])
  // Prepares the journey anew under another id before the shorter stretch is tried.
  table = applyCommand(table, dungeonMaster, { ...prepared, id: 'again' })
  // One day is within the fund's means, so this time the group sets out; with one of two days done
  // it is active, not arrived.
  expect(standing(passDays('one', 1))).toEqual([1, 'active'])
})

test('where a group goes that keeps its place to itself, the others don’t read in what the fund paid either', () => {
  // The group is hidden, and ben, whose view is read at the end, isn't placed in it.
  const scouts = { id: 'scouts', name: 'Scouts', colour: 'blue', status: 'active', createdAt: 1 } as const
  const journey = { ...way, groupId: 'scouts', destinationLocationId: 'moor' }
  let table = campaign({
    purses: [purse(), purse({ id: 'ben' }), purse({ id: 'fund', kind: 'party', copper: 100 })],
    journal: {
      market: {
        locations: [{ id: 'moor', kind: 'region', name: 'Moor', parentId: null, description: '' }],
        currentLocationId: null,
      },
      world: {
        ...emptyWorld(),
        maps: [land],
        groups: [{ ...scouts, locationId: null, hidden: true }],
        characterPositions: [position({ groupId: 'scouts' })],
        journeys: [journey],
      },
    },
  })
  // The plan comes with a random id; a fixed one replaces it so that the next command can name it.
  const days = { ...journeyDowntimePlan(table, journey, 2), id: 'days' }
  table = applyCommand(table, dungeonMaster, unchecked(days))
  table = applyCommand(table, dungeonMaster, {
    id: 'go',
    kind: 'downtime-apply',
    downtimeId: 'days',
    endSession: false,
  })
  const { ledger, journal } = playerView(table, player('ben', 'fund'))
  expect(ledger).toMatchObject([{ purseId: 'fund', copper: -10 }])
  // Ben may see that the shared fund paid 10, but not what for. Searching the serialized text
  // finds the place name in whatever field it might turn up.
  expect(JSON.stringify([ledger, journal.downtimeActivities?.windows, journal.events])).not.toContain('Moor')
})
