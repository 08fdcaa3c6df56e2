import { expect, inject, test } from 'vitest'
import { resourceCredits } from '#site/resources/resource-credits.ts'
import { phone, travel } from './travel.ts'

test('every file that the credits name opens as one', async () => {
  const own = resourceCredits.flatMap(({ links }) => links.map(({ url }) => url)).filter((url) => url.startsWith('/'))
  const missing = await Promise.all(
    own.map(async (url) => {
      const { ok, headers } = await fetch(new URL(url, inject('site')))
      // Where there is no file, the application's page answers.
      return ok && !headers.get('content-type')?.startsWith('text/html') ? [] : url
    }),
  )
  expect(own.length).toBeGreaterThan(0)
  expect(missing.flat()).toEqual([])
})

test('an address leads to its section of the privacy page, though the fonts come after it', async () => {
  const { page } = await travel('/privacy#security', { viewport: phone })
  const heading = page.getByRole('heading', { name: 'Security limits' })
  await page.evaluate(() => document.fonts.ready)
  await expect.poll(async () => Math.round((await heading.boundingBox())?.y ?? 0)).toBe(32)
})
