import { expect, inject, test } from 'vitest'
import { travel } from './travel.ts'

test('the website opens at once; the application behind it asks for one tap, and only one', async () => {
  const { page } = await travel('/help')
  await page.getByRole('heading', { name: 'Help' }).waitFor()
  expect(await page.context().cookies()).toEqual([])
  await page.getByRole('link', { name: 'Home' }).click()
  const opening = page.getByRole('button', { name: 'Coinreckoner. Click to continue' })
  await opening.press('Enter')
  await page.getByRole('heading', { name: 'Welcome to Coinreckoner' }).waitFor()
  expect(await page.context().cookies()).toMatchObject([{ name: 'coinreckon-app', value: '1' }])
  await page.getByRole('link', { name: 'Create an account or sign in' }).click()
  await page.goBack()
  await page.getByRole('heading', { name: 'Welcome to Coinreckoner' }).waitFor()
})

test('a visit that begins at the account has passed the opening', async () => {
  const { page } = await travel('/account', { account: inject('dm') })
  await page.getByRole('link', { name: 'Continue on this device' }).click()
  await page.getByRole('heading', { name: 'Desk' }).waitFor()
  expect(await page.evaluate(() => sessionStorage.getItem('velto.dawn.v1'))).toBe('1')
})
