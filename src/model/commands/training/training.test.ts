/*
 * Runs the training commands through the engine and checks what they leave on the table. Each
 * command gives back a new table, so the tests build on shared starting points and branch off from
 * them without disturbing each other. A rest has to be applied first, since its id names the
 * window whose hours the training spends. Requests then go from pending to decided through a DM's
 * review. The last test mixes random commands of the DM and the players and checks hours, counters
 * and ledger after each accepted one.
 */
import { describe, expect, test } from 'vitest'
import { attempt, Refusal } from '../../base/refusal.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import { parseDowntimeActivities, unavailableNpc } from '../../records/finance/downtime-activities.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { quoteServiceOrder } from '../../rules/services/quote-service-order.ts'
import { previewDowntimeWindow } from '../../rules/training/preview-downtime-window.ts'
import { trainingCounters, trainingTopicKey } from '../../rules/training/training-counters.ts'
import { minutesLeft, remainingTrainingMinutes } from '../../rules/training/training-hours.ts'
import { assertPurseRemovable } from '../../rules/party/assert-purse-removable.ts'
import { checkTrainingPair } from '../../rules/training/training-pair.ts'
import { dm, money, player, position, purse } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { randomTrainingCommands } from '../../testing/random/training-commands.ts'
import { orderRequest, person, serviceProvider, serviceTown } from '../../testing/services.ts'
import { playerView } from '../../view/player-view.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * Commands get a fresh id from the counter. One given in the command wins, as it is spread last,
 * which lets a test look up its request by name later.
 */
let count = 0
const does = (table: CampaignTable, actor: Actor, command: object) =>
  applyCommand(table, actor, unchecked({ id: `c${(count += 1)}`, ...command }))

/**
 * Planning alone only prepares the days. Applying them is what opens the window, under the same id
 * as the plan.
 */
const restFor = (table: CampaignTable, id: string, days: number) =>
  does(does(table, dm, { kind: 'downtime-plan', id, name: 'A rest', days } satisfies CommandInput), dm, {
    kind: 'downtime-apply' as const,
    downtimeId: id,
    endSession: false,
  })

const sheet = (level: number, classes: string) => ({ ...blankCharacterSheet(), level, classes })
const mira = person('mira', { services: ['trainer'] })
/**
 * Keeps Ben busy from minute 0 to the given one, so whatever part of that falls into a downtime is
 * lost to training.
 */
const away = (finishMinute: number) => ({
  ...position({ purseId: 'ben', inParty: false }),
  downtime: { id: 'd', name: 'Copying', startedMinute: 0, finishMinute, returnInParty: true, returnLocationId: null },
})

/** Ana and Ben are where Mira teaches, on day 12 at one o'clock. */
const town = (fields: Partial<Parameters<typeof serviceTown>[0]> = {}) =>
  serviceTown({ providers: [serviceProvider('trainer')], ...fields })
/**
 * Two days of 16 hours give everybody 1920 minutes in the window 'rest'. The sums in the tests
 * below start from there.
 */
const rested = restFor(town(), 'rest', 2)

const ana = player('ana')
const activities = ({ journal }: CampaignTable) => parseDowntimeActivities(journal.downtimeActivities)
const training = {
  kind: 'downtime-training' as const,
  windowId: 'rest',
  trainerId: 'ana',
  npcId: 'mira',
  category: 'martial',
  topic: 'Bows',
  description: '',
  minutes: 600,
}
const asked = does(rested, ana, { ...training, id: 'bows' })
const requestOf = (table: CampaignTable, id: string) => activities(table).requests.find((each) => each.id === id)
/**
 * The request is sent along as it stands in the table at hand. The fields come last, so a test can
 * turn the approval into a rejection or blank the note.
 */
const review = (table: CampaignTable, requestId: string, fields: object = {}) =>
  does(table, dm, {
    kind: 'downtime-training-review' as const,
    requestId,
    before: requestOf(table, requestId),
    approve: true,
    note: 'Seen',
    ...fields,
  })

describe('a downtime gives everybody hours', () => {
  test('but not those that are promised already, and later settings don’t change them', () => {
    const start = 12 * 1440 + 60
    // Ben's activity ends two and a half days into the rest, which the budgets below must show as
    // hours he no longer has.
    const world = { characterPositions: [away(start + 2.5 * 1440)] }
    const table = restFor(town({ world }), 'rest', 10)
    const settings = { hoursPerDay: 8, trainingHoursPerDay: 4 }
    const later = does(table, dm, { kind: 'downtime-settings' as const, before: activities(table).settings, settings })
    const [window] = activities(restFor(later, 'next', 1)).windows
    expect(window).toMatchObject({ id: 'rest', name: 'A rest', fromDay: 12, settings: { hoursPerDay: 16 } })
    // Ten days of 16 hours are 9600 minutes, and Ben's 2.5 days take 2400 of them. The settings
    // were changed to 8 hours after this window was opened, and it keeps its 16.
    expect(window?.budgets).toEqual([
      { purseId: 'ana', totalMinutes: 9600, committedMinutes: 0 },
      { purseId: 'ben', totalMinutes: 9600, committedMinutes: 2400 },
      { purseId: 'mira', totalMinutes: 9600, committedMinutes: 0 },
    ])
    // The window opened after the change follows the new settings: one day of 8 hours is 480
    // minutes.
    expect(activities(restFor(later, 'next', 1)).windows[1]?.budgets[0]?.totalMinutes).toBe(480)
    // The extra quarter of a day adds to the time Ben is away: 2400 minutes and 0.25 × 960 make
    // 2640.
    const { budgets } = previewDowntimeWindow(town({ world }), 10, [{ purseId: 'ben', days: 0.25 }]).window
    expect(budgets[1]?.committedMinutes).toBe(2640)
  })

  test('other settings need other days', () => {
    // The days are planned but not applied, and settings must not change under a preview that was
    // reckoned with them.
    const planned = does(rested, dm, {
      kind: 'downtime-plan',
      id: 'more',
      name: 'More',
      days: 1,
    } satisfies CommandInput)
    const settings = { hoursPerDay: 8, trainingHoursPerDay: 4 }
    const change = { kind: 'downtime-settings' as const, before: activities(planned).settings, settings }
    expect(() => does(planned, dm, change)).toThrow('Approve or cancel the campaign downtime preview')
  })
})

describe('training', () => {
  test('reserves the hours of both, and gives them back', () => {
    // Looks at Mira's hours rather than Ana's: the NPC has a budget too, and it is shared by
    // whoever trains with her.
    const left = (table: CampaignTable) => remainingTrainingMinutes(activities(table), 'rest', 'mira', true)
    expect(left(asked)).toBe(1920 - 600)
    expect(() => does(asked, player('ben'), { ...training, trainerId: 'ben', minutes: 1321 })).toThrow(
      'Insufficient unallocated hours',
    )
    const full = does(asked, player('ben'), { ...training, trainerId: 'ben', minutes: 1320 })
    expect(left(full)).toBe(0)
    // Only the 600 minutes of the rejected request come back. Ben's 1320 stay reserved, as his
    // request is still pending.
    expect(left(review(full, 'bows', { approve: false }))).toBe(600)
  })

  test('can be called off by whoever asked for it, also once the party has left the NPC', () => {
    const gone = { ...asked.journal.world, npcs: [{ ...mira.npc, visible: false }] }
    const hidden = { ...asked, journal: { ...asked.journal, world: { ...emptyWorld(), ...gone } } }
    // The player's copy hides the name of an NPC who is out of sight, so the request sent back
    // with the cancellation differs from the stored one. It must be accepted all the same, and the
    // stored name must survive.
    const seen = requestOf(playerView(hidden, ana), 'bows')
    expect(seen?.npcName).toBe(unavailableNpc)
    // Until the room answers, the device shows the time of its own clock.
    const before = seen && { ...seen, at: seen.at - 3000 }
    const cancel = { kind: 'downtime-training-cancel' as const, requestId: 'bows', before }
    expect(requestOf(does(hidden, ana, cancel), 'bows')).toMatchObject({ status: 'cancelled', npcName: 'Mira' })
    expect(() => does(hidden, player('ben'), cancel)).toThrow("Use your assigned character's downtime.")
  })

  test('that happened earlier needs the DM’s word', () => {
    const earlier = does(rested, ana, { ...training, id: 'old', historicalContext: 'At sea' })
    const confirm = 'Confirm historical location'
    expect(() => review(earlier, 'old')).toThrow(confirm)
    // The confirmation isn't enough by itself: a note of nothing but spaces counts as none.
    expect(() => review(earlier, 'old', { historicalConfirmed: true, note: ' ' })).toThrow(confirm)
    expect(requestOf(review(earlier, 'old', { historicalConfirmed: true }), 'old')?.status).toBe('approved')
  })

  test('keeps whoever takes part from being removed until it is decided', () => {
    const withoutAna = (table: CampaignTable) => {
      const before = table.purses.find(({ id }) => id === 'ana')
      return does(table, dm, { kind: 'patch' as const, changes: [{ store: 'purses', id: 'ana', before, after: null }] })
    }
    expect(() => withoutAna(asked)).toThrow(
      'Resolve pending training before removing a participant. It is in Review Inbox.',
    )
    // Once decided, the request no longer holds Ana back, and Ben and Mira are left.
    expect(withoutAna(review(asked, 'bows')).purses).toHaveLength(2)
  })

  const together = 'Trainer and NPC must be together'
  const levels = 'Record DM confirmation'
  // A row gives the expected refusal, empty if the training is approved, then level and classes of
  // Ana and of Mira, then the class to be trained. Equal levels pass: Ana's 'Fighter5' fits Mira's
  // 'fighter level 5'. A class must be found as a name of its own, so 'Firemage 8' tells nothing
  // about Mage.
  test.each<[string, string, [number, string]?, [number, string]?, string?]>([
    ['both sheets tell the levels', '', [3, 'Fighter 3'], [3, 'Wizard 3']],
    ['the NPC is ahead', "The NPC's character level exceeds", [3, ''], [4, '']],
    ['a sheet is missing', levels, [3, '']],
    ['a class isn’t found', levels, [9, 'Fighter 3 / Rogue 2'], [7, 'Wizard 7'], 'Fighter'],
    ['the NPC’s class is ahead', "The NPC's class level exceeds", [9, 'Rogue2'], [7, 'Mage 4, rogue level 3'], 'Rogue'],
    ['the classes fit', '', [9, 'Wizard 3 / Fighter5'], [7, 'fighter level 5'], 'Fighter'],
    ['a class is part of another’s name', levels, [9, 'Firemage 8'], [7, 'Mage 7'], 'Mage'],
    ['a class has signs in its name', '', [9, 'Monk (old) 8'], [7, 'Monk (old) 7'], 'Monk (old)'],
  ])('is checked by levels when %s', (_, refusal, one, other, className = '') => {
    const purses = rested.purses.map((each) => {
      // Ben, and Mira in the row without her levels, keep the sheet they came with.
      const of = { ana: one, mira: other }[each.id]
      return of ? { ...each, sheet: sheet(...of) } : each
    })
    const judged = () => {
      const table = does({ ...rested, purses }, ana, { ...training, id: 't', className })
      // The note is left empty, so a case that needs the DM's confirmation can't slip through with
      // the usual 'Seen'.
      return requestOf(review(table, 't', { note: '' }), 't')?.status
    }
    if (refusal) expect(judged).toThrow(refusal)
    else expect(judged()).toBe('approved')
  })

  const aboard = (...crew: string[]) =>
    readFleet({ aboard: crew.map((purseId) => ({ purseId, propertyId: 'ship', returnInParty: true })) })
  // Ben is the trainer here. A row sets positions and who is aboard the ship, and an empty refusal
  // means the two count as together. Being in different groups doesn't part them, but one aboard
  // and the other ashore does.
  test.each<[string, CharacterPosition[], string[], string]>([
    ['elsewhere', [position({ purseId: 'mira', inParty: false, locationId: 'mill' })], [], together],
    ['busy', [away(99_999)], [], "Finish or cancel the character's away activity"],
    ['hidden', [position({ purseId: 'mira', visible: false })], [], 'Choose an available trainer'],
    ['at the same place', [position({ purseId: 'mira', inParty: false, locationId: 'docks' })], [], ''],
    ['in another group', [position({ purseId: 'mira', groupId: 'scouts' })], [], ''],
    ['aboard', [], ['ben'], together],
    ['aboard, as the other', [], ['ben', 'mira'], ''],
  ])('needs both in one place: one is %s', (_, characterPositions, crew, refusal) => {
    const world = { ...emptyWorld(), ...rested.journal.world, characterPositions }
    const table = { ...rested, journal: { ...rested.journal, world, fleet: aboard(...crew) } }
    const pair = { trainerId: 'ben', npcId: 'mira', className: '', isHistorical: false, isLesson: true }
    // This holds either the text of the refusal or the result of the check, hence the two kinds of
    // expectation.
    const told = attempt(() => checkTrainingPair(table, pair))
    if (refusal) expect(told).toContain(refusal)
    else expect(told).toMatchObject({ verify: false })
  })
})

test('a category is counted anew topic by topic, without those that were before', () => {
  let table = rested
  // The three topics get the requests t0, t1 and t2, an approved hour each. The resets below name
  // them by these ids.
  for (const [index, topic] of ['Bows', 'Riding', 'Swords'].entries())
    table = review(does(table, ana, { ...training, id: `t${index}`, topic, minutes: 60 }), `t${index}`)
  const asReset = { npcId: 'mira', category: 'martial', note: 'A feat' }
  // The topic is found in spite of its spaces and small letter. `before` lists the sessions that
  // the DM saw counted.
  const one = {
    ...asReset,
    kind: 'downtime-training-reset' as const,
    trainerId: 'ana',
    topic: ' riding ',
    before: ['t1'],
  }
  table = does(table, dm, one)
  const all = { ...asReset, kind: 'downtime-training-reset-category' as const, id: 'all' }
  // Riding has been reset already, so t1 no longer counts, and a list that still has it is out of
  // date.
  expect(() => does(table, dm, { ...all, before: ['t0', 't1', 't2'] })).toThrow('Training progress changed.')
  table = does(table, dm, { ...all, before: ['t0', 't2'] })
  // The category writes one reset for each topic that still counted. Riding gets no second one,
  // which leaves the gap between 'all-0' and 'all-2'.
  expect(activities(table).resets.map(({ id }) => id)).toEqual([expect.any(String), 'all-0', 'all-2'])
  // A reset clears the current count only; the hour stays in the lifetime total.
  expect(trainingCounters(activities(table)).map((each) => [each.currentMinutes, each.lifetimeMinutes])).toEqual([
    [0, 60],
    [0, 60],
    [0, 60],
  ])
  // With nothing left to count, even a matching empty list is refused.
  expect(() => does(table, dm, { ...all, id: 'more', before: [] })).toThrow('Training progress changed.')
})

/** Lessons for Ben that Ana pays. */
function agreeOnLessons(table: CampaignTable, id: string, units = 2): CampaignTable {
  const request = orderRequest({ beneficiaryPurseIds: ['ben'], units })
  // The quote is sent along with the order, so that Ana agrees to the terms she was shown.
  const { before } = quoteServiceOrder(table, 'trainer', 'sword', 'ana', request)
  const order = {
    kind: 'service-order' as const,
    providerId: 'trainer',
    offerKey: 'sword',
    purseId: 'ana',
    request,
    before,
  }
  return does(table, ana, { ...order, id })
}

test('a paid lesson is charged once, at the price that was agreed, as long as there are days left', () => {
  const ben = player('ben')
  const agreed = agreeOnLessons(rested, 'lessons')
  // Whoever takes the lessons finds them in the own copy.
  expect(playerView(agreed, ben).journal.services?.orders).toMatchObject([{ id: 'lessons' }])
  expect(() => assertPurseRemovable(agreed, 'ben')).toThrow('is in Time & downtime.')
  const session = { ...training, trainerId: 'ben', topic: 'Swordplay', lessonOrderId: 'lessons' }
  expect(() => does(agreed, ben, { ...session, topic: 'Bows' })).toThrow('A session must match its lessons')
  const logged = does(agreed, ben, { ...session, id: 's' })
  // 600 minutes are 1.25 training days of 8 hours, which makes 1250 copper at 1000 a day.
  expect(requestOf(logged, 's')).toMatchObject({ feeCopper: 1250 })
  // Logging a session costs nothing yet; the money moves when the DM approves it.
  expect(money(logged, 'ana')).toBe(10_000)
  // The pending session has taken 1.25 of the 2 days, so a second one of the same length doesn't
  // fit into the remaining 0.75.
  expect(() => does(logged, ben, session)).toThrow('These lessons have 0.75 training days left.')
  // The party has travelled on before the DM gets round to it.
  const away = does(logged, dm, { kind: 'party-location' as const, before: 'docks', locationId: 'mill' })
  expect(() => does(away, ben, { ...session, minutes: 60 })).toThrow('Trainer and NPC must be together')
  // The approval goes through although the party is at the mill by now. Being together matters
  // when the session is logged, not when it is decided.
  const done = review(away, 's')
  expect(money(done, 'ana')).toBe(8750)
  expect(() => review(done, 's')).toThrow('has already been decided')
  const [order] = logged.journal.services?.orders ?? []
  // Starts again from the table where the session is still pending, so the lessons end before it
  // is decided.
  const ended = does(logged, ana, { kind: 'service-cancel' as const, orderId: 'lessons', before: order })
  expect(() => does(ended, ben, { ...session, minutes: 60 })).toThrow('These lessons are closed.')
  const owed = 'Lessons ended. No new sessions; those taken are still charged when the DM approves them.'
  for (const table of [ended, review(ended, 's')])
    expect(table.journal.services?.orders).toMatchObject([{ status: 'cancelled', message: owed }])
  // Ending the lessons stops new sessions, but the one already taken is still charged at its
  // agreed 1250.
  expect(money(review(ended, 's'), 'ana')).toBe(8750)
})

const lifetimes = (table: CampaignTable) =>
  new Map(trainingCounters(activities(table)).map((each) => [trainingTopicKey(each.record), each.lifetimeMinutes]))

test.each([1, 2, 3])('nobody spends an hour twice, and no lesson is paid twice (seed %i)', (seed) => {
  const chance = new Chance(seed * 15_485_863)
  const seats = [dm, dm, ana, { ...player('ben'), id: 'ben-seat' }] as const
  let table = town({ purses: [purse({ copper: 90_000 }), purse({ id: 'ben', name: 'Ben' })] })
  const done = new Set<string>()
  for (let round = 0; round < 900; round += 1) {
    const actor = chance.pick(seats) ?? dm
    // Players pick their commands from their own copy, so they can only ask for what they see,
    // while the command itself runs on the full table.
    const copy = actor === dm ? table : playerView(table, actor, { directory: true })
    try {
      const command = chance.pick(randomTrainingCommands)(copy, chance)
      // Rounds 0 and 1 open a window and agree on lessons, so the random commands have hours and
      // days to work with from the start. The two kinds of round never meet, as one falls on even
      // numbers and the other on odd ones.
      const after =
        round % 30 === 0
          ? restFor(table, `rest-${round}`, 1 + chance.below(3))
          : round % 40 === 1
            ? agreeOnLessons(table, `lessons-${round}`, 4)
            : does(table, actor, command)
      // No command may lower a lifetime total, resets included. A topic that vanished would fail
      // here too.
      for (const [key, minutes] of lifetimes(table)) expect(lifetimes(after).get(key)).toBeGreaterThanOrEqual(minutes)
      for (const { id, budgets } of activities(after).windows)
        for (const budget of budgets) expect(minutesLeft(activities(after), id, budget, true)).toBeGreaterThanOrEqual(0)
      const paid = activities(after).requests.filter(({ status, feeCopper }) => status === 'approved' && feeCopper)
      // The ledger must hold the fees of approved sessions and nothing else, each once: a session
      // 's' for 1250 gives 's-fee -1250'. Both sides are sorted, since approvals come in another
      // order than requests.
      expect(after.ledger.map(({ id, copper }) => `${id} ${copper}`).toSorted()).toEqual(
        paid.map(({ id, feeCopper = 0 }) => `${id}-fee ${-feeCopper}`).toSorted(),
      )
      // What the room accepts, the player's own device has shown before.
      if (actor !== dm && command.kind && round % 30 !== 0 && round % 40 !== 1)
        expect(() => applyCommand(copy, actor, unchecked({ id: 'try', ...command }), { preview: true })).not.toThrow()
      // The next round builds on this table only if the checks above held. After a refusal it goes
      // on from the old one.
      table = after
      done.add(`${actor.role} ${command.kind}`)
    } catch (error) {
      // Refusals are expected from random commands. Anything else, a failed expectation included,
      // must end the test.
      if (!(error instanceof Refusal)) throw error
    }
  }
  // Without a single fee in the ledger, the comparison above would have proved nothing.
  expect(table.ledger.length).toBeGreaterThan(0)
  expect([...done]).toContain('player downtime-training-cancel')
})
