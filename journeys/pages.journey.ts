/*
 * Visits each address in `pageHeads` in turn, and compares the status and title that the server
 * sends with what the browser then shows. An unknown address has to name itself as such and ask
 * not to be indexed.
 */
import { expect, test } from 'vitest'
import { pageHeads } from '#contract/page-heads.ts'
import { pageTitle } from '#shell/links/page-title.ts'
import { travel } from './travel.ts'

test('every address has its own page, under its title', async () => {
  const { page } = await travel('/', { asDm: true })
  for (const [pattern, { title, robots }] of Object.entries(pageHeads)) {
    // `$feature` becomes `bank`, and the first parameter after that becomes `a1`, so `/things/$id`
    // would be visited as `/things/a1`.
    const path = pattern.replace('$feature', 'bank').replace(/\$\w+/, 'a1')
    const served = await page.goto(path)
    expect({ path, status: served?.status() }).toEqual({ path, status: 200 })
    // The served text writes `&` as a character reference, so a title `A & B` is looked for as `A
    // &#38; B`.
    expect(await served?.text()).toContain(`<title>${title.replaceAll('&', '&#38;')}</title>`)
    await page.getByRole('heading', { level: 1 }).waitFor()
    // The application names its windows after the screens, so that several can be told apart.
    expect([title, `${pageTitle(path, true)} · Coinreckoner`]).toContain(await page.title())
    expect(await page.getByText('Page not found').count()).toBe(0)
    expect(await page.locator('meta[name=robots]').count()).toBe(robots ? 1 : 0)
  }
})

test('an unknown address says so, to people and to search engines', async () => {
  const { page } = await travel('/nowhere/at/all', { expectedFault: /404/ })
  await page.getByRole('heading', { name: 'Page not found' }).waitFor()
  expect(await page.title()).toBe('Page not found · Coinreckoner')
  expect(await page.locator('meta[name=robots]').getAttribute('content')).toBe('noindex')
})
