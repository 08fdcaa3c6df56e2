import type { Page } from 'playwright-core'
import { createDmAccount, skipOpening } from './dm-account.ts'
import { travel } from './travel.ts'

/** A DM of their own who puts the sample campaign online. */
export async function hostCampaign(site: string, email: string, device: object = {}): Promise<Page> {
  const account = await createDmAccount(site, email)
  const { page } = await travel('/share', { asDm: true, baseURL: site, account, ...device })
  await startRoom(page)
  return page
}

/** From the place where rooms begin. */
export async function startRoom(dm: Page): Promise<void> {
  await dm.getByRole('button', { name: 'Start a room' }).click()
  await dm.getByText('Everyone can make changes.').waitFor()
}

/** The link that the DM sends. All journeys share one clipboard, so the page writes this one to another. */
export async function readLink(dm: Page): Promise<string> {
  const copied = await dm.evaluateHandle(() => {
    const texts: string[] = []
    navigator.clipboard.writeText = (text) => Promise.resolve(void texts.push(text))
    return texts
  })
  await dm.getByRole('button', { name: 'Share join link' }).click()
  await dm.getByText('Join link copied.').waitFor()
  return (await copied.evaluate((texts) => texts.at(-1))) ?? ''
}

/** What the DM's browser shows the server of its room, for a journey that speaks to it itself. */
export function readSeat(dm: Page): Promise<{ code: string; token: string }> {
  return dm.evaluate(() => {
    const [key = ''] = Object.keys(localStorage).filter((each) => each.startsWith('velto.cloud.v2.'))
    return JSON.parse(localStorage.getItem(key) ?? '{}') as { code: string; token: string }
  })
}

/** A new player, who takes a character of the room. */
export async function joinRoom(link: string, character: string, device: object = {}): Promise<Page> {
  const { page } = await travel(link, { before: skipOpening, ...device })
  await sitDown(page, character)
  return page
}

/** From the page that the DM's link leads to. */
export async function sitDown(player: Page, character: string): Promise<void> {
  await player.getByRole('radio', { name: character }).check()
  await player.getByLabel('Your name').fill(`Player of ${character}`)
  await player.getByRole('button', { name: 'Join room' }).click()
  await player.getByText(`You're playing ${character}`).waitFor()
}
