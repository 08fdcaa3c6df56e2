/*
 * Takes a DM from the built-in goods to the first season of a trade economy. Each part needs the
 * one before: wheat comes from the catalogue, the rules switch trading on, the exchange deals in
 * wheat, and only then is a season prepared, cancelled, prepared again and approved. Along the
 * way, the screens are looked at in both widths.
 */
import { expect, test } from 'vitest'
import { expectUsable } from './expect-usable.ts'
import { atEachWidth, goTo, onPhone, travel, wide } from './travel.ts'

test('the DM stocks an exchange and lets a season come by dice', async () => {
  const { page } = await travel('/features/economy', { asDm: true, ...onPhone })
  // `exact` counts for plain names only; Playwright ignores it for a pattern, which has to bring
  // its own anchors.
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()
  await press(/^Built-in fantasy commodity catalogue/)
  await press('Select all missing goods')
  await atEachWidth(page, expectUsable)
  await press('Review selected commodities')
  await page.getByText('60 new commodities · 0 already present').waitFor()
  await atEachWidth(page, expectUsable)
  await press('Add reviewed commodities')
  await page.getByText('60 commodity definitions added.').waitFor()
  await press(/^Built-in fantasy commodity catalogue/)

  await press(/^Economy rules · Classic or Automatic/)
  await page.getByLabel('Enable campaign trade economy').check()
  await page.getByLabel('Market mode').selectOption('automatic')
  await atEachWidth(page, expectUsable)
  await press('Save economy rules')
  await page.getByText('Trading enabled').waitFor()
  await press(/^Economy rules · Classic or Automatic/)

  await press(/^Exchange workshop · stock, quotes and treasury/)
  await page.getByLabel('Exchange name').fill('Corn Exchange')
  await page.getByLabel('Trade Wheat').check()
  // The first attempt to save is meant to fail. Only the capacity changes after it, so it is the
  // 900 that make room for the 300 in stock.
  await press('Terms of Wheat')
  await page.getByLabel('Wheat: Available stock').fill('300')
  await press('Save exchange')
  await page
    .getByText('Wheat: Stock must fit capacity and the buyback price must not exceed the selling price.')
    .waitFor()
  await page.getByLabel('Wheat: Exchange stock capacity').fill('900')
  await atEachWidth(page, expectUsable)
  await press('Save exchange')
  await page.getByRole('button', { name: 'Adjust exchange treasury' }).waitFor()
  await press(/^Exchange workshop · stock, quotes and treasury/)

  // From here on the window is wide, so `atEachWidth` looks at the phone's width first and then
  // returns to this one.
  await page.setViewportSize(wide)
  const control = page.getByRole('button', { name: 'Manual season control & DM overrides' })
  await control.click()
  const preview = page.getByRole('region', { name: 'Seasonal settlement preview' })
  // Waits for the row of wheat before it reads, so that the text holds the quotes and not a
  // preview still on its way.
  const prepare = async () => {
    await press('Prepare manual season')
    await preview.getByRole('row', { name: 'Wheat seasonal quotes' }).waitFor()
    return preview.innerText()
  }
  const proposed = await prepare()
  await atEachWidth(page, expectUsable)
  await press('Cancel seasonal preview')
  // Cancelling must not give the DM another throw of the dice: the second preview has to read the
  // same, word for word.
  const again = await prepare()
  expect(again).toBe(proposed)
  await press('Approve manual season')
  await page.getByRole('button', { name: 'Prepare manual season' }).waitFor()

  // One entry, though two previews were prepared: the cancelled one leaves no trace in the
  // history.
  await press('Seasonal history · 1')
  await press(/ · season 1 · day 0 · manual$/)
  await page.getByText('Proposal approved unchanged').waitFor()
  await atEachWidth(page, expectUsable)
  await goTo(page, '/features/economy?commodity=starter.wheat')
  await page.getByRole('img', { name: 'Approved ask and bid prices for Wheat, seasons 0 to 1' }).waitFor()
})
