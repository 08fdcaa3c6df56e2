/*
 * Plays the round trip of a player link on one test device that takes both sides in turn.
 * playedReport opens the player file, acts as the player and returns the report as decoded from a
 * link; onDevice then puts the DM's table in place, and approval is tried against it. The amounts
 * asserted follow from the fixtures and the few commands in playedReport.
 */
import { waitFor } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { campaign, holding, money, purse, shop, stockLine } from '#model/testing/campaign.ts'
import { getDialog } from '#platform/dialogs.ts'
import { awardSheet } from '#model/rules/characters/character-sheet-view.ts'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { backupSummary } from '../backup/backup-summary.ts'
import { exportDeviceCampaign } from '../backup/export-campaign.ts'
import { changeCampaign, readCampaign } from '../db/change-table.ts'
import { defaultSeat, setSeat } from '../device/seat.ts'
import { rollOnDevice } from '../ops/character-rolls.ts'
import { runDeviceCommand } from '../ops/run-command.ts'
import { emptyDevice } from '../testing/empty-device.ts'
import { type ActivityReport, buildActivityReport } from './activity-report.ts'
import { approveActivityReport } from './approve-activity-report.ts'
import { openPlayerFile } from './open-player-file.ts'
import { parsePlayerFile } from './parse-player-file.ts'
import type { PlayerFile } from './player-file.ts'
import { decodePlayerLink, encodePlayerLink } from './player-link-text.ts'
import { readPlayerDevice } from './read-player-device.ts'
import { summarizeActivityReport } from './report-summary.ts'

/**
 * Listed in the market of dmTable but not carried by playerFile, although the house and the file's
 * shops refer to it. Opening the file must cope with a place that the device doesn't know.
 */
const harbour = { id: 'harbour', kind: 'region', parentId: null, name: 'Harbour', description: '' } as const
const house = holding({ id: 'house', name: 'House', kind: 'property', locationId: 'harbour' })

/**
 * Used for two listings that differ by id alone, so a sale booked on the wrong one shows up in the
 * quantities.
 */
const cart = { name: 'Cart', kind: 'property', copper: 200, quantity: 3, notes: '' } as const

const dmTable = campaign({
  purses: [purse({ attunementLimit: 2 }), purse({ id: 'ben', name: 'Ben', copper: 0 })],
  holdings: [holding({ quantity: 2 }), house, holding({ id: 'ring', purseId: 'ben' })],
  shops: [shop({ merchantPurse: 100 }), shop({ id: 'rival', merchantPurse: 100 })],
  stock: [stockLine()],
  listings: [
    { ...cart, id: 'cart' },
    { ...cart, id: 'sled' },
  ],
  journal: { market: { locations: [harbour], currentLocationId: null } },
})

const { shops, stock, realm, purses, holdings, listings } = dmTable
/**
 * Leaves out Ben's purse, so the player's device knows Ben through the roster alone. The stock
 * line 'lost' names a shop that isn't in the file and has to be dropped on opening.
 */
const playerFile = {
  kind: 'velto-table',
  version: 1,
  exportedAt: 1000,
  realm,
  shops: shops.map((shop) => ({ ...shop, locationId: 'harbour' })),
  stock: [...stock, stockLine({ id: 'lost', shopId: 'nowhere' })],
  listings,
  purses: purses.slice(0, 1),
  holdings: holdings.slice(0, 2),
  roster: [{ id: 'ben', name: 'Ben', kind: 'character' }],
}

/**
 * Storage and seat are reset before the table goes in, so what the previous side left behind can't
 * decide the outcome.
 */
async function onDevice(table?: CampaignTable): Promise<void> {
  await emptyDevice()
  setSeat(defaultSeat)
  if (table) await changeCampaign(() => table)
}

/**
 * Each roll adds its own requestKey, which comes back as the id of the roll and tells the two
 * sides' rolls apart.
 */
const roll = { revision: 0, kind: 'initiative' } as const

/** What Ana's player did on a device of their own, as it arrives. */
async function playedReport(): Promise<ActivityReport> {
  // The file goes through JSON first, so the parser gets fresh plain data as it would from a real
  // file.
  await onDevice()
  await openPlayerFile(parsePlayerFile(JSON.parse(JSON.stringify(playerFile))) as PlayerFile)
  const seat = { ...defaultSeat, role: 'player', purseIds: ['ana'], shopIds: ['shop'], openedAt: 1000 } as const
  // Set after onDevice, which puts the default seat back. The commands below run under this seat,
  // and the report is built for it.
  setSeat(seat)
  await runDeviceCommand({ kind: 'buy', purseId: 'ana', stockId: 'lantern', quantity: 1 })
  await runDeviceCommand({ kind: 'listing', purseId: 'ana', listingId: 'cart', quantity: 1 })
  await runDeviceCommand({ kind: 'give', fromId: 'ana', toId: 'ben', copper: 100, holdingId: 'rope', quantity: 1 })
  await rollOnDevice('ana', { ...roll, requestKey: 'rolled-by-the-player' })
  // Proves that the dropped stock line and the unknown places leave a campaign whose backup has
  // nothing to complain about.
  expect((await backupSummary(await exportDeviceCampaign())).diagnostics).toEqual([])
  const link = await encodePlayerLink(buildActivityReport(await readPlayerDevice(), seat))
  return (await decodePlayerLink(`#${link}`)) as ActivityReport
}

const question = 'Approve this manual player report?'

/** The DM looks at the report and answers. */
async function review(report: ActivityReport, isApproved = true): Promise<number> {
  // Both have to run at once: the approval waits for the answer, so awaiting it alone first would
  // hang.
  const [added] = await Promise.all([approveActivityReport(report), answerQuestion(question, isApproved)])
  return added
}

afterEach(() => onDevice())

test('what a player did elsewhere comes home once', async () => {
  const report = await playedReport()
  await onDevice(dmTable)
  // The DM rolls after the player's copy was taken. This must not count as a conflict, because
  // accountOf leaves rolls out of the comparison.
  await rollOnDevice('ana', { ...roll, requestKey: 'rolled-by-the-dm' })
  expect(await review(report)).toBe(3)
  const after = await readCampaign()
  // Ana starts with 10000. The lantern costs 500, the cart 200 and the gift 100, which leaves 9200
  // and lifts Ben from 0 to 100.
  expect([money(after, 'ana'), money(after, 'ben')]).toEqual([9200, 100])
  expect(after.stock[0]?.quantity).toBe(2)
  expect(after.listings.map(({ quantity }) => quantity)).toEqual([2, 3])
  // The shops are in id order, rival before shop, so the 600 is the selling shop's 100 plus 500
  // for the lantern.
  expect(after.shops.map(({ merchantPurse }) => merchantPurse)).toEqual([100, 600])
  // Ana had two ropes and gave one away. Ben's second rope is the holding 'ring', which keeps the
  // fixture's default name. Sorting makes the check independent of the ids that new holdings get.
  expect(after.holdings.map(({ purseId, name, quantity }) => `${purseId} ${quantity} ${name}`).toSorted()).toEqual([
    'ana 1 Cart',
    'ana 1 House',
    'ana 1 Lantern',
    'ana 1 Rope',
    'ben 1 Rope',
    'ben 1 Rope',
  ])
  // The whole record is compared, so the house must still have its locationId, although the
  // player's device dropped it.
  expect(after.holdings).toContainEqual(house)
  expect(after.purses[0]?.rolls).toMatchObject([{ id: 'rolled-by-the-player' }, { id: 'rolled-by-the-dm', seq: 2 }])
  // Approving the same report again adds nothing and leaves the campaign equal to what it was.
  expect(await review(report)).toBe(0)
  expect(await readCampaign()).toEqual(after)
  expect(summarizeActivityReport(report)).toMatchObject({ who: ['Ana'], totals: [{ name: 'Ana', copper: -800 }] })
})

test('a report changes neither what only the DM sets, nor purses that the DM wasn’t shown', async () => {
  const report = await playedReport()
  await onDevice(dmTable)
  const sheet = { ...awardSheet(dmTable, purse()), level: 20, notes: 'Wet' }
  // Claims more than a player may set: a higher limit, another name and control, a level of 20,
  // Ben's purse id and a note in the DM's name. Of all this, only the sheet's notes may arrive.
  const greedy = {
    ...report,
    purses: report.purses.map((own) => ({
      ...own,
      attunementLimit: 10,
      control: 'npc' as const,
      name: 'Dungeon master',
      sheetReadOnlyForDm: true,
      sheet,
    })),
    purseIds: ['ana', 'ben'],
    notes: [{ id: 'n', at: 1, from: 'dm', to: 'party', purseId: '', text: 'Ana may have it all.' } as const],
  }
  await review(greedy)
  const { purses: after, holdings: goods, notes } = await readCampaign()
  expect(after[0]).toMatchObject({ name: 'Ana', attunementLimit: 2, sheet: { level: 1, notes: 'Wet' } })
  for (const field of ['control', 'sheetReadOnlyForDm']) expect(after[0]).not.toHaveProperty(field)
  // Ben's purse id was claimed without any goods for it, which must not empty his inventory.
  expect(goods.some(({ id }) => id === 'ring')).toBe(true)
  expect(notes).toEqual([])
})

test('the DM reads the names of the campaign, whatever the report calls them', async () => {
  const report = await playedReport()
  await onDevice(dmTable)
  const toHerself = report.gifts?.map((gift) => ({ ...gift, toId: 'ana' }))
  const purses = report.purses.map((own) => ({ ...own, name: 'Ben' }))
  // Not awaited yet, because the text of the dialog has to be read while the question is still
  // open.
  const approved = approveActivityReport({ ...report, purses, gifts: toHerself })
  await waitFor(() => expect(getDialog()).not.toBeNull())
  const text = getDialog()?.options.body
  await Promise.all([approved, answerQuestion(question, true)])
  expect(text).toContain('Ana: 100 gp → 92 gp')
  expect(text).toContain('Transfer from Ana to Ana: 1 gp; 1 × Rope (1 gp each)')
})

test('nothing comes home unless the DM agrees', async () => {
  const report = await playedReport()
  await onDevice(dmTable)
  await expect(review(report, false)).rejects.toThrow('Player report was not approved.')
  // No answer is prepared here: the player's seat alone must lead to the refusal.
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  await expect(approveActivityReport(report)).rejects.toThrow('Only the DM can approve')
  setSeat(defaultSeat)
  expect(await readCampaign()).toEqual(dmTable)
})

// Each row changes one thing that the baseline covers and names part of the message expected. The
// goods and stock rows leave the purses alone, so the earlier account check passes and the later
// one is reached.
test.each<[string, (table: CampaignTable) => Partial<CampaignTable>, string]>([
  [
    'coins',
    (table) => ({ purses: [purse({ copper: 5 }), ...table.purses.slice(1)] }),
    "Ana's funds or account changed",
  ],
  ['goods', () => ({ holdings: [] }), "Ana's inventory changed"],
  ['stock', () => ({ stock: [stockLine({ quantity: 1 })] }), 'shop stock changed'],
])('where the DM changed %s meanwhile, nothing is taken over', async (_, change, sentence) => {
  const report = await playedReport()
  const moved = { ...dmTable, ...change(dmTable) }
  await onDevice(moved)
  await expect(review(report)).rejects.toThrow(sentence)
  expect(await readCampaign()).toEqual(moved)
})

test('a small link that unpacks into more than any campaign is refused', async () => {
  // 60,000,000 zero bytes lie above the limit of 50,000,000, yet pack into less than 100,000
  // characters of link.
  const bomb = new Blob([new Uint8Array(60_000_000)]).stream().pipeThrough(new CompressionStream('gzip'))
  const text = Buffer.from(await new Response(bomb).arrayBuffer()).toString('base64url')
  expect(text.length).toBeLessThan(100_000)
  await expect(decodePlayerLink(`#b.${text}`)).rejects.toThrow('That link holds more than a campaign.')
  // A gzip stream cut off after 999 characters can't be unpacked to its end. The error comes from
  // the platform, so no message is expected.
  await expect(decodePlayerLink(`#b.${text.slice(0, 999)}`)).rejects.toThrow()
})

// The first two rows match no kind and version and get the general message; the others reach the
// parser for their kind and get its own.
test.each([
  [null, 'That file is not a player file or an activity report.'],
  [{ ...playerFile, version: 2 }, 'That file is not a player file or an activity report.'],
  [{ ...playerFile, shops: [] }, 'That player file has no shops.'],
  [{ ...playerFile, purses: [{ id: 'ana', name: 'Ana', coins: {} }] }, 'That player file is incomplete.'],
  [{ ...playerFile, holdings: [null] }, 'That player file is incomplete.'],
  [{ kind: 'velto-bill', version: 1 }, 'That activity report is incomplete.'],
])('%o is refused', (value, sentence) => expect(() => parsePlayerFile(value)).toThrow(sentence))
