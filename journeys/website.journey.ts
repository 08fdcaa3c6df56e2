/*
 * Checks the public pages from outside: the files that the credits link to, the scroll position on
 * the way through the website's pages, and the way back from a profile to the list. The first test
 * asks the server directly with fetch, the others drive a page of phone size. Positions are mostly
 * polled, since the browser may scroll only after a heading is there.
 */
import { expect, test } from 'vitest'
import { resourceCredits } from '#site/resources/resource-credits.ts'
import { stage } from './stage.ts'
import { blank, goTo, phone, travel } from './travel.ts'

test('every file that the credits name opens as one', async () => {
  const own = resourceCredits.flatMap(({ links }) => links.map(({ url }) => url)).filter((url) => url.startsWith('/'))
  const missing = await Promise.all(
    own.map(async (url) => {
      const { ok, headers } = await fetch(new URL(url, stage().site))
      // Where there is no file, the application's page answers.
      return ok && !headers.get('content-type')?.startsWith('text/html') ? [] : url
    }),
  )
  // With no address of our own in the credits, the list of missing files would be empty too, and
  // the check below would pass without a single request.
  expect(own.length).toBeGreaterThan(0)
  expect(missing.flat()).toEqual([])
})

test('from page to page of the website nothing of the application loads, and Back finds the place again', async () => {
  // An address leads to its section, though the fonts come after it.
  const { page } = await travel('/privacy#security', { viewport: phone })
  const heading = page.getByRole('heading', { name: 'Security limits' })
  await page.evaluate(() => document.fonts.ready)
  // The distance is measured from the top of the window. A heading without a box counts as 0, so
  // the poll goes on until it stands at 32.
  await expect.poll(async () => Math.round((await heading.boundingBox())?.y ?? 0)).toBe(32)

  const follow = (name: string) => page.getByRole('contentinfo').getByRole('link', { name, exact: true }).click()
  await follow('Donate')
  await follow('Privacy')
  await heading.scrollIntoViewIfNeeded()
  const place = await page.evaluate(() => window.scrollY)
  await follow('Resources')
  await page.getByRole('heading', { level: 1, name: /resources/i }).waitFor()
  await page.reload()
  await page.getByRole('heading', { level: 1, name: /resources/i }).waitFor()
  await page.goBack()
  await heading.waitFor()
  // Only if the page was scrolled this far before it was left does the next check tell a place
  // found again from a page that begins at its top.
  expect(place).toBeGreaterThan(500)
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBeGreaterThan(500)
  // A page begins at its top where the link's place isn't there yet.
  await goTo(page, '/resources#still-loading')
  await page.getByRole('heading', { level: 1, name: /resources/i }).waitFor()
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBe(0)
  const loaded = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  expect(loaded.filter((name) => name.includes('campaign-providers'))).toEqual([])
})

test('whoever looks at one of many profiles comes back to its place in the list', async () => {
  const { page } = await travel(blank, { viewport: phone })
  const profile = (place: number) => ({
    handle: `member-${place}`,
    name: `Member ${place}`,
    games: [],
    member_since: 0,
  })
  // Stands in for the server, 24 members at a time. The offset 24 gives members 24 to 47, so
  // Member 40 is there only after "Show more". A request without an offset counts as 0.
  await page.route('**/api/account/community/**', (route) => {
    const { pathname, searchParams } = new URL(route.request().url())
    const offset = Number(searchParams.get('offset'))
    const profiles = Array.from({ length: 24 }, (_, index) => profile(offset + index))
    const answer = pathname.endsWith('directory') ? { profiles, total: 72 } : { profile: profile(40), self: false }
    return route.fulfill({ json: { ...answer, signedIn: false } })
  })
  await page.goto('/community')
  await page.getByRole('button', { name: 'Show more' }).click()
  const found = page.getByRole('link', { name: 'Member 40' })
  await found.scrollIntoViewIfNeeded()
  await page.evaluate(() => document.fonts.ready)
  const place = () => page.evaluate(() => Math.round(window.scrollY))
  for (const goBack of [() => page.goBack(), () => page.getByRole('link', { name: 'Back to the directory' }).click()]) {
    const before = await place()
    await found.click()
    await page.getByRole('heading', { level: 1, name: 'Member 40' }).waitFor()
    await goBack()
    await found.waitFor()
    await expect.poll(place).toBe(before)
  }
})
