/*
 * Lets a player's window read answers richer than its own code expects. The DM's window talks to
 * the test server directly and puts a campaign with a map and stock online, while the player's
 * window goes through a wrapper that adds an unknown field to records in each answer. The player
 * then joins, buys, polls, loads the map and reads the combat order, and what comes of it is
 * compared at the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createMapAssetBundle, mapMediaRef } from '#contract/maps/map-asset.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, mapRecord, stockLine } from '#model/testing/campaign.ts'
import { signUp } from '../../../server/testing/play.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { openWindow } from '../testing/open-window.ts'
import { shareCampaign } from '../testing/share-campaign.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

/** An answer whose records, however deep, have a field that this version doesn't know. */
function ofLaterVersion(value: unknown): unknown {
  // Lists are walked before the object check, since an array is an object too and would lose its
  // shape in the spread below.
  if (Array.isArray(value)) return value.map(ofLaterVersion)
  if (typeof value !== 'object' || value === null) return value
  const fields = Object.entries(value).map(([name, field]) => [name, ofLaterVersion(field)])
  // One of these names is enough to count as a record: the order has `mapId` and its entry has
  // `tokenId`, so both get the extra field. Other objects keep their fields and are only searched
  // deeper.
  const isRecord = ['id', 'mapId', 'tokenId', 'index', 'code'].some((name) => name in value)
  return { ...Object.fromEntries(fields), ...(isRecord && { joinedLater: true }) }
}

const order = {
  mapId: 'coast',
  status: 'active',
  round: 1,
  entries: [{ tokenId: 'wolf', label: 'Wolf', initiative: 3, active: true, own: false }],
}

test('a page that was open before its server was updated reads whatever that tells, without the fields that it doesn’t know', async () => {
  const file = await createMapAssetBundle(new Blob(['coast'], { type: 'image/png' }), {
    width: 40,
    height: 30,
    preview: 'data:image/webp;base64,AAAA',
  })
  const media = mapMediaRef(file.manifest)
  const tabletop = tabletopSettingsSchema.parse({ media })
  const coast = mapRecord('coast', { tabletop })
  const dm = await openWindow(server.app, await signUp(server))
  const stock = [stockLine({ id: 'torch', copper: 1 })]
  await shareCampaign(dm, campaign({ stock, journal: { world: { ...emptyWorld(), maps: [coast] } } }))
  await dm.run(({ uploadMapAsset }) => uploadMapAsset(file))

  const updated: Parameters<typeof openWindow>[0]['request'] = async (address, init, network) => {
    // The operation's name stands hex-encoded in the address. Only this question is answered with
    // the fixed order; the others reach the real server.
    const isOrder = address.includes(Buffer.from('readMapCombatOrder').toString('hex'))
    const response = isOrder ? Response.json(order) : await server.app.request(address, init, network)
    // Passing the old response as the options keeps its status and headers, so that a refusal
    // stays one.
    return Response.json(ofLaterVersion(await response.json()), response)
  }
  const { code, inviteSession } = dm.run(({ getRoomState }) => getRoomState())
  const player = await openWindow({ request: updated })
  const outcomes = await player.run(async (parts) => {
    await parts.joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name: 'Kim' })
    const bought = await parts.queueRoomCommand({ kind: 'buy', stockId: 'torch', purseId: 'ana', quantity: 1 })
    await parts.pollRoom()
    const { manifest } = await parts.loadMapAsset('coast', media)
    return {
      bought,
      order: await parts.readCombatOrder('coast'),
      map: manifest.sha256,
      fault: parts.getRoomState().error,
    }
  })
  // An extra `joinedLater` anywhere in the order would make this comparison fail.
  expect(outcomes).toEqual({ bought: { status: 'committed' }, order, map: media.sha256, fault: '' })
})
