import { openLargeCampaign } from './campaign-page.ts'
import { middleOf, ms, report } from './measure.ts'

/** A fight on the sheet, with years of play behind it: from the press on −1 HP until the new number is on screen. */
const { page, close } = await openLargeCampaign()
await page.goto('/characters?id=party%3Apurse-1')
const buttons = page.getByRole('group', { name: 'Quick hit points' })
await buttons.waitFor({ timeout: 60_000 })

const times = await buttons.evaluate(async (group) => {
  const all: number[] = []
  const [loss, gain] = Array.from(group.querySelectorAll('button'))
  const shown = () => group.parentElement?.textContent
  // Somebody presses as fast as they can, while the presses before are saved.
  for (let round = 0; round < 60; round += 1) {
    const before = shown()
    const start = performance.now()
    const button = Math.floor(round / 5) % 2 ? gain : loss
    button?.click()
    while (shown() === before) await new Promise(requestAnimationFrame)
    await window.painted()
    all.push(performance.now() - start)
    await new Promise((done) => setTimeout(done, 80))
  }
  return all
})
const [middle, slowest] = [middleOf(times), Math.max(...times)]
report('a hit point, from the press to the painted number', ms(middle), middle < 50)
report('the slowest of 60 in a row', ms(slowest))
await close()
