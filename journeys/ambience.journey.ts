/*
 * Records the audio requests a page makes and compares the whole list at each step: empty while
 * the user only walks through the settings, one piece once music is started, another after
 * changing the screen. The list outlives the reload, so the last piece shows up in it twice.
 */
import { expect, test } from 'vitest'
import { travel } from './travel.ts'

test('each screen has its music once somebody wants it, and nothing is fetched before', async () => {
  const { page } = await travel('/party', { asDm: true })
  const fetched: string[] = []
  page.on('request', (request) => {
    // Takes the last word of the file name without its ending or '-loop': /audio/town-loop.mp3
    // would give 'town'. Other requests give undefined and are not recorded.
    const sound = /\/audio\/.*?(\w+)(?:-loop)?\.\w+$/.exec(request.url())?.[1]
    if (sound) fetched.push(sound)
  })
  await page.getByRole('tab', { name: 'Funds & inventory' }).click()
  await page.getByRole('button', { name: 'Settings & Management' }).click()
  await page.getByRole('button', { name: 'Appearance & notifications' }).click()
  await page.getByRole('link', { name: 'Custom colors & display preferences' }).click()
  expect(fetched).toEqual([])

  await page.getByRole('switch', { name: 'Enable menu music' }).click()
  await page.getByRole('button', { name: 'Start / resume menu audio' }).click()
  await page.getByText('Menu audio ready.').waitFor()
  await expect.poll(() => fetched).toEqual(['mystery'])
  await page.getByRole('link', { name: 'Party' }).click()
  await expect.poll(() => fetched).toEqual(['mystery', 'town'])

  // After a reload the page may sound only once the user touches it.
  await page.reload()
  await page.getByRole('tab', { name: 'Funds & inventory' }).waitFor()
  expect(fetched).toHaveLength(2)
  await page.getByRole('tab', { name: 'Funds & inventory' }).click()
  await expect.poll(() => fetched).toEqual(['mystery', 'town', 'town'])
})
