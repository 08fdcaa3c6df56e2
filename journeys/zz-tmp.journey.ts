/*
 * Photographs a joined player's screens while all calls to the server fail, and logs the first 600
 * characters of each. The room must be joined before the routes are blocked, since joining needs
 * the server.
 */
import { test } from 'vitest'
import { hostCampaign, joinRoom, readLink } from './host-campaign.ts'
import { stage } from './stage.ts'
import { phone, wide } from './travel.ts'

test('zz tmp', async () => {
  const dm = await hostCampaign(stage().site, 'zz-tmp@example.org')
  const player = await joinRoom(await readLink(dm), 'Kaito', { expectedFault: /.*/ })
  await player.route('**/_serverFn/**', (route) => route.abort())
  await player.route('**/api/**', (route) => route.abort())
  for (const path of ['/', '/party', '/market', '/characters', '/catalog', '/encounters', '/maps', '/share', '/library', '/features', '/features/finances', '/features/quests', '/features/people', '/books', '/favorites', '/settings', '/shop/x']) {
    await player.goto(new URL(path, stage().site).href)
    await player.waitForTimeout(3500)
    for (const [name, size] of Object.entries({ wide, phone })) {
      // Just the start page and the market are taken in both sizes.
      if (name === 'phone' && !['/', '/market'].includes(path)) continue
      await player.setViewportSize(size)
      await player.waitForTimeout(300)
      // Slashes become underscores: `/features/quests` gives `shot-wide_features_quests.png`.
      await player.screenshot({ path: `/tmp/lines/shot-${name}${path.replaceAll('/', '_')}.png` })
    }
    await player.setViewportSize(wide)
    console.log(path, '|', (await player.locator('main').first().innerText()).slice(0, 600).replaceAll('\n', ' / '))
  }
})
