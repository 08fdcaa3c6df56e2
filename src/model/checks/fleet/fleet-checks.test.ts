/*
 * Checks the rules for ships in the same two directions: a change that breaks one is refused with
 * its sentence, and a stored table with the same break is mended until it passes. All rows start
 * from one laden ship that lies in a yard with people, cargo, a voyage, a boarding request and
 * work, so that a single break can show what else depends on it. Each row also makes sure that an
 * old fault doesn't block an unrelated change. A separate test covers the ship in order and the
 * views that players get of it.
 */
import { expect, test } from 'vitest'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { deepFreeze } from '../../base/frozen.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { emptyFleet, type FleetState } from '../../records/fleet/fleet-state.ts'
import { holding, player, position } from '../../testing/campaign.ts'
import { barnJob } from '../../testing/estate.ts'
import { aboardGull, gull, harbour, voyage, yard } from '../../testing/ship.ts'
import { playerView } from '../../view/player-view.ts'
import { assertCampaign } from '../assert-campaign.ts'
import { mendedTable } from '../mended-table.ts'
import { validateTable } from '../validate-table.ts'

/**
 * The fleet comes first because most rows touch nothing else; the draft gives access to holdings,
 * world and property operations.
 */
type Change = (fleet: FleetState, draft: TableDraft) => void

/**
 * Applies a change to a draft and returns the finished table. The laden ship itself must stay as
 * it is, since each row starts from it and compares with it.
 */
function changed(table: CampaignTable, change: Change): CampaignTable {
  const draft = createDraft(table) as TableDraft
  change(draft.journal.fleet ?? emptyFleet(), draft)
  return finishDraft(draft) as CampaignTable
}

/**
 * Ties a job at the ship to the yard that does it. It needs a job among the property operations to
 * go with it, which is added to the laden table below.
 */
const work = {
  jobId: 'barn',
  propertyId: 'gull',
  facilityId: 'yard',
  effect: { kind: 'repair', componentId: 'hull', hp: 5 },
  recipeFingerprint: '',
  applied: false,
} as const

/** The Gull in the yard, with cargo and work to be done; Ana and the scouts are aboard, and a voyage is proposed. */
const laden = changed(
  harbour({
    vessel: { facilityId: 'yard', mode: 'shipyard' },
    cargo: [holding({ id: 'casks', quantity: 10, weight: 100, custody: aboardGull })],
    fleet: {
      aboard: [
        { purseId: 'ana', propertyId: 'gull', returnInParty: true },
        { purseId: 'ben', propertyId: 'gull', returnInParty: true, returnGroupId: 'scouts' },
        { purseId: 'cleo', propertyId: 'gull', returnInParty: true, returnGroupId: 'scouts' },
      ],
      voyages: [voyage],
      boarding: [
        { id: 'wish', propertyId: 'gull', purseId: 'mira', action: 'board', status: 'pending', requestedBy: 'seat' },
      ],
      work: [work],
    },
  }),
  (_, { journal }) => {
    // The ship is a property as well, so work on it is an ordinary property job with the ship as
    // its place.
    journal.propertyOperations?.jobs.push(barnJob({ propertyId: 'gull' }))
    const positions = journal.world?.characterPositions ?? []
    // Those aboard must be placed where their ship lies, and the yard is at the docks. Without
    // this the starting table would break the rule on placement.
    for (const place of positions.filter(({ groupId }) => groupId)) place.locationId = 'docks'
    positions.push(position({ inParty: false, locationId: 'docks' }))
  },
)

/**
 * Overwrites fields of the first vessel, the Gull. The other helpers work alike on their own
 * record, and if it were absent the change would be lost and the row would fail for want of a
 * refusal.
 */
const ship =
  (fields: object): Change =>
  ({ vessels: [vessel] }) =>
    void Object.assign(vessel ?? {}, fields)
/**
 * Writes into the nested stats, so that the ship's other figures stay. Giving ship a stats object
 * would replace them all.
 */
const stats =
  (fields: object): Change =>
  ({ vessels: [vessel] }) =>
    void Object.assign(vessel?.stats ?? {}, fields)
const dock =
  (fields: object): Change =>
  ({ facilities: [facility] }) =>
    void Object.assign(facility ?? {}, fields)
const proposal =
  (fields: object): Change =>
  ({ voyages: [proposed] }) =>
    void Object.assign(proposed ?? {}, fields)
/**
 * Looks the person up by purse, since the order of the positions depends on how the table was put
 * together.
 */
const place =
  (purseId: string, fields: object): Change =>
  (_, { journal }) =>
    void Object.assign(journal.world?.characterPositions.find((one) => one.purseId === purseId) ?? {}, fields)

const fleetOf = ({ journal }: CampaignTable) => journal.fleet ?? emptyFleet()
/**
 * Mode and facility are shown together because mending has to change both: a ship without a
 * facility can't stay in shipyard mode.
 */
const berthOf = (table: CampaignTable) => fleetOf(table).vessels.map(({ mode, facilityId }) => [mode, facilityId])
const crewOf = (table: CampaignTable) => fleetOf(table).aboard.map(({ purseId }) => purseId)
const voyagesOf = (table: CampaignTable) => fleetOf(table).voyages.map(({ status }) => status)
/**
 * Where one ship ends up when its berth does not hold: docked, but at no facility.
 */
const adrift = [['docked', null]]
const everybody = ['ana', 'ben', 'cleo']

test('a ship in order passes, also in a player’s copy', () => {
  assertCampaign(laden)
  // The very same journal, so mending has found nothing to replace in it.
  expect(mendedTable(laden).journal).toBe(laden.journal)
  for (const seat of [player('ana'), { ...player('ben', 'fund'), id: 'bens' }]) {
    const view = playerView(laden, seat, { directory: true })
    // The trip through JSON leaves plain data, without undefined values or shared objects. The
    // view must still be accepted and its fleet come out equal.
    expect(validateTable(JSON.parse(JSON.stringify(view)))?.journal.fleet).toEqual(view.journal.fleet)
  }
})

// A row holds its name, the change, the sentence, what to look at and the expected value. Where a
// limit is exceeded, it is raised and nobody and nothing is put off: 101 casks of 100 each make
// 10,100, which becomes the capacity of ship and storage alike, and three people aboard turn room
// for 2 into 3. Where two claims compete, the first in the list stands, as with two voyages. A
// group stays together: when one scout is not aboard, the other leaves too.
test.each<[string, Change, string, (mended: CampaignTable) => unknown, unknown]>([
  [
    'a hold that isn’t what the property stores',
    stats({ cargoWeight: 5000 }),
    'Ship cargo capacity must match its property storage.',
    ({ journal }) => journal.propertyOperations?.sites[0]?.capacityWeight,
    5000,
  ],
  ['a berth elsewhere', dock({ locationId: 'port' }), "A ship's berth must match its location.", berthOf, adrift],
  [
    'a ship at sea that lies in port',
    ship({ mode: 'sailing', facilityId: null }),
    'An underway ship cannot also occupy a berth.',
    berthOf,
    adrift,
  ],
  [
    'cargo that nobody weighed',
    (_, { holdings }) => {
      // The key itself goes, which makes the weight unknown. Mending is expected to put 0 there,
      // so that the load can be added up.
      delete holdings.find(({ id }) => id === 'casks')?.weight
    },
    'Ship cargo needs known weights within capacity.',
    ({ holdings }) => holdings.find(({ id }) => id === 'casks')?.weight,
    0,
  ],
  [
    'more cargo than the ship holds',
    (_, { holdings }) => void Object.assign(holdings.find(({ id }) => id === 'casks') ?? {}, { quantity: 101 }),
    'Ship cargo needs known weights within capacity.',
    ({ journal }) => [
      fleetOf({ journal } as CampaignTable).vessels[0]?.stats.cargoWeight,
      journal.propertyOperations?.sites[0]?.capacityWeight,
    ],
    [10_100, 10_100],
  ],
  [
    'more people than the ship takes',
    stats({ passengers: 2 }),
    'Ship passenger capacity is exceeded.',
    (table) => [fleetOf(table).vessels[0]?.stats.passengers, crewOf(table)],
    [3, everybody],
  ],
  [
    'an upgrade fitted twice',
    ship({ installed: ['sail', 'sail'] }),
    'Ship upgrade identities must be unique.',
    (table) => fleetOf(table).vessels[0]?.installed,
    ['sail'],
  ],
  [
    'a dock whose property stands elsewhere',
    ({ facilities }) => void facilities.push({ ...yard, id: 'slip', propertyId: 'mill' }),
    "A dock or shipyard needs its property's current location.",
    (table) => fleetOf(table).facilities.map(({ id, locationId }) => [id, locationId]),
    [
      ['yard', 'docks'],
      ['slip', 'port'],
    ],
  ],
  [
    'a ship with a yard aboard',
    ({ facilities }) => void facilities.push({ ...yard, id: 'slip', propertyId: 'gull' }),
    'A ship cannot be its own shipyard.',
    (table) => fleetOf(table).facilities.map(({ id }) => id),
    ['yard'],
  ],
  [
    'a ship longer than its dock',
    dock({ maxLengthFeet: 59 }),
    'A stored ship exceeds the facility length limit.',
    berthOf,
    adrift,
  ],
  [
    'two ships in one place',
    ({ vessels }, { holdings, journal }) => {
      // The second ship gets a property and a site of its own. Otherwise it would fail for lacking
      // those, and not because the yard is full.
      vessels.push({ ...gull, propertyId: 'tern', facilityId: 'yard' })
      holdings.push(holding({ id: 'tern', kind: 'property', locationId: 'docks' }))
      const { sites = [] } = journal.propertyOperations ?? {}
      // The copies are complete before push runs, so the list does not grow while it is read.
      sites.push(...sites.map((site) => ({ ...site, propertyId: 'tern' })))
    },
    'Shipyard capacity is exceeded.',
    berthOf,
    [['shipyard', 'yard'], ...adrift],
  ],
  [
    'somebody aboard who is elsewhere',
    place('ana', { locationId: 'port' }),
    'Aboard character placement must follow its ship.',
    ({ journal }) => journal.world?.characterPositions.find(({ purseId }) => purseId === 'ana')?.locationId,
    'docks',
  ],
  [
    'a group of which one stayed ashore',
    ({ aboard }) => void aboard.pop(),
    'Aboard character placement must follow its ship.',
    crewOf,
    ['ana'],
  ],
  [
    'a ship that is gone',
    ({ vessels }) => void vessels.pop(),
    'Aboard character placement must follow its ship.',
    (table) => [
      crewOf(table),
      voyagesOf(table),
      fleetOf(table).boarding[0]?.status,
      table.journal.propertyOperations?.jobs[0]?.status,
      table.journal.world?.characterPositions.every(({ inParty }) => inParty),
    ],
    [[], ['cancelled'], 'denied', 'cancelled', true],
  ],
  [
    'a route over a map that is gone',
    proposal({
      mapRoute: {
        mapId: 'sea',
        grid: { columns: 9, rows: 9, feetPerTile: 5, diagonal: 'equal', x: 0, y: 0, width: 1, height: 1 },
        points: [
          { column: 0, row: 0 },
          { column: 1, row: 0 },
        ],
      },
    }),
    "An ongoing voyage's map is missing.",
    (table) => fleetOf(table).voyages,
    [voyage],
  ],
  [
    'a voyage that nobody pays for',
    proposal({ payerId: 'zoe' }),
    'An ongoing voyage has missing or invalid references.',
    voyagesOf,
    ['cancelled'],
  ],
  [
    'two voyages at once',
    ({ voyages }) => void voyages.push({ ...voyage, id: 'return' }),
    'A ship can have only one ongoing voyage.',
    voyagesOf,
    ['proposed', 'cancelled'],
  ],
  [
    'work in a yard that is gone',
    (fleet) => void Object.assign(fleet, { facilities: [], vessels: [gull] }),
    'Ship work needs its ship and facility.',
    ({ journal }) => journal.propertyOperations?.jobs[0]?.status,
    'cancelled',
  ],
])('%s: refused when it comes up, and mended where it was stored', (_, change, sentence, look, kept) => {
  // One broken table serves for all that follows: the refusal, the unrelated change and the
  // mending.
  const broken = changed(laden, change)
  // Against the sound table the fault is new. Below, the broken table is its own earlier state,
  // and a further holding must be let through.
  expect(() => assertCampaign(broken, { before: laden })).toThrow(sentence)
  // Whatever was wrong already stops nobody.
  assertCampaign(
    changed(broken, (__, { holdings }) => void holdings.push(holding())),
    { before: broken },
  )
  // Frozen, so that neither the check nor the look at the result can alter it.
  const mended = deepFreeze(mendedTable(broken))
  // No earlier state is given, so old faults are not excused and mending must have dealt with what
  // followed from the break too.
  assertCampaign(mended)
  expect(look(mended)).toEqual(kept)
})
