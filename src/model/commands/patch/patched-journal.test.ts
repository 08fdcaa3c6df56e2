/*
 * Exercises patches of the journal by sending them through applyCommand and looking at the journal
 * that comes back, or at the refusal. Most patches are worked out by diffToPatch from two tables;
 * those standing for an older client, or for archived sessions, are written out as raw paths and
 * values. A long shared journal, whose changes travel record by record, serves the bulk tests,
 * while small campaigns serve the tests of conflicts, where the table that receives a patch
 * differs from the one it was made on.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import { type Journal, readJournal } from '../../records/journal/journal.ts'
import { diffToPatch } from '../../rules/patch/diff-to-patch.ts'
import { ensureCityExchanges } from '../../rules/trade/ensure-city-exchanges.ts'
import { campaign, dm, quest } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { unchecked } from '../../testing/unchecked.ts'

const list = <T>(length: number, make: (index: number) => T) => Array.from({ length }, (_, index) => make(index))

/**
 * The fields given are spread last, so a test can override any of the defaults as well as add to
 * them.
 */
const event = (id: string, fields: Partial<ActivityEvent> = {}): ActivityEvent => ({
  id,
  at: 1,
  kind: 'management' as const,
  summary: `Event ${id}`,
  ...fields,
})
const region = (id: string) => ({ id, kind: 'region' as const, parentId: null, name: id, description: 'x'.repeat(90) })
const city = (id: string, parentId: string) => ({ ...region(id), kind: 'city' as const, parentId })
const rent = (id: string) => ({
  id,
  name: 'Rent',
  purseId: 'ana',
  kind: 'expense' as const,
  copper: 5,
  periodDays: 7,
  holdingId: '',
  active: true,
  carryDays: 0,
  arrears: 0,
})

/** Sections so long that changes travel record by record. */
const years: CampaignTable = campaign({
  journal: {
    events: list(300, (index) => event(`e${index}`)),
    sessions: list(90, (index) => ({ id: `s${index}`, name: 'An evening', startedAt: index, endedAt: index + 1 })),
    finance: { ...emptyFinance(), day: 9, rules: list(90, (index) => rent(`r${index}`)) },
    market: {
      locations: list(40, (index) => region(`north${index}`)).flatMap((place) => [
        place,
        city(`${place.id}-city`, place.id),
      ]),
      currentLocationId: 'north7-city',
    },
  },
})

/**
 * Leaving complete out sends the patch as a client that doesn't claim to know the whole journal,
 * which takes the merging path for most sections.
 */
const sendTo = (table: CampaignTable, changes: object[], complete?: true) =>
  applyCommand(table, dm, unchecked({ id: 'p', kind: 'patch', changes, complete }))
/**
 * Each section named in the argument replaces the old one whole, and the rest stay. What the
 * receiver ends up with comes back as "there" and what the sender has as "after", so a test can
 * compare the two.
 */
const patchTo = (before: CampaignTable, journal: Partial<Journal>, complete?: true) => {
  const after = { ...before, journal: readJournal({ ...before.journal, ...journal }) }
  const { changes } = diffToPatch(before, after)
  return { changes, there: sendTo(before, changes, complete), after }
}

test.each([true, undefined] as const)(
  'a long journal edited at random is the same elsewhere (complete: %s)',
  (complete) => {
    const chance = new Chance(99)
    // Counts over all lists and rounds, so that no id is given out twice, not even to records of
    // different lists.
    let made = 0
    // Of the twenty numbers drawn for a record, 0 drops it, 1 edits it, and 2 to 19 find no entry
    // and keep it as it is. Up to three new records then follow at the end.
    const edited = <T extends { id: string }>(
      records: readonly T[],
      edit: (record: T) => T,
      make: (id: string) => T,
    ) => [
      ...records.flatMap((record) => [[], [edit(record)]][chance.below(20)] ?? [record]),
      ...list(chance.below(4), () => make(`new${(made += 1)}`)),
    ]
    let here = years
    for (let round = 0; round < 40; round += 1) {
      const { events, sessions, finance = emptyFinance(), market } = here.journal
      const day = finance.day + chance.below(2)
      // Dropping a region at random strands its city, so the filter takes such cities out as well;
      // one pass is enough, as cities have nothing below them. The current location is null
      // because the place it names could be dropped too.
      const { there, after } = patchTo(
        here,
        {
          events: edited(events, (record) => ({ ...record, summary: `Later ${round}` }), event),
          sessions: edited(
            sessions,
            (record) => ({ ...record, endedAt: 999 }),
            (id) => ({ id, name: id, startedAt: 5 }),
          ),
          finance: { ...finance, day, rules: edited(finance.rules, (rule) => ({ ...rule, copper: 6 + round }), rent) },
          market: {
            locations: edited(
              market?.locations ?? [],
              (place) => ({ ...place, name: `Place ${round}` }),
              region,
            ).filter(({ parentId }, _, places) => parentId === null || places.some(({ id }) => id === parentId)),
            currentLocationId: null,
          },
        },
        complete,
      )
      // A new city opens an exchange of its own on either side.
      const { tradeEconomy: _, ...journal } = there.journal
      expect(journal).toEqual(after.journal)
      // The next round builds on the journal that was received, so changes pile up over forty
      // rounds instead of starting afresh.
      here = { ...here, journal }
    }
    // Four lists gain 0 to 3 records in each of 40 rounds, about 240 in all; far fewer would mean
    // that additions were hardly tested.
    expect(made).toBeGreaterThan(100)
  },
)

test('a region can go with its cities, though a city without its region can’t be', () => {
  // The ids run up to north39, so the prefix matches just north7 and its city. With the current
  // location that makes three changes.
  const locations = years.journal.market?.locations.filter(({ id }) => !id.startsWith('north7')) ?? []
  const { changes, there } = patchTo(years, { market: { locations, currentLocationId: 'north1' } })
  expect(changes).toHaveLength(3)
  expect(there.journal.market).toEqual({ locations, currentLocationId: 'north1' })
  // The first change alone leaves the other half of the pair behind. The full patch passes because
  // the places are read together only after its last change.
  expect(() => sendTo(years, changes.slice(0, 1))).toThrow('Choose a region')
})

// Ten thousand is also the most that the schema of a patch accepts. No time is measured: slowness
// would show only as a timeout of the test runner.
test('ten thousand changes of one journal are one moment’s work', () => {
  const start = campaign({ journal: { events: list(10_000, (index) => event(`e${index}`)) } })
  const { changes, there } = patchTo(start, { events: start.journal.events.map((old) => ({ ...old, summary: 'New' })) })
  expect(changes).toHaveLength(10_000)
  expect(there.journal.events.every(({ summary }) => summary === 'New')).toBe(true)
})

describe('a change by hand', () => {
  const start = campaign({
    journal: {
      events: [event('e')],
      quests: { quests: [quest(), quest({ id: 'road', title: 'The road' })] },
    },
  })
  const edited = (table: CampaignTable, journal: Partial<Journal>) => ({
    ...table,
    journal: readJournal({ ...table.journal, ...journal }),
  })
  // Raises the revision along with the title, as an edit of a quest is expected to do.
  const titled = (id: string, title: string) => {
    const quests = start.journal.quests?.quests ?? []
    return { quests: quests.map((one) => (one.id === id ? { ...one, title, revision: one.revision + 1 } : one)) }
  }
  // Made once against the start, then sent to tables that have moved on since, which is how a
  // conflict arises.
  const patch = diffToPatch(
    start,
    edited(start, { quests: titled('road', 'The long road'), events: [event('e'), event('f')] }),
  )
  const sent = (now: CampaignTable) => applyCommand(now, dm, { id: 'p', ...patch }).journal

  test('leaves what others changed of the same section, and counts both', () => {
    const now = edited(start, { quests: titled('ledger', 'Found'), events: [event('e'), event('g')] })
    const { quests, events } = sent(now)
    // Each quest was edited once, one on either side, so both revisions stand at 1.
    expect(quests?.quests.map(({ title, revision }) => [title, revision])).toEqual([
      ['Found', 1],
      ['The long road', 1],
    ])
    // The event already there keeps its place, and the one the patch brings goes to the end.
    expect(events.map(({ id }) => id)).toEqual(['e', 'g', 'f'])
  })

  test('is refused where others changed the same', () =>
    expect(() => sent(edited(start, { quests: titled('road', 'The short road') }))).toThrow(
      'Activity changed elsewhere.',
    ))

  test('can’t touch what only reviewed commands and their rolls change', () => {
    const economy = ensureCityExchanges(years).journal.tradeEconomy
    const { changes } = diffToPatch(years, edited(years, { tradeEconomy: economy }))
    expect(changes.length).toBeGreaterThan(0)
    // Being complete doesn't help here: for such a patch the section is refused by its name,
    // whatever the values are.
    expect(() => sendTo(years, changes, true)).toThrow('Configure a new trade')
  })
})

describe('a client of an earlier version', () => {
  // Writes a path as the text a patch carries, so the steps 'events' and { id: 'e' } become
  // journal:["events",{"id":"e"}].
  const path = (...steps: unknown[]) => ({ store: 'journal', id: `journal:${JSON.stringify(steps)}` })

  test('edits an event without taking away what it can’t know', () => {
    const byHand = { holdingId: 'crown', name: 'Crown', quantity: 1 }
    const fields: Partial<ActivityEvent> = { dmOnly: true, factionId: 'thieves', shopId: 'shop' }
    const stored = event('e', { ...fields, byHand, earnedBy: ['ana'], leftParty: true })
    const table = campaign({ journal: { events: [stored, event('f')] } })
    const seen = event('e')
    const changed = sendTo(table, [
      { ...path('events', { id: 'e' }), before: seen, after: { ...seen, summary: 'Theft' } },
    ])
    expect(changed.journal.events).toEqual([{ ...stored, summary: 'Theft' }, event('f')])
    // The very same object, not just an equal one: a change to one event must not rebuild its
    // neighbours.
    expect(changed.journal.events[1]).toBe(table.journal.events[1])
    // Even a deletion has to match what is stored: this one claims to have seen the summary
    // "Else", where the table has "Event e".
    const other = { ...path('events', { id: 'e' }), before: { ...seen, summary: 'Else' }, after: null }
    expect(() => sendTo(table, [other])).toThrow('Activity changed elsewhere.')
  })

  test('moves the day on and leaves the hour', () => {
    const table = campaign({ journal: { finance: { ...emptyFinance(), minuteOfDay: 600 } } })
    // The whole section is sent though only the day differs, and neither side mentions the 600
    // minutes that have to survive.
    const changed = sendTo(table, [
      { ...path('finance'), before: emptyFinance(), after: { ...emptyFinance(), day: 1 } },
    ])
    expect(changed.journal.finance).toMatchObject({ day: 1, minuteOfDay: 600 })
  })
})

/** JSON inside JSON doubles its backslashes; written as numbers they grow by the same length at every level. */
const quoted = (value: string) =>
  `"${value.replaceAll(/["\\]/g, (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`)}"`

test('ended sessions that a patch brings are whole, with not too many in one another', () => {
  const { journal: _, ...stores } = campaign()
  // Without its outer braces the text can be set into a larger object, next to a journal of its
  // own.
  const fields = JSON.stringify(stores).slice(1, -1)
  // Depth 0 is a campaign without a journal; each further level wraps the text so far as the
  // snapshot of one report.
  const nested = (depth: number): string => {
    let snapshot = `{${fields}}`
    for (let level = 0; level < depth; level += 1)
      snapshot = `{${fields},"journal":{"reports":[{"id":"r","name":"","at":1,"snapshot":${quoted(snapshot)}}]}}`
    return snapshot
  }
  const bring = (snapshot: string) => {
    const after = [{ id: 'r', name: 'One', at: 1, snapshot }]
    return sendTo(campaign(), [{ store: 'journal', id: 'journal:["reports"]', before: null, after }])
  }
  // The report that brings the snapshot comes on top of these levels. 32 inside it are the most
  // that pass, and 33 are refused.
  expect(bring(nested(32)).journal.reports).toHaveLength(1)
  expect(() => bring(nested(33))).toThrow('Archived report nesting is invalid.')
})
