import { expect, inject, test } from 'vitest'
import { createDmAccount } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { hostCampaign, readLink } from './host-campaign.ts'
import { phone, travel } from './travel.ts'

/** What happened elsewhere shows within seconds, on a busy machine too. */
const soon = { timeout: 60_000 }

test('a player brings a character of the own account into the campaign, with the DM’s consent', async () => {
  const site = inject('site')
  const dm = await hostCampaign(site, 'host-of-characters@example.org')
  const account = await createDmAccount(site, 'kim-with-a-character@example.org')
  const device = { viewport: phone, hasTouch: true, isMobile: true }
  const { page: kim } = await travel(await readLink(dm), { account, asDm: true, ...device })
  await kim.getByLabel('Your name').fill('Kim')
  await kim.getByRole('radio').first().tap()
  await kim.getByRole('button', { name: /^Join/ }).tap()
  await kim.getByText("You're playing").waitFor()

  await kim.goto('/characters')
  await kim.getByText('My characters · select, create or import').tap()
  await kim.getByRole('button', { name: 'Create character' }).tap()
  await kim.getByRole('heading', { name: 'New adventurer' }).waitFor()
  await kim.getByRole('button', { name: 'Edit sheet', exact: true }).tap()
  await kim.getByRole('tab', { name: 'Character details' }).tap()
  await kim.getByLabel('Character name').fill('Mira')
  await kim.getByRole('button', { name: 'Save character' }).tap()
  await kim.getByText('Character saved to your account.').waitFor()
  expect(await findBarriers(kim)).toEqual([])

  await kim.goto('/share')
  await kim.getByRole('button', { name: /^Import an account character/ }).tap()
  await kim.getByRole('combobox', { name: 'Saved account character' }).tap()
  await kim.getByRole('option', { name: 'Mira' }).tap()
  await kim.getByRole('button', { name: 'Submit character for review' }).tap()
  await kim.getByText('Import submitted for DM review.').waitFor()
  expect(await findBarriers(kim)).toEqual([])

  await dm.goto('/characters')
  await dm.getByLabel('Allow manual rolls in this campaign').uncheck()
  expect(await findBarriers(dm)).toEqual([])
  await dm.getByRole('link', { name: 'Review character imports' }).click()
  await dm.getByText('Import Mira into').click()
  expect(await findBarriers(dm)).toEqual([])
  await dm.getByRole('button', { name: 'Approve Mira' }).click()
  await dm.getByText('All caught up').first().waitFor()

  await kim.goto('/characters')
  await kim.getByRole('heading', { name: 'Mira' }).waitFor(soon)
  await kim.getByText('The DM has disabled manual rolls.').waitFor(soon)
})
