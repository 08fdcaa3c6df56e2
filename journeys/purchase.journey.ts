/*
 * Plays through buying and selling at a shop and compares the page with sums worked out
 * beforehand: stock left, coins in the purse, where the focus is and where a row stands on the
 * screen. Each test opens its campaign through `travel`, and its steps build on one another, so a
 * purchase added or moved changes the numbers expected after it. The first test sets two windows
 * against each other, the second runs the same errand by mouse and keyboard, as DM and as player,
 * and the third uses a list too long to be drawn at once.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { hastyPause } from '#platform/one-press.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { campaign, purse, stockLine } from '#model/testing/campaign.ts'
import { overflow } from './expect-usable.ts'
import { byKeyboard, byMouse, goToShop, phone, ropeIn, sitDownAsPlayer, tabTo, travel, wide } from './travel.ts'

const payer = (page: Page) => page.getByRole('group', { name: 'Counter purse' })

test('other windows see a purchase, which survives a reload, and two that buy at once both get theirs', async () => {
  const { page, openWindow } = await travel('/', { asDm: true, viewport: phone })
  await goToShop(page)
  await ropeIn(page).getByText('6 left').waitFor()
  const second = await openWindow(page.url())

  await ropeIn(page).getByRole('button', { name: 'Buy' }).click()
  await page.getByText('Purchase recorded.').waitFor()
  // The second window is never reloaded, so the new count has to reach it by itself.
  await ropeIn(second).getByText('5 left').waitFor()
  await page.reload()
  await ropeIn(page).getByText('5 left').waitFor()
  // One rope costs 2 sp, so a purse of 47 gp, 1 sp comes down to 46 gp, 9 sp.
  await expect.poll(() => payer(page).textContent()).toContain('46 gp, 9 sp')

  // A double press buys once.
  const buy = (on: Page) =>
    on.getByRole('listitem').filter({ hasText: 'Iron pot' }).getByRole('button', { name: 'Buy' })
  // Runs inside the page and sends both clicks in one go, with no round trip to the test between
  // them. They bubble so that listeners further up the tree hear them too.
  const pressTwice = (button: HTMLElement | SVGElement) => {
    for (let press = 0; press < 2; press += 1) button.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  }
  // Both windows buy at the same time. One pot for each window leaves 1; if the double press
  // counted twice, none would be left.
  await Promise.all([buy(page).evaluate(pressTwice), buy(second).click()])
  for (const window of [page, second])
    await window.getByRole('listitem').filter({ hasText: 'Iron pot' }).getByText('1 left').waitFor()

  // Why nothing was bought is in sight, though the button stands just above the bar below.
  await ropeIn(page).getByLabel('Quantity of Hempen rope, 50 ft').fill('99')
  const bar = await page.getByRole('navigation', { name: 'Sections' }).boundingBox()
  const tooMany = ropeIn(page).getByRole('button', { name: 'Buy' })
  // Puts the lower edge of the button 8 pixels above the bar. With the edge at 700 and the bar at
  // 780 it scrolls by -72, and the edge lands on 772.
  await tooMany.evaluate((button, top) => scrollBy(0, button.getBoundingClientRect().bottom - top + 8), bar?.y ?? 0)
  await tooMany.click({ force: true })
  const fault = ropeIn(page).getByRole('alert').filter({ hasText: 'Only 5 left.' })
  // Asks which element is topmost at a point just inside the line's left edge, halfway down. A bar
  // lying over the line gives another element, and a point outside the window gives null; both
  // count as out of sight.
  const isInSight = (line: HTMLElement | SVGElement) => {
    const { left, top, height } = line.getBoundingClientRect()
    return line.contains(document.elementFromPoint(left + 4, top + height / 2))
  }
  await expect.poll(() => fault.evaluate(isInSight)).toBe(true)
})

test.each([
  ['the DM with a phone', { viewport: phone }, true, byMouse],
  ['the DM with a keyboard alone', { viewport: wide }, true, byKeyboard],
  ['a player with a phone', { viewport: phone }, false, byMouse],
])('%s reads how a price comes about, buys three ropes and sells one thing', async (_who, size, isDm, press) => {
  const { page } = await travel('/', { asDm: true, ...size })
  await goToShop(page)
  if (!isDm) await sitDownAsPlayer(page)
  const rope = ropeIn(page)
  // Measured from the top of the window, so a change in scroll position shows as well as a change
  // in layout.
  const place = () => rope.evaluate((row) => row.getBoundingClientRect().top)

  await press(rope.getByRole('button', { name: 'Why this price?' }))
  const lines = rope.getByRole('region', { name: 'Price breakdown' })
  await lines.getByText('List price 20 cp').waitFor()
  const quantity = rope.getByLabel('Quantity of Hempen rope, 50 ft')
  // A click would bring the keyboard case to the field by mouse, so that case has to reach it with
  // Tab.
  if (press === byMouse) await quantity.click()
  else await tabTo(quantity)
  // What stands there is selected: typing replaces it.
  await page.keyboard.type('3')
  await lines.getByText('20 cp each × 3').waitFor()
  await rope.getByText('3 × 2 sp = 6 sp. Available 47 gp, 1 sp; afterward 46 gp, 5 sp.').waitFor()

  // Enter buys, and again: nothing has moved, the lines are open and the focus is where it was.
  const before = await place()
  // Six ropes go in two lots of three: 47 gp, 1 sp falls to 46 gp, 5 sp and then to 45 gp, 9 sp.
  for (const left of [3, 0]) {
    await page.keyboard.press('Enter')
    await rope.getByText(`${left} left`).waitFor()
    // Keeps the second Enter apart from the first, so that it counts as a purchase of its own and
    // not as a double press.
    await page.waitForTimeout(hastyPause)
  }
  await lines.waitFor()
  await expect.poll(place).toBe(before)
  await expect.poll(() => quantity.evaluate((field) => field === document.activeElement)).toBe(true)
  await expect.poll(() => payer(page).textContent()).toContain('45 gp, 9 sp')

  // A message gives the focus back to where it came from, but not out of the receipt that it opens.
  await press(page.getByRole('button', { name: 'View receipt' }).first())
  const receipt = page.getByRole('dialog', { name: 'Purchase receipt' })
  await expect.poll(() => receipt.evaluate((dialog) => dialog.contains(document.activeElement))).toBe(true)
  await page.keyboard.press('Escape')
  await receipt.waitFor({ state: 'detached' })

  // Undoing one lot gives the DM back 6 sp and three ropes, so the two cases hold different sums
  // from here on.
  if (isDm) {
    await press(page.getByRole('button', { name: 'Undo' }).first())
    await page.getByText('The coins and the shop stock are back.').waitFor()
    await rope.getByText('3 left').waitFor()
  } else await expect.poll(() => page.getByRole('button', { name: 'Undo' }).count()).toBe(0)

  // The list of goods is searched by typing.
  await press(page.getByRole('combobox', { name: 'Item to sell' }))
  await page.keyboard.type('rope')
  await page.keyboard.press('Enter')
  const seller = isDm ? 'Party fund gets' : 'You get'
  await page.getByText(`Worth 2 sp each, and this shop pays 50%. ${seller} 1 sp`).waitFor()
  await press(page.getByRole('button', { name: 'Sell', exact: true }))
  await page.getByText('Sale recorded.').first().waitFor()
  // Half of 2 sp is 1 sp. The DM goes from 46 gp, 5 sp to 46 gp, 6 sp, and the player, who undid
  // nothing, from 45 gp, 9 sp to 46 gp.
  await expect.poll(() => payer(page).textContent()).toContain(isDm ? '46 gp, 6 sp' : '46 gp')
})

test('Back leads to the same goods of a long shop, and a purchase far down moves nothing under the thumb', async () => {
  const stock = Array.from({ length: 300 }, (_, at) => {
    // Every third name is long enough to wrap on a phone, so the rows differ in height. Numbers
    // from 1000 up all have four digits, so none is found inside another.
    const name = at % 3 === 0 ? 'A lantern for the long and winding road that leads to your door' : 'Rope'
    return stockLine({ id: `ware-${at}`, name: `${1000 + at} ${name}`, copper: 1234 })
  })
  const blank = blankCharacterSheet()
  const charming = purse({ sheet: { ...blank, scores: { ...blank.scores, cha: 18 } } })
  const { page } = await travel('/shop/shop', {
    asDm: true,
    viewport: phone,
    campaign: campaign({ purses: [charming], stock }),
  })
  const ware = (name: string) => page.getByRole('listitem').filter({ hasText: name })
  const place = (name: string) => ware(name).evaluate((row) => row.getBoundingClientRect().top)
  const buy = (name: string) => ware(name).getByRole('button', { name: 'Buy' })
  await ware('1000 A lantern').getByText('was 12 gp, 3 sp, 4 cp').waitFor()
  await expect.poll(() => overflow(page)).toBe(0)
  await page.mouse.move(180, 400)
  // A row far down is not in the page until the list is scrolled near it, hence the wheel in steps
  // until it appears.
  while ((await ware('1100 Rope').count()) === 0) await page.mouse.wheel(0, 500)
  // Comes into sight and to rest.
  await buy('1100 Rope').click({ trial: true })
  const before = await place('1100 Rope')
  await page.getByRole('navigation', { name: 'Sections' }).getByRole('link', { name: 'Party' }).click()
  await page.getByRole('heading', { name: 'Party', level: 1 }).waitFor()
  await page.goBack()
  await ware('1100 Rope').waitFor()
  // What greets a first visit above the goods is gone.
  expect(Math.abs((await place('1100 Rope')) - before)).toBeLessThan(200)

  // Past goods that were never drawn.
  await page.evaluate(() => window.scrollTo(0, document.body.scrollHeight))
  await buy('1298 Rope').click({ trial: true })
  const last = await place('1298 Rope')
  await buy('1298 Rope').click()
  await ware('1298 Rope').getByText('2 left').waitFor()
  // Exact to the pixel, unlike the way back above: here nothing but the purchase has happened
  // since the row was measured.
  await expect.poll(() => place('1298 Rope')).toBe(last)
})
