import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { createDmAccount, moveIn, skipOpening } from '../journeys/dm-account.ts'
import { openSite } from './begun.ts'
import { defineClock } from './clock.ts'
import { middleTime, reportTime } from './measure.ts'
import { portrait } from './portrait.ts'

/** Somebody who has played for years opens the own characters: from the press on the link until all can be chosen. */
const { site, browser } = await openSite()
const account = await createDmAccount(site)
const count = 50
for (let index = 0; index < count; index += 1)
  await fetch(`${site}/api/account/sheets/save`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${account.token}` },
    body: JSON.stringify({ sheet: { ...blankCharacterSheet(), name: `Adventurer ${index}`, portrait } }),
  })

const page = await browser.newPage({ baseURL: site })
await page.addInitScript(moveIn, account)
await page.addInitScript(skipOpening)
await page.addInitScript(defineClock)
const time = await middleTime(7, async () => {
  await page.goto('/account#account-characters')
  const link = page.getByRole('link', { name: 'Open character sheets & rolls' })
  await link.waitFor()
  // What the page loads ahead is there by the time that somebody has found the link.
  await page.waitForTimeout(1000)
  return link.evaluate(
    (element: HTMLElement, count) =>
      window.pressed(
        () => element.click(),
        () => document.body.textContent.match(/Adventurer \d+/g)?.length === count,
      ),
    count,
  )
})
reportTime('a list of 50 account characters, from the press to the choice', time, 300)
