/*
 * Checks the owner's monitor in two ways: that it can be read and written to, and that its code
 * doesn't reach a member's browser. First the owner registers a log, records an entry and finds it
 * by a word of its text. Then two phone-sized sessions with the same settings, one the owner's and
 * one a member's, are compared by the files the browser says it loaded. The owner's list must name
 * monitor files before the member's empty one means anything.
 */
import { expect, test } from 'vitest'
import { createDmAccount, skipOpening } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { openOwnedSite } from './owned-site.ts'
import { phone, travel } from './travel.ts'
import { fullSnapshot } from '../src/monitor/testing/full-snapshot.ts'

/** Browsers name only the first 250 files that a page loads, and the account's are more. */
const rememberAllFiles = () => performance.setResourceTimingBufferSize(10_000)

test('the owner sees that all is well, writes something down and finds it again; nobody else loads the monitor', async () => {
  const { site, owner } = await openOwnedSite()
  const device = { baseURL: site, account: owner, before: skipOpening }
  const { page } = await travel('/account#field-monitor', device)
  const word = page.getByTestId('field-status-word')
  await expect.poll(() => word.textContent()).toBe('HEALTHY')
  await page.getByRole('link', { name: /^\d info: open diagnostics/ }).click()
  const diagnostics = page.getByRole('region', { name: 'Component diagnostics' })
  await diagnostics.getByRole('heading', { name: /^Cloudflare · Coverage limit/ }).waitFor()
  expect(await diagnostics.getByRole('heading', { name: /Current and healthy/ }).count()).toBe(0)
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
  // This choice depends on the log registered above, just as the search further down depends on
  // the entry recorded here.
  await page.getByLabel('Registered log').selectOption('Tavern feed')
  await page.getByLabel('Actual observation time').fill('2026-01-05T10:00')
  await page.getByLabel('Plain-English explanation').fill('A quiet evening.')
  await expectUsable(page)
  await page.getByRole('button', { name: 'Record log entry' }).click()
  await page.getByText('Entry recorded.', { exact: false }).waitFor()
  await journal.getByRole('link', { name: 'Monitoring logs' }).click()
  await page.getByLabel('Search explanations').fill('quiet')
  await page.getByRole('button', { name: 'Search logs' }).click()
  await page.locator('#monitor-history').getByText('A quiet evening.').waitFor()

  await page.getByRole('tab', { name: 'Administration' }).click()
  await page.getByRole('button', { name: 'Open server monitor' }).click()
  await page.getByText('Service checks passed').waitFor()
  await expectUsable(page)

  // With every reading it is usable on a phone, and nobody else loads it.
  const small = { baseURL: site, before: rememberAllFiles, asDm: true, viewport: phone, hasTouch: true }
  const { page: full } = await travel('/account', { ...small, account: owner })
  // The server's answer is replaced with a snapshot made anew at each request, so its time is that
  // of the request. The route is set before the tab is opened, so that the readings shown there
  // come from here.
  await full.route('**/owner/monitor?*', (route) => route.fulfill({ json: fullSnapshot(Date.now()) }))
  const loaded = () =>
    full.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname))
  await full.getByRole('tab', { name: 'Field monitor' }).click()
  await full.getByText('Database rows written').first().click()
  await full.getByRole('button', { name: 'Copy diagnostics: Database rows written' }).waitFor()
  await expectUsable(full)
  // If the files were renamed so that the pattern matched none, the check on the member would pass
  // for the wrong reason; this one would fail first.
  const ownersFiles = (await loaded()).filter((path) => /monitor|widget/.test(path))
  expect(ownersFiles.length).toBeGreaterThan(0)

  const account = await createDmAccount(site, 'ann@example.org', 'Ann')
  const { page: member } = await travel('/account', { ...small, account })
  // The tabs that nobody looks at load together, once the page is calm.
  await member.locator('#bug-reports').waitFor({ state: 'attached' })
  // The list is read after the late tabs are attached, since files that load with them would be
  // missed before.
  const theirs = await member.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  expect(theirs.filter((path) => /monitor|widget/.test(path))).toEqual([])
})
