/*
 * Checks that a fight comes onto a map once, whatever is lost, repeated or done at the same time
 * on the way, and that it leaves the map again without harm to others. The tests run against the
 * real device storage and ledger requests, and only the `ask` function is wrapped to lose or delay
 * answers. Each test begins with the campaign and the draft encounter from `beforeEach`, acts
 * through the transition functions, and then reads the stored world and encounter anew instead of
 * trusting returned values.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createEncounter } from '#ledger/encounters/create-encounter.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { wayToPlayers } from '#maps/share-with-players.ts'
import { must } from '#model/base/refusal.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { campaign, mapRecord, purse } from '#model/testing/campaign.ts'
import { toast, toastWithActions } from '#platform/toasts.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import {
  type EncounterPlan,
  finishOpening,
  returnToExploration,
  startSavedEncounter,
  takeOffMap,
} from './encounter-transition.ts'

/**
 * `fields` is spread last, so a test can also take the grid away with `grid: undefined`.
 */
const map = (id: string, fields: object = {}): MapRecord => mapRecord(id, { grid: { columns: 9, rows: 9 }, ...fields })
const field = map('field')
const den = map('den', { visible: false })

let encounterId = ''
// The order matters: the device is emptied and made ready before the campaign is written, and the
// encounter is created in that campaign.
beforeEach(async () => {
  await emptyDevice()
  await ensureDeviceCampaignReady()
  const world = { ...emptyWorld(), maps: [field, den] }
  await changeCampaign(() => campaign({ purses: [purse()], journal: { world } }))
  encounterId = await createEncounter('device', { ...newEncounter(), name: 'Ambush' })
})

const view = { x: 0.5, y: 0.5, zoom: 2 }
/**
 * A function, because `encounterId` is only set in `beforeEach`: a plan built while the tests are
 * being collected would miss it.
 */
const planned = (fields: Partial<EncounterPlan> = {}): EncounterPlan => ({
  encounterId,
  map: field,
  mode: 'grid',
  scaleConfirmed: true,
  showPlayers: true,
  returnTo: { mapId: 'den', view },
  ...fields,
})
const world = async () => readWorld((await readCampaign()).journal.world)
const encounter = () => encounterRequest('encounters/detail', { id: encounterId })

/** What the DM does on coming back: goes on from what the campaign knows. */
async function goOn(ask = encounterRequest) {
  // Without a stored preparation there is nothing to finish, so the start begins from scratch, as
  // after the loss of the very first answer.
  const { combat } = await world()
  return combat ? finishOpening(combat, ask) : startSavedEncounter(planned(), ask)
}

/** Asks, but of the requests from this one on only the first is answered by nobody: it is done, and the answer is lost. */
function losing(answer: number): typeof encounterRequest {
  // The count belongs to one returned function, so each wrapped start counts its requests from 1.
  let asked = 0
  return async (...request) => {
    const found = await encounterRequest(...request)
    asked += 1
    // The request has been carried out by now. The caller sees a failure although the ledger may
    // have changed.
    must(asked !== answer, 'Connection lost.')
    return found
  }
}

/** Everything is done once: the encounter has changed a single time, by starting. */
async function expectOneFight() {
  // A new encounter has revision 0 and starting it makes that 1, so a second start or any other
  // change would show as a higher number.
  expect(await encounter()).toMatchObject({ status: 'active', revision: 1 })
  const { combat, tabletop } = await world()
  expect(combat).toMatchObject({ encounterId, mapId: 'field', phase: 'active' })
  expect(tabletop).toMatchObject({ activeMapId: 'field', presentation: { id: combat?.id, mode: 'grid' } })
}

describe('an encounter starts once', () => {
  // The four answers are the first look, the look after the preparation, the start, and the look
  // after the start. Losing the third doesn't stop the first call, because the look that follows
  // finds the encounter active; the `catch` therefore doesn't claim that it fails.
  test.each([1, 2, 3, 4])('though answer %s is lost and the page is opened again', async (answer) => {
    await startSavedEncounter(planned(), losing(answer)).catch(() => undefined)
    await goOn()
    await expectOneFight()
    // Pressed again, nothing more happens.
    expect(await goOn()).toMatchObject({ isDone: true })
    await expectOneFight()
  })

  // The pause lists have 2 and 3 entries, so six orders go through all their pairings. In order 1
  // the first window waits 8 ms before each request and 0 after it, the second one 0 before and 12
  // after.
  test.each([0, 1, 2, 3, 4, 5])('though two windows go on from the same preparation, in order %s', async (order) => {
    await startSavedEncounter(planned(), losing(2)).catch(() => undefined)
    const slowly =
      (pauses: readonly number[]): typeof encounterRequest =>
      async (...request) => {
        await new Promise((wait) => setTimeout(wait, pauses[order % pauses.length]))
        const found = await encounterRequest(...request)
        await new Promise((wait) => setTimeout(wait, pauses[(order + 1) % pauses.length]))
        return found
      }
    const steps = await Promise.all([goOn(slowly([0, 8])), goOn(slowly([4, 0, 12]))])
    expect(steps.map(({ isDone }) => isDone)).toEqual([true, true])
    await expectOneFight()
  })

  // Here each call prepares under a random id of its own, so only one of them can be the fight on
  // the map. Either may win, hence the sorted outcomes.
  test('though two windows start it at the same moment', async () => {
    const steps = await Promise.allSettled([startSavedEncounter(planned()), startSavedEncounter(planned())])
    expect(steps.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected'])
    await expectOneFight()
  })
})

test('it goes back to where it came from, still running, and can come again', async () => {
  await startSavedEncounter(planned({ showPlayers: false }))
  const { combat } = await world()
  // Also narrows the type, since `returnToExploration` takes no undefined.
  if (!combat) throw new Error('It is on the map.')
  expect(combat).toMatchObject({ returnMapId: 'den', returnCamera: view })
  await returnToExploration(combat)
  expect((await world()).combat).toBeUndefined()
  // The encounter is still active, so this only prepares and opens the map again. The revision
  // stays 1, as `expectOneFight` demands.
  await startSavedEncounter(planned())
  await expectOneFight()
})

test('a map that players can’t open yet is shared with its fight, if the DM says so', async () => {
  // Tests of other files have left their messages here.
  toast.dismiss()
  toastWithActions('Placed', { next: wayToPlayers(den) })
  // `den` is hidden, so without `sharesMap` this plan would be refused before any request.
  await startSavedEncounter(planned({ map: den, sharesMap: true }))
  // Nothing goes on saying that they don't see it.
  expect(toast.getToasts()).toEqual([])
  const { maps, tabletop } = await world()
  expect([maps.map(({ visible }) => visible), tabletop?.activeMapId]).toEqual([[true, true], 'den'])
})

test('the next one starts once the loot of the last one is given, and not before', async () => {
  await startSavedEncounter(planned())
  // Each request names the revision that the last one left: the start made it 1, concluding makes
  // it 2, and the award asks with 2.
  await encounterRequest('encounters/conclude', { id: encounterId, revision: 1 })
  const next = planned({ encounterId: await createEncounter('device', { ...newEncounter(), name: 'Revenge' }) })
  await expect(startSavedEncounter(next)).rejects.toThrow('Finish or return from the current encounter map')
  await encounterRequest('encounters/award', { id: encounterId, revision: 2 })
  expect(await startSavedEncounter(next)).toMatchObject({ isDone: true })
  const { combat, tabletop } = await world()
  expect([combat?.encounterId, tabletop?.presentation?.id]).toEqual([next.encounterId, combat?.id])
  // The map holds the next fight by now, so taking off the old encounter must leave that one
  // standing.
  await takeOffMap(encounterId)
  expect((await world()).combat).toEqual(combat)
  await takeOffMap(next.encounterId)
  expect((await world()).combat).toBeUndefined()
})

test('the creatures of a deleted one leave all maps, except for those whom players lead, or who stood there before', async () => {
  // The fields that make a token removable: a creature of this encounter whose `combatantId`
  // differs from its own id. The tokens below each change one of them: `owl` has a player, `cat`
  // another encounter, and `dog` its own id as combatant. Only `rat` and `bat` go.
  const rat = { kind: 'creature', encounterId, combatantId: 'there', visibility: 'dm', column: 0 } as const
  const token = (id: string, row: number, fields = {}) => ({ ...rat, id, label: id, row, ...fields })
  const tokens = [
    token('rat', 0),
    token('owl', 1, { controllerPurseIds: ['ana'] }),
    token('cat', 2, { encounterId: 'b' }),
    token('dog', 3, { combatantId: 'dog' }),
  ]
  const maps = [map('field', { tokens }), map('den', { tokens: [token('bat', 0)] })]
  // This world has no fight on its map, so `takeOffMap` has only tokens to remove and leaves a
  // single event.
  await changeCampaign((table) => ({ ...table, journal: { ...table.journal, world: { ...emptyWorld(), maps } } }))
  const putBack = await takeOffMap(encounterId)
  const standing = async () => (await world()).maps.map((each) => each.tokens?.map(({ id }) => id).toSorted())
  expect(await standing()).toEqual([['cat', 'dog', 'owl'], []])
  // One command for all maps: without a connection, only that can wait.
  expect((await readCampaign()).journal.events.map(({ summary }) => summary)).toEqual(['Map tokens updated'])
  await putBack()
  expect(await standing()).toEqual([['cat', 'dog', 'owl', 'rat'], ['bat']])
})

test('one that was changed after its preparation isn’t started unseen; one that is over never is', async () => {
  // Losing the second answer leaves a stored preparation for revision 0 and an encounter that is
  // still a draft. The save below makes it revision 1, which no longer matches.
  await startSavedEncounter(planned(), losing(2)).catch(() => undefined)
  const { body } = await encounter()
  await encounterRequest('encounters/save', { id: encounterId, revision: 0, encounter: { ...body, notes: 'Twice.' } })
  await expect(goOn()).rejects.toThrow('The encounter changed after review.')
  await encounterRequest('encounters/start', { id: encounterId, revision: 1 })
  await encounterRequest('encounters/conclude', { id: encounterId, revision: 2 })
  await expect(goOn()).rejects.toThrow('This encounter is already concluded.')
})

// Rows hold only what differs from a good plan, and each is refused before the first request. That
// is why the encounter is still a draft and no fight is stored.
test.each<[string, Partial<EncounterPlan>, string]>([
  ['without an encounter', { encounterId: '' }, 'Choose a saved encounter and map.'],
  ['on a scale that nobody looked at', { scaleConfirmed: false }, 'Review and confirm this map’s calibrated grid'],
  ['on squares that aren’t there', { map: map('field', { grid: undefined }) }, 'Review and confirm this map’s'],
  ['before players who can’t open the map', { map: den }, 'Share the destination map before showing it to players.'],
])('nothing starts %s', async (_, fields, refusal) => {
  await expect(startSavedEncounter(planned(fields))).rejects.toThrow(refusal)
  expect([(await encounter()).status, (await world()).combat]).toEqual(['draft', undefined])
})
