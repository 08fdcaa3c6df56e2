import { expect, test } from 'vitest'
import type { Page } from 'playwright-core'
import { createDmAccount, skipOpening } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { hostCampaign, readLink } from './host-campaign.ts'
import { stage } from './stage.ts'
import { phone, travel } from './travel.ts'

/** Runs in every page before the application: somebody signs in on an empty device. */
function signIn(token: string) {
  if (window.origin !== 'null') window.localStorage.setItem('coinreckon.account.token.v1', token)
}

async function joinAsKaito(page: Page, link: string) {
  await page.goto(link)
  await page.getByRole('radio', { name: 'Kaito' }).check()
  await page.getByLabel('Your name').fill('Kim')
  await page.getByRole('button', { name: /^Join/ }).tap()
  await page.getByRole('heading', { name: 'Kaito' }).waitFor()
}

async function goOnAsKaito(page: Page, link: string) {
  await page.goto(link)
  await page.getByRole('button', { name: 'Go on as Kaito' }).tap()
  await page.getByRole('heading', { name: 'Kaito' }).waitFor()
}

test('what the DM decided while a player was away is told at Home, once', async () => {
  const site = stage().site
  const dm = await hostCampaign(site, 'host-of-home@example.org')
  const link = await readLink(dm)
  const { token } = await createDmAccount(site, 'kim-at-home@example.org')
  const { page: kim, openWindow } = await travel('/help', { viewport: phone, hasTouch: true, isMobile: true })
  await kim.context().addInitScript(skipOpening)
  await kim.context().addInitScript(signIn, token)
  await joinAsKaito(kim, link)
  await kim.getByRole('heading', { name: 'Getting started' }).waitFor()
  expect(await findBarriers(kim)).toEqual([])
  await kim.getByRole('region', { name: 'Player features' }).getByRole('link', { name: 'Bank' }).tap()
  await kim.getByLabel('Payment amount in copper').fill('84')
  await kim.getByLabel('Payment description').fill('The ferry')
  await kim.getByRole('button', { name: 'Submit request' }).tap()
  await kim.getByText('Payment request recorded for DM review.').waitFor()
  await kim.getByLabel('Loan amount').fill('40 gp')
  await kim.getByLabel('Loan reason').fill('A shield')
  await kim.getByRole('button', { name: 'Request loan' }).tap()
  await kim.getByText('Loan request recorded').waitFor()
  await kim.close()

  await dm.goto('/features/review')
  for (const request of ['Loan: Kaito, A shield', 'Payment: Kaito, The ferry']) {
    await dm.getByRole('article', { name: request }).getByRole('button', { name: 'Approve' }).click()
    await dm.getByRole('article', { name: `Approved: ${request}` }).waitFor()
  }

  const later = await openWindow('/help')
  await goOnAsKaito(later, link)
  const news = later.getByRole('region', { name: 'Since you were away' })
  for (const about of ['The ferry', 'A shield'])
    await news.getByRole('link', { name: `The DM approved your request: ${about}` }).waitFor()
  // Who is there hears of it at once: at Home in the list, and elsewhere beside whatever they do.
  await dm.goto('/features/downtime')
  await dm.getByLabel('In-game days').fill('30')
  await dm.getByRole('button', { name: 'Preview downtime' }).click()
  await dm.getByRole('button', { name: 'Approve downtime now' }).click()
  await news.getByRole('link', { name: '30 days passed' }).waitFor()
  expect(await findBarriers(later)).toEqual([])
  await later.getByRole('region', { name: 'Player features' }).getByRole('link', { name: 'Bank' }).tap()
  await later.getByLabel('Payment amount in copper').fill('20')
  await later.getByLabel('Payment description').fill('The inn')
  await later.getByRole('button', { name: 'Submit request' }).tap()
  await dm.goto('/features/review')
  await dm.getByRole('article', { name: 'Payment: Kaito, The inn' }).getByRole('button', { name: 'Approve' }).click()
  await later.getByText('The DM approved your request: The inn').waitFor()
  await later.goto('/')
  await later.getByRole('link', { name: 'The DM approved your request: The inn' }).waitFor()
  // A window may close before it hears that it was left.
  await later.close()

  const muchLater = await openWindow('/help')
  await goOnAsKaito(muchLater, link)
  await muchLater.getByRole('link', { name: /^Quest log/ }).waitFor()
  expect(await muchLater.getByText('The DM approved').count()).toBe(0)

  await muchLater.goto('/?view=overview')
  await muchLater.getByRole('region', { name: 'Your treasury' }).waitFor()
  expect(await findBarriers(muchLater)).toEqual([])
  await muchLater.goto('/?view=sheet')
  await muchLater.getByRole('heading', { name: 'Handouts' }).waitFor()
  expect(await findBarriers(muchLater)).toEqual([])
})
