/*
 * Tests the copies of campaigns that accounts keep on the server, through the server's own
 * operations and with a look into the database where answers don't show enough. The whole suite
 * runs once for each test database. Helpers sign up an account, send files before the copies that
 * name them, and play a room over two evenings. The tests then follow a copy from saving through
 * limits, download, deletion and restoring to the end of its account. A wrapped job runner lets
 * one test play on while a copy is being made.
 */
import { randomUUID } from 'node:crypto'
import { gzipSync } from 'node:zlib'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import type { SentPath } from '#contract/accounts/account-operations.ts'
import { createMapAssetBundle, type MapAssetBundle, mapMediaRef } from '#contract/maps/map-asset.ts'
import type { MapAssetRequest } from '#contract/rooms/room-inputs.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import type { CampaignBackup } from '#storage/backup/campaign-backup.ts'
import { parseCampaignBackup, readBackup } from '#storage/backup/parse-backup.ts'
import { readMapAssets } from '#storage/backup/read-map-assets.ts'
import { host, join, read, readWhole, send, signUp, type TestSeat } from '../../testing/play.ts'
import { runTestServer } from '../../testing/run-test-server.ts'
import { testDatabases } from '../../testing/test-server.ts'
import { deleteForgottenRooms } from '../../rooms/store/delete-forgotten-rooms.ts'
import { mediaOwner } from '../../rooms/store/space-of-account.ts'
import { deleteUnusedMapAsset } from '../../rooms/store/map-assets.ts'
import { deleteAccount } from '../administration.ts'

/** What happens between the work on a campaign and what follows from it. */
const meanwhile = vi.hoisted(() => ({ play: async (): Promise<unknown> => undefined }))
// Vitest lifts this call above the imports, so the factory may use only what exists by then; that
// is why `meanwhile` comes from `vi.hoisted`.
vi.mock('./run-job.ts', async (original) => {
  const { runJob } = await original<{ runJob: (...job: unknown[]) => Promise<unknown> }>()
  return {
    async runJob(...job: unknown[]) {
      // The real job runs to its end first. Its result is held back until `play` is through, so
      // the caller goes on with a result that the room may have outrun.
      const done = await runJob(...job)
      await meanwhile.play()
      return done
    },
  }
})

/** A file of five parts. */
function asset(letter: string): Promise<MapAssetBundle> {
  // The letter is the first byte, so files made with different letters have the same size but not
  // the same content.
  const file = new Blob([letter, new Uint8Array(800_000)], { type: 'image/png' })
  return createMapAssetBundle(file, { width: 40, height: 30, preview: 'data:image/webp;base64,AAAA' })
}

const picture = 'data:image/png;base64,iVBORw0KGgo='

/**
 * The map only refers to its file, through `media`; the bytes have to reach the server separately.
 * The small picture stands in the record itself.
 */
const mapWith = ({ manifest }: MapAssetBundle, id = 'coast'): MapRecord => ({
  id,
  name: 'Coast',
  image: picture,
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
  tabletop: tabletopSettingsSchema.parse({ media: mapMediaRef(manifest) }),
})

/**
 * Ids count up from `map-0`, so two files make two distinct maps in one world.
 */
const worldWith = (...files: MapAssetBundle[]) => ({
  world: { ...emptyWorld(), maps: files.map((file, index) => mapWith(file, `map-${index}`)) },
})

/**
 * The table's `realm` becomes the backup's `settings`, and its other lists lie at the top level.
 * `fields` is spread last, so a test can replace any part of a good backup.
 */
function backupOf(table = campaign(), fields: object = {}) {
  const { realm, ...lists } = table
  const library = { books: [], articles: [], lexicon: [] }
  return { kind: 'velto', version: 2, exportedAt: 1, ...library, ...lists, settings: realm, ...fields }
}

describe.each(testDatabases)('copies of campaigns on %s', (database) => {
  const running = runTestServer(database)

  const ask = async (token: string, operation: 'backup' | 'read-backup' | 'remove', body: unknown) =>
    running.server.ask(operation, { token, body })

  // Calls without other fields share the key `device:coast` and so count as copies of the same
  // campaign.
  const save = (token: string, fields: object = {}) =>
    ask(token, 'backup', { name: 'Coast', payload: backupOf(), campaignKey: 'device:coast', ...fields })

  // The newest comes first; the tests below take copies apart by position and depend on that
  // order.
  const copiesOf = async (token: string) => (await running.server.ask('library', { token })).answer.backups

  async function payloadOf(token: string, id: string) {
    const { answer } = await running.server.ask('read-backup', { token, body: { id } })
    return answer.payload as unknown as CampaignBackup
  }

  // `record` names an ended session of a room, for files that are asked for through that session
  // rather than from the account's own.
  const askMedia = async (token: string, request: MapAssetRequest, record?: object) =>
    running.server.ask('map-assets', { token, body: { request, record } })

  // Sends one file in the order the server expects: the manifest, the parts, then the word that it
  // is complete. `send` decides whether it goes to an account or a room.
  async function sendFile(
    { manifest, parts }: MapAssetBundle,
    send: (request: MapAssetRequest) => Promise<unknown>,
  ): Promise<unknown> {
    const { id: assetId } = manifest
    await send({ action: 'begin', manifest })
    // Five parts go in two requests: `slice(0, 4)` takes the first four, `slice(4, 8)` the one
    // that is left.
    for (const at of [0, 4]) await send({ action: 'parts', assetId, parts: parts.slice(at, at + 4) })
    return send({ action: 'complete', assetId })
  }

  const sendToRoom = (dm: TestSeat, file: MapAssetBundle) =>
    sendFile(file, (request) =>
      running.server.call('requestCloudMapAssets', { code: dm.code, token: dm.token, request }),
    )

  const manage = (token: string, body: object) => running.server.ask('campaign', { token, body })

  // The revision as the account's library shows it, or 0 when the room isn't listed there.
  const revisionOf = async (token: string, code: string) =>
    (await running.server.ask('library', { token })).answer.members.find((member) => member.code === code)
      ?.room_revision ?? 0

  // Confirms with the room's code and the revision of this moment, as a proper deletion must.
  // `fields` comes last, so a test can spoil one of these.
  const deleteRoom = async (token: string, { code }: TestSeat, fields: object = {}) =>
    manage(token, { action: 'delete', code, confirm: code, revision: await revisionOf(token, code), ...fields })

  /** A campaign of two evenings with maps, pictures, messages, dice, an encounter and two players. */
  async function playedRoom(token: string) {
    const { server } = running
    const [old, current] = await Promise.all([asset('A'), asset('B')])
    const dm = await host(server, campaign({ journal: worldWith(old, current) }), { token })
    for (const file of [old, current]) await sendToRoom(dm, file)
    const ana = await join(server, dm, 'ana')
    await send(server, ana, [{ kind: 'message', to: 'dm', purseId: 'ana', text: 'Hello' }])
    await send(server, dm, [{ kind: 'post', id: 'toll', purseId: 'ana', copper: -5, summary: 'Toll' }])
    // Ends the first evening: the toll moves into the ended session's snapshot. The fare is posted
    // after the room is live again, so it alone is in the current ledger.
    await server.call('closeCloudRoom', { ...dm, keepOnline: true })
    await server.call('setCloudRoomMode', { ...dm, live: true })
    await send(server, dm, [{ kind: 'post', id: 'fare', purseId: 'ana', copper: -7, summary: 'Fare' }])
    const roll = { requestKey: randomUUID(), revision: 0, kind: 'custom', formula: '1d20' } as const
    await server.call('rollCampaignCharacter', { ...ana, purseId: 'ana', ...roll })
    return { dm, ana, files: [old, current] }
  }

  test('are kept packed or not, read unchanged, and the fourth takes the place of the oldest alone', async () => {
    // With an embedded database, the server may write in its data folder alone.
    if (database === 'sqlite') vi.stubEnv('TMPDIR', '/nowhere')
    onTestFinished(() => void vi.unstubAllEnvs())
    const token = await signUp(running.server)
    const first = { name: 'First', payload: backupOf(), campaignKey: 'device:coast' }
    // This copy is sent gzipped by hand. Further down it must read back equal to the object it was
    // made from.
    const response = await running.server.app.request('/api/account/backup', {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-encoding': 'gzip' },
      body: gzipSync(JSON.stringify(first)),
    })
    expect([response.status, await response.json()]).toEqual([200, {}])
    await save(token, { name: 'Second' })
    await save(token, { name: 'Third' })
    await save(token, { campaignKey: 'device:other', name: 'Other' })
    // The skipped first entry is the copy with the other key, which was saved last.
    const [, third, second, oldest] = await copiesOf(token)
    expect(oldest).toMatchObject({ name: 'First', campaign_key: 'device:coast', shared_recovery: false })
    expect(await payloadOf(token, oldest?.id ?? '')).toEqual(first.payload)

    // Three copies of a campaign are the most. A fourth must name the one it replaces, and neither
    // silence nor a newer copy than the oldest will do.
    for (const replace of [undefined, second?.id, third?.id]) expect((await save(token, { replace })).status).toBe(409)
    // The oldest copy belongs to `device:coast`, so a save under another key can't push it out.
    expect((await save(token, { campaignKey: 'device:other', replace: oldest?.id })).status).toBe(409)
    // The five refused saves must not have added or removed anything.
    expect((await copiesOf(token)).map(({ name }) => name)).toEqual(['Other', 'Third', 'Second', 'First'])
    expect((await save(token, { name: 'Fourth', replace: oldest?.id })).status).toBe(200)
    expect((await copiesOf(token)).map(({ name }) => name)).toEqual(['Fourth', 'Other', 'Third', 'Second'])
  })

  test('are refused whole when they hold what must not leave a device, or what nobody could restore', async () => {
    const token = await signUp(running.server)
    const file = await asset('A')
    // An ended session holds its campaign as a string of JSON, so a file named in there is found
    // only by reading the snapshot, too.
    const session = { id: 'one', name: 'One', at: 1, snapshot: JSON.stringify(campaign({ journal: worldWith(file) })) }
    const ended = campaign({ journal: { reports: [session] } })
    const book = { id: 'book', title: 'Book', fileName: 'book.pdf', pageCount: 1, articleCount: 0, importedAt: 1 }
    // Each case spoils one thing in a request that would otherwise pass. `purses: undefined` works
    // because JSON leaves out such a field.
    const refused: [string, object][] = [
      ['not a backup', { payload: { ...backupOf(), kind: 'other' } }],
      ['without purses', { payload: { ...backupOf(), purses: undefined } }],
      ['a book', { payload: backupOf(undefined, { books: [book] }) }],
      ['words of a PDF', { payload: backupOf(undefined, { catalog: [{ id: 'x', origin: 'pdf' }] }) }],
      ['files of maps', { payload: backupOf(undefined, { mapAssets: [file] }) }],
      ['a map whose file is missing', { payload: backupOf(campaign({ journal: worldWith(file) })) }],
      ['an ended session whose file is missing', { payload: backupOf(ended) }],
      ['a bad key', { campaignKey: 'elsewhere:coast' }],
    ]
    // Compares the name of the case along with the status, so that a failure tells which one got
    // through.
    for (const [what, fields] of refused) expect([what, (await save(token, fields)).status]).toEqual([what, 400])
    // Only the first 90 bytes of the packed body are sent, so it breaks off in the middle of
    // unpacking.
    const damaged = await running.server.app.request('/api/account/backup', {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-encoding': 'gzip' },
      body: gzipSync(JSON.stringify({ name: 'Half', payload: backupOf(), campaignKey: 'device:x' })).subarray(0, 90),
    })
    expect(damaged.status).toBe(400)
    expect(await copiesOf(token)).toEqual([])
    // Rows that were begun but not finished don't show in the library, so the table itself is
    // asked, for all accounts.
    const halves = running.db.selectFrom('accountCopy').select('id').where('complete', '=', 0)
    expect(await halves.execute()).toEqual([])

    // The same ended session was refused above. With its file in the account it passes, which
    // shows that the missing file was the reason.
    await sendFile(file, (request) => askMedia(token, request))
    expect((await save(token, { payload: backupOf(ended) })).status).toBe(200)
  })

  test('keep the files of their maps, which go a day after the last copy that names them', async () => {
    const token = await signUp(running.server)
    const file = await asset('A')
    const { id: assetId } = file.manifest
    await sendFile(file, (request) => askMedia(token, request))
    const payload = backupOf(campaign({ journal: worldWith(file) }))
    await save(token, { payload })
    // A second copy names the same file, so removing one of them must not let the file go.
    await save(token, { payload })
    const keptUntil = async () =>
      (await running.db.selectFrom('mapAsset').select('keptUntil').where('id', '=', assetId).executeTakeFirst())
        ?.keptUntil
    const [second, first] = await copiesOf(token)
    await ask(token, 'remove', { kind: 'backup', id: first?.id })
    // Zero means that a copy still holds the file; any larger number is the time until which it
    // stays without one.
    expect(await keptUntil()).toBe(0)
    await ask(token, 'remove', { kind: 'backup', id: second?.id })
    // The server gives 24 hours from the removal. Asking for more than 23 leaves room for the time
    // the test itself takes.
    expect(await keptUntil()).toBeGreaterThan(Date.now() + 23 * 60 * 60_000)
    // Parts count from 0, so of the four asked for from place 4 only the fifth exists, and the
    // answer holds just that one.
    const question = { action: 'read', mapId: 'archive', assetId, from: 4, count: 4 } as const
    expect((await askMedia(token, question)).answer).toEqual({ parts: file.parts.slice(4) })
    // Puts the end of the wait far into the past. It can't be 0, as that would mark the file as
    // held by a copy.
    await running.db.updateTable('mapAsset').set({ keptUntil: 1 }).where('id', '=', assetId).execute()
    // Repeats the cleanup until it reports nothing more to do.
    while (await deleteUnusedMapAsset(running.db));
    expect((await askMedia(token, question)).answer).toEqual({ parts: [] })
  })

  test('fill an account up to its limit and are refused beyond it, but for what a deleted campaign leaves', async () => {
    const token = await signUp(running.server)
    const { dm } = await playedRoom(token)
    for (const name of ['a', 'b', 'c', 'd', 'e']) await save(token, { name, campaignKey: `device:${name}` })
    const copies = await copiesOf(token)
    const ids = copies.map(({ id }) => id)
    // Writes large sizes into the rows instead of storing that much: five times 1,800,000,000
    // bytes make 9 GB.
    await running.db.updateTable('accountCopy').set({ bytes: 1_800_000_000 }).where('id', 'in', ids).execute()
    const { status, answer } = await save(token, { name: 'More' })
    expect([status, answer]).toEqual([400, { error: expect.stringContaining('Delete one in My account') }])
    expect(await copiesOf(token)).toEqual(copies)
    // The account is just as full as when the save was refused, yet the deletion goes through and
    // its copy becomes the sixth. Otherwise a full account couldn't delete a campaign without
    // losing it.
    expect((await deleteRoom(token, dm)).answer).toEqual({})
    expect(await copiesOf(token)).toHaveLength(6)
  })

  test('an online campaign downloads as a backup that any device takes, with its maps and ended sessions', async () => {
    const token = await signUp(running.server)
    const { dm, files } = await playedRoom(token)
    const { answer } = await manage(token, { action: 'export', code: dm.code })
    const backup = await readBackup(answer.payload)
    const { table, file } = backup
    // The current evening has only the fare; the toll is looked for in the ended session's
    // snapshot below.
    expect(table.ledger.map(({ id }) => id)).toEqual(['fare'])
    expect(table.journal.world?.maps.map(({ image }) => image)).toEqual([picture, picture])
    const [session] = table.journal.reports ?? []
    expect(session?.snapshot).toContain('"toll"')
    expect(session?.snapshot).toContain(picture)
    expect((await readMapAssets(backup)).map(({ manifest }) => manifest.id)).toEqual(
      files.map(({ manifest }) => manifest.id),
    )
    // A download leaves out the dice log and encounters, which the copy made by a deletion does
    // carry.
    expect(file.campaignRecovery).toBeUndefined()
  })

  test('a deleted campaign is gone for all, and comes back as a room with the DM alone', async () => {
    const { server, db } = running
    const token = await signUp(server)
    const { dm, ana } = await playedRoom(token)
    await server.ask('encounters/create', { token, body: { code: dm.code } })
    await manage(token, { action: 'rename', code: dm.code, name: 'Tuesdays' })
    // Read before the deletion, as the measure for what the restored room must hold.
    const whole = await readWhole(server, dm)

    // The code has to be typed exactly. The next two attempts fail on an outdated revision and on
    // a copy to replace that doesn't exist.
    expect((await deleteRoom(token, dm, { confirm: dm.code.toLowerCase() })).status).toBe(400)
    expect((await deleteRoom(token, dm, { revision: 1 })).status).toBe(409)
    expect((await deleteRoom(token, dm, { replace: randomUUID() })).status).toBe(409)
    // After three refusals there is no copy, and the player's room is still open for play.
    expect([await copiesOf(token), (await read(server, ana)).viewOnly]).toEqual([[], false])

    expect((await deleteRoom(token, dm)).answer).toEqual({})
    for (const seat of [dm, ana]) await expect(read(server, seat)).rejects.toThrow('This room is closed.')
    const again = await deleteRoom(token, dm)
    expect([again.status, again.answer]).toEqual([400, { error: expect.stringContaining('deleted already') }])
    // Clears away what deleted rooms leave behind before anything is restored, so the restored
    // room can't lean on those remains.
    const clean = deleteForgottenRooms(db)
    while (await clean());

    const [copy] = await copiesOf(token)
    expect(copy).toMatchObject({ name: 'Tuesdays', campaign_key: `room:${dm.code}`, shared_recovery: true })
    const payload = await payloadOf(token, copy?.id ?? '')
    expect(await parseCampaignBackup(payload)).toMatchObject({
      campaignName: 'Tuesdays',
      campaignRecovery: { rolls: [{ characterId: 'ana' }] },
    })
    // The payload only names its files. They stay in the account's storage, unlike in a download,
    // which brings them along.
    expect(payload.mapAssets).toBeUndefined()

    const restore = (requestKey: string) => server.ask('restore-backup', { token, body: { id: copy?.id, requestKey } })
    const requestKey = randomUUID()
    const { answer: seat } = await restore(requestKey)
    // Asking again with the same `requestKey` gives the same seat, so a repeated request doesn't
    // make a second room.
    expect((await restore(requestKey)).answer).toEqual(seat)
    expect(seat.name).toBe('Tuesdays')
    // `seat` is spread last, so the new room's code and token replace those of the deleted one.
    const room = await read(server, { ...dm, ...seat })
    expect([room.seats.map(({ role }) => role), seat.code === dm.code]).toEqual([['dm'], false])
    expect(room).toMatchObject({ viewOnly: true, live: true })
    const restored = await readWhole(server, seat)
    // Takes out what may differ after restoring: the seats, since the players' are gone, and the
    // maps' `image`. The rest must be equal.
    const withoutSeats = ({ journal, ...lists }: typeof whole) => ({
      ...lists,
      journal: {
        ...journal,
        reports: journal.reports?.map(({ seatIds: _, ...report }) => report),
        lastTalk: journal.lastTalk?.notes.map(({ seatId: _, ...note }) => note),
        world: { ...journal.world, maps: journal.world?.maps.map(({ image: __, ...map }) => map) },
      },
    })
    expect(withoutSeats(restored)).toEqual(withoutSeats(whole))
    const missing = await server.call('requestCloudMapAssets', { ...seat, request: { action: 'missing' } })
    expect(missing).toEqual({ missing: [] })
    const log = await server.call('rollCampaignCharacter', { ...seat, log: true })
    expect(log).toMatchObject({ rolls: [{ characterId: 'ana', formula: '1d20' }] })
    const { encounters } = (await server.ask('encounters', { token })).answer
    // One code in the list shows two things: the encounter moved to the new room, and the repeated
    // restore made no further one.
    expect(encounters.map(({ code }) => code)).toEqual([seat.code])
  })

  test('what is played while the copy is written refuses the deletion, and the next copy has it', async () => {
    const { server } = running
    const token = await signUp(server)
    const dm = await host(server, campaign(), { token })
    const roll = () =>
      server.call('rollCampaignCharacter', {
        ...dm,
        requestKey: randomUUID(),
        purseId: 'ana',
        revision: 0,
        kind: 'custom',
        formula: '1d20',
      })
    await roll()
    const encounter = async (path: 'create' | 'start' | 'roll', body: object) =>
      (await server.ask(`encounters/${path}`, { token, body })).answer as { id: string }
    const { id } = await encounter('create', { code: dm.code })
    // Dice and encounters, each changed between the writing of the copy and the deletion that
    // relies on it. A deletion that went ahead would lose them, as the copy doesn't have them.
    const played: [string, () => Promise<unknown>][] = [
      ['a roll', roll],
      ['a new encounter', () => encounter('create', { code: dm.code })],
      [
        'a roll in an encounter',
        () => encounter('roll', { id, requestKey: randomUUID(), revision: 0, formula: '1d20' }),
      ],
      ['an encounter that begins', () => encounter('start', { id, revision: 0 })],
    ]
    const nothing = meanwhile.play
    for (const [what, play] of played) {
      // The wrapped job runner calls this after the copy's job and before its caller goes on to
      // delete the room.
      meanwhile.play = play
      expect([what, (await deleteRoom(token, dm)).status]).toEqual([what, 409])
    }
    // `meanwhile` is shared by the whole module, so without this the last action would run again
    // in the deletions that follow.
    meanwhile.play = nothing
    expect(await copiesOf(token)).toEqual([])

    expect((await deleteRoom(token, dm)).status).toBe(200)
    const [copy] = await copiesOf(token)
    // Nobody gave it a name.
    expect(copy?.name).toBe(`Shared campaign · ${dm.code}`)
    const { campaignRecovery } = await payloadOf(token, copy?.id ?? '')
    // Two rolls: the one before the loop and the one played during the first refused deletion.
    // `arrayContaining` leaves room for the second encounter that the loop created.
    expect(campaignRecovery).toMatchObject({
      rolls: [expect.anything(), expect.anything()],
      encounters: expect.arrayContaining([
        expect.objectContaining({ id, status: 'active', rolls: [expect.anything()] }),
      ]),
    })
  })

  test('nobody reads, changes or deletes what belongs to another account', async () => {
    const { server } = running
    const [owner, stranger] = [await signUp(server, 'Olga'), await signUp(server, 'Eve')]
    const file = await asset('A')
    await sendFile(file, (request) => askMedia(owner, request))
    await save(owner, { payload: backupOf(campaign({ journal: worldWith(file) })) })
    const deleted = await host(server, campaign(), { token: owner })
    await deleteRoom(owner, deleted)
    const { dm } = await playedRoom(owner)
    const copies = await copiesOf(owner)
    // The room was deleted after the save, so its copy is the newer one and comes first.
    const [recovery, own] = copies
    const { reports = [] } = (await read(server, dm)).table.journal ?? {}
    const assetId = file.manifest.id
    const archived = { action: 'manifest', mapId: 'archive', assetId }
    const id = { theirs: own?.id ?? '', recovery: recovery?.id ?? '', none: randomUUID() }
    const revision = await revisionOf(owner, dm.code)
    // Carries the owner's current revision, so that a refusal can't come from an outdated one.
    const deletion = (code: string) => ({ action: 'delete', code, confirm: code, revision })
    const backup = { name: 'Eve', payload: backupOf(), campaignKey: 'device:coast' }
    const [report] = reports
    // Each case pairs a request for something of the owner's with the same request for something
    // that doesn't exist.
    const cases: [SentPath, object, object][] = [
      ['read-backup', { id: id.theirs }, { id: id.none }],
      ['remove', { kind: 'backup', id: id.theirs }, { kind: 'backup', id: id.none }],
      ['restore-backup', { id: id.recovery, requestKey: randomUUID() }, { id: id.none, requestKey: randomUUID() }],
      ['backup', { ...backup, replace: id.theirs }, { ...backup, replace: id.none }],
      ['campaign', { action: 'export', code: dm.code }, { action: 'export', code: 'NOSUCH' }],
      ['campaign', deletion(dm.code), deletion('NOSUCH')],
      ['campaign', deletion(deleted.code), deletion('NOSUCH')],
      ['map-assets', { request: archived }, { request: { ...archived, assetId: id.none } }],
      [
        'map-assets',
        { request: archived, record: { code: dm.code, id: report?.id } },
        { request: archived, record: { code: 'NOSUCH', id: 'none' } },
      ],
    ]
    for (const [operation, theirs, none] of cases) {
      const hear = (body: object) => server.ask(operation, { token: stranger, body })
      // Both answers must be equal in full, status and words alike. Any difference would tell a
      // stranger that the id or code exists.
      expect([operation, await hear(theirs)]).toEqual([operation, await hear(none)])
    }
    // Equal answers alone don't prove that nothing happened, so the owner's copies and the room's
    // revision are compared with those from before.
    expect(await copiesOf(owner)).toEqual(copies)
    expect((await read(server, dm)).revision).toBe(revision)
    // Knowing a hash opens nothing, and an id of another account is free for one's own file.
    expect((await askMedia(stranger, { action: 'begin', manifest: file.manifest })).answer).toEqual({})
  })

  test('the maps of an ended session are for those who sat at its table, also after they left', async () => {
    const { server } = running
    const [player, later] = [await signUp(server, 'Pia'), await signUp(server, 'Lea')]
    const shown = await asset('A')
    const table = campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })], journal: worldWith(shown) })
    const dm = await host(server, table)
    await sendToRoom(dm, shown)
    const pia = await join(server, dm, 'ana', {}, player)
    await send(server, dm, [{ kind: 'post', id: 'toll', purseId: 'ana', copper: -5, summary: 'Toll' }])
    await server.call('closeCloudRoom', { ...dm, keepOnline: true })
    const { table: view } = await read(server, dm)
    await server.call('setCloudRoomMode', { ...dm, live: true })
    // Going live again starts another session, so the seat for the second evening needs its id.
    // Lea joins with it and never sat at the first evening's table.
    const again = { ...dm, sessionId: (await read(server, dm)).sessionId ?? '' }
    await join(server, again, 'ben', {}, later)
    // Pia leaves before she asks, so what lets her in is having been there, not a seat she still
    // holds.
    await server.call('actOnCloudSeat', { ...pia, action: 'leave', seatId: pia.seatId })

    const record = { code: dm.code, id: view.journal?.reports?.[0]?.id }
    const question = { action: 'manifest', mapId: 'archive', assetId: shown.manifest.id } as const
    expect((await askMedia(player, question, record)).answer).toEqual({ manifest: shown.manifest })
    // Within a record she may read, an unknown file gives an empty answer; a record that isn't
    // hers gives an error.
    expect((await askMedia(player, { ...question, assetId: 'other' }, record)).answer).toEqual({})
    const hidden = { status: 400, answer: { error: expect.stringContaining('not in your records') } }
    expect(await askMedia(later, question, record)).toMatchObject(hidden)
    // Pia needs a seat again to be banned from it. The ban then closes the ended session to her as
    // well, which leaving did not.
    const { seatId } = await join(server, again, 'ana', {}, player)
    await server.call('actOnCloudSeat', { ...dm, action: 'ban', seatId })
    expect(await askMedia(player, question, record)).toMatchObject(hidden)
  })

  test('go with their account', async () => {
    const { server, db } = running
    const token = await signUp(server, 'Gone')
    const { id, email } = (await server.ask('library', { token })).answer.user
    const file = await asset('A')
    await sendFile(file, (request) => askMedia(token, request))
    await save(token, { payload: backupOf(campaign({ journal: worldWith(file) })) })
    await deleteAccount(db, email)
    // The parts of files are stored under a code made from the account's id, not under a `userId`,
    // so they are looked up differently from the two tables of copies.
    const left = await Promise.all([
      db.selectFrom('accountCopy').select('id').where('userId', '=', id).execute(),
      db.selectFrom('accountCopyMedia').select('copyId').where('userId', '=', id).execute(),
      db.selectFrom('mapAssetPart').select('place').where('code', '=', mediaOwner(id)).execute(),
    ])
    expect(left).toEqual([[], [], []])
  })
})
