/*
 * Builds up a place and its shop through the market screens: names are pasted, a town gets its
 * size, picture and description, a list of goods is written, and a shop is opened there. The
 * town's settings flow into the new shop, and the list then replaces its stock and is swapped out
 * again. The stock is read straight from IndexedDB before and after, so the comparison doesn't
 * rest on what the screen shows. Along the way the layout is checked at several widths, and the
 * focus where a keyboard user would go on.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { expectUsable } from './expect-usable.ts'
import { atEachWidth, onPhone, travel, wide } from './travel.ts'

/**
 * The first line names the columns. The region stands in both rows but is created once, so with
 * its two towns this makes three new locations.
 */
const names = ['region,town', 'The Mistvale,Reedwick', 'The Mistvale,Alderford'].join('\n')

/**
 * These choices aren't native select fields: the combobox opens a list under the same label, and
 * the option is pressed there.
 */
async function choose(page: Page, label: string, option: string) {
  await page.getByRole('combobox', { name: label }).click()
  await page.getByRole('listbox', { name: label }).getByRole('option', { name: option }).click()
}

/** What the shops sell, as the database has it, read in the page without the application's help. */
function readStock(): Promise<StockLine[]> {
  // The whole function is sent to the browser, so it can't use anything from this module;
  // `StockLine` is a type and is gone by then.
  return new Promise((done) => {
    const opening = indexedDB.open('velto')
    opening.onsuccess = () => {
      const reading = opening.result.transaction('stock').objectStore('stock').getAll()
      reading.onsuccess = () => done(reading.result as StockLine[])
      // Closing right after the request is fine: the connection waits for the transaction that is
      // under way, so the reading still arrives.
      opening.result.close()
    }
  })
}

test('a region comes from pasted names; a shop in one of its towns is stocked for the winter, and gets its own goods back', async () => {
  const { page } = await travel('/market', { asDm: true, ...onPhone })
  await page.getByRole('button', { name: 'Import names' }).click()
  await page.getByLabel('Names to import').fill(names)
  await page.getByRole('button', { name: 'Review import' }).click()
  await page.getByText('3 new locations · 0 new shops').waitFor()
  await atEachWidth(page, expectUsable)
  await page.getByRole('button', { name: 'Import 3 new entries' }).click()
  await page.getByText('3 locations and 0 shops imported.').waitFor()

  await page.getByRole('button', { name: 'Manage regions, cities, towns and areas' }).click()
  await choose(page, 'Edit location', 'Reedwick')
  const size = page.getByRole('form', { name: 'Size of Reedwick' })
  await size.getByLabel('Size').selectOption('Small town')
  await size.getByLabel('Population').fill('about 900')
  await size.getByLabel("New shops' wealth").selectOption('Rich')
  await size.getByLabel("New shops' merchant purse").fill('250')
  await size.getByRole('button', { name: 'Save size' }).click()
  await size.getByText('Settlement size saved.').waitFor()
  await atEachWidth(page, expectUsable)
  // Any real picture will do, so the window itself is photographed. It goes in as a PNG and has to
  // come back as WebP when the town is shown.
  const picture = { name: 'reedwick.png', mimeType: 'image/png', buffer: await page.screenshot() }
  await page.getByLabel('Location image', { exact: true }).locator('input').setInputFiles(picture)
  await page.getByAltText('Location image preview').waitFor()
  await page.getByLabel('Player description').evaluate((field) => {
    field.focus()
    const clipboardData = new DataTransfer()
    // The word is broken at the end of a line, as in copied print. The description must later read
    // `lantern`, without the hyphen or the line break.
    const copied = 'Reeds as high as houses, and a lan-\ntern in each.'
    clipboardData.setData('text/plain', copied)
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    // All journeys share one clipboard, so what the browser does by itself is done here.
    if (field.dispatchEvent(paste)) document.execCommand('insertText', false, copied)
  })
  await page.getByRole('button', { name: 'Save location' }).click()
  // Whoever uses the keyboard goes on from there.
  await page.getByRole('combobox', { name: 'Edit location' }).and(page.locator(':focus')).waitFor()

  await choose(page, 'Party location', 'Reedwick')
  await page.getByText('Small town · about 900').waitFor()
  await page.getByText('Reeds as high as houses, and a lantern in each.').waitFor()
  const shown = page.getByRole('img', { name: 'Reedwick' })
  await expect.poll(() => shown.getAttribute('src')).toMatch(/^data:image\/webp/)

  await page.getByRole('button', { name: 'Shop lists' }).click()
  await page.getByRole('button', { name: 'New shop list' }).click()
  // The words are typed without choosing a field first, so this works only if the new list puts
  // the focus on its name.
  await page.keyboard.type('Winter goods')
  await page.getByLabel('Item 1 name').fill('Fur cloak')
  await page.getByLabel('Item 1 price').fill('4 gp')
  await page.getByRole('button', { name: 'Add item' }).click()
  // The second row gets the focus but stays empty. It isn't counted, which is why the finished
  // list has 1 item.
  await page.getByLabel('Item 2 name').and(page.locator(':focus')).waitFor()
  await atEachWidth(page, expectUsable)
  await page.getByRole('button', { name: 'Create list' }).click()
  await page.getByText('1 item', { exact: true }).waitFor()

  await page.getByRole('link', { name: 'New stocked shop' }).click()
  // The number must not start with nought, so an empty shop doesn't pass.
  await page.getByRole('heading', { name: /^Stock · [1-9]/ }).waitFor()
  await page.getByRole('button', { name: 'Shuffle the shop' }).click()
  // What came of it is in sight, with the next step.
  const open = page.getByRole('button', { name: 'Open this shop' })
  await expect.poll(() => open.evaluate((button) => button.getBoundingClientRect().bottom <= innerHeight)).toBe(true)
  await atEachWidth(page, expectUsable)
  await open.click()

  await page.setViewportSize(wide)
  // The 250 gp and the pressed `Rich` below come from what was saved for the town, since neither
  // was entered for this shop.
  await page.getByText('Purse 250 gp').waitFor()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.getByRole('button', { name: 'Rich', pressed: true }).waitFor()
  // Read once the shop is open and before any swap, as the measure for the last line.
  const before = await page.evaluate(readStock)
  // Whoever comes back finds the editor.
  await page.reload()
  const choice = page.getByLabel('Swap stock to', { exact: true })
  // An option is found by a part of its text and chosen by its value, because its full label may
  // say more than the list's name. Each swap is confirmed, then awaited by its message, and Escape
  // is pressed only once the focus is back on the choice, so the next swap starts from the closed
  // panel.
  const swapTo = async (list: string) => {
    await page.getByRole('button', { name: 'Shop lists' }).click()
    await choice.selectOption(await choice.locator('option', { hasText: list }).getAttribute('value'))
    await page.getByRole('button', { name: 'Swap stock' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Swap stock' }).click()
    await page.getByText('Stock last swapped to').filter({ hasText: list }).waitFor()
    await choice.and(page.locator(':focus')).waitFor()
    await page.keyboard.press('Escape')
  }
  await swapTo('Winter goods')
  const shelves = page.getByRole('list', { name: 'Shop items' }).locator('input')
  // These are the fields' present values in page order: one item with its name, its price and one
  // field left empty. Anything left of the old stock would make the row longer.
  await expect
    .poll(() => shelves.evaluateAll((fields) => fields.map((field) => Reflect.get(field, 'value'))))
    .toEqual(['Fur cloak', '4 gp', ''])
  await atEachWidth(page, expectUsable)
  // The first swap has kept the earlier goods as a list of their own, and this one brings them
  // back.
  await swapTo('stock before Winter goods')
  // The records themselves must be equal, so goods that merely look alike but were stored
  // differently would fail.
  await expect.poll(() => page.evaluate(readStock)).toEqual(before)
})
