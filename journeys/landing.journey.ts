/*
 * Checks the first page around the moment when scripts take over from the server's HTML, and then
 * its row of areas. The first two tests leave a trace in the document before the application runs
 * and look for it afterwards.
 */
import { expect, test } from 'vitest'
import { expectUsable } from './expect-usable.ts'
import { atEachWidth, blank, phone, travel } from './travel.ts'

test('what the server wrote of the first page stands as it is when the application takes it over', async () => {
  const { page } = await travel('/welcome', {
    viewport: phone,
    before: () => {
      // The mark sits on the heading element itself. If the application drew a new heading instead
      // of keeping this one, the mark would be gone.
      const mark = () => document.querySelector('h1')?.setAttribute('data-written', '')
      document.addEventListener('readystatechange', mark, { once: true })
    },
  })
  // Too early, as a rule: it opens all the same.
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('navigation', { name: 'Website', exact: true }).getByRole('link', { name: 'Help' }).waitFor()
  await expect.poll(() => page.locator('h1[data-written]').count()).toBe(1)
})

test('before the scripts are there, the first page has its own address, and whoever reads on keeps the place', async () => {
  const { page } = await travel(blank, {
    viewport: phone,
    before: () => {
      const readOn = () => {
        window.scrollTo(0, 300)
        document.documentElement.dataset.readAt = window.location.pathname
      }
      // The first change of state comes when the HTML has been parsed, before deferred scripts
      // run.
      document.addEventListener('readystatechange', readOn, { once: true })
    },
  })
  await page.goto('/')
  await page.waitForFunction(() => !('drawn' in document.documentElement.dataset))
  // The reader was at 300, so 250 leaves some room for a shift in layout.
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBeGreaterThan(250)
  // Otherwise, "Open the app" would take the page's place in the browser's history, and Back would leave the site.
  await expect.poll(() => page.locator('html').getAttribute('data-read-at')).toBe('/welcome')
})

test('the first page leads through its eight areas, on a phone and a wide screen', async () => {
  const { page } = await travel('/welcome', { viewport: phone, hasTouch: true })
  const back = page.getByRole('button', { name: 'Previous areas' })
  const on = page.getByRole('button', { name: 'Next areas' })
  const steps = async (button: typeof on) => {
    let count = 0
    for (; await button.isEnabled(); count += 1) {
      await button.click()
      // The buttons follow the track's own scrolling, which comes with the next picture.
      await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))))
    }
    return count
  }
  await atEachWidth(page, async () => {
    await on.scrollIntoViewIfNeeded()
    await expect.poll(() => back.isDisabled()).toBe(true)
    // Going on must come first, since back is disabled at the start. Returning also leaves the
    // track at its beginning for the next width. Each way takes 3 to 7 presses.
    for (const button of [on, back]) {
      const count = await steps(button)
      expect(count).toBeGreaterThan(2)
      expect(count).toBeLessThan(8)
    }
    await expectUsable(page)
  })
})
