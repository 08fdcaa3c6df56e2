import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { type Encounter, mostCombatants, newEncounter } from '#model/records/encounters/encounter.ts'
import { hastyPause } from '#platform/one-press.ts'
import { createDmAccount, moveIn, skipOpening } from '../journeys/dm-account.ts'
import { openSite } from './begun.ts'
import { defineClock } from './clock.ts'
import { middleTime, reportTime } from './measure.ts'
import { slowDown } from './slow-phone.ts'

/** A battle as large as they get, on a phone: from the press until the new number is painted. */
const combatants = Array.from({ length: mostCombatants }, (_, index) => ({
  ...newCustomEnemy(`goblin-${index}`),
  name: `Goblin ${index}`,
  hp: 1000,
  maxHp: 1000,
  notes: 'It bites, and then it bites again. '.repeat(50),
}))
const battle: Encounter = { ...newEncounter(), combatants, activeId: 'goblin-50' }

const { site, browser } = await openSite()
const page = await browser.newPage({ baseURL: site, viewport: { width: 360, height: 740 } })
await page.addInitScript(moveIn, await createDmAccount(site))
await page.addInitScript(skipOpening)
await page.addInitScript(defineClock)
await page.goto('/encounters')
const buffer = Buffer.from(JSON.stringify(battle))
const file = { name: 'battle.json', mimeType: 'application/json', buffer }
await page.getByLabel('Import encounter JSON').setInputFiles(file, { timeout: 60_000 })
await page.getByRole('button', { name: 'Damage' }).waitFor()

/** Presses a button many times, and waits each time until the page shows something else. */
const press = async (name: string, shown: string) =>
  middleTime(20, async () => {
    // A hasty second press would count as one with the first.
    await page.waitForTimeout(hastyPause)
    return page.getByRole('button', { name }).evaluate((button: HTMLElement, selector) => {
      const text = () => document.querySelector(selector)?.textContent
      const before = text()
      return window.pressed(
        () => button.click(),
        () => text() !== before,
      )
    }, shown)
  })

const blow = () => press('Damage', '.is-acting .combatant-hits')
reportTime('a blow among 100 combatants, from the press to the paint', await blow(), 50)
reportTime('the next turn', await press('Next turn', '.battle-turns > p'))
await slowDown(page)
reportTime('a blow on a device four times as slow', await blow())
