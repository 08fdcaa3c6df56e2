/*
 * Plays two people against one server: a DM who hosts a campaign, and a player on a phone who
 * holds an account. The player creates a character under the account while no campaign is open,
 * joins through the DM's link and asks to have the character imported. The request travels to the
 * DM's inbox and the approval travels back; after that the ban on manual rolls and a roll cross
 * over in the same way. The steps can't be reordered, since each page waits for what the other has
 * just done.
 */
import { expect, test } from 'vitest'
import { createDmAccount, skipOpening } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { hostCampaign, readLink } from './host-campaign.ts'
import { stage } from './stage.ts'
import { blank, goTo, onPhone, travel } from './travel.ts'

/** What happened elsewhere shows within seconds, on a busy machine too. */

/** Runs in every page before the application: an empty device, with nobody's campaign, on which somebody signs in. */
function signIn(token: string) {
  // An opaque origin, as about:blank has, reads as the string 'null', and touching localStorage
  // there throws a SecurityError.
  if (window.origin !== 'null') window.localStorage.setItem('coinreckon.account.token.v1', token)
}

test('a player brings a character of the own account into the campaign, with the DM’s consent', async () => {
  const site = stage().site
  const dm = await hostCampaign(site, 'host-of-characters@example.org')
  const { token } = await createDmAccount(site, 'kim-with-a-character@example.org')
  const { page: kim } = await travel(blank, onPhone)
  // Init scripts take effect from the next navigation on, so both are registered before the first
  // goto. The token goes as an argument because the function is serialized into the browser and
  // can't reach this scope.
  await kim.context().addInitScript(skipOpening)
  await kim.context().addInitScript(signIn, token)

  await kim.goto('/account#account-characters')
  const sheets = kim.getByRole('link', { name: 'Open character sheets & rolls' })
  await sheets.waitFor()
  await expect.poll(() => findBarriers(kim)).toEqual([])
  await kim.getByRole('tab', { name: 'Campaigns' }).tap()
  await kim.getByRole('heading', { name: 'My campaigns' }).waitFor()
  await expect.poll(() => findBarriers(kim)).toEqual([])
  await kim.getByRole('tab', { name: 'Characters' }).tap()
  await sheets.tap()
  await kim.getByRole('button', { name: 'Create character' }).tap()
  await kim.getByRole('heading', { name: 'New adventurer' }).waitFor()
  // The keyboard types into whatever has the focus, so the letters would be lost before the field
  // has it.
  await kim.locator('input:focus').waitFor()
  await kim.keyboard.type('Mira')
  await kim.getByRole('button', { name: 'Save character' }).tap()
  await kim.getByText('Character saved to your account.').waitFor()
  // A party and a market come with a campaign.
  const places = kim.getByRole('navigation', { name: 'Sections' })
  await expect.poll(() => places.count()).toBe(0)
  await expect.poll(() => findBarriers(kim)).toEqual([])

  await kim.goto(await readLink(dm))
  await kim.getByLabel('Your name').fill('Kim')
  await kim.getByRole('radio').first().tap()
  await kim.getByRole('button', { name: /^Join/ }).tap()
  await kim.getByText("You're playing").waitFor()
  await places.getByRole('link', { name: 'Market' }).waitFor()

  await goTo(kim, '/share')
  await kim.getByRole('button', { name: /^Import an account character/ }).tap()
  await kim.getByRole('combobox', { name: 'Saved account character' }).tap()
  await kim.getByRole('option', { name: 'Mira' }).tap()
  await kim.getByRole('button', { name: 'Submit character for review' }).tap()
  await kim.getByText(/Mira → .+: pending\./).waitFor()
  await expect.poll(() => findBarriers(kim)).toEqual([])

  // Attached is enough here: the notice need not be visible on the DM's screen.
  await dm.getByText('1 request waiting in Review Inbox').first().waitFor({ state: 'attached' })
  await goTo(dm, '/characters')
  await dm.getByRole('button', { name: 'More actions' }).click()
  await dm.getByRole('menuitem', { name: 'Review character imports' }).click()
  const request = dm.getByRole('article', { name: /^Import/ })
  await request.getByText('Import Mira into').waitFor()
  // The first press shows what the second one decides.
  await request.press('a')
  // Waiting here keeps the second press from arriving before the comparison does.
  await request.getByText('Current campaign sheet → proposed import').waitFor()
  await expect.poll(() => findBarriers(dm)).toEqual([])
  await request.press('a')
  await dm.getByText('All caught up').first().waitFor()
  await dm.getByText('Mira approved').waitFor()
  await kim.getByText(/Mira → .+: approved\./).waitFor()
  await kim.getByText('Mira plays in this campaign now.').waitFor()

  await goTo(kim, '/characters')
  await kim.getByRole('heading', { name: 'Mira' }).waitFor()
  await goTo(dm, '/characters')
  const allowed = dm.getByLabel('Allow manual rolls in this campaign')
  const refusal = kim.getByText('The DM has disabled manual rolls.')
  await allowed.uncheck()
  await refusal.waitFor()
  await allowed.check()
  // The roll below needs the refusal gone on the player's page, not merely the box checked on the
  // DM's.
  await refusal.waitFor({ state: 'detached' })
  await kim.getByRole('button', { name: 'Roll dice' }).tap()
  await dm.getByRole('region', { name: 'Campaign roll log' }).getByText('Custom roll').waitFor()
  await expect.poll(() => findBarriers(dm)).toEqual([])
})
