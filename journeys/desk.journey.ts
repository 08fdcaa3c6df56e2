/*
 * Covers the Desk in two situations. In the first, a new campaign is set up through the Desk's own
 * links, with a return after each step to see it ticked. In the second, a DM strikes a character
 * from the Desk while two players buy in the same room, and a watcher placed in the page records
 * whatever shifts. That watcher must start after the page has settled and before the first blow,
 * and it is read when all purchases and blows are over.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import { campaign, purse, shop, stockLine } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, phone, travel } from './travel.ts'

const desk = (page: Page) => page.getByRole('link', { name: 'Desk' }).first().click()

test('the Desk leads through a new campaign, and ticks each step on return', async () => {
  const { page } = await travel('/', { asDm: true })
  await page.getByRole('button', { name: 'Select campaign' }).click()
  const campaigns = page.getByRole('dialog', { name: 'Campaigns' })
  await campaigns.getByLabel('Campaign name').fill('Frostbite')
  await campaigns.getByRole('button', { name: 'New campaign' }).click()
  await campaigns.getByText('Current campaign · Frostbite').waitFor()
  await campaigns.getByRole('button', { name: 'Close' }).click()
  const setup = page.getByRole('region', { name: 'Set up your campaign' })
  await setup.getByText('0 of 5 done').waitFor()
  const rolls = page.getByRole('region', { name: 'Rolls information' })
  await page.getByRole('button', { name: 'Rolls', exact: true }).click()
  // The panel must end within the window's right edge, wherever its button stands.
  await expect.poll(() => rolls.evaluate((panel) => panel.getBoundingClientRect().right <= innerWidth)).toBe(true)
  await page.getByRole('button', { name: 'Rolls', exact: true, pressed: true }).waitFor()

  await setup.getByRole('link', { name: 'Add characters' }).click()
  await page.getByRole('main').getByRole('button', { name: 'Add character' }).click()
  await desk(page)
  await setup.getByText('Add your party (done)').waitFor()

  await setup.getByRole('link', { name: 'Add a place' }).click()
  await page.getByRole('button', { name: 'Create location' }).click()
  await page.getByLabel('Location name').fill('The Mistvale')
  await page.getByRole('button', { name: 'Save location' }).click()
  await page.getByText('Location saved.').waitFor()
  await desk(page)
  await setup.getByText('Add a first place (done)').waitFor()

  await setup.getByRole('link', { name: 'Add a shop' }).click()
  await page.getByRole('button', { name: 'New shop', exact: true }).click()
  // The address changes to the new shop's own, which shows that it was made before the test goes
  // back.
  await page.waitForURL(/\/shop\//)
  await desk(page)
  await setup.getByText('Open a shop (done)').waitFor()
  await setup.getByText('3 of 5 done').waitFor()
  await expect.poll(() => findBarriers(page)).toEqual([])

  // A window whose page somebody enlarged has room for a panel and a half.
  await page.setViewportSize({ width: 512, height: 400 })
  // Focus is set on the link before and moved on with Tab, so that the browser scrolls as it would
  // for somebody at the keyboard.
  await page.getByRole('link', { name: 'Open funds & inventory' }).focus()
  await page.keyboard.press('Tab')
  const market = page.getByRole('link', { name: 'Open global market' })
  // Holds only if Tab really led to this link and nothing covers its middle. For a point outside
  // the window elementFromPoint gives null, which no element contains.
  const isInSight = (link: Element) => {
    const { left, top, width, height } = link.getBoundingClientRect()
    return (
      link === document.activeElement && link.contains(document.elementFromPoint(left + width / 2, top + height / 2))
    )
  }
  await expect.poll(() => market.evaluate(isInSight)).toBe(true)
})

test('ten quick blows from the Desk take ten hit points, and nothing moves there while players buy', async () => {
  const account = await createDmAccount(stage().site, 'blows@example.org')
  // Temporary hit points go first: ten blows of 1 use up these 2 and then 8 of the 30, which
  // leaves the 22 awaited below.
  const sheet = { ...blankCharacterSheet(), hp: 30, maxHp: 30, tempHp: 2 }
  const names = ['Cleo', 'Ben', 'Dara']
  const found = campaign({
    purses: names.map((name) => purse({ id: name.toLowerCase(), name, sheet })),
    shops: [shop()],
    stock: [stockLine({ quantity: 900, copper: 1, baseCopper: 1 })],
  })
  const { page: dm, openWindow } = await travel('/share', { asDm: true, account, campaign: found })
  await startRoom(dm)
  const link = await readLink(dm)
  const buyers = await Promise.all(
    ['Ben', 'Dara'].map(async (name) => {
      const player = await joinRoom(link, name, { viewport: phone })
      await player.getByRole('link', { name: 'Market' }).first().click()
      await player.getByRole('main').getByRole('link', { name: 'The Full Sack' }).first().click()
      await player.getByRole('heading', { name: 'Shop inventory' }).waitFor()
      return player
    }),
  )

  await goTo(dm, '/encounters')
  await dm.getByText('Saved to this multiplayer DM campaign.').waitFor()
  const fight = { ...newEncounter(), name: 'The ford', combatants: [newCustomEnemy('wolf')] }
  const file = { name: 'ford.json', mimeType: 'application/json', buffer: Buffer.from(JSON.stringify(fight)) }
  // The fight comes in as a file, which spares the test from building it by hand in the page.
  await dm.getByLabel('Import encounter JSON').setInputFiles(file)
  await dm.getByRole('button', { name: 'Start encounter' }).first().click()
  await desk(dm)
  await dm.getByText('Round 1').waitFor()
  const damage = dm.getByRole('button', { name: 'Cleo: 1 damage' })
  await damage.waitFor()
  // Gives the page a second to settle, so that late shifts from its loading don't count as moves.
  await dm.waitForTimeout(1000)

  await dm.evaluate(watchMoves)
  // The loops start here without being awaited, so the purchases happen while the blows below
  // fall. They are awaited afterwards, before the results are read.
  const shopping = buyers.map(async (buyer) => {
    for (let times = 0; times < 10; times += 1) {
      await buyer.getByRole('button', { name: 'Buy' }).first().click()
      await buyer.waitForTimeout(1000)
    }
  })
  for (let blow = 0; blow < 10; blow += 1) {
    await damage.click()
    // The first five blows follow one another after 50 ms, the others after 700 ms, so both a
    // quick burst and separate presses are tried.
    await dm.waitForTimeout(blow < 5 ? 50 : 700)
  }
  await Promise.all(shopping)
  await dm.getByText('22/30 HP').waitFor()
  // The list holds the text of what moved, so a failure names the culprit.
  await expect.poll(() => dm.evaluate(() => (window as unknown as { moves: unknown[] }).moves)).toEqual([])
  // Another window has only what is saved.
  await (await openWindow('/?view=home')).getByText('22/30 HP').waitFor()
})

/** Keeps what moves from now on. A press excuses what follows it at once, which counts here as well. */
function watchMoves(): void {
  // The function runs in the page and can't hand back later findings, so it leaves the array on
  // window. The observer pushes to that same array, and the test reads it at the end.
  const moves: unknown[] = []
  Object.assign(window, { moves })
  // Without the buffered option, the observer isn't given shifts from before this call.
  new PerformanceObserver((list) => {
    const entries = list.getEntries() as (PerformanceEntry & { sources?: { node?: Node | null }[] })[]
    // An entry may come without sources, and a source without a node, for instance when the
    // element has since been removed; such sources are passed over.
    for (const { node } of entries.flatMap(({ sources = [] }) => sources)) {
      // A sum at the right edge begins further to the left when it grows.
      const isSum = node instanceof Element && node.closest('dd, .cash')
      if (node && !isSum) moves.push(node.textContent)
    }
  }).observe({ type: 'layout-shift' })
}
