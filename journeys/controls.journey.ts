import { expect, test } from 'vitest'
import { themePresets } from '#platform/preferences/theme-presets.ts'
import { overflow } from './expect-usable.ts'
import { findBarriers } from './find-barriers.ts'
import { openPage } from './open-module.ts'
import { phone } from './travel.ts'

test('every control can be used by everybody, in every look', async () => {
  const page = await openPage('src/ui/specimen/index.html')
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
  expect(await overflow(page)).toBe(0)
})
