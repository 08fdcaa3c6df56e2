import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { goTo, onPhone, travel } from './travel.ts'

const fighter = (id: string, name: string) =>
  purse({
    id,
    name,
    editingAllowed: true,
    sheet: { ...blankCharacterSheet(), name, classes: 'Fighter 3', hp: 20, maxHp: 25 },
  })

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

test('hits on both sides of a broken line all count, also when a phone drops the page, and so does each rest', async () => {
  const expectedFault = /ERR_INTERNET_DISCONNECTED/
  const { page: dm } = await travel('/share', {
    asDm: true,
    campaign: campaign({ purses: [fighter('ana', 'Ana'), fighter('ben', 'Ben')] }),
  })
  await startRoom(dm)
  const link = await readLink(dm)
  const ana = await joinRoom(link, 'Ana', { ...onPhone, expectedFault })
  await goTo(dm, '/characters?id=party:ana')
  await goTo(ana, '/characters')

  await cut(ana)
  await press(ana, '−1 HP', 3)
  await press(dm, '−1 HP', 2)
  await expect.poll(() => hitPoints(ana)).toBe('17')
  // What was pressed last takes a moment to be written down.
  await ana.waitForTimeout(1000)
  await ana.close()
  await mend(ana)
  const later = await ana.context().newPage()
  await later.goto(link)
  await later.getByRole('button', { name: 'Go on as Ana' }).click()
  await later.getByText('You’re playing Ana').or(later.getByText("You're playing Ana")).first().waitFor()
  await goTo(later, '/characters')
  for (const page of [dm, later]) await expect.poll(() => hitPoints(page), { timeout: 20_000 }).toBe('15')

  // Both note the same rest.
  await Promise.all([rest(dm), rest(later)])
  await Promise.all([press(dm, 'Save character'), press(later, 'Save character')])
  for (const page of [dm, later]) {
    await page.getByText('Character saved to this campaign.').waitFor()
    await press(page, 'Play sheet')
    await expect.poll(() => hitPoints(page)).toBe('25')
  }
})
