/*
 * Takes a site's owner through the monitor, its log registry and search, a phone view filled with
 * readings, and a test campaign that is spent and reset. A second account then visits the same
 * site and must find none of it, neither on screen, nor among the loaded files, nor through a
 * direct request. The owner's page stays open meanwhile, and its stored records are read before
 * Test mode and again after it, so the order of these steps carries the proof. `recordsOf` and
 * `monitorFiles` run inside the browser page and hand plain data back to be compared.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createDmAccount } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { openOwnedSite } from './owned-site.ts'
import { goTo, phone, travel, wide } from './travel.ts'
import { fullSnapshot } from '#monitor/testing/full-snapshot.ts'

/** Browsers name only the first 250 files that a page loads, and the account's are more. */
const rememberAllFiles = () => performance.setResourceTimingBufferSize(10_000)

/** The files of the monitor that a page has loaded. */
const monitorFiles = async (page: Page) => {
  // These entries belong to the document that is open now, so a reload starts the list afresh.
  // Only the path of each address is kept, so that a query can't match the pattern below.
  const paths = await page.evaluate(() =>
    performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname),
  )
  return paths.filter((path) => /monitor|widget/.test(path))
}

/** Every record that the device keeps of its own campaign. */
const recordsOf = (page: Page) =>
  page.evaluate(async () => {
    // Opened without a version number, an existing database keeps the version it has, and no
    // upgrade runs.
    const db = await new Promise<IDBDatabase>((done) => {
      const opening = indexedDB.open('velto')
      opening.onsuccess = () => done(opening.result)
    })
    const stores = [...db.objectStoreNames]
    // One transaction over all the stores gives a single picture of the moment; with one for each
    // store, a write could fall in between.
    const transaction = db.transaction(stores)
    // Each callback asks for its records before its first `await`, so all requests are placed in
    // the same turn. A transaction that has no requests left ends by itself, and later ones would
    // fail.
    const all = stores.map(async (store) => {
      const reading = transaction.objectStore(store).getAll()
      await new Promise((done) => (reading.onsuccess = done))
      return [store, reading.result as unknown[]] as const
    })
    // The results keep the order of the store names, which the browser sorts, so two readings can
    // be compared as they are.
    const records = await Promise.all(all)
    // A connection left open would hold up any later upgrade or deletion of the database.
    db.close()
    return records
  })

test('the site’s owner sees that all is well and tries things out, and nobody else hears of it', async () => {
  const { site, owner } = await openOwnedSite()
  const device = { baseURL: site, asDm: true, before: rememberAllFiles }
  const { page } = await travel('/account#field-monitor', { ...device, account: owner })
  const word = page.getByTestId('field-status-word')
  await expect.poll(() => word.textContent()).toBe('HEALTHY')
  await page.getByRole('link', { name: /^\d info: open diagnostics/ }).click()
  const diagnostics = page.getByRole('region', { name: 'Component diagnostics' })
  await diagnostics.getByRole('heading', { name: /^Cloudflare · Coverage limit/ }).waitFor()
  // A count of nought is also true of an empty region, which is why a heading that must be there
  // is awaited first.
  await expect.poll(() => diagnostics.getByRole('heading', { name: /Current and healthy/ }).count()).toBe(0)
  await expectUsable(page)

  const journal = page.getByRole('navigation', { name: 'Monitoring details' })
  await journal.getByRole('link', { name: 'Log registry' }).click()
  await page.getByText('Register an external or future log').click()
  await page.getByLabel('Stable log ID').fill('tavern')
  await page.getByLabel('Name', { exact: true }).fill('Tavern feed')
  await page.getByLabel('Purpose and source').fill('What is heard there.')
  await page.getByRole('button', { name: 'Register log' }).click()
  await page.getByText('Log registered.', { exact: false }).waitFor()
  await page.getByText('Record an external log entry').click()
  // The new log is offered under the name it was given above, so this step depends on the
  // registration being finished.
  await page.getByLabel('Registered log').selectOption('Tavern feed')
  await page.getByLabel('Actual observation time').fill('2026-01-05T10:00')
  await page.getByLabel('Plain-English explanation').fill('A quiet evening.')
  await expectUsable(page)
  await page.getByRole('button', { name: 'Record log entry' }).click()
  await page.getByText('Entry recorded.', { exact: false }).waitFor()
  await journal.getByRole('link', { name: 'Monitoring logs' }).click()
  await page.getByLabel('Search explanations').fill('quiet')
  await page.getByRole('button', { name: 'Search logs' }).click()
  // The search is limited to the history, so the same sentence in a form field or message
  // elsewhere doesn't count as a result.
  await page.locator('#monitor-history').getByText('A quiet evening.').waitFor()

  await page.getByRole('tab', { name: 'Administration' }).click()
  await page.getByRole('button', { name: 'Open server monitor' }).click()
  await page.getByText('Service checks passed').waitFor()
  await expectUsable(page)

  // With every reading it is usable on a phone.
  await page.route('**/owner/monitor?*', (route) => route.fulfill({ json: fullSnapshot(Date.now()) }))
  await page.setViewportSize(phone)
  // The prepared answer has to be in place before this reload, so that the page that starts here
  // gets its readings from it.
  await page.reload()
  await page.getByRole('tab', { name: 'Field monitor' }).click()
  await page.getByText('Database rows written').first().click()
  await page.getByRole('button', { name: 'Copy diagnostics: Database rows written' }).waitFor()
  await expectUsable(page)
  // This shows that the pattern does find the monitor's files. Without it, the empty list that is
  // expected of the other account further down would prove nothing.
  expect((await monitorFiles(page)).length).toBeGreaterThan(0)

  await page.setViewportSize(wide)
  await goTo(page, '/settings#test-mode')
  const testMode = page.getByLabel('Enable Test mode')
  await testMode.waitFor()
  // Taken before Test mode is switched on, as the measure for the last line of this journey.
  const records = await recordsOf(page)
  // Each entry is a pair of store name and records. Six purses show that the real campaign was
  // read, since two empty readings would be equal as well.
  expect(records.find(([store]) => store === 'purses')?.[1]).toHaveLength(6)

  await testMode.click()
  await page.getByRole('button', { name: 'DM, dungeon master. Change role. Test mode' }).waitFor()
  await page.getByRole('link', { name: 'Party' }).click()
  await page.getByRole('tab', { name: 'Funds & inventory' }).click()
  // A locator searches anew each time it is used, so this one still holds after the reset has
  // replaced the test campaign.
  const wallet = page.getByRole('listitem').filter({ has: page.getByRole('link', { name: 'Test character 1' }) })
  await wallet.getByText('100 gp').waitFor()
  await expect.poll(() => page.getByRole('link', { name: /^Test character/ }).count()).toBe(4)
  await page.getByRole('button', { name: 'Payment' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Funds for the payment').selectOption('Test character 1')
  await dialog.getByLabel('Payment amount').fill('100 gp')
  await dialog.getByLabel('Payment note').fill('Everything')
  await dialog.getByRole('button', { name: 'Pay funds' }).click()
  await dialog.getByRole('button', { name: 'Close' }).click()
  // The whole 100 gp is paid out, so the amount has to vanish from the wallet. Only then does its
  // return after the reset mean anything.
  await wallet.getByText('100 gp').waitFor({ state: 'detached' })

  await page.getByRole('link', { name: 'Desk' }).click()
  await page.getByRole('button', { name: 'Reset Test mode — clear all data' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Reset Test campaign' }).click()
  await page.getByText('Test campaign reset').waitFor()
  await page.getByRole('link', { name: 'Party' }).click()
  await page.getByRole('tab', { name: 'Funds & inventory' }).click()
  await wallet.getByText('100 gp').waitFor()

  // Meanwhile, on somebody else's phone.
  const other = await createDmAccount(site, 'ann@example.org', 'Ann')
  // The second visitor shares the owner's settings except for the account and the phone. The 403
  // is announced because the request below is meant to be refused.
  const { page: elsewhere } = await travel('/settings#test-mode', {
    ...device,
    account: other,
    viewport: phone,
    hasTouch: true,
    expectedFault: /403/,
  })
  // Both waits come before the count of nought, which would otherwise hold simply because the
  // settings weren't there yet.
  await elsewhere.waitForResponse('**/api/account/library*')
  await elsewhere.getByRole('button', { name: 'Diagnostic reports' }).waitFor()
  await expect.poll(() => elsewhere.getByText('Test mode').count()).toBe(0)
  // The request carries this account's own token, so the refusal depends on who asks and not on a
  // missing sign-in. The token is passed as an argument because the function runs in the browser,
  // where the test's variables don't exist.
  const refused = await elsewhere.evaluate(async (token) => {
    const body = JSON.stringify({ action: 'create', characters: 4, gold: 100, hp: 20 })
    const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
    return (await fetch('/api/account/owner/test-mode', { method: 'POST', headers, body })).status
  }, other.token)
  expect(refused).toBe(403)
  await goTo(elsewhere, '/account')
  // The tabs that nobody looks at load together, once the page is calm.
  await elsewhere.locator('#bug-reports').waitFor({ state: 'attached' })
  // An empty list passes at the first look, so the wait for the hidden tabs above is what gives
  // this check its weight.
  await expect.poll(() => monitorFiles(elsewhere)).toEqual([])

  await goTo(page, '/settings#test-mode')
  // The same control now leads out of Test mode, and the campaign's own name shows that the switch
  // is done before anything is read.
  await testMode.click()
  await page.getByRole('button', { name: 'Select campaign: Party overview' }).waitFor()
  await expect.poll(() => page.getByText('Test mode', { exact: true }).count()).toBe(1)
  // Paying, resetting and leaving the test campaign must have left each stored record of the real
  // one as it was.
  await expect.poll(() => recordsOf(page)).toEqual(records)
})
