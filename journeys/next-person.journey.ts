/*
 * Plays two handovers of one device, between guests in a room and between DMs with accounts. The
 * first person leaves a marker word in fields throughout `screens`, the next one searches the same
 * screens for it, and then the roles turn round with a second word. At the end of each, the first
 * person finds their own draft again, so it was kept from the others and not thrown away.
 * `writeInAll` does the typing inside the page, and `traces` reads back what the page holds.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { pages } from '#contract/pages.ts'
import { hastyPause } from '#platform/one-press.ts'
import { featureRegistry } from '#shell/links/feature-registry.ts'
import { createDmAccount, skipOpening } from './dm-account.ts'
import { hostCampaign, readLink } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, travel } from './travel.ts'

/*
 * One device, several people: each writes a word of their own into whatever takes one, and goes. The next one may find it
 * nowhere.
 */

const screens = [
  ...Object.keys(featureRegistry).map((id) => `/features/${id}`),
  ...Object.entries(pages).flatMap(([path, { kind }]) => (kind === 'campaign' && !path.includes('$') ? path : [])),
]

/**
 * The locator is asked anew until nothing matches, so `first()` moves on to the next loading
 * notice when one goes. A page that has drawn nothing yet passes at once, which is why
 * `writeEverywhere` waits for a heading before it.
 */
async function loaded(page: Page) {
  const arriving = page.locator('[role=status]').filter({ hasText: /…$/ }).or(page.locator('main [aria-busy=true]'))
  await arriving.first().waitFor({ state: 'detached' })
}

/** Writes on every screen, and leaves it with what isn't saved. */
async function writeEverywhere(page: Page, word: string) {
  // Starts as true, so the first screen is reached by a full load, whatever the page held before.
  let isBegun = true
  for (const path of screens) {
    // What is half written would ask whether it may go; a page that ends doesn't.
    await (isBegun ? page.goto(path) : goTo(page, path))
    // `includeHidden` also takes a heading that is kept from screen readers; it still has to be
    // visible.
    await page.getByRole('heading', { level: 1, includeHidden: true }).first().waitFor()
    await loaded(page)
    // The function travels to the page as source text, so it can use nothing from this module, and
    // its arguments come as one tuple.
    isBegun = await page.evaluate(writeInAll, [word, 'all'] as const)
  }
}

/** The same on one page, which may remember what the device doesn't. */
async function searchEverywhere(page: Page, word: string) {
  for (const path of screens) {
    await goTo(page, path)
    await loaded(page)
    await page.evaluate(writeInAll, [word, 'searches'] as const)
  }
}

/** Runs in the page: fills each field that takes words, also in the forms that open. Says whether more than a search was begun. */
async function writeInAll([word, what]: readonly [string, 'all' | 'searches']): Promise<boolean> {
  // Holds fields by identity but buttons by their text. Of ten buttons called "Edit" one is
  // pressed, and a list that is redrawn can't keep the loop going.
  const known = new Set<Element | string>()
  // Asking is also marking: the second call for the same thing is false. It therefore stands last
  // in both conditions, so that a button disabled now can still be taken in a later round.
  const isNew = (thing: Element | string) => !known.has(thing) && known.add(thing)
  let isBegun = false
  // `document.body` merely gets the first round going. Each round fills what is there and presses
  // one button, and the next fills what that opened, until no new button is left.
  for (let opened: HTMLElement | undefined = document.body; opened;) {
    for (const fold of document.querySelectorAll('details')) fold.open = true
    // Gives the page a moment to draw what the last press or the unfolding brought.
    await new Promise((drawn) => setTimeout(drawn, 30))
    for (const field of document.querySelectorAll<HTMLInputElement>('textarea, input[type=text], input[type=search]')) {
      if (field.disabled || field.readOnly || field.inputMode === 'decimal' || !isNew(field)) continue
      // "Search shop inventory" counts as a search by its label, "Journal entry text" doesn't.
      // Only the latter kind sets `isBegun`, and with it how `writeEverywhere` leaves the screen.
      const label = field.ariaLabel ?? field.labels?.[0]?.textContent ?? ''
      const isSearch = /search|find|filter/i.test(label)
      if (!isSearch && what === 'searches') continue
      isBegun ||= !isSearch
      // Inserting over the selection replaces the old text and raises the input events of real
      // typing, which assigning `value` would not. The journal then holds "XYLO in Journal entry
      // text", which the first test looks for by that wording.
      field.focus()
      field.select()
      document.execCommand('insertText', false, `${word} in ${label}`)
    }
    // A button without a `type` reports "submit" and is passed over as well, so nothing gets sent.
    // The `\b` lets "Add a service provider" through, but not "Address".
    opened =
      what === 'searches'
        ? undefined
        : Array.from(document.querySelectorAll<HTMLButtonElement>('main button')).find(
            ({ textContent, disabled, type }) =>
              !disabled &&
              type !== 'submit' &&
              /^(New|Add|Edit|Write|Create)\b/.test(textContent) &&
              isNew(textContent),
          )
    opened?.click()
  }
  return isBegun
}

/** All that a page shows, reads aloud or has in its fields with somebody's word, or of what somebody couldn't send. */
async function traces(page: Page, word: string): Promise<string[]> {
  await loaded(page)
  return page.evaluate((sought) => {
    // What is typed into a field isn't in `outerHTML`, so the values are read separately.
    const fields = Array.from(document.querySelectorAll<HTMLInputElement>('input, textarea'), ({ value }) => value)
    const texts = [document.title, document.body.outerHTML, ...fields]
    // Up to 60 characters before and 40 after, across line breaks, show where a find comes from.
    // "2 unsent" counts without the word, too. The word goes in as a pattern, so it has to be free
    // of special characters.
    const pattern = new RegExp(`.{0,60}(?:${sought}|\\d unsent|\\d unconfirmed).{0,40}`, 'gs')
    return texts.flatMap((text) => Array.from(text.matchAll(pattern), ([found]) => found))
  }, word)
}

async function lookEverywhere(page: Page, word: string) {
  // Gathered over all paths before the check, so that a failure lists each place at once and not
  // just the first.
  const found: string[][] = []
  for (const path of [...screens, '/account', '/welcome']) {
    await goTo(page, path)
    for (const trace of await traces(page, word)) found.push([path, trace])
  }
  expect(found).toEqual([])
}

/**
 * `isBack` is for a name that the room already knows: it then asks whether this is the same
 * person, and waits for the answer.
 */
async function sitDown(page: Page, name: string, isBack = false) {
  await page.getByRole('radio', { name: 'Kaito' }).check()
  await page.getByLabel('Your name').fill(name)
  await page.getByRole('button', { name: 'Join room' }).click()
  if (isBack) await page.getByRole('button', { name: 'Yes, that’s me' }).click()
  await page.getByText("You're playing Kaito").waitFor()
}

test('guests who play the same character on one device find nothing of each other', async () => {
  const dm = await hostCampaign(stage().site, `lender-${Date.now()}@example.org`)
  const link = await readLink(dm)
  const expectedFault = /Failed to load resource|ERR_INTERNET_DISCONNECTED/
  const { page: xenia, openWindow } = await travel(link, { before: skipOpening, expectedFault })
  await sitDown(xenia, 'Xenia')
  await writeEverywhere(xenia, 'XYLO')
  await xenia.goto('/share?chat=1')
  const message = xenia.getByRole('textbox', { name: /^Message to/ })
  await message.waitFor()
  // Cut off only after the message field is there, since the page itself still has to load.
  await xenia.context().setOffline(true)
  await message.fill('XYLO, unsent')
  await xenia.keyboard.press('Control+Enter')
  await xenia.getByText('Failed — not confirmed').waitFor()
  // Closed while still offline: with the connection back, this page might send the message, and
  // nothing unsent would be left for Nora to find.
  await xenia.close()
  await xenia.context().setOffline(false)
  await dm.getByRole('button', { name: 'Release Kaito' }).click()
  await dm.getByRole('button', { name: 'Somebody else' }).click()
  await dm.getByText('Joined participants (1)').waitFor()

  const nora = await openWindow(link)
  await nora.getByRole('button', { name: 'Go on as Kaito' }).click()
  await sitDown(nora, 'Nora')
  await lookEverywhere(nora, 'XYLO')

  // The next change happens on one page, which remembers more than the device does.
  await searchEverywhere(nora, 'NORA')
  await goTo(nora, '/share')
  await nora.getByRole('button', { name: 'Leave room' }).click()
  await nora.getByRole('alertdialog').getByRole('button', { name: 'Leave room' }).click()
  await nora.getByRole('heading', { name: 'Gather your party' }).waitFor()
  // The invitation isn't needed for that, either.
  await nora.waitForTimeout(hastyPause)
  await nora.getByRole('button', { name: 'Join again' }).click()
  await sitDown(nora, 'Xenia', true)
  // Xenia's draft is back under her name, though Nora found no trace of it a moment ago.
  await nora.getByText('XYLO in Journal entry text').waitFor()
  await lookEverywhere(nora, 'NORA')

  // With another character, they need no new invitation.
  await goTo(nora, '/share')
  await nora.getByRole('button', { name: 'Play another character' }).click()
  await nora.getByRole('button', { name: 'Choose another character' }).click()
  const last = nora.getByRole('radio', { name: 'Kaito' })
  await last.waitFor()
  // The character played last must not be chosen beforehand.
  await expect.poll(() => last.isChecked()).toBe(false)
  await sitDown(nora, 'Xenia', true)
})

/**
 * Two buttons bear this name: the first opens the form, the one within it sends. "Sign out"
 * appearing is the sign that it worked.
 */
async function signIn(page: Page, email: string) {
  await page.getByRole('button', { name: 'Sign in', exact: true }).first().click()
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password').fill('correct horse battery')
  await page.locator('form').getByRole('button', { name: 'Sign in' }).click()
  await page.getByRole('button', { name: 'Sign out' }).waitFor()
}

test('DMs who share a device find nothing of each other, however the last one’s session ended', async () => {
  const { site } = stage()
  const [anna, bert] = ['anna', 'bert'].map((name) => `${name}-${Date.now()}@example.org`) as [string, string]
  await createDmAccount(site, anna, 'Anna')
  await createDmAccount(site, bert, 'Bert')
  const expectedFault = /401 \(Unauthorized\)/
  const { page, openWindow } = await travel('/account', { before: skipOpening, expectedFault })
  await signIn(page, anna)
  await goTo(page, '/')
  await page.getByRole('button', { name: 'Start a new campaign' }).click()
  await page.getByRole('heading', { name: 'Desk' }).waitFor()
  await writeEverywhere(page, 'XYLO')
  // A second window with the journal open, to see that the end of the session reaches it without a
  // reload.
  const beside = await openWindow('/features/journal')
  await beside.getByLabel('Journal entry text').waitFor()
  // As from another device: this page isn't told.
  const token = await page.evaluate(() => localStorage.getItem('coinreckon.account.token.v1'))
  const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
  // Sent by the test and not by a page, so the browser learns of it only when the server turns its
  // token down. That is the 401 in `expectedFault`.
  const ended = await fetch(`${site}/api/account/auth/sign-out`, { method: 'POST', headers, body: '{}' })
  expect(ended.status).toBe(200)
  await page.goto('/')
  await page.getByText('You have been signed out').waitFor()
  // Asked repeatedly, as the drafts may take a moment to vanish after the notice.
  await expect.poll(() => traces(page, 'XYLO')).toEqual([])
  await beside.getByText('You have been signed out').waitFor()
  await beside.close()
  await goTo(page, '/account')
  await signIn(page, bert)
  await goTo(page, '/')
  await page.getByRole('button', { name: 'Open a campaign of your own on this device' }).click()
  await page.getByRole('heading', { name: 'Desk' }).waitFor()
  await lookEverywhere(page, 'XYLO')
  // Now the other way round, and with an ordinary sign-out in between.
  await searchEverywhere(page, 'BERT')
  await goTo(page, '/account')
  await page.getByRole('button', { name: 'Sign out' }).click()
  await signIn(page, anna)
  await goTo(page, '/')
  await page.getByRole('button', { name: 'Open “Party overview”' }).click()
  await page.getByRole('heading', { name: 'Desk' }).waitFor()
  await lookEverywhere(page, 'BERT')
  await goTo(page, '/features/journal')
  await page.getByText('You wrote this earlier').waitFor()
  // Anna's own draft has outlasted both Bert's visit and the session that was ended from outside.
  await expect.poll(() => page.getByLabel('Journal entry text').inputValue()).toContain('XYLO')
})
