/*
 * Walks the owner of a site through Test mode: in, a payment, a reset, and out again, while a
 * second account on the same site neither sees the mode nor may start it. What the device's
 * database holds is read before the first switch and compared after the last one, so whatever
 * happens in the test campaign must leave the owner's own records as they were. The other person
 * looks in while the owner's test campaign is still on.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createDmAccount, skipOpening } from './dm-account.ts'
import { openOwnedSite } from './owned-site.ts'
import { goTo, phone, travel } from './travel.ts'

/** Every record that the device keeps of its own campaign. */
const recordsOf = (page: Page) =>
  page.evaluate(async () => {
    // No version is named, so the database opens as it stands and nothing is upgraded.
    const db = await new Promise<IDBDatabase>((done) => {
      const opening = indexedDB.open('velto')
      opening.onsuccess = () => done(opening.result)
    })
    const stores = [...db.objectStoreNames]
    // One transaction covers all stores, and `map` asks each of them before anything is awaited.
    // That keeps the transaction open and makes the records one picture of the same moment.
    const transaction = db.transaction(stores)
    const all = stores.map(async (store) => {
      const reading = transaction.objectStore(store).getAll()
      await new Promise((done) => (reading.onsuccess = done))
      return [store, reading.result as unknown[]] as const
    })
    const records = await Promise.all(all)
    // A connection left open could hold up the application when it wants to upgrade or delete the
    // database.
    db.close()
    return records
  })

test('the site’s owner tries things out, and nobody else hears of it', async () => {
  const { site, owner } = await openOwnedSite()
  const other = await createDmAccount(site, 'ann@example.org')
  const { page } = await travel('/settings#test-mode', { baseURL: site, account: owner, before: skipOpening })
  const testMode = page.getByLabel('Enable Test mode')
  await testMode.waitFor()
  const records = await recordsOf(page)
  // Makes sure that there is something to compare in the end: two empty readings would be equal as
  // well.
  expect(records.find(([store]) => store === 'purses')?.[1]).toHaveLength(6)

  await testMode.click()
  await page.getByRole('button', { name: 'DM, dungeon master. Change role. Test mode' }).waitFor()
  await page.getByRole('link', { name: 'Party' }).click()
  await page.getByRole('tab', { name: 'Funds & inventory' }).click()
  // A locator looks anew each time it is used, so this one also serves after the payment and after
  // the reset.
  const wallet = page.getByRole('listitem').filter({ has: page.getByRole('link', { name: 'Test character 1' }) })
  await wallet.getByText('100 gp').waitFor()
  expect(await page.getByRole('link', { name: /^Test character/ }).count()).toBe(4)
  await page.getByRole('button', { name: 'Payment' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Funds for the payment').selectOption('Test character 1')
  await dialog.getByLabel('Payment amount').fill('100 gp')
  await dialog.getByLabel('Payment note').fill('Everything')
  await dialog.getByRole('button', { name: 'Pay funds' }).click()
  await dialog.getByRole('button', { name: 'Close' }).click()
  // 100 gp less 100 gp: the sum has to go from this character's entry. After the reset below, the
  // same entry must show it again.
  await wallet.getByText('100 gp').waitFor({ state: 'detached' })

  await page.getByRole('link', { name: 'Desk' }).click()
  await page.getByRole('button', { name: 'Reset Test mode — clear all data' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Reset Test campaign' }).click()
  await page.getByText('Test campaign reset').waitFor()
  await page.getByRole('link', { name: 'Party' }).click()
  await page.getByRole('tab', { name: 'Funds & inventory' }).click()
  await wallet.getByText('100 gp').waitFor()

  // Meanwhile, on somebody else's phone.
  const { page: elsewhere } = await travel('/settings#test-mode', {
    baseURL: site,
    account: other,
    before: skipOpening,
    viewport: phone,
    expectedFault: /403/,
  })
  // That a text is missing proves something only once the screen is there. So the library's answer
  // has to be complete, where null means that it came without an error, and a button of the
  // settings has to be drawn.
  const asked = await elsewhere.waitForResponse('**/api/account/library*')
  expect(await asked.finished()).toBeNull()
  await elsewhere.getByRole('button', { name: 'Diagnostic reports' }).waitFor()
  expect(await elsewhere.getByText('Test mode').count()).toBe(0)
  // Asks the server directly, with the other account's valid token: a hidden switch alone wouldn't
  // pass. The browser logs the refusal as an error, which is why this traveller expects a 403.
  const refused = await elsewhere.evaluate(async (token) => {
    const body = JSON.stringify({ action: 'create', characters: 4, gold: 100, hp: 20 })
    const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
    return (await fetch('/api/account/owner/test-mode', { method: 'POST', headers, body })).status
  }, other.token)
  expect(refused).toBe(403)

  await goTo(page, '/settings#test-mode')
  await testMode.click()
  await page.getByRole('button', { name: 'Select campaign: Party overview' }).waitFor()
  expect(await page.getByText('Test mode', { exact: true }).count()).toBe(1)
  // Stores come sorted by name and records by key, so equal contents also come in equal order.
  expect(await recordsOf(page)).toEqual(records)
})
