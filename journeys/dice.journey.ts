import { createServer } from 'vite'
import { expect, onTestFinished, test } from 'vitest'
import { phone, travel } from './travel.ts'

/** Runs in the page, as it stands here. */
const throwDice = `(async () => {
  document.body.innerHTML = '<div id="coinreckoner-dice-box" style="position: fixed; inset: 0"></div>'
  const { createDiceRoller } = await import('/src/shell/dice/dice-roller.ts')
  const dice = await createDiceRoller('ivory')
  return dice.roll('4d4+2d100+2d10@1,2,3,4,30,100,7,10', 'gold')
})()`

test('dice come to lie on the faces that were recorded', async () => {
  const server = await createServer({
    // Nothing but the dice: the whole application's server would share its cache with that of other journeys.
    configFile: false,
    optimizeDeps: { noDiscovery: true },
    server: { port: 0, hmr: false, ws: false },
    logLevel: 'error',
  })
  onTestFinished(() => server.close())
  await server.listen()
  const { page } = await travel(`${server.resolvedUrls?.local[0]}package.json`, {
    viewport: phone,
    // The browser looks for an icon, which this bare page lacks.
    expectedFault: /404/,
  })
  await expect.poll(() => page.evaluate(throwDice)).toEqual([1, 2, 3, 4, 30, 100, 7, 10])
})
