/*
 * Cuts the connection of one device at a time while two devices change the same character, then
 * checks that both arrive at the same hit points. Ana's page is closed and opened anew, the DM's
 * is reloaded in the middle of a fight, and at last two devices note the same rest at once. That
 * rest starts from what both fights left, so the order of the parts matters.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, onPhone, travel } from './travel.ts'

/**
 * With 20 of 25 hit points there is room both for five hits and for a rest that visibly heals.
 */
const fighter = (id: string, name: string) =>
  purse({
    id,
    name,
    editingAllowed: true,
    sheet: { ...blankCharacterSheet(), name, classes: 'Fighter 3', hp: 20, maxHp: 25 },
  })

/**
 * The address of a page itself doesn't match, so a page can still be loaded while its calls for
 * data fail.
 */
const toServer = /\/(?:api|_serverFn)\//
const cut = (page: Page) => page.context().route(toServer, (route) => route.abort('internetdisconnected'))
const mend = (page: Page) => page.context().unroute(toServer)

const press = async (page: Page, name: string, times = 1) => {
  for (let count = 0; count < times; count += 1) await page.getByRole('button', { name, exact: true }).click()
}
const hitPoints = (page: Page) => page.locator('.vital--hp strong').textContent()

async function rest(page: Page) {
  await press(page, 'Edit sheet')
  await press(page, 'Long rest')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Long rest' }).click()
}

/** The page is gone, and somebody opens the link again. */
async function comeBack(page: Page, link: string, name: string) {
  // The new page opens in the same context and so shares the storage of the old one, where hits
  // not yet sent can survive. The caller must go on with the page returned, as the old one is
  // closed.
  await page.close()
  const later = await page.context().newPage()
  await later.goto(link)
  await later.getByRole('button', { name: `Go on as ${name}` }).click()
  await later
    .getByText(new RegExp(`You[’']re playing ${name}`))
    .first()
    .waitFor()
  await goTo(later, '/characters')
  return later
}

test('a fight and a rest over lines that break: each hit counts once, whoever pressed it, and nothing is refused', async () => {
  const expectedFault = /ERR_INTERNET_DISCONNECTED/
  // An account that has a room already is asked before it begins another: others begin theirs at the same time.
  const account = await createDmAccount(stage().site, 'lines@example.test')
  const { page: dm } = await travel('/encounters', {
    asDm: true,
    account,
    campaign: campaign({ purses: [fighter('ana', 'Ana'), fighter('ben', 'Ben')] }),
    expectedFault,
  })
  await press(dm, 'Build an encounter')
  await press(dm, 'Add combatant')
  await press(dm, 'Save encounter')
  await dm.getByText('Encounter saved.').waitFor()
  await goTo(dm, '/share')
  await startRoom(dm)
  const link = await readLink(dm)
  let ana = await joinRoom(link, 'Ana', { ...onPhone, expectedFault })
  const ben = await joinRoom(link, 'Ben', { ...onPhone, expectedFault })
  await goTo(ana, '/characters')
  await goTo(ben, '/characters')

  // Ana's line breaks, and her phone drops the page.
  await goTo(dm, '/characters?id=party:ana')
  await cut(ana)
  await press(ana, '−1 HP', 3)
  await press(dm, '−1 HP', 2)
  await expect.poll(() => hitPoints(ana)).toBe('17')
  // What was pressed last takes a moment to be written down.
  await ana.waitForTimeout(1000)
  await mend(ana)
  ana = await comeBack(ana, link, 'Ana')
  // From 20, Ana's 3 hits and the DM's 2 make 15. If one side overwrote the other it would be 17
  // or 18, and hits counted twice would give less than 15.
  for (const page of [dm, ana]) await expect.poll(() => hitPoints(page), { timeout: 60_000 }).toBe('15')

  // Then the DM's, who loads the page anew in the middle of the fight.
  await goTo(dm, '/characters?id=party:ben')
  await cut(dm)
  await press(dm, '−1 HP', 2)
  await press(ben, '−1 HP', 3)
  await expect.poll(() => hitPoints(dm)).toBe('18')
  await goTo(dm, '/encounters')
  await dm.getByText(/^draft · /).click()
  await press(dm, 'Damage')
  await press(dm, 'Save encounter')
  await dm.getByText('The campaign gets it as soon as the room can be reached.').waitFor()
  // The line is still cut, so the 9 shown after the reload must come from what the device itself
  // kept.
  await dm.reload()
  await dm.getByText('9 / 10').first().waitFor()
  await press(dm, 'Damage')
  await mend(dm)
  await press(dm, 'Save encounter')
  await dm.getByText('Saved to the campaign').waitFor()
  await dm.getByText('8 / 10').first().waitFor()
  await goTo(dm, '/characters?id=party:ben')
  for (const page of [dm, ben]) await expect.poll(() => hitPoints(page), { timeout: 60_000 }).toBe('15')

  // Both note the same rest.
  for (const [player, id] of [
    [ben, 'ben'],
    [ana, 'ana'],
  ] as const) {
    await goTo(dm, `/characters?id=party:${id}`)
    // Both characters had 15 after the fights. A rest sets the maximum of 25 rather than adding to
    // what is there, so two rests at once must end at the same number.
    await Promise.all([rest(dm), rest(player)])
    for (const page of [dm, player]) {
      await press(page, 'Play sheet')
      await expect.poll(() => hitPoints(page)).toBe('25')
      await page.getByRole('button', { name: 'Save character' }).waitFor({ state: 'detached' })
    }
  }
})
