/*
 * Follows the site's own links on the resources page and expects a real file behind each, fetched
 * from within the page so that plain paths resolve.
 */
import { expect, test } from 'vitest'
import { travel } from './travel.ts'

test('every license and credit that the resources name can be read', async () => {
  const { page } = await travel('/resources')
  await page.getByText('Technical references').click()
  const links = await page.locator('main article a').evaluateAll((all) => all.map((link) => link.getAttribute('href')))
  const files = links.filter((link) => link?.startsWith('/'))
  // Without this, a page that lists no files would pass, as an empty list has no faults.
  expect(files.length).toBeGreaterThan(10)
  const faults = await page.evaluate(async (paths) => {
    const answers = await Promise.all(paths.map(async (path) => ({ path, answer: await fetch(String(path)) })))
    // An address without a file answers with a page.
    return answers.filter(({ answer }) => !answer.ok || answer.headers.get('content-type')?.includes('html'))
  }, files)
  expect(faults).toEqual([])
})
