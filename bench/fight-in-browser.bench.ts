import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { type Encounter, mostCombatants, newEncounter } from '#model/records/encounters/encounter.ts'
import { createDmAccount, moveIn, skipOpening } from '../journeys/dm-account.ts'
import { startServer } from '../journeys/start-server.ts'
import { middleOf, ms, report } from './measure.ts'
import { definePainted } from './painted.ts'

/** A battle as large as they get, on a phone: from the press until the new number is painted. */
const combatants = Array.from({ length: mostCombatants }, (_, index) => ({
  ...newCustomEnemy(`goblin-${index}`),
  name: `Goblin ${index}`,
  hp: 1000,
  maxHp: 1000,
  notes: 'It bites, and then it bites again. '.repeat(50),
}))
const battle: Encounter = { ...newEncounter(), combatants, activeId: 'goblin-50' }

const data = await mkdtemp(join(tmpdir(), 'coinreckoner-bench-'))
const server = await startServer(data)
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
const page = await browser.newPage({ baseURL: server.site, viewport: { width: 360, height: 740 } })
await page.addInitScript(moveIn, await createDmAccount(server.site))
await page.addInitScript(skipOpening)
await page.addInitScript(definePainted)
await page.goto('/encounters')
const buffer = Buffer.from(JSON.stringify(battle))
const file = { name: 'battle.json', mimeType: 'application/json', buffer }
await page.getByLabel('Import encounter JSON').setInputFiles(file, { timeout: 60_000 })
await page.getByRole('button', { name: 'Damage' }).waitFor()

/** Presses a button many times, and waits each time until the page shows something else. */
async function press(name: string, shown: string): Promise<number[]> {
  return page.getByRole('button', { name }).evaluate(async (button, selector) => {
    const times: number[] = []
    const text = () => document.querySelector(selector)?.textContent
    for (let round = 0; round < 40; round += 1) {
      const before = text()
      const start = performance.now()
      ;(button as HTMLButtonElement).click()
      while (text() === before) await new Promise(requestAnimationFrame)
      await window.painted()
      times.push(performance.now() - start)
      await new Promise((done) => setTimeout(done, 80))
    }
    return times
  }, shown)
}

const blow = middleOf(await press('Damage', '.is-acting .combatant-hits'))
report('a blow among 100 combatants, from the press to the paint', ms(blow), blow < 50)
report('the next turn', ms(middleOf(await press('Next turn', '.battle-turns > p'))))
const session = await page.context().newCDPSession(page)
await session.send('Emulation.setCPUThrottlingRate', { rate: 4 })
report('a blow on a device four times as slow', ms(middleOf(await press('Damage', '.is-acting .combatant-hits'))))

await browser.close()
await server.stop()
await rm(data, { recursive: true })
