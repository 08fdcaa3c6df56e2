/*
 * Plays a DM's fights through whole windows against one test server, while the room opens and
 * closes, the line fails, and a second device joins in. `openDm` prepares a device with a started
 * fight on a map, and `withFights` wraps a window so that a test can run app code in it, open a
 * fight and reload the page. Tests steer the connection with `window.line` and then poll until
 * device and room agree. Hit points tell the story: the orc begins with 10 and each hit takes one,
 * so a lost or doubled hit shows in the number.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { hurt, newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { newLootRow } from '#model/records/encounters/encounter-loot.ts'
import { type Encounter, newEncounter } from '#model/records/encounters/encounter.ts'
import { combatPresentationSchema } from '#model/records/world/combat-presentation.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { campaign, mapRecord, purse } from '#model/testing/campaign.ts'
import { nextTurn } from '#model/rules/encounters/turns.ts'
import { openWindow, type TestWindow } from '#rooms/testing/open-window.ts'
import { signUp } from '../../../server/testing/play.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'

/**
 * One server serves all tests here. They stay apart because `openDm` signs up an account of its
 * own each time.
 */
let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

/**
 * Imported on demand, not at the top, because `withFights` has to load these modules again after a
 * reload.
 */
const loadParts = async () => ({
  ...(await import('#rooms/account-service/account-markers.ts')),
  ...(await import('#rooms/account-service/account-request.ts')),
  ...(await import('#rooms/testing/window-parts.ts')),
  ...(await import('#rooms/client/share-encounters.ts')),
  ...(await import('#storage/db/held-encounters.ts')),
  ...(await import('#storage/ops/encounter-drafts.ts')),
  ...(await import('./encounter-keeper.ts')),
  ...(await import('./encounter-request.ts')),
})
type Parts = Awaited<ReturnType<typeof loadParts>>

/** The room is asked every two seconds, and after a lost line later. */
const slowly = { timeout: 20_000 }

const orc = { ...newCustomEnemy('orc'), name: 'Orc' }
/**
 * Round 3 with the orc's turn is no fresh state, so a test can see whether a running fight is
 * carried over as it stands.
 */
const fight: Encounter = { ...newEncounter(), name: 'Ford', round: 3, activeId: 'orc', combatants: [orc] }
const figure = { kind: 'creature', column: 1, row: 1, visibility: 'party', label: 'Orc', combatantId: 'orc' }
/**
 * The figure names both its fight and its combatant. When the fight gets another id in the room,
 * the map has to follow.
 */
const map = (encounterId: string) =>
  mapRecord('vale', { name: 'Vale', grid: { columns: 9, rows: 9 }, tokens: [{ ...figure, id: 'figure', encounterId }] })
/**
 * The second place in the world that names the fight, beside the figure on the map; both are
 * checked after the move into the room.
 */
const onMap = (encounterId: string) =>
  combatPresentationSchema.parse({
    id: 'shown',
    encounterId,
    encounterRevision: 0,
    mapId: 'vale',
    mode: 'theatre',
    phase: 'active',
    scaleConfirmed: false,
    showPlayers: true,
    returnMapId: 'vale',
    returnCamera: { x: 0.5, y: 0.5, zoom: 1 },
  })

/** A device whose DM is in the middle of a fight on a map. */
async function openDm() {
  const window = await openWindow(server.app, await signUp(server))
  const device = await withFights(window)
  const { user } = await device.run(({ accountRequest }) => accountRequest('library'))
  device.run(({ keepVerifiedAccount }) => keepVerifiedAccount(user.id))
  // The fight is created first, because the map and the combat shown on it need its id.
  const id = await device.run(async ({ changeCampaign, encounterRequest }) => {
    const created = await encounterRequest('encounters/create', { code: 'device', encounter: fight })
    await encounterRequest('encounters/start', { id: created.id, revision: 0 })
    const world = { ...emptyWorld(), maps: [map(created.id)], combat: onMap(created.id) }
    await changeCampaign(() => campaign({ purses: [purse()], journal: { world } }))
    return created.id
  })
  // This is the fight's id on the device. Tests read the id to use in the room from the room's own
  // list.
  return { ...device, id }
}

async function withFights(window: TestWindow) {
  let parts = await window.run(loadParts)
  // Reads `parts` when it is called, so the same `run` works with the new modules after a reload.
  const run = <Result>(act: (parts: Parts) => Result) => window.run(() => act(parts))
  const open = async (id: string) => {
    const keeper = run(({ keepEncounter }) => keepEncounter(id))
    const close = run(() => keeper.open())
    // Opening only begins the loading. Without this wait, a hit or a save could come before there
    // is an encounter to change.
    await expect.poll(() => keeper.current().saved).toBeDefined()
    return {
      ...keeper,
      // These run inside the window by themselves. Other methods of the keeper, such as
      // `conclude`, are handed to `run` by the tests.
      close: () => run(close),
      save: () => run(keeper.save),
      // What the screen shows: the unsaved draft if there is one, and otherwise what was saved.
      shown: () => keeper.current().changed?.draft ?? keeper.current().saved?.body,
      // Takes one hit point from each combatant, as a change that is not saved yet.
      hit: () => run(() => keeper.change((now) => ({ ...now, combatants: now.combatants.map((one) => hurt(one, 1)) }))),
    }
  }
  const reload = async () => {
    await window.reload()
    // The modules are loaded after the page, and the room is resumed with the new ones. Keepers
    // opened earlier belong to the old page, so tests open the fight again.
    parts = await window.run(loadParts)
    void run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
  }
  return { window, run, open, reload }
}

test('a fight goes into its campaign’s room as it stands on the screen, with its map, and comes home again', async () => {
  const dm = await openDm()
  const begun = await dm.open(dm.id)
  // This hit is never saved: 10 becomes 9 in the draft alone, and opening the room has to take
  // that draft along.
  begun.hit()
  begun.close()
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  const { code } = dm.run(({ getRoomState }) => getRoomState())
  // A request with neither id nor code goes to the account, not to the device.
  const { encounters } = await dm.run(({ encounterRequest }) => encounterRequest('encounters', {}))
  expect(encounters).toMatchObject([{ code, name: 'Ford', status: 'active' }])
  const [{ id } = { id: '' }] = encounters
  const { combat, maps } = readWorld((await dm.run(({ readCampaign }) => readCampaign())).journal.world)
  // Both references in the world must now hold the room's id, or the map would point to a fight
  // that the room does not know.
  expect([combat?.encounterId, maps[0]?.tokens?.[0]?.encounterId]).toEqual([id, id])

  const shared = await dm.open(id)
  await expect.poll(shared.shown).toMatchObject({ round: 3, combatants: [{ hp: 9 }] })
  // The 9 is saved in the room, and the next hit leaves 8 as a draft. Coming home must keep the
  // two apart: 8 on the screen, 9 saved.
  expect(await shared.save()).toBe(true)
  shared.hit()
  shared.close()
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  const home = await dm.open(dm.id)
  await expect.poll(home.shown).toMatchObject({ combatants: [{ hp: 8 }] })
  expect(home.current().saved?.body).toMatchObject({ combatants: [{ hp: 9 }] })
  home.close()

  // Opens the same room again at the revision that the library tells, then reloads, so that the
  // page resumes the room as it would on any visit.
  const reopen = async () => {
    await dm.run(async ({ accountRequest, resumeAccountCampaign }) => {
      const { members } = await accountRequest('library')
      const revision = members[0]?.room_revision ?? 0
      await resumeAccountCampaign(await accountRequest('resume', { code, reopen: true, revision }), () => {})
    })
    await dm.reload()
    return dm.open(id)
  }
  const reopened = await reopen()
  await expect.poll(reopened.shown, slowly).toMatchObject({ combatants: [{ hp: 8 }] })
  reopened.close()

  // What was saved at home stays there, with what builds on it: here, it would be missing once that is saved.
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  const saved = await dm.open(dm.id)
  // Now 8 is saved at home and the hit after it makes a draft of 7, which builds on that saved
  // state.
  expect(await saved.save()).toBe(true)
  saved.hit()
  saved.close()
  const again = await reopen()
  await dm.run(async ({ readHeldEncounters, takeDraftsBack }) => takeDraftsBack(code, await readHeldEncounters()))
  // The draft is still listed under the device's own id, so it was not moved to the fight in the
  // room.
  expect(await dm.run(({ listEncounterDrafts }) => listEncounterDrafts())).toEqual([dm.id])
  again.close()
})

/**
 * Asks only for something with a `run`, so it serves the DM's device and the tablet alike.
 */
const ask = async (device: { run: <Result>(act: (parts: Parts) => Result) => Result }, id: string) =>
  device.run(({ encounterRequest }) => encounterRequest('encounters/detail', { id }))

test('without a line, the host goes on with the room’s fights, loads the page anew, and the room gets all of it', async () => {
  const dm = await openDm()
  await dm.run(async ({ encounterRequest, setRoomMode }) => {
    // One entry, already selected, so that concluding the fight without a line has a loot line to
    // hand to a purse.
    const hoard = { id: 'hoard', name: 'Hoard', selected: 0, entries: [{ weight: 1, loot: newLootRow('gem') }] }
    const encounter = { ...fight, name: 'Mill', tables: [hoard] }
    await encounterRequest('encounters/create', { code: 'device', id: 'mill', encounter })
    await encounterRequest('encounters/create', {
      code: 'device',
      id: 'bridge',
      encounter: { ...fight, name: 'Bridge' },
    })
    await setRoomMode('live')
  })
  const { code } = dm.run(({ getRoomState }) => getRoomState())
  const list = () => dm.run(({ encounterRequest }) => encounterRequest('encounters', {}))
  const named = async (name: string) => (await list()).encounters.find((one) => one.name === name)?.id ?? ''
  const [ford, mill] = [await named('Ford'), await named('Mill')]
  // Nobody opened them here: the device fetches them by itself.
  await expect.poll(() => dm.run(({ readHeldEncounters }) => readHeldEncounters()), slowly).toHaveLength(3)

  // All ids are looked up while the line is still there; after the cut, only what the device holds
  // can answer.
  const bridge = await named('Bridge')
  dm.window.line = 'cut'
  await dm.reload()
  // A removal without a line counts at once on the device: of three fights, the list shows two.
  await dm.run(({ encounterRequest }) => encounterRequest('encounters/remove', { id: bridge }))
  expect(await list()).toMatchObject({ isOffline: true, encounters: [{ code }, { code }] })
  const fought = await dm.open(ford)
  fought.hit()
  expect(await fought.save()).toBe(true)
  // A second save on top of one that still waits: 10 becomes 9, then 8, and both have to reach the
  // room later.
  fought.hit()
  expect(await fought.save()).toBe(true)
  expect(fought.current()).toMatchObject({ error: '', saved: { isWaiting: true, status: 'active' } })
  fought.close()
  const prepared = await dm.open(mill)
  expect(await dm.run(prepared.start)).toBe(true)
  // It is on no map, and players' devices show nothing of it.
  expect(prepared.current().notice).toMatch(/The fight has begun\. Players see whose turn it is once/)
  expect(await dm.run(prepared.conclude)).toBe(true)
  // Kept for comparison: the room must later show the end that the device noted, not the time at
  // which it heard of it.
  const { endedAt } = (await ask(dm, mill)).body
  prepared.change((now) => ({ ...now, loot: now.loot.map((line) => ({ ...line, purseId: 'ana' })) }))
  expect(await prepared.save()).toBe(true)
  prepared.close()
  // Created without a line, yet its id must still be good afterwards, when the tablet asks the
  // room for it.
  const planned = await dm.run(({ encounterRequest }) =>
    encounterRequest('encounters/create', { code, encounter: { ...fight, name: 'Tower' } }),
  )
  // Loaded anew while the line is still cut, so the 8 below can only come from what the device
  // kept.
  await dm.reload()
  const again = await dm.open(ford)
  expect(again.shown()).toMatchObject({ combatants: [{ hp: 8 }] })

  // Meanwhile, another device of the DM hits as well.
  const tablet = await withFights(await openWindow(server.app, dm.window.account))
  const { body, revision } = await ask(tablet, ford)
  // The tablet's own hit is worth 3, so the room stands at 7 before the first device is back.
  const encounter = { ...body, combatants: [hurt(orc, 3)] }
  await tablet.run(({ encounterRequest }) =>
    encounterRequest('encounters/save', { id: ford, revision, encounter, before: body }),
  )
  dm.window.line = 'up'
  // Both sides count: 10 less 2 from the device and 3 from the tablet is 5. Taking either side's
  // number whole would give 8 or 7.
  await expect.poll(async () => (await ask(tablet, ford)).body, slowly).toMatchObject({ combatants: [{ hp: 5 }] })
  await expect
    .poll(() => ask(tablet, mill), slowly)
    .toMatchObject({
      status: 'review',
      body: { endedAt, loot: [{ purseId: 'ana', sourceTableId: 'hoard' }] },
    })
  // Three again: Bridge is gone and Tower has come.
  await expect.poll(() => list(), slowly).toMatchObject({ encounters: { length: 3 } })
  // Three were there before, too: this one may still be on its way.
  await expect.poll(() => ask(tablet, planned.id), slowly).toMatchObject({ body: { name: 'Tower' } })
  await expect.poll(again.shown, slowly).toMatchObject({ combatants: [{ hp: 5 }] })
  expect(again.current().saved?.isWaiting).toBeUndefined()
  again.close()
})

test('on a line that says nothing, a fight is there before anybody gives it up', async () => {
  const dm = await openDm()
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  const [{ id } = { id: '' }] = (await dm.run(({ encounterRequest }) => encounterRequest('encounters', {}))).encounters
  // The device must hold the fight before the line falls silent, or there would be nothing to
  // show.
  await expect.poll(() => dm.run(({ readHeldEncounters }) => readHeldEncounters()), slowly).toHaveLength(1)
  // Only requests about encounters get no answer; the rest of the app goes on as usual.
  dm.window.line = (operation) => (operation.includes('/encounters') ? 'silent' : 'up')
  await dm.reload()
  const begun = Date.now()
  const fought = await dm.open(id)
  // The time covers `open`, which returns once the fight is loaded, so the held copy has to appear
  // without waiting long for the room.
  expect(Date.now() - begun).toBeLessThan(4000)
  fought.close()
})

test('a DM whose account is signed out by itself finds the fight in the room, and the room gets it once they are back', async () => {
  const dm = await openDm()
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  const list = () => dm.run(({ encounterRequest }) => encounterRequest('encounters', {}))
  const [{ id } = { id: '' }] = (await list()).encounters
  await expect.poll(() => dm.run(({ readHeldEncounters }) => readHeldEncounters()), slowly).toHaveLength(1)
  const { account = '' } = dm.window
  // Changes the token in the window and in the app's own store together, so that both speak for
  // the same sign-in.
  const signIn = (token: string) => {
    dm.window.account = token
    dm.run(({ keepAccountToken }) => keepAccountToken(token))
  }

  // Not the token this account was given, so the list below comes from the device although the
  // line is up.
  signIn('ended')
  expect(await list()).toMatchObject({ isOffline: true, encounters: [{ id }] })
  expect(dm.run(({ endedToken }) => endedToken.read())).toBe('ended')
  const fought = await dm.open(id)
  fought.hit()
  expect(await fought.save()).toBe(true)
  expect(fought.current()).toMatchObject({ error: '', saved: { isWaiting: true } })

  // With the right token back, the waiting hit goes out without another save: the tablet finds 9
  // in the room.
  signIn(account)
  const tablet = await withFights(await openWindow(server.app, account))
  await expect.poll(async () => (await ask(tablet, id)).body, slowly).toMatchObject({ combatants: [{ hp: 9 }] })
  fought.close()
})

test('two names for one fight: what was written without a line is refused by the room, and stands there as unsaved', async () => {
  const dm = await openDm()
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  const [{ id } = { id: '' }] = (await dm.run(({ encounterRequest }) => encounterRequest('encounters', {}))).encounters
  const named = (name: string) => (now: Encounter) => ({ ...now, name })
  const tracker = await dm.open(id)
  dm.window.line = 'cut'
  // Each pass saves a name and then a hit, so four changes wait in a row: two names, and hits from
  // 10 to 8.
  for (const name of ['Ford at night', 'Ford at dawn']) {
    dm.run(() => tracker.change(named(name)))
    expect(await tracker.save()).toBe(true)
    tracker.hit()
    expect(await tracker.save()).toBe(true)
  }
  const tablet = await withFights(await openWindow(server.app, dm.window.account))
  const { body, revision } = await ask(tablet, id)
  // The tablet saves its name first, building on the name that the device had also started from.
  // That makes the waiting names a conflict, while the hits are none.
  const save = { id, revision, encounter: named('Ambush')(body), before: body }
  await tablet.run(({ encounterRequest }) => encounterRequest('encounters/save', save))
  dm.window.line = 'up'
  const left = (name: string) => ({ name, combatants: [{ hp: 8 }] })
  // The refused name comes back as a draft with the last one written, and with the hits that the
  // room took.
  await expect.poll(() => tracker.current().changed?.draft, slowly).toMatchObject(left('Ford at dawn'))
  // The hits between came through, and saving the name gives none of them twice, nor takes one back.
  await expect.poll(async () => (await ask(tablet, id)).body, slowly).toMatchObject(left('Ambush'))
  // The device had counted on more changes than the room took.
  await expect.poll(() => tracker.current().saved?.body, slowly).toMatchObject(left('Ambush'))
  // Taking the room's name ends the conflict. The 8 afterwards shows that this save brought no hit
  // a second time.
  dm.run(() => tracker.change(named('Ambush')))
  await tracker.save()
  expect((await ask(tablet, id)).body).toMatchObject(left('Ambush'))
  tracker.close()
})

test('what was written without a line outlives its encounter, which another device deletes meanwhile', async () => {
  const dm = await openDm()
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  const list = async () => (await dm.run(({ encounterRequest }) => encounterRequest('encounters', {}))).encounters
  const [{ id } = { id: '' }] = await list()
  const tracker = await dm.open(id)
  // Two names are saved without a line, so that the test can tell the last one from the first.
  dm.window.line = 'cut'
  for (const name of ['Ford at night', 'Ford at dawn']) {
    dm.run(() => tracker.change((now) => ({ ...now, name })))
    expect(await tracker.save()).toBe(true)
  }
  tracker.close()
  const tablet = await withFights(await openWindow(server.app, dm.window.account))
  await tablet.run(({ encounterRequest }) => encounterRequest('encounters/remove', { id }))
  dm.window.line = 'up'
  // The device lets go of the deleted fight, and what was written in it comes back as a new
  // encounter: exactly one, with the last name, and a draft although the old one had been started.
  await expect.poll(() => dm.run(({ readHeldEncounter }) => readHeldEncounter(id)), slowly).toBeUndefined()
  await expect.poll(list, slowly).toMatchObject([{ name: 'Ford at dawn', status: 'draft' }])
})

test.each([
  ['that was started', true],
  ['that the first turn began', false],
])('a hit counts at once for the DM’s next device, also without a map, in a fight %s', async (_, isStarted) => {
  const dm = await openDm()
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  const { code } = dm.run(({ getRoomState }) => getRoomState())
  const id = await dm.run(async ({ encounterRequest }) => {
    const created = await encounterRequest('encounters/create', { code, encounter: { ...fight, activeId: '' } })
    // In the other case nothing starts the fight beforehand, and `nextTurn` below has to begin it.
    if (isStarted) await encounterRequest('encounters/start', { id: created.id, revision: 0 })
    return created.id
  })
  const tracker = await dm.open(id)
  const hit = (now: Encounter) => ({ ...now, combatants: now.combatants.map((one) => hurt(one, 1)) })
  // Played one after another without waiting, so the steps must be kept in order and none may
  // overwrite the one before.
  for (const step of [nextTurn, hit, hit]) dm.run(() => tracker.play(step))
  // Nobody calls `save` here: `play` has to send its steps itself until nothing is left unsaved.
  await expect.poll(() => tracker.current().changed).toBeUndefined()
  const { encounters } = await dm.run(({ encounterRequest }) => encounterRequest('encounters', {}))
  expect(encounters).toContainEqual(expect.objectContaining({ id, hasTurn: true }))
  expect((await ask(dm, id)).body).toMatchObject({ combatants: [{ hp: 8 }] })
  // What is typed on a laptop orders the turns that are passed on a tablet.
  const rolled = (now: Encounter) => ({ ...now, combatants: now.combatants.map((one) => ({ ...one, initiative: 17 })) })
  // Unlike a step that is played, this is something typed; it too reaches the room without a call
  // to `save`.
  dm.run(() => tracker.writeDown(rolled))
  await expect.poll(async () => (await ask(dm, id)).body.combatants[0]?.initiative, slowly).toBe(17)
  tracker.close()
})

test('a hit counts once without a line, though its page was closed before it heard that the room has it', async () => {
  const dm = await openDm()
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  const [{ id } = { id: '' }] = (await dm.run(({ encounterRequest }) => encounterRequest('encounters', {}))).encounters
  const { body: before, revision } = await ask(dm, id)
  const encounter = { ...before, combatants: [hurt(orc, 1)] }
  const sent = { requestKey: 'closed-in-the-middle', encounter }
  // Builds the state of a page that closed too early: the room already has the save, while the
  // device keeps a draft that calls the same request key sent.
  await dm.run(async ({ changeEncounterDraft, encounterRequest }) => {
    await encounterRequest('encounters/save', { id, revision, before, ...sent })
    await changeEncounterDraft(id, () => ({ before, revision, draft: encounter, sent }))
  })
  dm.window.line = 'cut'
  await dm.reload()
  const tracker = await dm.open(id)
  expect(await tracker.save()).toBe(true)
  // The hit is in the room once, as 9. Had the draft been taken for a new hit, it would be 8.
  expect((await ask(dm, id)).body).toMatchObject({ combatants: [{ hp: 9 }] })
  tracker.close()
})

test('a fight that other screens look at while it is saved can be concluded afterwards', async () => {
  const dm = await openDm()
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  const [{ id } = { id: '' }] = (await dm.run(({ encounterRequest }) => encounterRequest('encounters', {}))).encounters
  const tracker = await dm.open(id)
  let looking: Promise<unknown> | undefined
  dm.window.line = async (operation) => {
    if (operation.endsWith('encounters/save')) {
      // Noted before `looking` is set. Only the first save is held back; one that the other screen
      // sends meanwhile passes at once.
      const isFirst = !looking
      looking ??= ask(dm, id)
      // Until the other screen has found that something waits, and sends it as well.
      if (isFirst) await new Promise((done) => setTimeout(done, 300))
    }
    return 'up' as const
  }
  tracker.hit()
  expect(await tracker.save()).toBe(true)
  // The other screen's request has to end first, so that both ways of sending the save are over
  // before the fight is concluded.
  await looking
  dm.window.line = 'up'
  expect(await dm.run(tracker.conclude)).toBe(true)
  // The hit went out on two ways and counts once: 9, not 8.
  expect(await ask(dm, id)).toMatchObject({ status: 'review', body: { combatants: [{ hp: 9 }] } })
  tracker.close()
})

test('a fight whose list is read while an answer is lost has each hit once on the device, and can be concluded', async () => {
  const dm = await openDm()
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  const list = () => dm.run(({ encounterRequest }) => encounterRequest('encounters', {}))
  const [{ id } = { id: '' }] = (await list()).encounters
  const tracker = await dm.open(id)
  let reads = 0
  // The room takes each save but the device does not hear of it, and details are counted to show
  // that reading the list makes the device fetch the fight.
  dm.window.line = (operation) => {
    if (operation.endsWith('encounters/detail')) reads += 1
    return operation.endsWith('encounters/save') ? 'answer lost' : 'up'
  }
  tracker.hit()
  expect(await tracker.save()).toBe(true)
  await list()
  await expect.poll(() => reads).toBeGreaterThan(0)
  // Until the device has what was read.
  await new Promise((done) => setTimeout(done, 300))
  dm.window.line = 'up'
  expect((await ask(dm, id)).isWaiting).toBeUndefined()
  const [held] = await dm.run(({ readHeldEncounters }) => readHeldEncounters())
  // What was read already contains the hit. Adding the waiting one on top of it would leave 8
  // here.
  expect(held).toMatchObject({ kept: { body: { combatants: [{ hp: 9 }] } } })
  expect(await dm.run(tracker.conclude)).toBe(true)
  expect(await ask(dm, id)).toMatchObject({ status: 'review', body: { combatants: [{ hp: 9 }] } })
  tracker.close()
})

test('by turns, loot and experience are handed out after what the DM did in the turn before, and the turn goes on', async () => {
  const dm = await openDm()
  await dm.run(({ setRoomMode }) => setRoomMode('turns'))
  // Hides the `ask` at the top of the file: this one is the request function itself, and takes any
  // path.
  const ask = dm.run(({ encounterRequest }) => encounterRequest)
  const [{ id } = { id: '' }] = (await dm.run(() => ask('encounters', {}))).encounters
  // Reads the revision just before it is needed, because each step before may have raised it.
  const act = (path: 'encounters/conclude' | 'encounters/award') =>
    dm.run(async () => ask(path, { id, revision: (await ask('encounters/detail', { id })).revision }))
  // The fight is concluded first, as loot and experience are handed out from a fight that is over.
  await act('encounters/conclude')
  const awardXp = () => ask('encounters/award-xp', { id, xp: { unit: 'milestone', purseIds: ['ana'] } })
  // For each way of handing out, a command is queued first and must still be pending.
  // `encounterRequest` sends what waits before it awards, so nothing is pending or staged
  // afterwards, and the turn is still the DM's.
  for (const handOut of [() => act('encounters/award'), () => dm.run(awardXp)]) {
    const rest = { kind: 'character-editing', purseId: 'ana', allowed: true } as const
    expect(await dm.run(({ queueRoomCommand }) => queueRoomCommand(rest))).toMatchObject({ status: 'pending' })
    await handOut()
    expect(dm.run(({ getRoomState }) => getRoomState())).toMatchObject({ mine: true, pending: 0, staged: 0 })
  }
})
