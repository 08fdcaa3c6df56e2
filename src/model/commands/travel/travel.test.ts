/*
 * Plays journeys through the real command engine on one small campaign and checks the tables that
 * come out: money, days, positions, statuses, refusals and what players are shown. The helpers
 * form a chain: save proposes or edits the journey, plan draws up downtime for it, and approve
 * applies that downtime, which is when travellers move and coins are spent. Commands return a new
 * table, so tests branch several outcomes off the same one. The later tests compare different ways
 * of slicing the days, which must agree.
 */
import { describe, expect, test } from 'vitest'
import { canonicalHash } from '../../base/canonical-hash.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import { copperToCoins } from '../../base/money/coins.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import type { Journey } from '../../records/party/journey.ts'
import { partyGroupSchema } from '../../records/party/party-group.ts'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { tabletopSettingsSchema } from '../../records/world/tabletop-settings.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { daysNews } from '../../rules/answers/days-news.ts'
import { planDowntime } from '../../rules/finance/plan-downtime.ts'
import { groupPlaceCommand } from '../../rules/party/group-move-command.ts'
import { lootReturnFingerprint } from '../../rules/treasure/loot-return.ts'
import { resolutionExpect } from '../../rules/treasure/resolution/resolution-request.ts'
import { Chance } from '../../testing/random/chance.ts'
import { campaign, dm, holding, money, player, position, purse, shop } from '../../testing/campaign.ts'
import { playerView } from '../../view/player-view.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * Ten columns make a square 0.1 of the width. The anchors at 0.05 and 0.95 lie in the middle of
 * the first and the last column, hence nine squares of 12 miles between them.
 */
const land: MapRecord = {
  id: 'land',
  name: 'The land',
  image: '/art/land.webp',
  locationId: null,
  visible: true,
  anchors: [
    { locationId: 'oak', x: 0.05, y: 0.05 },
    { locationId: 'port', x: 0.95, y: 0.05 },
  ],
  markers: [],
  grid: mapGridSchema.parse({ columns: 10, rows: 10, feetPerTile: 12 * 5280 }),
}

const coast = { id: 'coast', kind: 'region' as const, name: 'Coast', parentId: null, description: '' }
const town = (id: string, name: string) => ({ ...coast, id, kind: 'city' as const, name, parentId: 'coast' })

/**
 * Open on days 0 to 4 of each seven, so the inn closes on day 5; the notices below depend on it.
 */
const schedule = { cycleDays: 7, openDays: [0, 1, 2, 3, 4], restockEveryDays: 0, restockQuantity: 1, lastRestockDay: 0 }

/**
 * The sums below rest on these amounts: two characters who eat, a fund of 100 copper and two
 * horses with Ana.
 */
const start = campaign({
  purses: [
    purse({ id: 'ana', name: 'Ana', copper: 1000 }),
    purse({ id: 'ben', name: 'Ben', copper: 1000 }),
    purse({ id: 'fund', name: 'The fund', kind: 'party', copper: 100 }),
  ],
  holdings: [holding({ id: 'horses', name: 'Horses', purseId: 'ana', quantity: 2 })],
  shops: [shop({ id: 'inn', name: 'The Inn', locationId: 'oak', schedule }), shop({ id: 'pier', locationId: 'port' })],
  journal: {
    market: { locations: [coast, town('oak', 'Oakton'), town('port', 'Stormport')], currentLocationId: 'oak' },
    world: { ...emptyWorld(), maps: [land] },
  },
})

/**
 * Swaps the list of maps and keeps the rest of the given table's world, so a journey already under
 * way survives the change.
 */
const onMap = (map: MapRecord, table = start): CampaignTable => {
  const world = { ...emptyWorld(), ...table.journal.world, maps: [map] }
  return { ...table, journal: { ...table.journal, world } }
}

/** Nine squares, 108 miles: at 24 miles a day four and a half days. */
const way: Journey = {
  id: 'way',
  status: 'proposed',
  requestedBy: 'ana',
  message: 'To the sea!',
  mapId: 'land',
  points: [
    { x: 0.05, y: 0.05, locationId: 'oak' },
    { x: 0.45, y: 0.05 },
    { x: 0.95, y: 0.05, locationId: 'port' },
  ],
  legs: [{ environment: 'Roads' }, { environment: 'Wilderness', biome: 'Hills' }],
  originLocationId: 'oak',
  destinationLocationId: 'port',
  pace: { preset: 'normal', milesPerDay: 24 },
  forcedMarchHours: 0,
  costs: { rations: false, mounts: false, payerId: null, mountHoldingIds: [] },
  elapsedMinutes: 0,
  downtimeIds: [],
  createdAt: 1,
}
/**
 * The sample journey is Ana's request. The DM can propose one only in the DM's own name, so DM
 * tests lay this over it.
 */
const ofDm = { requestedBy: 'dm' }

const journeyOf = (table: CampaignTable, id = 'way') =>
  table.journal.world?.journeys?.find((journey) => journey.id === id)

/**
 * Lays the changes over the stored journey, or over the sample if there is none yet. Sending the
 * stored one as before keeps the check for a stale copy out of the way.
 */
const save = (table: CampaignTable, changes: object, actor: typeof dm | ReturnType<typeof player> = dm) => {
  const before = journeyOf(table) ?? null
  const journey = { ...(before ?? way), ...changes }
  return applyCommand(table, actor, { id: 'save', kind: 'party-journey', journeyId: 'way', before, journey })
}
/**
 * Empty fields plan plain downtime that no journey is tied to.
 */
const plan = (table: CampaignTable, days: number, id = 'd', fields: object = { journeyId: 'way' }) =>
  applyCommand(table, dm, { id, kind: 'downtime-plan', name: 'To the sea', days, ...fields })
/**
 * The id is derived from the downtime's, so that approving several portions in a row gives each
 * command an id of its own.
 */
const approve = (table: CampaignTable, downtimeId = 'd') =>
  applyCommand(table, dm, { id: `${downtimeId}-a`, kind: 'downtime-apply', downtimeId, endSession: false })

const rations = { ...way.costs, rations: true, payerId: 'fund' }

describe('a journey', () => {
  test('is made once, though the DM set out on two devices', () => {
    // Five days are enough for a way of four and a half, so the party stands before Stormport and
    // can be moved in.
    const arrived = approve(plan(save(start, ofDm), 5))
    const moveIn = { id: 'in', kind: 'party-location', before: null, locationId: 'port', journeyId: 'way' } as const
    const there = applyCommand(arrived, dm, {
      ...moveIn,
      beforePosition: canonicalJson(arrived.journal.world?.partyPosition),
    })
    const again = { id: 'again', kind: 'party-journey', journeyId: 'again', before: null } as const
    // seenAlike tells which similar journey the sender knew of. With null the repeat is refused;
    // naming the earlier journey lets the same request through.
    const setOut = (seenAlike: string | null) =>
      applyCommand(there, dm, unchecked({ ...again, journey: { ...way, ...ofDm, id: 'again' }, seenAlike }))
    expect(() => setOut(null)).toThrow('Somebody else has just done the same.')
    expect(journeyOf(setOut('way'), 'again')).toBeDefined()
  })

  test('that was planned ahead isn’t offered as the rest before the next session', () => {
    const rested = plan(start, 3, 'rest', {})
    // The three days are those of the plain rest: the journey of five days, planned later, leaves
    // the prompt alone.
    expect(plan(save(rested, ofDm), 5).journal.downtimePrompt).toEqual({ enabled: true, days: 3 })
  })

  test('is paid for and travelled in portions, and ends where the DM moves the party in', () => {
    // Ana can't choose rations herself, so she asks without them and the DM adds them in a second
    // step.
    const asked = save(start, {}, player('ana'))
    const reviewed = plan(save(asked, { costs: rations }), 3)
    // Three days end before the inn closes on day 5, so there is a first notice and no second.
    // Planning has charged nothing yet.
    const [notice, closing] = reviewed.journal.finance?.downtime[0]?.quote.journey?.notices ?? []
    expect([notice?.text, closing]).toEqual(['The Inn (Oakton)', undefined])
    expect(money(reviewed, 'fund')).toBe(100)

    const onTheRoad = approve(reviewed)
    // Two travellers for three days at 5 copper each cost 30, which leaves 70.
    expect(money(onTheRoad, 'fund')).toBe(100 - 2 * 3 * 5)
    expect(onTheRoad.ledger).toMatchObject([
      { id: 'd:journey:rations', copper: -30, summary: 'Finance: To the sea: trail rations (6 × 5 cp)' },
    ])
    expect(journeyOf(onTheRoad)).toMatchObject({ status: 'active', elapsedMinutes: 3 * 1440, downtimeIds: ['d'] })
    expect(onTheRoad.journal.market?.currentLocationId).toBeNull()
    const { partyPosition } = onTheRoad.journal.world ?? {}
    expect(partyPosition).toMatchObject({ mapId: 'land', biome: 'Hills', description: 'On the road to Stormport' })
    // Three days at 24 miles are 72 miles, or six squares: 0.05 + 0.6 = 0.65. That is past the
    // waypoint at 0.45, hence the hills of the second leg.
    expect(partyPosition?.x).toBeCloseTo(0.65)
    expect(() => approve(onTheRoad)).toThrow('already been decided')
    // Who died on the way, and was removed, eats no more.
    const alone = { ...onTheRoad, purses: onTheRoad.purses.filter(({ id }) => id !== 'ben') }
    // With Ben gone, two days need two rations instead of four.
    expect(planDowntime(alone, 2, ['way']).quote.journey?.lines).toMatchObject([{ kind: 'rations', quantity: 2 }])

    const there = approve(plan(onTheRoad, 9, 'e'), 'e')
    // A day and a half of road is left and is charged as two days: 70 - 20 = 50. All nine planned
    // days still pass, so the calendar goes from 3 to 12.
    expect([money(there, 'fund'), there.journal.finance?.day]).toEqual([70 - 2 * 2 * 5, 12])
    // Four and a half days of 1440 minutes are 6480; the days after arrival add none.
    expect(journeyOf(there)).toMatchObject({ status: 'arrived', elapsedMinutes: 6480 })
    // Arriving doesn't complete the journey. That takes this move, which names the journey and
    // must go to its destination.
    const move = (locationId: string) =>
      applyCommand(there, dm, {
        id: 'm',
        kind: 'party-location',
        journeyId: 'way',
        before: null,
        locationId,
        beforePosition: canonicalJson(there.journal.world?.partyPosition),
      })
    expect(() => move('oak')).toThrow("Move the party to the journey's destination")
    expect(journeyOf(move('port'))?.status).toBe('completed')
    // Reads the last line of the latest news as Ana sees it, not as the DM does.
    const told = (table: CampaignTable) =>
      daysNews(playerView(table, player('ana')))
        .at(-1)
        ?.lines.at(-1)
    // Hides the sample journey of the same name within this test. The note about waiting goes once
    // the party has moved in.
    const way = 'Travelled: Journey to Stormport · 100% of the route · arrived'
    expect([told(there), told(move('port'))]).toEqual([`${way}; waiting for the DM to move the party in`, way])
  })

  test('that is stopped leaves its travellers bound for nowhere', () => {
    const stoppedAfter = (days: number) =>
      save(approve(plan(save(start, ofDm), days)), { status: 'stopped' }).journal.world?.partyPosition?.description
    // Three days end on the way, where the destination is dropped from the text. Five days reach
    // it, and the text of an arrival is left as it was.
    expect([stoppedAfter(3), stoppedAfter(5)]).toEqual(['On the road', 'Arrived near Stormport'])
  })

  test('ends with any way to bring the travellers to where it led them', () => {
    const arrived = approve(plan(save(start, ofDm), 5))
    // This command is built for the group without the test naming the journey, yet it completes it
    // at the right place and is refused at the wrong one.
    const bring = (locationId: string) =>
      applyCommand(arrived, dm, { id: 'in', ...groupPlaceCommand(arrived, 'main', locationId) })
    expect(journeyOf(bring('port'))?.status).toBe('completed')
    expect(() => bring('oak')).toThrow('Confirm Move party here, or stop the journey first.')
  })

  test('tells a payer who is short what was left after all other lines', () => {
    // The rent of 80 falls due within the five days and leaves 20 copper, the 2 sp of the message.
    // Rations for two over five days cost 50, the 5 sp.
    const rent = { id: 'r', name: 'Rent', purseId: 'fund', kind: 'expense', copper: 80, periodDays: 5, active: true }
    const owing = applyCommand(start, dm, unchecked({ id: 'r', kind: 'finance-rule', rule: rent }))
    const planned = plan(save(owing, { ...ofDm, costs: rations }), 5)
    expect(() => approve(planned)).toThrow(
      "The fund can't pay 5 sp for trail rations (has 2 sp after the other downtime lines). Turn the line off",
    )
  })

  test('feeds the animals that are still there, from what the rations left', () => {
    const costs = { rations: true, mounts: true, payerId: 'fund', mountHoldingIds: ['horses'] }
    const { journey } = planDowntime(save(start, { ...ofDm, costs }), 5, ['way']).quote
    // Rations come first and take 50 of the 100 copper. Two horses for five days need 10 feeds at
    // 80 copper, more than the 50 left, so that line is short.
    expect(journey?.lines).toMatchObject([
      { kind: 'rations', quantity: 10, copper: 50, short: false },
      { kind: 'mounts', quantity: 10, copper: 80, short: true, balance: 50 },
    ])
    // Five days reach the day on which the inn closes, so the second notice appears, unlike in the
    // three-day portion above.
    expect(journey?.notices.map(({ text }) => text)).toEqual([
      'The Inn (Oakton)',
      'The Inn closes on day 5 by its schedule.',
    ])
  })

  test('feeds animals that other travellers lead on the way, but none that stays behind with somebody', () => {
    const costs = { rations: false, mounts: true, payerId: 'ana', mountHoldingIds: ['horses'] }
    // With rations off the first line is the animals' feed, and over one day its quantity equals
    // the number of animals fed.
    const eating = (table: CampaignTable) => planDowntime(table, 1, ['way']).quote.journey?.lines[0]?.quantity
    const lead = (table: CampaignTable, fromId: string, toId: string, holdingId: string, quantity: number) =>
      applyCommand(table, dm, { id: toId, kind: 'give', fromId, toId, copper: 0, holdingId, quantity })
    const away = { ...start, purses: [...start.purses, purse({ id: 'cleo', name: 'Cleo' })] }
    // Cleo is not in the party, so a horse given to her leaves the journey.
    const home = { ...emptyWorld(), maps: [land], characterPositions: [position({ purseId: 'cleo', inParty: false })] }
    const departed = approve(plan(save({ ...away, journal: { ...away.journal, world: home } }, { ...ofDm, costs }), 1))
    // The horses are chosen by the id of Ana's holding, but after departure they are followed
    // through gifts: one with Ben, then one in the fund, still makes two.
    const one = lead(departed, 'ana', 'ben', 'horses', 1)
    expect(eating(one)).toBe(2)
    const both = lead(one, 'ana', 'fund', 'horses', 1)
    expect(eating(both)).toBe(2)
    // Ben's horse now has a holding id of its own. Once Cleo has it, just the one in the fund is
    // fed.
    expect(eating(lead(both, 'ben', 'cleo', 'ben-item', 1))).toBe(1)
  })

  test('feeds animals that somebody who leaves the party returns to it, and whoever gets them from the pool', () => {
    const costs = { rations: false, mounts: true, payerId: 'fund', mountHoldingIds: ['horses'] }
    const eating = (table: CampaignTable) => planDowntime(table, 1, ['way']).quote.journey?.lines[0]?.quantity
    const departed = approve(plan(save(start, { ...ofDm, costs }), 1))
    // Sets whether Ana travels with the party by replacing the list of character positions; it
    // runs no command.
    const anaIs = (inParty: boolean, { journal, ...table }: CampaignTable): CampaignTable => {
      const world = { ...emptyWorld(), ...journal.world, characterPositions: [position({ inParty })] }
      return { ...table, journal: { ...journal, world } }
    }
    const left = anaIs(false, departed)
    // Ana has left and hands both horses to the fund's pool, from which they can be given out
    // again.
    const returned = applyCommand(left, dm, {
      id: 'r',
      kind: 'loot-return',
      purseId: 'ana',
      to: { fundId: 'fund', pool: true },
      items: [{ holdingId: 'horses', quantity: 2 }],
      copper: 0,
      expect: lootReturnFingerprint(left, 'ana', 'fund'),
    })
    expect([eating(departed), eating(returned)]).toEqual([2, 2])
    const back = anaIs(true, returned)
    // Gives one horse to each named purse. With Ben alone the other horse stays in the pool and is
    // still fed, so both cases come to two.
    const handOut = (...purseIds: string[]) => {
      const awards = purseIds.map((purseId) => ({ purseId, quantity: 1 }))
      const request = { method: 'manual' as const, lots: [{ holdingId: 'r-item-0', quantity: awards.length, awards }] }
      return applyCommand(back, dm, {
        id: 'p',
        kind: 'loot-resolve',
        ...request,
        expect: resolutionExpect(back, request),
      })
    }
    expect([eating(handOut('ben')), eating(handOut('ana', 'ben'))]).toEqual([2, 2])
  })

  test('that feeds no animals isn’t reviewed anew when somebody else leads them', () => {
    const costs = { ...way.costs, mountHoldingIds: ['horses'] }
    // Horses are listed but their feed is off. The second day is planned before the gift and
    // approved after it, and the plan must still hold.
    const prepared = plan(approve(plan(save(start, { ...ofDm, costs }), 1)), 1, 'e')
    const gift = { kind: 'give', fromId: 'ana', toId: 'ben', copper: 0, holdingId: 'horses', quantity: 1 } as const
    expect(journeyOf(approve(applyCommand(prepared, dm, { id: 'led', ...gift }), 'e'))?.elapsedMinutes).toBe(2 * 1440)
  })

  test('keeps the way that was reviewed, and asks for another review when the map changed before it', () => {
    const planned = plan(save(start, ofDm), 2)
    // A grid without a size for its squares falls back to the schema's own, which changes the
    // scale of the map.
    const rescale = (table: CampaignTable) =>
      onMap({ ...land, grid: mapGridSchema.parse({ columns: 10, rows: 10 }) }, table)
    // Before the first approval a new scale voids the review. After it the way is frozen, and the
    // next portion arrives on the rescaled map.
    expect(() => approve(rescale(planned))).toThrow("The journey's map or scale changed.")
    const later = approve(plan(rescale(approve(planned)), 9, 'e'), 'e')
    expect(journeyOf(later)?.status).toBe('arrived')
  })

  test('is approved unseen only as it was drawn up', () => {
    const asked = save(start, ofDm)
    // The hash is taken from a quote worked out beforehand; the plan is accepted only if it comes
    // to the same quote.
    const expectedQuoteHash = canonicalHash(planDowntime(asked, 5, ['way']).quote)
    const fields = { journeyId: 'way', expectedQuoteHash }
    expect(approve(plan(asked, 5, 'd', fields)).journal.finance?.day).toBe(5)
    // One copper for Ana is enough to make the quote differ, though she pays for nothing on this
    // journey.
    const richer = applyCommand(asked, dm, { id: 'p', kind: 'post', purseId: 'ana', copper: 1, summary: 'Found' })
    expect(() => plan(richer, 5, 'd', fields)).toThrow('Something changed since this request was drawn up')
  })

  const settings = { paces: { slow: 18, normal: 20, fast: 30 }, forcedMarch: { allowed: false, maxExtraHours: 0 } }
  // The proposal is saved at 24 miles a day before normal drops to 20, so even an edit of its
  // message meets the refusal about the pace.
  const at20 = applyCommand(save(start, {}, player('ana')), dm, {
    id: 't',
    kind: 'travel-settings',
    before: null,
    after: settings,
  })
  // The full width now stands for a million miles. The way covers 0.9 of it, and 900,000 miles at
  // 24 a day are 37,500 days, far over the limit.
  const endless = { a: { x: 0, y: 0 }, b: { x: 1, y: 0 }, distance: 1_000_000, unit: 'mi' as const, aspect: 1 }
  // Without the grid, the drawn scale is what is left to measure by.
  const { grid: _, ...drawn } = land
  const vast = onMap({ ...drawn, scale: endless })
  const active = approve(plan(save(start, ofDm), 1))
  // Rows hold the table, who acts, the changes and the words expected. The row with the unknown
  // map also has a pace of 1 mile, which shows that the map is judged first.
  test.each([
    [start, player('ana'), { requestedBy: 'ben' }, 'Propose a journey for your own character.'],
    [start, player('ana'), { costs: rations }, 'Optional journey costs are chosen by the DM.'],
    [start, player('ana'), { pace: { preset: 'custom', milesPerDay: 99 } }, 'Only the DM can set a custom pace.'],
    [start, dm, { ...ofDm, forcedMarchHours: 1 }, 'Forced march is not allowed for that many hours.'],
    [start, dm, { ...ofDm, destinationLocationId: 'inn' }, 'The destination must be anchored on this map'],
    [start, dm, { ...ofDm, pace: { preset: 'custom', milesPerDay: 1 }, mapId: 'sea' }, 'Choose a map you can open'],
    [save(start, ofDm), player('ana'), { status: 'cancelled' }, 'Only the DM can change this journey.'],
    [at20, dm, { message: 'Soon' }, "The pace no longer matches the campaign's travel settings."],
    [vast, dm, ofDm, 'This journey would take more than 3,650 days.'],
    [active, dm, { pace: { preset: 'fast', milesPerDay: 30 } }, 'A journey under way keeps its frozen route.'],
    [plan(active, 1, 'e'), dm, { status: 'stopped' }, "Cancel the journey's pending downtime preview"],
  ])('is refused in words (%#)', (table, actor, changes, sentence) => {
    // A string given to toThrow has to occur in the message, so a row may quote just its
    // beginning.
    expect(() => save(table, changes, actor)).toThrow(sentence)
  })

  test('is one at a time for a group, until the DM takes it there at once', () => {
    const again = {
      id: 'x',
      kind: 'party-journey',
      journeyId: 'b',
      before: null,
      journey: { ...way, ...ofDm, id: 'b' },
    } satisfies CommandInput
    const asked = save(start, {}, player('ana'))
    expect(() => applyCommand(asked, dm, again)).toThrow('Another journey is already open.')
    const moved = (locationId: string) =>
      applyCommand(asked, dm, { id: 'm', kind: 'party-location', before: 'oak', locationId })
    // The coast is a region and not where the journey leads, so Ana's proposal stays open and
    // still blocks the next one.
    expect(() => applyCommand(moved('coast'), dm, again)).toThrow('Another journey is already open.')
    // Moving to the port withdraws Ana's proposal, so the DM's new one is accepted. The lookup
    // here is for hers, by the default id.
    expect(journeyOf(applyCommand(moved('port'), dm, again))?.status).toBe('cancelled')

    const wish = {
      id: 'r',
      groupId: 'main',
      purseId: 'ana',
      locationId: 'port',
      status: 'pending',
      createdAt: 1,
    } as const
    // The same must happen when the party gets there by a player's wish that the DM grants.
    const world = { ...emptyWorld(), ...asked.journal.world, groupRequests: [wish] }
    const wished = { ...asked, journal: { ...asked.journal, world } }
    const granted = { id: 'm', kind: 'party-group-request-review', requestId: 'r', approve: true } as const
    expect(journeyOf(applyCommand(wished, dm, granted))?.status).toBe('cancelled')
  })
})

test('whatever the way and the portions, every minute is travelled and paid once', () => {
  const chance = new Chance(5)
  const some = () => ({ x: chance.below(1000) / 1000, y: chance.below(1000) / 1000 })
  for (let round = 0; round < 60; round += 1) {
    // Half the idea is to mix measures: some rounds use a drawn scale in kilometres on a map that
    // isn't square, others the grid in miles.
    const bar = { a: { x: 0.1, y: 0.1 }, b: some(), distance: 50 + chance.below(900), unit: 'km' as const, aspect: 1.6 }
    const { grid: _, ...drawn } = land
    const map = chance.below(2) ? { ...drawn, scale: bar } : land
    // Riches keep the fund from running dry. Travellers who can't pay wait on the road, and the
    // loop below would then never reach an arrival.
    const rich = start.purses.map((each) => ({ ...each, coins: { ...each.coins, gp: 9_000_000 } }))
    const table = onMap(map, { ...start, purses: rich })
    const points = Array.from({ length: 2 + chance.below(8) }, some)
    const legs = points.slice(1).map(() => ({ environment: 'Sea' as const }))
    // Random points lie on no anchor, so both ends are free points.
    const places = { originLocationId: null, destinationLocationId: null }
    let now = save(table, { ...ofDm, ...places, points, legs, costs: rations })
    let [days, stretches] = [0, 0]
    while (journeyOf(now)?.status !== 'arrived') {
      const portion = 1 + chance.below(40)
      const before = journeyOf(now)?.elapsedMinutes ?? 0
      now = approve(plan(now, portion, `d${stretches}`), `d${stretches}`)
      const { elapsedMinutes = 0 } = journeyOf(now) ?? {}
      // A day travelled in part is paid in full. Only the last portion can end within a day, so
      // the rounded parts add up to the rounded whole.
      days += Math.ceil((elapsedMinutes - before) / 1440)
      stretches += 1
    }
    const { frozen, elapsedMinutes, downtimeIds } = journeyOf(now) ?? way
    // The minutes must match the frozen duration exactly, and each portion must have left one
    // downtime id, so none is lost or counted twice.
    expect([elapsedMinutes, downtimeIds.length]).toEqual([frozen?.durationMinutes, stretches])
    expect(days).toBe(Math.ceil(elapsedMinutes / 1440))
    expect(money(table, 'fund') - money(now, 'fund')).toBe(days * 2 * 5)
    const { x, y } = now.journal.world?.partyPosition ?? {}
    // The end is compared exactly, not nearly: arrival has to land on the last point itself.
    expect([x, y]).toEqual([points.at(-1)?.x, points.at(-1)?.y])
  }
})

test('days at once bring travellers as far as single ones, for the same money', () => {
  // Two rules with different periods make the order of daily charges matter: dues every two days,
  // alms every three.
  const terms = { name: 'Dues', purseId: 'fund', periodDays: 2, holdingId: '', active: true, carryDays: 0 }
  const rules = [
    { ...terms, id: 'dues', kind: 'expense', copper: 15, arrears: 4 } as const,
    { ...terms, id: 'alms', kind: 'income', copper: 9, periodDays: 3, arrears: 0 } as const,
  ]
  const finance = { ...emptyFinance(), rules }
  const ready = save({ ...start, journal: { ...start.journal, finance } }, { ...ofDm, costs: rations })
  let daily = ready
  for (const day of ['a', 'b', 'c', 'd']) daily = approve(plan(daily, 1, day), day)
  // One approval of four days is set against four approvals of one day, down to the state of the
  // finance rules.
  const [once, single] = [approve(plan(ready, 4)), daily].map((table) => ({
    copper: money(table, 'fund'),
    minutes: journeyOf(table)?.elapsedMinutes,
    rules: table.journal.finance?.rules,
    position: table.journal.world?.partyPosition,
  }))
  expect(once).toEqual(single)
  // Rations take 40, the arrears 4 and two rounds of dues 30, while the alms bring 9 once: 35
  // copper are left.
  expect(once?.copper).toBe(100 - 4 * 10 - 4 - 2 * 15 + 9)
})

test('travellers whose coins run out on the road wait there, and the days pass for everybody', () => {
  // The first day costs 10 and leaves 25, enough for two more days. The last 5 copper feed just
  // one of the two.
  const poor = start.purses.map((each) => (each.id === 'fund' ? { ...each, coins: copperToCoins(35) } : each))
  const away = approve(plan(save({ ...start, purses: poor }, { ...ofDm, costs: rations }), 1))
  const stands = (table: CampaignTable) => [
    money(table, 'fund'),
    journeyOf(table)?.elapsedMinutes,
    table.journal.finance?.day,
    table.journal.world?.partyPosition?.x,
  ]
  const planned = plan(away, 4, 'e')
  expect(planned.journal.finance?.downtime.at(-1)?.quote.journey?.held).toBe(
    "The fund can't pay for trail rations: the travellers wait on the road after 2 days.",
  )
  const once = approve(planned, 'e')
  let daily = away
  for (const day of ['f', 'g', 'h', 'i']) daily = approve(plan(daily, 1, day), day)
  // Three days were travelled, so the party stands at 0.65 again, while the calendar has gone on
  // to day 5.
  expect(stands(once)).toEqual([5, 3 * 1440, 5, expect.closeTo(0.65)])
  expect(stands(daily)).toEqual(stands(once))

  const paid = applyCommand(once, dm, { id: 'p', kind: 'post', purseId: 'fund', copper: 100, summary: 'Found' })
  // With 105 copper the last day and a half can be paid, so the journey goes on from where it
  // waited.
  expect(journeyOf(approve(plan(paid, 2, 'j'), 'j'))?.status).toBe('arrived')
  const gone = { ...once, purses: once.purses.filter(({ id }) => id !== 'fund') }
  // Even with the paying fund gone altogether, the two days pass and the calendar reaches 7.
  expect(approve(plan(gone, 2, 'j'), 'j').journal.finance?.day).toBe(7)
})

test('two groups on the road are each told by their own way', () => {
  const scouts = { id: 'scouts', name: 'Scouts', colour: 'blue', status: 'active', locationId: 'port', createdAt: 1 }
  const world = {
    ...emptyWorld(),
    maps: [land],
    groups: [partyGroupSchema.parse(scouts)],
    characterPositions: [position({ purseId: 'ben', groupId: 'scouts' })],
  }
  const split = save({ ...start, journal: { ...start.journal, world } }, { ...ofDm, costs: rations })
  const back = { ...way, ...ofDm, id: 'back', groupId: 'scouts', destinationLocationId: 'oak', costs: rations }
  const both = applyCommand(split, dm, {
    id: 'b',
    kind: 'party-journey',
    journeyId: 'back',
    before: null,
    journey: back,
  })
  // One downtime moves both journeys; the second is named in journeyIds.
  const there = approve(plan(both, 5, 'd', { journeyId: 'way', journeyIds: ['back'] }))
  // The line of the first journey bears the name of the downtime, that of the second its own
  // destination.
  expect(there.ledger.map(({ summary }) => summary)).toEqual([
    'Finance: Journey to Oakton: trail rations (5 × 5 cp)',
    'Finance: To the sea: trail rations (5 × 5 cp)',
  ])
  const told = there.journal.events.map(({ summary }) => summary)
  expect(told).toContainEqual(expect.stringMatching(/^Scouts: Departed: Journey to Oakton · 100%/))
})

test('a player sees of another’s way what lies open, and nothing that was said or paid', () => {
  // The fog is a band from 0.4 to 0.6 over the full height, right across the way, so what remains
  // visible falls into two runs.
  const fog = {
    enabled: true,
    shapes: [{ id: 'mist', kind: 'rectangle', reveal: false, a: { x: 0.4, y: 0 }, b: { x: 0.6, y: 1 } }],
    base: 'revealed',
  }
  const table = onMap({ ...land, tabletop: tabletopSettingsSchema.parse({ fog }) })
  const asked = save(table, {}, player('ana'))
  const seen = (campaignNow: CampaignTable, ...own: string[]) => journeyOf(playerView(campaignNow, player(...own)))
  // While it is a mere request, Ben doesn't see Ana's journey at all; he does once it is planned.
  expect(seen(asked, 'ben')).toBeUndefined()

  const planned = plan(save(asked, { costs: { ...rations, mountHoldingIds: ['horses'] } }), 5)
  const ofBen = seen(planned, 'ben')
  expect(ofBen?.runs).toHaveLength(2)
  expect(ofBen?.runs?.flat().every(({ x }) => x < 0.4 || x > 0.6)).toBe(true)
  expect(ofBen).not.toHaveProperty('points')
  expect(ofBen).not.toHaveProperty('message')
  // Ben learns that rations are part of it, but not who pays, nor that horses were chosen.
  expect(ofBen?.costs).toEqual({ rations: true, mounts: false, payerId: null, mountHoldingIds: [] })
  expect(ofBen?.frozen).not.toHaveProperty('unitCopper')

  // Whoever sees only a part of their own request can still take it back.
  const mine = seen(asked, 'ana')
  expect(mine).toMatchObject({ message: 'To the sea!', runs: [[], []].map(() => expect.any(Array)) })
  // The copy Ana was shown is sent as before. It differs from the stored journey, and is accepted
  // because it equals what she would be shown now.
  const withdrawal = { id: 'w', kind: 'party-journey' as const, journeyId: 'way', before: mine }
  const after = applyCommand(
    asked,
    player('ana'),
    unchecked({ ...withdrawal, journey: { ...mine, status: 'cancelled' } }),
  )
  // Her withdrawal carried runs instead of points, yet the stored journey keeps its full way.
  expect(journeyOf(after)).toMatchObject({ status: 'cancelled', points: way.points })
})
