import { expect, test } from 'vitest'
import { findBarriers } from './find-barriers.ts'
import { phone, travel, wide } from './travel.ts'

const screens = [
  '/',
  '/party',
  '/party?section=funds',
  '/party?action=split',
  '/share',
  '/settings',
  '/features/quests',
  '/account',
]

test.each([
  ['at a desk', wide],
  ['on a phone', phone],
  ['on a phone on its side', { width: 740, height: 360 }],
])('every screen can be used by everybody %s', async (_, viewport) => {
  const { page } = await travel('/', { asDm: true, viewport })
  const faults: unknown[] = []
  for (const screen of screens) {
    await page.goto(screen)
    // An open dialog hides the screen's title from everybody but the eye.
    await page.getByRole('heading', { level: 1, includeHidden: true }).waitFor({ state: 'attached' })
    await page.waitForLoadState('networkidle')
    for (const barrier of await findBarriers(page)) faults.push([screen, ...barrier])
    const overflow = await page.evaluate(() => document.documentElement.scrollWidth - window.innerWidth)
    if (overflow > 0) faults.push([screen, `is ${overflow} px too wide`])
  }
  expect(faults).toEqual([])
})
