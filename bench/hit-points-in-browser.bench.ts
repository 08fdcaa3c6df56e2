import { openLargeCampaign } from './campaign-page.ts'
import { middleOf, reportTime, slowestOf, timesOf } from './measure.ts'

/** A fight on the sheet, with years of play behind it: from the press on −1 HP until the new number is on screen. */
const page = await openLargeCampaign()
await page.goto('/characters?id=party%3Apurse-1')
const buttons = page.getByRole('group', { name: 'Quick hit points' })
await buttons.waitFor({ timeout: 60_000 })

// Somebody presses as fast as they can, while the presses before are saved.
const times = await timesOf(60, (round) =>
  buttons.evaluate(async (group, round) => {
    await new Promise((done) => setTimeout(done, 80))
    const [loss, gain] = Array.from(group.querySelectorAll('button'))
    const button = Math.floor(round / 5) % 2 ? gain : loss
    const shown = () => group.parentElement?.textContent
    const before = shown()
    return window.pressed(
      () => button?.click(),
      () => shown() !== before,
    )
  }, round),
)
reportTime('a hit point, from the press to the painted number', middleOf(times), 50)
reportTime('the slowest of 60 in a row', slowestOf(times))
