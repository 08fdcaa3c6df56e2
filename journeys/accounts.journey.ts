/*
 * Takes accounts through a browser in three settings: on the default site, on a separate server
 * reached over the home network, and behind a human check. The first test follows one owner's
 * campaign through a lost connection, a sign-out in a second window and another person's sign-up.
 * The second lets two people work at the same time and then stops the server under one of them.
 * The third intercepts requests to play both the site's setting and the outside service. signUp
 * ends at the recovery key, from where its callers go on in different ways.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { isInNetwork, startServer } from './start-server.ts'
import { blank, goToShop, ropeIn, travel } from './travel.ts'

const password = 'correct horse battery'

async function enter(page: Page) {
  await page.getByRole('button', { name: /^Coinreckoner\. Click to continue/ }).click()
}

/**
 * The email address is derived from the name in lower case, so distinct names make distinct
 * accounts.
 */
async function signUp(page: Page, name: string) {
  await page.getByRole('button', { name: 'Create account' }).first().click()
  await page.getByLabel('Display name').fill(name)
  await page.getByLabel('Email').fill(`${name.toLowerCase()}@example.org`)
  await page.getByLabel('Password').fill(password)
  await page.locator('form').getByRole('button', { name: 'Create account' }).click()
  await page.getByRole('region', { name: 'Recovery key' }).waitFor()
}

test('a campaign is its owner’s alone: claimed, kept offline, closed with the account', async () => {
  const { page, openWindow } = await travel('/', { expectedFault: /ERR_FAILED|401 \(Unauthorized\)/ })
  await enter(page)
  await page.getByRole('heading', { name: 'Welcome to Coinreckoner' }).waitFor()
  await page.getByRole('link', { name: 'Create an account or sign in' }).click()
  await signUp(page, 'Ann')
  await page.getByRole('link', { name: 'Start your first campaign' }).click()
  // The wait starts before the click and is awaited after it, so a quick download can't slip by.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Save it and go on' }).click()
  expect((await download).suggestedFilename()).toBe('Coinreckoner-account-recovery.json')
  const character = page.getByRole('heading', { name: 'Hemi' })
  await page.getByRole('link', { name: 'Party' }).click()
  await character.waitFor()

  // While no server answers, the device knows its owner.
  await page.route('**/api/**', (route) => route.abort())
  // The event makes the page check its account while API requests are being aborted, which brings
  // up the notice.
  await page.evaluate(() => window.dispatchEvent(new Event('coinreckon-account-changed')))
  const notice = page.getByRole('status', { name: 'Account check' })
  await notice.waitFor()
  await expect.poll(() => character.isVisible()).toBe(true)
  await page.unroute('**/api/**')
  // The route is lifted first, so that this attempt reaches the server and the notice can go.
  await notice.getByRole('button', { name: 'Retry' }).click()
  await notice.waitFor({ state: 'detached' })

  // Signing out in one window closes the campaign in all.
  const second = await openWindow('/account')
  await second.getByRole('button', { name: 'Sign out' }).click()
  await page.getByRole('heading', { name: 'Welcome to Coinreckoner' }).waitFor()
  await expect.poll(() => character.count()).toBe(0)

  // Another account finds nothing of it, and has a campaign of its own.
  await signUp(second, 'Ben')
  await page.getByRole('heading', { name: 'Choose your campaign' }).waitFor()
  await expect.poll(() => page.getByText('Claim this device').count()).toBe(0)
  await page.getByRole('button', { name: 'Open a campaign of your own on this device' }).click()
  await page.getByText('Who is at your table?').waitFor()
})

test.runIf(isInNetwork)('on a home network without a certificate, everything works', async () => {
  const data = await mkdtemp(join(tmpdir(), 'coinreckoner-home-'))
  // It says where a phone at the same table finds it. Browsers trust no such page, but for the machine's own name.
  const { site, stop } = await startServer(data, '0.0.0.0')
  // Registered before the steps below, so that a failure in them cleans up as well. After a
  // passing run stop is called for the second time here and has to bear it. The server goes before
  // its directory.
  onTestFinished(async () => {
    await stop()
    await rm(data, { recursive: true })
  })
  // Both go through the same steps at once on one server. Promise.all keeps the order of the
  // names, so the page that is kept is Ann's.
  const [page] = await Promise.all(
    ['Ann', 'Ben'].map(async (name) => {
      const { page } = await travel('/account', { baseURL: site, expectedFault: /net::ERR_/ })
      // Plain HTTP on anything but the machine's own loopback address is no secure context, so
      // browser features that demand one are missing. The check makes sure that the test really
      // runs under that condition.
      await expect.poll(() => page.evaluate(() => window.isSecureContext)).toBe(false)
      await signUp(page, name)
      await page.getByRole('button', { name: 'I have saved it' }).click()
      await page.getByRole('link', { name: 'Continue on this device' }).click()
      await page.getByRole('button', { name: 'Start a new campaign' }).click()
      const rope = ropeIn(page)
      await goToShop(page)
      await rope.getByRole('button', { name: 'Buy' }).click()
      await page.getByText('Purchase recorded.').waitFor()
      await page.reload()
      await enter(page)
      await rope.getByText('5 left').waitFor()

      await page.getByRole('link', { name: 'Party' }).click()
      // What is opened before the next screen has arrived closes with the one that is left.
      await page.getByRole('heading', { name: 'Hemi' }).waitFor()
      await page.getByRole('button', { name: 'Select campaign: Party overview' }).click()
      const dialog = page.getByRole('dialog', { name: 'Campaigns' })
      await dialog.getByLabel('Campaign name').fill(`${name}’s evening`)
      await dialog.getByRole('button', { name: 'New campaign' }).click()
      await dialog.getByText(`Current campaign · ${name}’s evening`).waitFor()
      await page.reload()
      await enter(page)
      await page.getByRole('button', { name: `Select campaign: ${name}’s evening` }).waitFor()
      return page
    }),
  )
  // What nobody has opened yet is there, too, once the server is gone.
  await page?.waitForFunction(() => window.localStorage.getItem('coinreckon.parts.fetched.v1'))
  // Stopping sooner could cut off the fetching in the background. From here on Maps and its
  // library have to open without the server.
  await stop()
  await page?.getByRole('link', { name: 'Maps' }).click()
  await page?.getByRole('button', { name: 'Open map library' }).waitFor()
})

test('where the site wants a human check, nothing is sent without one', async () => {
  const { page } = await travel(blank, { expectedFault: /401|400/ })
  await page.route('**/api/account/human-check', (route) =>
    route.fulfill({ json: { required: true, siteKey: 'site' } }),
  )
  // Writes the requested action into the page, so that the test can read it, and hands over the
  // token 'solved' only on a click.
  const service = `window.turnstile = {
    render: (element, { callback, action }) => {
      element.textContent = 'I am a person who wants to ' + action
      element.onclick = () => callback('solved')
    },
    reset: () => {}, remove: () => {},
  }`
  await page.route('https://challenges.cloudflare.com/**', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: service }),
  )
  await page.goto('/account')
  await page.getByText('I am a person who wants to signup').waitFor()
  await page.getByRole('button', { name: 'Sign in' }).click()
  // The check has to be set up anew for the other form, with its own action.
  await page.getByText('I am a person who wants to signin').waitFor()
  await page.getByLabel('Email').fill('nobody@example.org')
  await page.getByLabel('Password').fill('x')
  const submit = page.locator('form').getByRole('button', { name: 'Sign in' })
  await submit.click()
  await page.getByRole('alert').getByText('Complete the human check, then try again.').waitFor()
  await page.getByText('I am a person').click()
  // The wait is set up ahead of the click in the same list, so the request can't go out unnoticed.
  const [request] = await Promise.all([page.waitForRequest('**/auth/sign-in/email'), submit.click()])
  expect(request.headers()['x-captcha-response']).toBe('solved')
  await page.getByRole('alert').getByText('The email address or the password is wrong.').waitFor()
  await expect.poll(() => page.getByLabel('Password').inputValue()).toBe('x')
})
