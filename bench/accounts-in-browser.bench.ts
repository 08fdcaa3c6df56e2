import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { createDmAccount, moveIn, skipOpening } from '../journeys/dm-account.ts'
import { startServer } from '../journeys/start-server.ts'
import { middleOf, ms, report } from './measure.ts'
import { definePainted } from './painted.ts'

/** Somebody who has played for years opens the own characters: from the press on the link until all can be chosen. */
const data = await mkdtemp(join(tmpdir(), 'coinreckoner-bench-'))
const server = await startServer(data)
const account = await createDmAccount(server.site)
const count = 50
const portrait = `data:image/webp;base64,${'A'.repeat(300_000)}`
for (let index = 0; index < count; index += 1)
  await fetch(`${server.site}/api/account/sheets/save`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${account.token}` },
    body: JSON.stringify({ sheet: { ...blankCharacterSheet(), name: `Adventurer ${index}`, portrait } }),
  })

const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
const page = await browser.newPage({ baseURL: server.site })
await page.addInitScript(moveIn, account)
await page.addInitScript(skipOpening)
await page.addInitScript(definePainted)
const times: number[] = []
for (let round = 0; round < 7; round += 1) {
  await page.goto('/account#account-characters')
  const link = page.getByRole('link', { name: 'Open character sheets & rolls' })
  await link.waitFor()
  // What the page loads ahead is there by the time that somebody has found the link.
  await page.waitForTimeout(1000)
  times.push(
    await link.evaluate(async (element: HTMLElement, count) => {
      const start = performance.now()
      element.click()
      const isThere = () => document.body.textContent.match(/Adventurer \d+/g)?.length ?? 0
      while (isThere() < count) await new Promise(requestAnimationFrame)
      await window.painted()
      return performance.now() - start
    }, count),
  )
}
const opening = middleOf(times)
report('a list of 50 account characters, from the press to the choice', ms(opening), opening < 300)
await browser.close()
await server.stop()
await rm(data, { recursive: true })
