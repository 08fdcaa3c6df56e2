/*
 * Puts one page of sample controls through a series of conditions: open lists and dialogs, colours
 * set by the device, a phone's size and a very small window. They all act on the same page, so
 * whatever would disturb the next condition is closed or reset first. Barriers are looked for by a
 * helper, while focus and visibility are measured in the page itself.
 */
import { expect, test } from 'vitest'
import { themePresets } from '#platform/preferences/theme-presets.ts'
import { overflow } from './expect-usable.ts'
import { findBarriers } from './find-barriers.ts'
import { openPage } from './open-module.ts'
import { phone } from './travel.ts'

test('every control can be used by everybody, in every look', async () => {
  const page = await openPage('src/ui/specimen/index.html')
  await page.getByRole('heading', { name: 'Controls' }).waitFor()
  await expect.poll(() => findBarriers(page)).toEqual([])
  await page.getByRole('button', { name: 'Open a form' }).first().click()
  await page.getByRole('combobox', { name: 'Street' }).click()
  await page.getByRole('option', { name: 'Street 250' }).waitFor()
  await expect.poll(() => findBarriers(page)).toEqual([])

  // Where the device sets the colours, the choice in hand still stands out, and an example isn't taken for an entry.
  await page.emulateMedia({ forcedColors: 'active' })
  // Moves to an option, so that there is a choice in hand whose outline can be counted.
  await page.keyboard.press('ArrowDown')
  const outlines = page.getByRole('option').evaluateAll((all) => all.map((one) => getComputedStyle(one).outlineStyle))
  expect((await outlines).filter((style) => style === 'solid')).toHaveLength(1)
  // With undefined as the part, getComputedStyle describes the field itself; with the other, its
  // placeholder.
  const [entry, example] = await page
    .getByPlaceholder('Find an item…')
    .first()
    .evaluate((field) => [undefined, '::placeholder'].map((part) => getComputedStyle(field, part).color))
  expect(example).not.toBe(entry)
  await page.emulateMedia({ forcedColors: null })

  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Close' }).click()
  await expect.poll(() => page.getByText(`${themePresets[7].label}, paper`).count()).toBeGreaterThan(0)

  await page.setViewportSize(phone)
  await expect.poll(() => overflow(page)).toBe(0)

  // At 400 % zoom, a dialog shows what has the focus, all the way round.
  await page.setViewportSize({ width: 320, height: 256 })
  await page.getByRole('button', { name: 'Open a form' }).first().click()
  // A window of 1280 by 256 × 4 pixels comes down to this size at 400 %. Stop 0 is where the focus
  // lands on opening; the others are reached backwards.
  for (let stop = 0; stop < 6; stop += 1) {
    const focused = page.getByRole('dialog').locator(':focus')
    await expect.poll(() => focused.evaluate(isInSight), { message: `stop ${stop}` }).toBe(true)
    await page.keyboard.press('Shift+Tab')
  }
  await page.keyboard.press('Escape')

  // What a control opens above itself doesn't push it out of the window.
  const opener = page.getByRole('button', { name: 'Opens above' })
  await page.evaluate(() => {
    const [above, button] = [document.createElement('div'), document.createElement('button')]
    button.textContent = 'Opens above'
    // The growth waits for the next frame, so it comes after the browser has scrolled to the
    // focused button and pushes it away again.
    button.addEventListener('focus', () => requestAnimationFrame(() => (above.style.height = '2000px')))
    document.body.prepend(above, button)
    scrollTo(0, 0)
  })
  await opener.focus()
  // Before the page has grown, the button is in sight anyway and the check below would pass too
  // early.
  await page.waitForFunction(() => document.body.scrollHeight > 2000)
  await expect.poll(() => opener.evaluate(isInSight)).toBe(true)
})

/**
 * Tests the middle of the element. Outside the window elementFromPoint gives null, and
 * contains(null) is false: at top 300 and height 20, the middle is at 310, below a window 256
 * high. It runs in the page, so it can't use anything declared around it.
 */
function isInSight(element: Element): boolean {
  const { left, top, width, height } = element.getBoundingClientRect()
  return element.contains(document.elementFromPoint(left + width / 2, top + height / 2))
}
