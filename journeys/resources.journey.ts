/*
 * Fetches each file of the site's own that the credits link to and collects the addresses that
 * fail.
 */
import { expect, inject, test } from 'vitest'
import { resourceCredits } from '#site/resources/resource-credits.ts'

test('every file that the credits name opens as one', async () => {
  const own = resourceCredits.flatMap(({ links }) => links.map(({ url }) => url)).filter((url) => url.startsWith('/'))
  const missing = await Promise.all(
    own.map(async (url) => {
      const { ok, headers } = await fetch(new URL(url, inject('site')))
      // Where there is no file, the application's page answers.
      return ok && !headers.get('content-type')?.startsWith('text/html') ? [] : url
    }),
  )
  // With no addresses at all, the check below would pass without testing anything.
  expect(own.length).toBeGreaterThan(0)
  expect(missing.flat()).toEqual([])
})
