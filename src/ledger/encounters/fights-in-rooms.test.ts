import { afterAll, beforeAll, expect, test } from 'vitest'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { type Encounter, newEncounter } from '#model/records/encounters/encounter.ts'
import { combatPresentationSchema } from '#model/records/world/combat-presentation.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { openWindow, type TestWindow } from '#rooms/testing/open-window.ts'
import { signUp } from '../../../server/testing/play.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const loadParts = async () => ({
  ...(await import('#rooms/testing/window-parts.ts')),
  ...(await import('./encounter-keeper.ts')),
  ...(await import('./encounter-request.ts')),
})
type Parts = Awaited<ReturnType<typeof loadParts>>

const orc = { ...newCustomEnemy('orc'), name: 'Orc' }
const fight: Encounter = { ...newEncounter(), name: 'Ford', round: 3, activeId: 'orc', combatants: [orc] }
const figure = { kind: 'creature', column: 1, row: 1, visibility: 'party', label: 'Orc', combatantId: 'orc' }
const map = (encounterId: string) =>
  mapRecordSchema.parse({
    id: 'vale',
    name: 'Vale',
    image: 'data:image/png;base64,AAAA',
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    grid: { columns: 9, rows: 9 },
    tokens: [{ ...figure, id: 'figure', encounterId }],
  })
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
  const id = await device.run(async ({ changeCampaign, encounterRequest }) => {
    const created = await encounterRequest('encounters/create', { code: 'device', encounter: fight })
    await encounterRequest('encounters/start', { id: created.id, revision: 0 })
    const world = { ...emptyWorld(), maps: [map(created.id)], combat: onMap(created.id) }
    await changeCampaign(() => campaign({ purses: [purse()], journal: { world } }))
    return created.id
  })
  return { ...device, id }
}

async function withFights(window: TestWindow) {
  const parts = await window.run(loadParts)
  const run = <Result>(act: (parts: Parts) => Result) => window.run(() => act(parts))
  const open = async (id: string) => {
    const keeper = run(({ keepEncounter }) => keepEncounter(id))
    const close = run(() => keeper.open())
    await expect.poll(() => keeper.current().saved).toBeDefined()
    return {
      ...keeper,
      close: () => run(close),
      save: () => run(keeper.save),
      shown: () => keeper.current().changed?.draft ?? keeper.current().saved?.body,
      hit: () =>
        run(() =>
          keeper.change((now) => ({ ...now, combatants: now.combatants.map((one) => ({ ...one, hp: one.hp - 1 })) })),
        ),
    }
  }
  return { window, run, open }
}

test('a fight goes into its campaign’s room as it stands on the screen, with its map, and comes home again', async () => {
  const dm = await openDm()
  const begun = await dm.open(dm.id)
  begun.hit()
  begun.close()
  await dm.run(({ setRoomMode }) => setRoomMode('live'))
  const { code } = dm.run(({ getRoomState }) => getRoomState())
  const { encounters } = await dm.run(({ encounterRequest }) => encounterRequest('encounters', {}))
  expect(encounters).toMatchObject([{ code, name: 'Ford', status: 'active' }])
  const [{ id } = { id: '' }] = encounters
  const { combat, maps } = readWorld((await dm.run(({ readCampaign }) => readCampaign())).journal.world)
  expect([combat?.encounterId, maps[0]?.tokens?.[0]?.encounterId]).toEqual([id, id])

  const shared = await dm.open(id)
  await expect.poll(shared.shown).toMatchObject({ round: 3, combatants: [{ hp: 9 }] })
  expect(await shared.save()).toBe(true)
  shared.hit()
  shared.close()
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  const home = await dm.open(dm.id)
  await expect.poll(home.shown).toMatchObject({ combatants: [{ hp: 8 }] })
  expect(home.current().saved?.body).toMatchObject({ combatants: [{ hp: 9 }] })
  home.close()
})
