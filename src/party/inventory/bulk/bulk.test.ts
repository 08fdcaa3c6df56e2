/*
 * Checks bulk runs across reloads, refusals and campaign switches, then the reasons for skipping
 * entries and the wording of the summary. openWindow plays a page load: it drops the loaded
 * modules, wraps runCommand so that a test decides the fate of each command, and imports the code
 * afresh while storage stays. What a later window knows of a run therefore comes from
 * sessionStorage and the campaign. The tests of planBulk and bulkSummary open no window, since
 * both work from their arguments alone.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type * as ledgerRun from '#ledger/run.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { forgetModules } from '#platform/testing/forget-modules.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { mainCampaign } from '#storage/state/campaign-entries.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { type BulkAction, planBulk } from './bulk-run.ts'
import { bulkSummary } from './confirm-bulk.ts'

const ben = { id: 'ben', name: 'Ben' }
const goods = (count: number) =>
  Array.from({ length: count }, (_, index) => holding({ id: `torch-${index}`, name: `Torch ${index}`, quantity: 2 }))
const table = (holdings: Holding[]) => campaign({ purses: [purse(), purse(ben)], holdings })

beforeEach(emptyDevice)
// The storages are new for each test but shared by all windows within it, which is what lets a
// kept run outlive the window that began it.
beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
})

/** What becomes of a command that a window sends. `closed`: the window closes before the answer is there. */
type Fate = 'sent' | 'refused' | 'closed'

/** The application as it has just been loaded: all that was only in the memory of the window before is gone. */
async function openWindow(fateOf: () => Fate = () => 'sent', onAnswer = () => {}) {
  // This has to precede the imports below: modules that were still loaded would bring along the
  // earlier window's queue of runs and its count of those under way.
  forgetModules()
  const closed = Promise.withResolvers<void>()
  // doMock affects only later imports, so it is set before run-bulk-action.ts is loaded. The rest
  // of the ledger module stays real.
  vi.doMock('#ledger/run.ts', async (importOriginal) => {
    const run = await importOriginal<typeof ledgerRun>()
    const runCommand: typeof run.runCommand = async (command) => {
      const fate = fateOf()
      if (fate === 'refused') throw new Error('Not now.')
      // The command is carried out for 'closed' as well as for 'sent'. Only the answer is lost,
      // which is the hard case: the campaign has the change, and the window never learned of it.
      const outcome = await run.runCommand(command)
      onAnswer()
      if (fate === 'sent') return outcome
      closed.resolve()
      // A promise that never settles leaves the run hanging where it is, so neither its error path
      // nor its final notice is reached, just as when a page goes away.
      return new Promise(() => {})
    }
    return { ...run, runCommand }
  })
  onTestFinished(() => vi.doUnmock('#ledger/run.ts'))
  const [
    { toast },
    { followCampaign, getSnapshot, publishTable },
    { changeCampaign, readCampaign },
    active,
    runs,
    runner,
  ] = await Promise.all([
    import('#platform/toasts.ts'),
    import('#ledger/snapshot.ts'),
    import('#storage/db/change-table.ts'),
    import('#storage/state/active-campaign.ts'),
    import('./bulk-run.ts'),
    import('./run-bulk-action.ts'),
  ])
  const told: unknown[] = []
  for (const kind of ['success', 'error'] as const) vi.spyOn(toast, kind).mockImplementation((text) => told.push(text))
  const stop = followCampaign()
  onTestFinished(stop)
  // A run takes its remaining entries from the snapshot. Without a table there it would find none
  // and finish at once.
  await expect.poll(() => getSnapshot().ready).toBe(true)
  const fill = async (holdings: Holding[]) => publishTable(await changeCampaign(() => table(holdings)))
  return { ...active, ...runs, ...runner, readCampaign, fill, stop, told, closed: closed.promise }
}

test('a window that closes in the middle of fifty gifts, again and again, gives each entry once', async () => {
  const first = await openWindow()
  await first.fill(goods(50))
  first.keepBulkRun(first.newBulkRun('give', goods(50), ben))
  first.stop()
  // The counts are 2, 4, 6, 8, 10 and 12. The last command of each window is applied too, though
  // unanswered, so 42 gifts are made and 8 of the 50 are left for the last window.
  for (let count = 2; count < 13; count += 2) {
    let left = count
    const window = await openWindow(() => {
      left -= 1
      return left > 0 ? 'sent' : 'closed'
    })
    const run = window.readBulkRun()
    // Not awaited, because this run never settles; window.closed tells when its last command has
    // been applied.
    if (run) void window.runBulkAction(run)
    await window.closed
    window.stop()
  }
  const last = await openWindow()
  const run = last.readBulkRun()
  expect(run && (await last.runBulkAction(run))).toBe(true)
  await expect.poll(() => last.told).toEqual(['Gave 8 entries to Ben.'])
  const { holdings, ledger } = await last.readCampaign()
  const names = goods(50).map(({ name }) => name)
  // Names are compared rather than ids, since a given entry gets a new id made from its command
  // id.
  expect(holdings.map(({ name }) => name).toSorted()).toEqual(names.toSorted())
  expect(new Set(holdings.map(({ purseId, quantity }) => `${purseId} ${quantity}`))).toEqual(new Set(['ben 2']))
  // Exactly 50 transfers: a gift that was applied twice would add to the ledger even if the goods
  // looked right.
  expect(ledger.filter(({ summary }) => summary === 'Transfer sent')).toHaveLength(50)
})

test('a refusal stops a run, and what is resumed has the same command ids', async () => {
  // The first gift goes through and the second is refused. Once the list is used up, every later
  // command is sent.
  const fates: Fate[] = ['sent', 'refused']
  const window = await openWindow(() => fates.shift() ?? 'sent')
  await window.fill(goods(3))
  const run = window.newBulkRun('give', goods(3), ben)
  expect(await window.runBulkAction(run)).toBe(false)
  // What is gone otherwise wasn't given.
  expect(window.stoppedText(window.readBulkRun() ?? run, 1)).toBe('Give stopped after 1 of 3.')
  // toMatchObject allows for the added count in done, while the items must still have their first
  // command ids.
  expect(window.readBulkRun()).toMatchObject(run)
  // A single entry doesn't take the place of what was stopped.
  await window.runBulkAction(window.newBulkRun('remove', goods(2).slice(1)))
  expect(window.readBulkRun()).toMatchObject(run)
  // Torch 0 was given and Torch 1 has been removed since, so only Torch 2 remains and the notice
  // speaks of 1 entry.
  expect(await window.runBulkAction(run)).toBe(true)
  await expect
    .poll(() => window.told)
    .toEqual([
      'Give stopped after 1 of 3. Nothing was applied twice; Resume sends the rest.',
      'Removed 1 entry.',
      'Gave 1 entry to Ben.',
    ])
  expect(window.readBulkRun()).toBeUndefined()
  const { holdings } = await window.readCampaign()
  // The new ids come from the command ids of items 0 and 2, which proves that resuming drew no
  // fresh ones.
  expect(holdings.map(({ id }) => id)).toEqual([0, 2].map((index) => `${run.items[index]?.commandId}-item`).toSorted())
})

test('a run goes on only in its campaign, whatever goods another one has', async () => {
  localStorage.setItem(
    'velto.campaigns.v1',
    JSON.stringify([mainCampaign, { id: 'copy', name: 'Copy', db: 'velto-copy' }]),
  )
  // The switch comes right after the first gift is answered, so the check before the second one
  // stops the run.
  const window = await openWindow(undefined, () => window.setActiveCampaignId('copy'))
  window.setActiveCampaignId('copy')
  await window.fill(goods(3))
  window.setActiveCampaignId('main')
  await window.fill(goods(3))
  const run = window.newBulkRun('give', goods(3), ben)
  expect(await window.runBulkAction(run)).toBe(false)
  // The key of a kept run contains the campaign's id, so nothing is found while the copy is open,
  // although its goods have the same ids.
  expect(window.readBulkRun()).toBeUndefined()
  expect((await window.readCampaign()).holdings).toEqual(goods(3))
  window.setActiveCampaignId('main')
  expect(window.readBulkRun()).toMatchObject(run)
})

const fund = purse({ id: 'fund', kind: 'party' })

describe('an action leaves out', () => {
  // The order of the checks counts: the equipped entry of 'ana' is reported as outside the fund,
  // not as equipped. An expected undefined means that nothing was skipped.
  test.each<[BulkAction, Partial<Holding>, string | undefined]>([
    ['give', { pool: { at: 1, source: 'dm' } }, 'in the treasure pool'],
    ['give', { reservedFor: 'wall' }, 'stored or reserved at a property'],
    ['give', { purseId: 'ben' }, 'already held by the recipient'],
    ['give', { equipped: true }, undefined],
    ['pool', { pool: { at: 1, source: 'dm' } }, 'already in the treasure pool'],
    ['pool', { purseId: 'ana', equipped: true }, 'not held by a party fund'],
    ['pool', { kind: 'property' }, 'not a physical item'],
    ['pool', { notes: 'Service' }, 'not a physical item'],
    ['pool', { custody: { kind: 'transit', propertyId: 'mill' } }, 'stored or reserved at a property'],
    ['pool', { equipped: true }, 'equipped'],
    ['pool', {}, undefined],
    ['remove', { custody: { kind: 'property', propertyId: 'mill' } }, 'stored or reserved at a property'],
    ['remove', { pool: { at: 1, source: 'dm' } }, undefined],
  ])('%s %o: %s', (action, fields, reason) => {
    const { skipped } = planBulk(action, [holding({ purseId: 'fund', ...fields })], {
      partyFundIds: [fund.id],
      toId: 'ben',
    })
    expect(skipped[0]?.[1]).toBe(reason)
  })
})

test('a question names eight entries and tells why others stay', () => {
  // Nine entries can go and six are reserved, so eight names are followed by "and 1 more", and
  // four reasons by an ellipsis.
  const held = [...goods(9), ...goods(6).map((torch) => ({ ...torch, reservedFor: 'wall' }))]
  const text = bulkSummary(planBulk('remove', held, {}), 'Sure?')
  expect(text).toMatch(
    /^Sure\?\n\nTorch 0 ×2\n(.*\n){7}and 1 more\n\nSkipped 6: (Torch \d \(.*?\), ){4}…\n\nEach entry/,
  )
})

test('a question says how much of it the search hides', () => {
  const plan = planBulk('remove', goods(3), {})
  // Only Torch 0 is on show, so 2 of 3 are hidden. With all of them on show the paragraph is left
  // out.
  expect(bulkSummary(plan, 'Sure?', goods(1))).toMatch(/^Sure\?\n\nHidden by your search or filters: 2 of 3\./)
  expect(bulkSummary(plan, 'Sure?', goods(9))).toMatch(/^Sure\?\n\nTorch 0/)
})
