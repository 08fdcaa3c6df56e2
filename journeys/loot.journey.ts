/*
 * Hands out the loot of one invented encounter in three situations: with a double click, from two
 * windows at once, and on a page that is torn away in the middle. The tests work through the
 * buttons but judge the result by the database, which stored reads before and after. What must
 * hold throughout is that purses, holdings, ledger and encounter change together and only once.
 * The expected sums all come from spoils.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { coinsToCopper, emptyCoins } from '#model/base/money/coins.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { newLootRow } from '#model/records/encounters/encounter-loot.ts'
import { type Encounter, newEncounter } from '#model/records/encounters/encounter.ts'
import type { DeviceEncounter } from '#model/records/encounters/kept-encounter.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { expectUsable } from './expect-usable.ts'
import { hostCampaign } from './host-campaign.ts'
import { stage } from './stage.ts'
import { atEachWidth, goTo, onPhone, travel, wide } from './travel.ts'

/**
 * The coins are worth 357 copper: 7 in copper, 50 for the electrum piece and 300 for three gold.
 * The wand and the arrows make two lines of loot, and the troll brings 1000 XP.
 */
const spoils: Encounter = {
  ...newEncounter(),
  name: 'The toll bridge',
  combatants: [{ ...newCustomEnemy('troll'), name: 'Troll', xp: 1000 }],
  coins: { cp: 7, sp: 0, ep: 1, gp: 3, pp: 0 },
  loot: [
    { ...newLootRow('wand'), name: 'Wand of ruin', unitCopper: 50_000 },
    { ...newLootRow('arrows'), name: 'Arrows', quantity: 20, unitCopper: 5 },
  ],
}

interface Stored {
  purses: Purse[]
  holdings: Holding[]
  ledger: LedgerLine[]
  encounters: DeviceEncounter[]
}

/** The campaign as the database has it; what is given is put there first, as if it had been prepared. */
async function stored(page: Page, prepared: DeviceEncounter[] = []): Promise<Stored> {
  // The function runs inside the page and can't see variables from out here, so the prepared
  // encounters go in as an argument.
  return page.evaluate(async (added) => {
    const answer = <T>(request: IDBRequest<T>) =>
      new Promise<T>((done, fail) => {
        request.onsuccess = () => done(request.result)
        request.onerror = () => fail(request.error ?? new Error('It could not be read.'))
      })
    // Opening without a version takes the database as it is. If there were none, an empty one
    // would be created and the transaction below would fail, so the application must have started
    // first.
    const db = await answer(indexedDB.open('velto'))
    // One transaction covers all four stores, so the answer is a single state and never half of a
    // transfer. The added encounters are put before the reads and are therefore part of the
    // answer.
    const transaction = db.transaction(['purses', 'holdings', 'ledger', 'meta'], 'readwrite')
    const all = <T>(store: string) => answer<T[]>(transaction.objectStore(store).getAll())
    const meta = transaction.objectStore('meta')
    for (const value of added) meta.put({ id: `encounter:${value.id}`, value })
    // The list holds each encounter without its body but with its name. It replaces any earlier
    // list, and so it is left alone when nothing is added.
    if (added.length > 0)
      meta.put({ id: 'localEncounters', encounters: added.map(({ body, ...row }) => ({ ...row, name: body.name })) })
    const [purses, holdings, ledger, records] = await Promise.all([
      all<Purse>('purses'),
      all<Holding>('holdings'),
      all<LedgerLine>('ledger'),
      all<{ id: string; value: DeviceEncounter }>('meta'),
    ])
    db.close()
    // The meta store holds other records as well. The list's own id, 'localEncounters', doesn't
    // begin with the prefix and drops out.
    const encounters = records.filter(({ id }) => id.startsWith('encounter:')).map(({ value }) => value)
    return { purses, holdings, ledger, encounters }
  }, prepared)
}

/**
 * The lines of an award have ids that begin with its receipt id. Without a receipt, 'none' stands
 * in, so that the result isn't the whole ledger, which an empty prefix would match.
 */
const linesOf = ({ ledger }: Stored, receiptId = 'none') => ledger.filter(({ id }) => id.startsWith(receiptId))
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click()
const confirm = (page: Page, name: string) => page.getByRole('alertdialog').getByRole('button', { name })

/** Presses a button that asks first. */
async function ask(page: Page, name: string, yes: string) {
  await press(page, name)
  // The button that confirms is returned without being pressed, so each test can choose the moment
  // and the manner of the click.
  return confirm(page, yes)
}

test('the loot is divided among the party, looked through and handed out once', async () => {
  const { page } = await travel('/encounters', { asDm: true, ...onPhone })
  const file = { name: 'toll.json', mimeType: 'application/json', buffer: Buffer.from(JSON.stringify(spoils)) }
  await page.getByLabel('Import encounter JSON').setInputFiles(file)
  await press(page, 'Conclude & review loot')
  await confirm(page, 'Conclude & review loot').click()
  await page.getByRole('heading', { name: 'Review the loot award' }).waitFor()
  const before = await stored(page)

  await page.getByLabel('Recipient for item 2').selectOption({ label: 'Treasure pool · Party fund' })
  await page.getByText('Details').first().click()
  await page.getByLabel('Award unidentified').check()
  await page.getByLabel('Name players see for item 1').fill('Old stick')
  const coins = page.getByRole('region', { name: /^Total/ })
  // Split between Hemi and Kaito, 357 copper makes 178 each, and the odd copper goes to the party
  // fund.
  await coins.getByLabel('Split evenly among').check()
  await coins.getByRole('button', { name: 'None' }).click()
  for (const name of ['Hemi', 'Kaito']) await coins.getByLabel(name).check()
  const experience = page.getByRole('region', { name: 'Experience from this encounter' })
  await experience.getByRole('button', { name: 'None' }).click()
  // Among three, 1000 XP makes 333 each, and 1 is left over.
  for (const name of ['Hemi', 'Kaito', 'Hrogvir']) await experience.getByLabel(name).check()
  await experience.getByText('1 XP is not awarded.').waitFor()
  await atEachWidth(page, expectUsable)

  await page.setViewportSize(wide)

  // The bar says what is missing, and leads there.
  const bar = page.getByRole('group', { name: 'Loot transfer' })
  await bar.getByRole('button', { name: /^Choose an existing recipient for item 1/ }).click()
  const recipient = page.getByLabel('Recipient for item 1')
  // Pressing the message must put the focus into the field that is missing, not just scroll to it.
  await expect.poll(() => recipient.evaluate((field) => field === document.activeElement)).toBe(true)
  await recipient.selectOption({ label: 'Hemi' })
  await bar.getByRole('button', { name: 'Save review' }).click()
  await bar.getByRole('button', { name: 'Transfer loot once' }).click()
  // Both clicks are sent in one go inside the page, so the second arrives before any waiting work
  // of the first can finish. Two ordinary clicks would leave time in between.
  await confirm(page, 'Transfer loot').evaluate((button) => {
    for (let time = 0; time < 2; time += 1) button.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  })
  await page.getByRole('heading', { name: 'Confirmed award receipt' }).waitFor()
  await atEachWidth(page, expectUsable)

  const after = await stored(page)
  // Gives the copper gained and the XP now held. A purse that can't be found yields an empty list,
  // which then fails the comparison below.
  const gain = (name: string) => {
    const [then, now] = [before, after].map(({ purses }) => purses.find((purse) => purse.name === name))
    return then && now ? [coinsToCopper(now.coins) - coinsToCopper(then.coins), now.sheet?.xp] : []
  }
  const [hemi, kaito, hrogvir, fund] = ['Hemi', 'Kaito', 'Hrogvir', 'Party fund'].map(gain)
  expect([hemi?.[0], kaito?.[0], hrogvir?.[0], fund?.[0]]).toEqual([178, 178, 0, 1])
  expect([hemi?.[1], kaito?.[1], hrogvir?.[1]]).toEqual([333, 333, 333])
  // Five lines fit two items and three shares of coins: Hemi, Kaito and the fund.
  expect(linesOf(after, after.encounters[0]?.award?.receiptId)).toHaveLength(5)
  expect(after.holdings.length - before.holdings.length).toBe(2)
  // The wand was awarded unidentified, so its true name must not stand anywhere in the ledger.
  expect(JSON.stringify(after.ledger)).not.toContain('Wand of ruin')
})

test('in a shared campaign, two windows hand the loot out at the same moment, and the party gets it once', async () => {
  const dm = await hostCampaign(stage().site, 'loot@example.org')
  await goTo(dm, '/encounters')
  await dm.getByText('Saved to this multiplayer DM campaign.').waitFor()
  const file = { name: 'toll.json', mimeType: 'application/json', buffer: Buffer.from(JSON.stringify(spoils)) }
  await dm.getByLabel('Import encounter JSON').setInputFiles(file)
  await (await ask(dm, 'Conclude & review loot', 'Conclude & review loot')).click()
  for (const item of [1, 2]) await dm.getByLabel(`Recipient for item ${item}`).selectOption({ label: 'Hemi' })
  await dm.getByLabel('Coin recipient').selectOption({ label: 'Hemi' })
  await press(dm, 'Save review')
  // The second window must find the saved review, so it may not be opened before this.
  await dm.getByText('Encounter saved.').waitFor()
  const before = await stored(dm)

  const other = await dm.context().newPage()
  await other.goto(dm.url())
  const windows = [dm, other]
  // Both windows first get as far as the open question. Only then are the two buttons pressed
  // together, which brings the transfers as close as possible.
  const answers = await Promise.all(windows.map((page) => ask(page, 'Transfer loot once', 'Transfer loot')))
  await Promise.all(answers.map((answer) => answer.click()))
  // The window that comes second must also end at the receipt, not at an error.
  for (const page of windows) await page.getByRole('heading', { name: 'Confirmed award receipt' }).waitFor()
  const hemi = ({ purses }: Stored) => coinsToCopper(purses.find(({ name }) => name === 'Hemi')?.coins ?? emptyCoins())
  // Hemi gets all the coins, so the gain is 357 and would be 714 if both transfers counted. It is
  // polled because the stored purse may follow the receipt a little later.
  await expect.poll(async () => hemi(await stored(dm)) - hemi(before)).toBe(357)
  expect((await stored(dm)).holdings.length - before.holdings.length).toBe(2)
})

test('a page that is closed in the middle of a transfer leaves all of it or nothing', async () => {
  const { page } = await travel('/encounters', { asDm: true })
  // Once this button is there, the application has begun, and the database can be read.
  await page.getByRole('button', { name: 'Build an encounter' }).waitFor()
  const { purses } = await stored(page)
  const purseId = purses.find(({ name }) => name === 'Hemi')?.id ?? ''
  const loot = spoils.loot.map((line) => ({ ...line, purseId }))
  // Each of the ten encounters stands ready for transfer: all recipients are chosen, the status is
  // 'review' and there is no award yet.
  const fights = Array.from({ length: 10 }, (_, index): DeviceEncounter => {
    const body = { ...spoils, loot, coinPurseId: purseId }
    return {
      id: `local-${index}`,
      code: 'device',
      body,
      revision: 1,
      status: 'review',
      updated_at: 1,
      rolls: [],
      award: null,
    }
  })
  await stored(page, fights)
  for (const [index, { id }] of fights.entries()) {
    await page.goto(`/encounters?encounter=${id}`)
    const answer = await ask(page, 'Transfer loot once', 'Transfer loot')
    // Click and timer start in the same call inside the page, so the pause counts from the click
    // itself. It grows from 0 to 45 milliseconds in steps of 5, to catch the transfer at different
    // points.
    await answer.evaluate((button: HTMLElement, pause) => {
      button.click()
      setTimeout(() => location.replace('about:blank'), pause)
    }, index * 5)
    await page.waitForURL('about:blank')
  }
  // A blank page opened by the page's own script keeps its origin, so the same database can still
  // be read from here.
  const after = await stored(page)
  // Either outcome is fine for a single encounter, but status and award must agree, and an award
  // needs its 3 lines (wand, arrows, coins) and the full 1000 XP.
  for (const { award, status } of after.encounters) {
    expect(status).toBe(award ? 'awarded' : 'review')
    if (award) expect([linesOf(after, award.receiptId).length, award.xp?.total]).toEqual([3, 1000])
  }
  const awarded = after.encounters.filter(({ award }) => award)
  const lines = after.ledger.filter(({ award }) => award)
  // This also finds lines without an owner: with 6 encounters awarded there must be exactly 18
  // award lines, and a line written for an encounter that stayed in review would make it 19.
  expect(lines).toHaveLength(3 * awarded.length)
})
