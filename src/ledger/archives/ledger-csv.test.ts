/*
 * Runs the whole export against a stored campaign and reads the Blob that would have been saved.
 * Each test hands a table to csvFor, which stores it, takes a seat, follows the campaign and
 * downloads; only the saving itself is mocked. The tests check that lines and sums are complete,
 * that a player's file gives away no secrets, how fields are escaped, and that an incomplete
 * history is refused. The seat, the followed campaign and the mock's calls are shared, so they are
 * reset between tests or where a test depends on them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDraft, finishDraft } from '#model/base/draft.ts'
import { Refusal } from '#model/base/refusal.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { CampaignTable, TableDraft } from '#model/records/campaign-table.ts'
import { deferredReportMark } from '#model/rules/journal/deferred-report.ts'
import { campaign, dm, purse, shop } from '#model/testing/campaign.ts'
import { randomId } from '#contract/cryptography.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { randomMoneyCommands } from '#model/testing/random/money-commands.ts'
import { randomTreasureCommands } from '#model/testing/random/treasure-commands.ts'
import { secrets } from '#model/testing/secrets/secrets.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { writeTransaction } from '#storage/db/write-transaction.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { followCampaign, showNewest } from '../snapshot.ts'
import { downloadLedgerCsv } from './download-ledger-csv.ts'
import { unchecked } from '#model/testing/unchecked.ts'

/**
 * Hoisted because vi.mock moves above the imports, and its factory needs this function by then.
 */
const save = vi.hoisted(() => vi.fn(async (_name: string, _text: Blob) => true))
vi.mock('#platform/save-file.ts', () => ({ saveTextFile: save }))

/**
 * Does nothing until csvFor follows a campaign, so that it can be called at any time.
 */
let close = () => {}
beforeEach(emptyDevice)
afterEach(() => {
  close()
  setSeat(defaultSeat)
  vi.useRealTimers()
})

/** The file as whoever has this seat downloads it. */
async function csvFor(table: CampaignTable, purseIds?: string[]): Promise<string> {
  // One test may call this twice: the campaign followed before is let go first.
  close()
  await changeCampaign(() => table)
  // As after another window's change: this one reads the campaign again, without the texts of ended sessions.
  await writeTransaction(['meta'], async (transaction) => {
    transaction.objectStore('meta').put({ id: 'revision', stamp: randomId() })
  })
  // Purse ids make the seat a player's, and the viewer below must match it; without them both are
  // the DM's.
  setSeat(purseIds ? { ...defaultSeat, role: 'player', purseIds } : defaultSeat)
  close = followCampaign()
  await showNewest()
  const role = purseIds ? 'player' : 'dm'
  await downloadLedgerCsv({ role, purseIds: purseIds ?? [], ownedDevice: false, tabletopProjected: false }, false)
  const file = await save.mock.lastCall?.[1].arrayBuffer()
  // By default the decoder would swallow the byte order mark, which rowsOf cuts off and a test
  // below expects.
  return new TextDecoder('utf-8', { ignoreBOM: true }).decode(file)
}

/**
 * Splits one line and undoes the quoting: x,"a ""b""", gives x, then a "b", then an empty field.
 */
const fieldsOf = (line: string) =>
  Array.from(
    line.matchAll(/(?:^|,)(?:"((?:[^"]|"")*)"|([^",]*))/g),
    ([, quoted, plain]) => quoted?.replaceAll('""', '"') ?? plain,
  )

/**
 * Leaves out the byte order mark, the header and the empty string after the last line break.
 */
const rowsOf = (text: string) => text.slice(1).split('\r\n').slice(1, -1).map(fieldsOf)

test.each([1, 2])(
  'every line of years of play is there once, and purses come to their sums (seed %i)',
  async (seed) => {
    // Only the date is faked: the export waits on real timers, which would otherwise stand still.
    vi.useFakeTimers({ now: 1_700_000_000_000, toFake: ['Date'] })
    const chance = new Chance(seed * 7919)
    const makers = [...randomMoneyCommands, ...randomTreasureCommands]
    const lines = new Map<string, { purseId: string; copper: number }>()
    let table = randomCampaign()
    for (let round = 0; round < 400; round += 1) {
      vi.advanceTimersByTime(60_000)
      const evening = { kind: 'session' as const, name: `Evening ${round}`, end: round % 3 === 0 }
      try {
        // Rounds 49, 99 and so on to 399 play an evening, eight in all; the other rounds pick a
        // random money or treasure command.
        const command = round % 50 === 49 ? evening : chance.pick(makers)?.(table, chance)
        table = applyCommand(table, dm, unchecked({ ...command, id: `c${round}` }), {
          source: 'local',
          random: () => 50,
        })
      } catch (error) {
        // A refused command leaves the table as it was, and play goes on. Anything else is a real
        // failure.
        if (!(error instanceof Refusal)) throw error
      }
      // Gathered after every round, since lines leave the ledger when their session is archived.
      // The id as key keeps each once.
      for (const line of table.ledger) lines.set(line.id, line)
    }
    const rows = rowsOf(await csvFor(table)).filter(([, , record]) => record === 'ledger')
    expect(table.journal.reports?.length).toBeGreaterThan(3)
    // Sorted lists, not sets: a line that came twice in the file would fail here. Field 10 is the
    // line's id.
    expect(rows.map((row) => row[10]).toSorted()).toEqual([...lines.keys()].toSorted())
    for (const { id, name } of table.purses) {
      const own = [...lines.values()].filter(({ purseId }) => purseId === id)
      const total = own.reduce((sum, { copper }) => sum + copper, 0)
      // Field 9 is the running balance, so a purse's last row must hold the sum of all its lines.
      // A purse without rows counts as 0.
      expect(Number(rows.findLast((row) => row[3] === name)?.[9] ?? 0)).toBe(total)
    }
  },
)

test('a player’s file is the same in two campaigns that differ in secrets', async () => {
  const files: string[] = []
  for (const facts of [
    { text: 'The first truth', copper: 111, extra: false },
    { text: 'Another secret', copper: 99_999, extra: true },
  ]) {
    const draft = createDraft(randomCampaign()) as TableDraft
    // A line that the player may see, so that two empty files can't pass for equal.
    draft.ledger.push({ id: 'own', purseId: 'ana', shopId: 'shop', summary: 'Bought ale', copper: -7, at: 4 })
    for (const secret of secrets) secret(draft, facts)
    files.push(await csvFor(finishDraft(draft) as CampaignTable, ['ana', 'fund']))
  }
  expect(files[0]).toContain('Bought ale')
  expect(files[0]).toBe(files[1])
  expect(files[0]).not.toContain('The first truth')
})

/**
 * Made from local parts (month 3 is April), so that the expected 2026-04-05 06:07:08 holds in any
 * time zone.
 */
const at = new Date(2026, 3, 5, 6, 7, 8).getTime()
const line = (id: string, fields: object = {}) => ({
  id,
  purseId: 'ana',
  shopId: null,
  summary: id,
  copper: 5,
  at,
  ...fields,
})

/**
 * The comma and the quotes in the name force quoting: it must come out as "Ana, the ""Quick""".
 */
const evening = campaign({
  purses: [purse({ name: 'Ana, the "Quick"' })],
  shops: [shop({ name: 'Harbour' })],
  ledger: [line('a', { shopId: 'shop', transactionType: 'purchase' })],
  journal: { sessions: [{ id: 's', name: 'Evening', startedAt: 1, endedAt: at }] },
})

test('what spreadsheets would run stays text, and an ended session that doesn’t read leaves a gap', async () => {
  // Line a is in this archive and in the current ledger below, yet the file must have it once,
  // under Evening.
  const archive = { id: 's', name: 'Evening', at, snapshot: JSON.stringify(evening) }
  const table = campaign({
    purses: evening.purses,
    ledger: [line('a'), line('b', { summary: '=1+1', copper: -12, gift: 'Ana gave أحمد 12 cp' })],
    journal: {
      sessions: [...evening.journal.sessions, { id: 'next', name: 'Next', startedAt: at }],
      events: [{ id: 'e', at: at + 1, kind: 'prices' as const, summary: '-5 %, "all"', dmOnly: true }],
      reports: [archive, { ...archive, id: 'broken', name: 'Lost', snapshot: '{' }],
    },
  })
  const text = await csvFor(table)
  const when = '2026-04-05 06:07:08'
  const name = '"Ana, the ""Quick"""'
  expect(text).toMatch(/^\uFEFFDate and time,Session,Record,.*,DM only\r\n/)
  // The balance goes from 5 to -7 with line b's -12. Texts that begin with = or - get an
  // apostrophe in front, while the amount -12 stays a number. The last, empty string shows that
  // the file ends with a line break.
  expect(text.split('\r\n').slice(1)).toEqual([
    `${when},Evening,ledger,${name},Harbour,a,purchase,5,5 cp,5,a,,`,
    expect.stringMatching(/^2026-04-05 06:07:08,Lost,gap,,,".*",unreadable archive,,,,broken,,$/),
    `${when},Next,ledger,${name},,'=1+1: Ana gave أحمد 12 cp,transaction,-12,"\u22121 sp, 2 cp",-7,b,,`,
    `${when},Next,event,,,"'-5 %, ""all""",prices,,,,e,,yes`,
    '',
  ])
})

test('without the whole history nothing is downloaded', async () => {
  // Earlier tests have saved files, and those calls would fail the last check here.
  save.mockClear()
  const online = { id: 's', name: 'Evening', at, snapshot: `${deferredReportMark}s` }
  await expect(csvFor(campaign({ purses: [purse()], journal: { reports: [online] } }))).rejects.toThrow(
    'not loaded on this device',
  )
  expect(save).not.toHaveBeenCalled()
})
