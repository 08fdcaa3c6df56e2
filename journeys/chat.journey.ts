import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { serverFunctionPath } from '#contract/call-server.ts'
import { createDmAccount, type DmAccount, skipOpening } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { hostCampaign, readLink } from './host-campaign.ts'
import { stage } from './stage.ts'
import { byKeyboard, goTo, phone, tabTo, travel } from './travel.ts'

/** What others write shows within seconds, on a busy machine too. */
/** What a browser says of a connection that is gone. */
const expectedFault = /Failed to load resource|ERR_INTERNET_DISCONNECTED/

async function sitDown(link: string, character: string, account?: DmAccount): Promise<Page> {
  const { page } = await travel(link, { viewport: phone, account, before: skipOpening, expectedFault })
  await page.getByRole('radio', { name: character }).check()
  await page.getByLabel('Your name').fill(`${character}’s player`)
  await page.getByRole('button', { name: 'Join room' }).click()
  await page.getByText(`You're playing ${character}`).waitFor()
  return page
}

const messages = (page: Page) => page.getByRole('log', { name: 'Messages' })
const talk = (page: Page, name: string | RegExp) => page.getByRole('radio', { name })

async function openTalk(page: Page, name: string | RegExp) {
  await tabTo(talk(page, /./).and(page.locator(':checked')))
  for (let steps = 0; steps < 9 && !(await talk(page, name).isChecked()); steps += 1)
    await page.keyboard.press('ArrowDown')
  await expect.poll(() => talk(page, name).isChecked()).toBe(true)
}

async function write(page: Page, text: string) {
  await tabTo(page.getByRole('textbox', { name: /^Message to/ }))
  await page.keyboard.insertText(text)
  await page.keyboard.press('Control+Enter')
}

/** All that the server ever answered to a page. */
function listenIn(page: Page): () => Promise<string> {
  const answers: Promise<string>[] = []
  page.on('response', (response) => {
    if (/\/(api|_serverFn)\//.test(response.url())) answers.push(response.text().catch(() => ''))
  })
  return async () => (await Promise.all(answers)).join('\n')
}

test('the party talks: to all, to one alone, and over a line that breaks', async () => {
  const site = stage().site
  const dm = await hostCampaign(site, `talker-${Date.now()}@example.org`)
  const link = await readLink(dm)
  const jo = await sitDown(link, 'Kaito')
  const toldToJo = listenIn(jo)
  const account = await createDmAccount(site, `mara-${Date.now()}@example.org`)
  const mara = await sitDown(link, 'Hemi', account)

  await byKeyboard(dm.getByRole('link', { name: 'Messages' }))
  await write(dm, 'The ferry leaves at dawn.')
  await messages(dm).getByText('The ferry leaves at dawn.').waitFor()
  await messages(dm).getByText('Sent').waitFor()
  // However low the window is, a printer gets all that was said.
  const window = dm.viewportSize() ?? { width: 1280, height: 720 }
  await dm.setViewportSize({ ...window, height: 200 })
  await dm.emulateMedia({ media: 'print' })
  await expect.poll(() => messages(dm).evaluate((log) => log.scrollHeight - log.clientHeight)).toBe(0)
  await dm.emulateMedia({ media: null })
  await dm.setViewportSize(window)
  await openTalk(dm, 'Hemi')
  await write(dm, 'You alone hear the bells.')
  const tablet = await sitDown(link, 'Hemi', account)
  await tablet.getByRole('link', { name: 'Messages, 2 unread' }).waitFor()
  await tablet.context().close()

  // Both hear of it wherever they are; only one of them has something private to read.
  await mara.getByRole('status').filter({ hasText: 'unread message' }).waitFor({ state: 'attached' })
  await byKeyboard(mara.getByRole('link', { name: 'Messages, 2 unread' }))
  // What is private comes first: an answer to it is no matter of the party's.
  await messages(mara).getByText('You alone hear the bells.').waitFor()
  await mara.getByRole('link', { name: 'Messages, 1 unread' }).waitFor()
  await expect.poll(() => findBarriers(mara)).toEqual([])
  await talk(mara, 'Party chat (1 unread)').waitFor()
  await openTalk(mara, /^Party chat/)
  await messages(mara).getByText('The ferry leaves at dawn.').waitFor()
  await mara.getByRole('link', { name: 'Messages', exact: true }).waitFor()
  await openTalk(mara, 'Dungeon master')
  await write(mara, 'I keep the secret of the bells.')
  await messages(dm).getByText('I keep the secret of the bells.').waitFor()
  await byKeyboard(jo.getByRole('link', { name: 'Messages, 1 unread' }))
  await messages(jo).getByText('The ferry leaves at dawn.').waitFor()

  // Whoever comes later has missed nothing.
  const late = await sitDown(link, 'Sigurdr Falkson')
  await late.getByRole('link', { name: 'Messages', exact: true }).waitFor()
  await expect.poll(() => late.getByText('Since you were away').count()).toBe(0)

  // Written in a tunnel; then the room hears it, but the answer gets lost, and so does the page. It goes out by itself.
  await openTalk(mara, 'Party chat')
  await mara.context().setOffline(true)
  await write(mara, 'We need rope.')
  await messages(mara).getByText('Failed — not confirmed').waitFor()
  const isSubmit = (route: Route) => route.request().url().endsWith(serverFunctionPath('submitCloudBatch'))
  let hasArrived = false
  let isLineBroken = true
  await mara.route('**/_serverFn/**', async (route) => {
    if (!isLineBroken) return route.continue()
    if (isSubmit(route)) {
      await route.fetch()
      hasArrived = true
    }
    await route.abort()
  })
  await mara.context().setOffline(false)
  await expect.poll(() => hasArrived).toBe(true)
  mara.on('dialog', (dialog) => void dialog.accept())
  await mara.reload()
  await mara.getByText('No connection. It is sent again by itself.').waitFor()
  // The route itself stays: without it, what the page is just loading would never come.
  isLineBroken = false
  await messages(mara).getByText(/Sent$/).waitFor()
  await messages(jo).getByText('We need rope.').waitFor()
  for (const page of [mara, jo]) await expect.poll(() => messages(page).getByText('We need rope.').count()).toBe(1)

  // Whoever reads further up isn't disturbed, and misses nothing.
  await openTalk(mara, 'Dungeon master')
  await openTalk(dm, 'Party chat')
  for (const part of ['first', 'second', 'last'])
    await write(dm, `The ${part} part of the tale.${'\nAnd on.'.repeat(20)}`)
  await messages(jo).getByText('The last part').waitFor()
  const place = () => messages(jo).evaluate((log) => log.scrollTop)
  await tabTo(messages(jo))
  await jo.keyboard.press('End')
  await talk(jo, /^Party chat$/).waitFor()
  await jo.keyboard.press('Home')
  await expect.poll(place).toBe(0)
  await jo.keyboard.press('ArrowDown')
  await expect.poll(place).toBe(40)
  await write(dm, 'Is anybody there?')
  await talk(jo, 'Party chat (1 unread)').waitFor()
  await expect.poll(place).toBe(40)
  await byKeyboard(jo.getByRole('button', { name: 'Jump to latest' }))
  await talk(jo, 'Party chat').waitFor()
  await expect.poll(() => messages(jo).getByText('Is anybody there?').isVisible()).toBe(true)
  // Whoever was away goes on where they left off, and has the rest still to read.
  await openTalk(mara, 'Party chat (4 unread)')
  const isInSight = (text: string) =>
    messages(mara).evaluate((log, said) => {
      const line = [...log.querySelectorAll('li')].find((item) => item.textContent.includes(said))
      const { top = -1 } = line?.getBoundingClientRect() ?? {}
      return top >= log.getBoundingClientRect().top && top < log.getBoundingClientRect().bottom
    }, text)
  await expect.poll(() => isInSight('New messages')).toBe(true)
  await expect.poll(() => isInSight('The first part')).toBe(true)
  await talk(mara, 'Party chat (4 unread)').waitFor()
  // What they read on another device leaves them at the end of it here, too.
  const phoneOfMara = await sitDown(link, 'Hemi', account)
  await byKeyboard(phoneOfMara.getByRole('link', { name: 'Messages, 4 unread' }))
  await openTalk(phoneOfMara, /^Party chat/)
  await byKeyboard(phoneOfMara.getByRole('button', { name: 'Jump to latest' }))
  await talk(mara, /^Party chat$/).waitFor()
  await expect.poll(() => isInSight('Is anybody there?')).toBe(true)
  await phoneOfMara.context().close()
  // Whoever comes back by a link is still at the end.
  await jo.getByRole('tab', { name: 'Room' }).click()
  await goTo(jo, '/share?chat=1')
  const below = () => messages(jo).evaluate((log) => log.scrollHeight - log.clientHeight - log.scrollTop)
  await expect.poll(below).toBeLessThan(2)

  // A session ends over what somebody hasn't read.
  const sheet = dm.getByRole('dialog')
  const openSessions = () => byKeyboard(dm.getByRole('button', { name: /Session controls/ }))
  await openSessions()
  await byKeyboard(sheet.getByRole('button', { name: 'Start session' }))
  await dm.getByLabel('Downtime days').fill('0')
  await byKeyboard(dm.getByRole('button', { name: 'Use 0 days & start session' }))
  await sheet.waitFor({ state: 'detached' })
  await openTalk(mara, 'Party chat')
  await openTalk(dm, 'Hemi')
  await write(dm, 'Only the bells know.')
  await talk(mara, 'Dungeon master (1 unread)').waitFor()
  await openSessions()
  await byKeyboard(sheet.getByRole('button', { name: 'End recorded session' }))
  await messages(mara).getByText('We need rope.').waitFor({ state: 'detached' })
  await mara.reload()
  await openTalk(mara, /^Dungeon master/)
  await messages(mara).getByText('Only the bells know.').waitFor()
  await talk(mara, 'Dungeon master').waitFor()

  // A character without a player hears nothing.
  await openTalk(mara, 'Hrogvir')
  await mara.getByText('Nobody plays this character now: only the DM can read it').waitFor()

  await expect.poll(toldToJo).toContain('The ferry leaves at dawn.')
  await expect.poll(toldToJo).not.toMatch(/the bells/)
})
