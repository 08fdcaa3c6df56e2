import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { findBarriers } from './find-barriers.ts'
import { phone, travel, wide } from './travel.ts'

const names = ['region,town', 'The Mistvale,Reedwick', 'The Mistvale,Alderford'].join('\n')

async function choose(page: Page, label: string, option: string) {
  await page.getByRole('combobox', { name: label }).click()
  await page.getByRole('listbox', { name: label }).getByRole('option', { name: option }).click()
}

test.each([
  ['At a desk', wide],
  ['On a phone', phone],
])('%s, a region comes from pasted names, and the party goes to one of its towns', async (_how, viewport) => {
  const { page } = await travel('/market', { asDm: true, viewport })
  await page.getByRole('button', { name: 'Import names' }).click()
  await page.getByLabel('Names to import').fill(names)
  await page.getByRole('button', { name: 'Review import' }).click()
  await page.getByText('3 new locations · 0 new shops').waitFor()
  expect(await findBarriers(page)).toEqual([])
  await page.getByRole('button', { name: 'Import 3 new entries' }).click()
  await page.getByText('3 locations and 0 shops imported.').waitFor()

  await page.getByRole('button', { name: 'Manage regions, cities, towns and areas' }).click()
  await choose(page, 'Edit location', 'The Mistvale / Reedwick')
  const size = page.getByRole('form', { name: 'Size of Reedwick' })
  await size.getByLabel('Size').selectOption('Small town')
  await size.getByLabel('Population').fill('about 900')
  await size.getByRole('button', { name: 'Save size' }).click()
  await size.getByText('Settlement size saved.').waitFor()
  expect(await findBarriers(page)).toEqual([])
  const picture = { name: 'reedwick.png', mimeType: 'image/png', buffer: await page.screenshot() }
  await page.getByLabel('Location image', { exact: true }).locator('input').setInputFiles(picture)
  await page.getByAltText('Location image preview').waitFor()
  await page.getByRole('button', { name: 'Save location' }).click()
  // Whoever uses the keyboard goes on from there.
  await page.getByRole('combobox', { name: 'Edit location' }).and(page.locator(':focus')).waitFor()

  await choose(page, 'Party location', 'The Mistvale / Reedwick')
  await page.getByText('Small town · about 900').waitFor()
  const shown = page.getByRole('img', { name: 'Reedwick' })
  expect(await shown.getAttribute('src')).toMatch(/^data:image\/webp/)
})

test.each([
  ['At a desk', wide],
  ['On a phone', phone],
])(
  '%s, a shop opens with all its goods, is stocked for the winter, and gets its own goods back',
  async (_how, viewport) => {
    const { page } = await travel('/market', { asDm: true, viewport })
    await page.getByRole('button', { name: 'Create a shop' }).click()
    await page.getByRole('button', { name: 'Shuffle the shop' }).click()
    await page.getByRole('heading', { name: /^Stock · [1-9]/ }).waitFor()
    expect(await findBarriers(page)).toEqual([])
    await page.getByRole('button', { name: 'Shop lists' }).click()
    await page.getByRole('button', { name: 'New shop list' }).click()
    await page.keyboard.type('Winter goods')
    await page.getByLabel('Item 1 name').fill('Fur cloak')
    await page.getByLabel('Item 1 price').fill('4 gp')
    expect(await findBarriers(page)).toEqual([])
    await page.getByRole('button', { name: 'Create list' }).click()
    await page.getByText('1 item', { exact: true }).waitFor()
    await page.getByRole('button', { name: 'Open this shop' }).click()

    await page.getByRole('button', { name: 'Edit', exact: true }).click()
    const shelves = page.getByRole('list', { name: 'Shop items' })
    const goods = () =>
      shelves.locator('input').evaluateAll((fields) => fields.map((field) => Reflect.get(field, 'value')))
    await shelves.waitFor()
    const before = await goods()
    await page.getByRole('button', { name: 'Shop lists' }).click()
    const swapTo = async (list: string) => {
      const choice = page.getByLabel('Swap stock to', { exact: true })
      await choice.selectOption(await choice.locator('option', { hasText: list }).getAttribute('value'))
      await page.getByRole('button', { name: 'Swap stock' }).click()
      await page.getByRole('alertdialog').getByRole('button', { name: 'Swap stock' }).click()
      await page.getByText('Stock last swapped to').filter({ hasText: list }).waitFor()
    }
    await swapTo('Winter goods')
    expect(await goods()).toEqual(['Fur cloak', '4 gp', ''])
    expect(await findBarriers(page)).toEqual([])
    await swapTo('stock before Winter goods')
    expect(await goods()).toEqual(before)
  },
)
