/*
 * Follows moderation on a site of its own, from a report to a hidden profile and from a ban to
 * restored access. Accounts and the report are made by direct requests, while roles, hiding and
 * bans go through the administration page, with separate windows for owner, moderator and admin.
 * The banned player keeps a campaign open meanwhile, which shows when the ban takes hold. Roles
 * must be given before the moderator and the admin open their windows.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createDmAccount, type DmAccount, skipOpening } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { openOwnedSite } from './owned-site.ts'
import { goTo, phone, travel } from './travel.ts'

/**
 * The action is chosen before the entries of `choices`, which follow in the order they are
 * written. Applying takes two presses on buttons of the same name, the second one inside the
 * dialog that asks for confirmation.
 */
async function actOn(staff: Page, name: string, action: string, choices: Record<string, string> = {}) {
  await staff.getByRole('button', { name: `Manage ${name}` }).click()
  const choose = (name: string, choice: string) => staff.getByRole('combobox', { name }).selectOption(choice)
  await choose('Member action', action)
  for (const [label, choice] of Object.entries(choices)) await choose(label, choice)
  await staff.getByLabel('Moderation reason').fill('Insults people')
  await expectUsable(staff)
  await staff.getByRole('button', { name: 'Apply member action' }).click()
  await staff.getByRole('alertdialog').getByRole('button', { name: 'Apply member action' }).click()
  await staff.getByText('Member action saved.').waitFor()
}

test('a reported profile is hidden, and a banned player is shut out within seconds until access is restored', async () => {
  const { site, owner } = await openOwnedSite()
  // Sends a GET without a `body` and a POST with one, as spreading undefined adds nothing. The
  // answer is parsed whatever the status, so a refusal has to be JSON, too.
  const ask = async (path: string, { token }: DmAccount, body?: object) => {
    const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
    const post = body && { method: 'POST', body: JSON.stringify(body) }
    const response = await fetch(`${site}/api/account/${path}`, { headers, ...post })
    return { status: response.status, answer: (await response.json()) as object }
  }
  const moderator = await createDmAccount(site, 'mo@example.org', 'Mo')
  const admin = await createDmAccount(site, 'ada@example.org', 'Ada')
  const player = await createDmAccount(site, 'vic@example.org', 'Vic')
  const { answer: profile } = await ask('community', player)
  // The profile is read first and sent back whole, with just the handle and the visibility
  // replaced.
  await ask('community', player, { ...profile, handle: 'vic', visibility: 'public' })
  await ask('community-report', owner, { handle: 'vic', reason: 'Insults people' })

  // `device` is spread last, so its settings win over the ones given here.
  const administration = async (account: DmAccount, device: object = {}) => {
    const staff = { baseURL: site, account, before: skipOpening, ...device }
    return (await travel('/account#account-administration', staff)).page
  }
  const olga = await administration(owner)
  await actOn(olga, 'Mo', 'Change staff role', { 'Staff role': 'Moderator' })

  await actOn(olga, 'Ada', 'Change staff role', { 'Staff role': 'Admin' })

  // Another role ends the sessions of before.
  const signInAgain = async (account: DmAccount, email: string): Promise<DmAccount> => {
    const { headers } = await fetch(`${site}/api/account/auth/sign-in/email`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ email, password: 'correct horse battery' }),
    })
    return { ...account, token: headers.get('set-auth-token') ?? '' }
  }
  const mo = await administration(await signInAgain(moderator, 'mo@example.org'), { viewport: phone, hasTouch: true })
  const ada = await administration(await signInAgain(admin, 'ada@example.org'))
  await mo.getByLabel('Reason (recorded in the moderation log)').fill('Seen')
  await expectUsable(mo)
  await mo.getByRole('button', { name: 'Hide profile' }).click()
  await mo.getByRole('button', { name: 'Show profile again' }).waitFor()
  // Asked with the owner's token: the hidden profile is not found even for the one who runs the
  // site.
  expect((await ask('community/profile/vic', owner)).status).toBe(404)

  await goTo(olga, '/share')
  await startRoom(olga)
  // The ban below makes the server refuse this window's requests, so answers from 400 to 409 are
  // expected here.
  const vic = await joinRoom(await readLink(olga), 'Kaito', {
    baseURL: site,
    account: player,
    expectedFault: /status of 40\d/,
  })
  const ownSeat = vic.getByText('Player of Kaito (you)')
  await goTo(vic, '/share')
  // The seat has to be seen first. Otherwise its absence after the ban could just mean that the
  // page hadn't loaded yet.
  await ownSeat.waitFor()
  await actOn(ada, 'Vic', 'Ban account', { 'Ban duration': '1 day' })
  // Nothing is reloaded in between, so the ban has to reach the open page by itself.
  await ownSeat.waitFor({ state: 'detached' })
  await goTo(vic, '/account')
  // Used twice with the same details: refused during the ban, accepted after it is lifted.
  const signIn = async () => {
    await vic.getByLabel('Email').fill('vic@example.org')
    await vic.getByLabel('Password').fill('correct horse battery')
    await vic.getByLabel('Password').press('Enter')
  }
  await signIn()
  await vic.getByText(/^Account suspended until/).waitFor()

  await actOn(ada, 'Vic', 'Restore account access')
  await signIn()
  await vic.getByRole('button', { name: /^Resume/ }).click()
  // Going on to the next page before this one has left the account page could interrupt the
  // resuming.
  await vic.waitForURL((url) => url.pathname !== '/account')
  await goTo(vic, '/share')
  // The same seat is back, so the ban didn't cost the player the place in the campaign.
  await ownSeat.waitFor()
})
