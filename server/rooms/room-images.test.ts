/*
 * Hosts campaigns on a test server, once for each test database, and checks what becomes of map
 * pictures. Each test hosts its own room, sends commands as the DM and reads the room back. The
 * first also looks straight into the `roomImage` table, limited to its room's code, to see which
 * pictures are still stored.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { diffToPatch } from '#model/rules/patch/diff-to-patch.ts'
import { campaign } from '#model/testing/campaign.ts'
import { host, read, send } from '../testing/play.ts'
import { runTestServer } from '../testing/run-test-server.ts'
import { testDatabases } from '../testing/test-server.ts'
import { deleteUnusedImage } from './store/room-images.ts'

/**
 * One letter fills the whole picture, so its last character tells which it is: `kept` finds `A` at
 * the end of `image('A')`.
 */
const image = (letter: string) => `data:image/png;base64,${letter.repeat(50_000)}`

const map = { id: 'coast', name: 'Coast', locationId: null, visible: true, anchors: [], markers: [] }
const withImage = (letter: string): CampaignTable =>
  campaign({ journal: { world: { ...emptyWorld(), maps: [{ ...map, image: image(letter) } satisfies MapRecord] } } })

describe.each(testDatabases)('map pictures on %s', (database) => {
  const running = runTestServer(database)

  test('stay as long as a map or an ended session has them', async () => {
    const { server, db } = running
    const dm = await host(server, withImage('A'))
    const change = (from: string, to: string) => send(server, dm, [diffToPatch(withImage(from), withImage(to))])
    const kept = async () => {
      // Goes on until a call answers with something falsy, so the query below sees the table only
      // after the clean-up has run out of work.
      while (await deleteUnusedImage(db));
      const images = await db.selectFrom('roomImage').select('text').where('code', '=', dm.code).execute()
      return images.map(({ text }) => text.at(-1)).toSorted()
    }
    await send(server, dm, [{ kind: 'session', name: 'One', end: false }])
    await send(server, dm, [{ kind: 'session', name: 'One', end: true }])
    // The session has ended by now with A on its map. Changing the picture before that end would
    // put another letter into the archive.
    await change('A', 'B')
    await change('B', 'C')
    await change('C', 'D')
    await change('D', 'C')
    expect(await kept()).toEqual(['A', 'B', 'C', 'D'])
    // Only the clock moves, by eleven minutes; no command is sent. That alone parts the unused B
    // and D from A, which the ended session has, and C, which the map shows again.
    vi.setSystemTime(Date.now() + 11 * 60_000)
    onTestFinished(() => void vi.useRealTimers())
    expect(await kept()).toEqual(['A', 'C'])

    // Whoever reads the session has its pictures in it.
    const [session] = (await read(server, dm)).table.journal?.reports ?? []
    const archive = await server.call('readCloudRoomHistory', {
      ...dm,
      tabletopProtocol: 12,
      report: session?.id ?? '',
      next: ['no session'],
    })
    expect(archive).not.toHaveProperty('next')
    const { snapshot = '' } = 'value' in archive ? archive.value : {}
    // Comparing first and expecting `true` keeps a failure readable: otherwise it would print
    // texts of 50,000 letters.
    expect((JSON.parse(snapshot) as CampaignTable).journal.world?.maps[0]?.image === image('A')).toBe(true)
  })

  test('are no new ones where the DM changes something else of a map: players go on seeing theirs', async () => {
    const { server } = running
    const hole = { id: 'hole', kind: 'rectangle' as const, reveal: true, a: { x: 0, y: 0 }, b: { x: 0.5, y: 0.5 } }
    const fog = { enabled: true, base: 'concealed' as const, shapes: [hole] }
    // The save below changes the name alone, so the revision must still read 7 afterwards. Had the
    // save counted as a change of the picture or fog, a raised number would show it.
    const before = { ...map, image: image('A'), tabletop: tabletopSettingsSchema.parse({ fog, revision: 7 }) }
    const dm = await host(server, campaign({ journal: { world: { ...emptyWorld(), maps: [before] } } }))
    await send(server, dm, [{ kind: 'map-save', mapId: 'coast', before, map: { ...before, name: 'Shore' } }])
    const shore = (await read(server, dm)).table.journal?.world?.maps[0]
    expect(shore).toMatchObject({ name: 'Shore', tabletop: { revision: 7 } })
  })
})
