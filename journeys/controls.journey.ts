import { expect, onTestFinished, test } from 'vitest'
import { createServer } from 'vite'
import { themePresets } from '#platform/preferences/theme-presets.ts'
import { findBarriers } from './find-barriers.ts'
import { phone, travel } from './travel.ts'

test('every control can be used by everybody, in every look', async () => {
  const server = await createServer({ server: { port: 0, hmr: false, ws: false }, logLevel: 'error' })
  onTestFinished(() => server.close())
  await server.listen()
  const { page } = await travel(`${server.resolvedUrls?.local[0]}src/ui/specimen/`, {
    // The development server offers to reload pages; nobody changes any here.
    expectedFault: /websocket/i,
  })
  await page.getByRole('heading', { name: 'Controls' }).waitFor()
  expect(await findBarriers(page)).toEqual([])
  await page.getByRole('button', { name: 'Open a form' }).first().click()
  await page.getByRole('combobox', { name: 'Street' }).click()
  await page.getByRole('option', { name: 'Street 250' }).waitFor()
  expect(await findBarriers(page)).toEqual([])
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Close' }).click()
  expect(await page.getByText(`${themePresets[7].label}, paper`).count()).toBeGreaterThan(0)

  await page.setViewportSize(phone)
  const overflow = await page.evaluate(() => document.documentElement.scrollWidth - window.innerWidth)
  expect(overflow).toBe(0)
})
