import { readdirSync, readFileSync } from 'node:fs'
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { SentPath, SentTo } from '#contract/accounts/account-operations.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import type { DeviceEncounter } from '#model/records/encounters/kept-encounter.ts'
import { encounterIdIn } from '#contract/encounters/encounter-id.ts'
import { newLootRow } from '#model/records/encounters/encounter-loot.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { characterSheetView, sheetToTakeAlong } from '#model/rules/characters/character-sheet-view.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { resourceLibraryFingerprint } from '#model/records/library/resource-library.ts'
import { parseResourcePack } from '#model/rules/resource-packs/parse-resource-pack.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { playedCampaign } from '#model/testing/random/played-campaign.ts'
import { openWindow } from '#rooms/testing/open-window.ts'
import { signUp } from '../../server/testing/play.ts'
import { startTestServer, type TestServer } from '../../server/testing/test-server.ts'
import { parseCampaignBackup } from '#storage/backup/parse-backup.ts'

/* Whatever people can take out of the application comes back whole: taken out again, it is the same. */

const saved = vi.hoisted(() => [] as string[])
vi.mock('#platform/save-file.ts', () => {
  const save = async (_name: string, content: unknown) =>
    saved.push(content instanceof Blob ? await content.text() : JSON.stringify(content)) > 0
  return { saveTextFile: save, downloadJson: save }
})
vi.mock('#platform/navigation-resume.ts', () => ({ reloadHomeWithResume: () => undefined }))
// There are no workers here: the page does the same.
vi.mock('#account/copies/ask-copy.ts', async () => {
  const { copyTasks } = await import('#account/copies/copy-tasks.ts')
  return { askCopy: async (name: keyof typeof copyTasks, given: never) => copyTasks[name](given) }
})

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const loadParts = async () => ({
  ...(await import('#rooms/testing/window-parts.ts')),
  ...(await import('#ledger/backups/backup-actions.ts')),
  ...(await import('#ledger/backups/download-campaign.ts')),
  ...(await import('#ledger/backups/restore-file.ts')),
  ...(await import('#ledger/encounters/create-encounter.ts')),
  ...(await import('#ledger/encounters/encounter-request.ts')),
  ...(await import('#ledger/snapshot.ts')),
  ...(await import('#ledger/run.ts')),
  ...(await import('#ledger/sheets/sheet-router.ts')),
  ...(await import('#storage/backup/device-backups.ts')),
  ...(await import('#storage/state/active-campaign.ts')),
  ...(await import('#account/copies/ask-copy.ts')),
  ...(await import('#account/copies/transfers.ts')),
  ...(await import('#account/campaigns/online-campaigns.ts')),
  ...(await import('#encounters/workspace/encounter-file.ts')),
  ...(await import('#party/sheet/import/merge-imported-sheet.ts')),
  ...(await import('#party/sheet/import/read-character-sheet-file.ts')),
  ...(await import('#party/sheet/import/review-sheet-file.ts')),
})

type Parts = Awaited<ReturnType<typeof loadParts>>

interface Device {
  token: string
  run: <Result>(act: (parts: Parts) => Result) => Result
}

async function openDevice(token: string): Promise<Device> {
  const window = await openWindow(server.app, token)
  const parts = await window.run(loadParts)
  const device: Device = { token, run: (act) => window.run(() => act(parts)) }
  const { user } = await device.run(({ accountRequest }) => accountRequest('library'))
  device.run(({ keepVerifiedAccount }) => keepVerifiedAccount(user.id))
  return device
}

const ask = async <Path extends SentPath>({ token }: Device, path: Path, body: SentTo<Path>) => {
  const { status, answer } = await server.ask(path, { token, body })
  if (status !== 200) throw new Error(JSON.stringify(answer))
  return answer
}

/** From another device, which has to know the room's last change: it may still be on its way. */
async function deleteRoom(from: Device): Promise<void> {
  const { token } = from
  const { code } = openRoom(from)
  await expect
    .poll(async () => {
      const { members } = (await server.ask('library', { token })).answer
      const revision = members.find((member) => member.code === code)?.room_revision ?? 0
      return (await server.ask('campaign', { token, body: { action: 'delete', code, confirm: code, revision } })).answer
    })
    .not.toHaveProperty('error')
}
const written = async (save: Promise<unknown>) => {
  await save
  return saved.at(-1) ?? ''
}
const newestCopy = async ({ token }: Device) => {
  const [copy] = (await server.ask('library', { token })).answer.backups
  return copy ?? { id: '', name: '' }
}
const payloadOf = async (from: Device) =>
  JSON.stringify((await ask(from, 'read-backup', { id: (await newestCopy(from)).id })).payload)

/** Something to take along: how it goes out, and how it comes in again. */
interface Way {
  out: (from: Device) => Promise<string>
  in: ((to: Device, file: string) => Promise<unknown>)[]
}

const download = (from: Device) => written(from.run(({ downloadCampaign }) => downloadCampaign()))
const restore = (to: Device, file: string) => to.run(({ restoreFile }) => restoreFile(new Blob([file])))
const restoreAsNew = async (to: Device) => {
  const { id } = await newestCopy(to)
  await to.run(({ restoreBackupAsNew }) => restoreBackupAsNew(id, 'Again'))
}
/** A character and its file: the one of whom all is known, unless told. With it comes what there is in the campaign. */
const sheetOf = ({ run }: Device, purseId = 'ana') =>
  run(async ({ readCampaign, publishTable }) => {
    const table = await readCampaign()
    publishTable(table)
    const own = table.purses.find(({ id }) => id === purseId) ?? purse()
    const sheet = characterSheetView(own, table.holdings, undefined)
    return { sheet, file: sheetToTakeAlong(sheet, table.holdings), holdings: table.holdings }
  })
/** What is the same for whoever carries it: each has ids of their own, which tell the order. */
const withoutIds = ({ equipment, ...sheet }: CharacterSheet) => ({
  ...sheet,
  equipment: equipment.map(({ id: _, ...line }) => canonicalJson(line)).toSorted(),
})
const openRoom = ({ run }: Device) => run(({ getRoomState }) => getRoomState())

/** By the file that writes them, and in the order of its calls. What is deleted at the end comes last. */
const copiesOfCampaigns: Record<string, Way[]> = {
  'src/ledger/backups/download-campaign.ts': [{ out: download, in: [restore] }],
  'src/ledger/backups/backup-actions.ts': [
    {
      out: ({ run }) => written(run(({ saveBackup }) => saveBackup({ kind: 'save', name: 'One', download: true }))),
      in: [
        ({ run }, file) =>
          run(async ({ reviewBackup, listDeviceBackups }) => {
            await (await reviewBackup({ kind: 'import', name: 'One', value: JSON.parse(file) })).commit()
            const [save] = await listDeviceBackups()
            if (save) await (await reviewBackup({ kind: 'load', save })).commit()
          }),
      ],
    },
    {
      out: ({ run }) =>
        written(
          run(async ({ listDeviceBackups, exportBackup }) => {
            const [save] = await listDeviceBackups()
            if (save) await exportBackup({ kind: 'export', save })
          }),
        ),
      in: [restore],
    },
  ],
  'src/account/restricted-campaigns.tsx': [
    {
      out: ({ run }) =>
        run(async ({ askCopy, getActiveCampaign }) => {
          const file = await askCopy('exportFile', { database: getActiveCampaign().db, campaignName: undefined })
          return file.text()
        }),
      in: [restore],
    },
  ],
  'src/account/campaigns/online-campaigns.ts': [
    {
      out: async (from) =>
        JSON.stringify((await ask(from, 'campaign', { action: 'export', code: openRoom(from).code })).payload),
      in: [restore],
    },
  ],
  'server/accounts/copies/save-copy.ts': [
    {
      out: async (from) => {
        await from.run(({ saveCloudBackup }) => saveCloudBackup())
        return payloadOf(from)
      },
      in: [restoreAsNew],
    },
  ],
  'src/account/copies/transfers.ts': [
    {
      out: async (from) => {
        const copy = await newestCopy(from)
        return written(from.run(({ downloadCloudBackup }) => downloadCloudBackup(copy)))
      },
      in: [restore],
    },
  ],
  'server/accounts/copies/pack-room.ts': [
    {
      out: async (from) => {
        await deleteRoom(from)
        return payloadOf(from)
      },
      in: [
        restoreAsNew,
        async (to) => {
          const { id } = await newestCopy(to)
          await to.run(({ restoreSharedRecords }) => restoreSharedRecords(id))
          // The page loads anew, and goes there.
          await to.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
        },
      ],
    },
  ],
}

/** What a copy holds, whoever made it when: encounters have other ids in each place. */
async function contentsOf(text: string) {
  const file = await parseCampaignBackup(JSON.parse(text))
  const {
    localEncounters = [],
    purses,
    holdings,
    shops,
    stock,
    ledger,
    listings,
    loans,
    sheets,
    notes,
    handouts,
  } = file
  const lists = { purses, holdings, shops, stock, ledger, listings, loans, sheets, notes, handouts }
  const encounters = (localEncounters as DeviceEncounter[]).toSorted((a, b) => (a.body.name < b.body.name ? -1 : 1))
  const names = new Map(encounters.map(({ id, body }) => [id, body.name]))
  return JSON.parse(
    JSON.stringify({ ...lists, settings: file.settings, ...file.journal, encounters }),
    (name, value: unknown) =>
      typeof value !== 'string' ? value : name === 'snapshot' ? JSON.parse(value) : (names.get(value) ?? value),
  ) as Record<string, unknown>
}

/** Records that go out by themselves, from a campaign at home. */
const copiesOfRecords: Record<string, Way[]> = {
  'src/party/sheet/download-character.ts': [
    {
      out: async (from) => JSON.stringify((await sheetOf(from)).file),
      in: [
        async (to, text) => {
          const purseId = await to.run(async ({ readCharacterSheetFile, runEdit }) => {
            const read = await readCharacterSheetFile(new File([text], 'ana.json'))
            return runEdit(({ addCampaignCharacter }) => addCampaignCharacter('sheet' in read ? read.sheet : undefined))
          })
          // Its name is taken there.
          const { file } = await sheetOf(to, purseId)
          expect(withoutIds(file)).toEqual(withoutIds({ ...JSON.parse(text), name: 'Ana 2' }))
        },
        async (to, text) => {
          const { holdings } = await sheetOf(to)
          await to.run(({ changeCampaign }) =>
            changeCampaign((table) => ({
              ...table,
              purses: table.purses.map((own) => ({ ...own, name: 'Somebody' })),
            })),
          )
          const { sheet: before } = await sheetOf(to)
          await to.run(async ({ reviewSheetFile, mergeImportedSheet, SheetRouter }) => {
            const { sheet: imported, supplied } = await reviewSheetFile(new File([text], 'ana.json'))
            const sheet = { ...before, ...mergeImportedSheet(before, imported, supplied, () => true) }
            await SheetRouter('sheets/save', { id: 'party:ana', before, sheet })
          })
          // With all that no sheet tells of them.
          expect((await sheetOf(to)).holdings).toEqual(holdings)
        },
      ],
    },
  ],
  'src/encounters/workspace/encounter-editor.tsx': [
    {
      out: ({ run }) =>
        run(async ({ encounterRequest }) => {
          const { encounters } = await encounterRequest('encounters', { code: 'device' })
          const { body } = await encounterRequest('encounters/detail', { id: encounters[0]?.id ?? '' })
          return JSON.stringify({ body })
        }),
      in: [
        ({ run }, text) =>
          run(({ encounterFromFile, createEncounter }) =>
            createEncounter('device', encounterFromFile(JSON.parse(text))),
          ),
      ],
    },
  ],
  'src/library/packs/resource-packs-panel.tsx': [
    {
      out: ({ run }) =>
        run(async ({ readCampaign }) => JSON.stringify((await readCampaign()).journal.resourceLibrary?.packs.at(-1))),
      in: [
        async ({ run }, text) => {
          await run(({ changeCampaign }) =>
            changeCampaign(({ journal: { resourceLibrary: _, ...journal }, ...table }) => ({ ...table, journal })),
          )
          const pack = parseResourcePack(text)
          const before = resourceLibraryFingerprint(undefined)
          await run(({ sendCommand }) => sendCommand({ kind: 'resource-pack-import', before, pack }))
        },
      ],
    },
  ],
}

const read = 'is for people to read'
const forSupport = 'is for whoever looks into a fault'
const unsent = 'is what a room never took: its DM decides what still counts'
/** What nothing brings in again. */
const onlyOut: Record<string, string[]> = {
  'src/account/campaigns/library-campaign.tsx': [unsent],
  'src/account/recovery-key-panel.tsx': ['is typed in by somebody who lost a password'],
  'src/account/recovery/recovery-panel.tsx': [unsent],
  'src/account/reports/archived-reports-panel.tsx': [read],
  'src/encounters/records/campaign-records.tsx': [read],
  'src/ledger/actions/player-files.ts': ['is taken by the DM once: what a player did alone'],
  'src/ledger/archives/download-ledger-csv.ts': [read],
  'src/market/shop-sheet/download-shop-sheet.ts': [read],
  'src/monitor/journal/use-journal.ts': [forSupport],
  'src/platform/diagnostics.ts': [forSupport],
  'src/rooms/chat/chat-outbox.ts': [unsent],
  'src/rooms/client/pending-actions.ts': [unsent],
  'src/rooms/client/recoveries.ts': [unsent],
  'src/share/chat/export-chat.ts': [unsent],
  'src/shell/history/session-report-reader.tsx': [read],
}

test('whatever writes a file for people has its row here', () => {
  const paths = ['src', 'server'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((path) => `${folder}/${path}`),
  )
  const found = paths
    .filter((path) => /\.tsx?$/.test(path) && !/\.test\.|save-file/.test(path))
    .flatMap((path) => {
      const calls = readFileSync(path, 'utf8').match(
        /(?<!function )\b(?:saveTextFile|saveBinaryFile|downloadJson|writeCopy)\(/g,
      )
      return calls ? [[path, calls.length]] : []
    })
  const rows = Object.entries({ ...copiesOfCampaigns, ...copiesOfRecords, ...onlyOut })
  expect(Object.fromEntries(rows.map(([path, ways]) => [path, ways.length]))).toEqual(Object.fromEntries(found))
})

const charges = { current: 1, max: 3, whenEmpty: 'keep' } as const
const image = 'data:image/webp;base64,AAAA'
const evening = { id: 'first', name: 'First evening', at: 1, snapshot: JSON.stringify(campaign()) }
const ambush = { ...newEncounter(), name: 'Ambush' }

/** A campaign after many evenings, with pictures and an ended session. */
function livedIn(): CampaignTable {
  const { purses, journal, ...table } = playedCampaign()
  const world = journal.world && { ...journal.world, maps: journal.world.maps.map((map) => ({ ...map, image })) }
  return {
    ...table,
    purses: purses.map((own) => (own.kind === 'character' ? { ...own, portrait: image } : own)),
    journal: { ...journal, ...(world && { world }), reports: [evening] },
  }
}

/** Goes out and comes in again, where nothing was lost the first time. */
test.each(Object.entries(copiesOfRecords).flatMap(([path, ways]) => ways.map((way) => [path, way] as const)))(
  'taken out and brought in again, it is the same: %s',
  async (_, way) => {
    const device = await openDevice(await signUp(server))
    const relic = { id: 'relic', purseId: 'ana', name: 'Ring of Doom', kind: 'item', quantity: 1, notes: '' } as const
    const covered = {
      unitCopper: 500_000,
      unidentified: { name: 'Old ring', requiresAttunement: 'by a mage' },
      requiresAttunement: 'by a wizard',
      uses: charges,
      attuned: true,
      image,
    } as const
    await device.run(async ({ changeCampaign, encounterRequest }) => {
      await changeCampaign(() => {
        const table = livedIn()
        const others = table.holdings.filter(({ id }) => id !== 'relic')
        return { ...table, holdings: inIdOrder({ ...table, holdings: [...others, { ...relic, ...covered }] }).holdings }
      })
      await encounterRequest('encounters/create', { code: 'device', encounter: ambush })
    })
    const first = await way.out(device)
    for (const bringIn of way.in) {
      await bringIn(device, first)
      expect(JSON.parse(await way.out(device))).toEqual(JSON.parse(first))
    }
  },
)

/** A DM in a room with an encounter that was prepared at home, and played there until its loot was handed out. */
async function playInRoom(): Promise<Device> {
  const dm = await openDevice(await signUp(server))
  await dm.run(async ({ changeCampaign, encounterRequest, setRoomMode }) => {
    await changeCampaign(() => livedIn())
    await encounterRequest('encounters/create', { code: 'device', id: 'ambush', encounter: ambush })
    await setRoomMode('live')
  })
  const wand = { ...newLootRow('wand'), name: 'Wand of Doom', purseId: 'ana', unidentified: { name: 'Stick' } }
  const loot = [
    { ...wand, uses: charges },
    { ...newLootRow('gem'), pool: true },
  ]
  const { code } = openRoom(dm)
  const id = await encounterIdIn(code, 'ambush')
  await ask(dm, 'encounters/save', { id, revision: 0, encounter: { ...ambush, loot } })
  await ask(dm, 'encounters/roll', { id, revision: 1, requestKey: randomUUID() })
  await ask(dm, 'encounters/conclude', { id, revision: 1 })
  await dm.run(({ encounterRequest }) => encounterRequest('encounters/award', { id, revision: 2 }))
  return dm
}
const played = { status: 'awarded', rolls: [{ seq: 1 }], award: { receiptId: expect.any(String) } }

test('each copy of a shared campaign has all of it, and brings it back', async () => {
  const dm = await playInRoom()
  const fight = await ask(dm, 'encounters/create', {
    code: openRoom(dm).code,
    encounter: { ...ambush, name: 'Fight' },
  })
  await ask(dm, 'encounters/start', { id: fight.id, revision: 0 })

  const first = await contentsOf(await download(dm))
  expect(first['encounters']).toMatchObject([
    { id: 'Ambush', ...played },
    { id: 'Fight', status: 'active' },
  ])
  const faults: unknown[] = []
  const compare = async (what: string, text: string) => {
    const now = await contentsOf(text)
    for (const name of Object.keys({ ...first, ...now }))
      if (canonicalJson(now[name]) !== canonicalJson(first[name])) faults.push([what, name, now[name], first[name]])
  }
  for (const [file, ways] of Object.entries(copiesOfCampaigns))
    for (const way of ways) {
      const text = await way.out(dm)
      await compare(`${file} out`, text)
      for (const bringIn of way.in) {
        const other = await openDevice(dm.token)
        await bringIn(other, text)
        await compare(`${file} again`, await download(other))
      }
    }
  expect(faults).toEqual([])
})

test('a DM who goes on alone has what was played in the room, and what never went there', async () => {
  const dm = await playInRoom()
  await dm.run(async ({ encounterRequest, setRoomMode }) => {
    await encounterRequest('encounters/create', { code: 'device', id: 'later' })
    await setRoomMode('local')
  })
  const { holdings, encounters } = await dm.run(async ({ readCampaign, encounterRequest }) => ({
    ...(await readCampaign()),
    ...(await encounterRequest('encounters', { code: 'device' })),
  }))
  expect(encounters).toMatchObject([
    { id: 'local-later', status: 'draft' },
    { id: 'local-ambush', status: 'awarded' },
  ])
  expect(holdings.flatMap(({ pool }) => pool?.encounterId ?? [])).toContain('local-ambush')
})

test('what a room handed out isn’t handed out again once another device has deleted it', async () => {
  const dm = await playInRoom()
  await deleteRoom(dm)
  await dm.run(({ refreshRoom }) => refreshRoom())
  const { encounters } = await dm.run(({ encounterRequest }) => encounterRequest('encounters', { code: 'device' }))
  expect(encounters).toMatchObject([{ id: 'local-ambush', status: 'awarded' }])
})
