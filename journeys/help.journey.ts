import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { isPublicPage, pageHeadAt } from '#contract/pages.ts'
import { pageTitle } from '#shell/links/page-title.ts'
import { type GuideKey, helpGuides } from '#site/help/help-guides.ts'
import { createDmAccount } from './dm-account.ts'
import { hostCampaign, joinRoom, readLink } from './host-campaign.ts'
import { stage } from './stage.ts'

const targetsOf = (guide: GuideKey) =>
  helpGuides[guide].flatMap(({ topics }) => topics.flatMap(({ links }) => links.map(([, href]) => href)))

test('every link of the guides opens its screen, at the very place that it names', async () => {
  const dm = await hostCampaign(stage().site, 'host-of-help@example.org')
  const account = await createDmAccount(stage().site, 'reader-of-help@example.org')
  const player = await joinRoom(await readLink(dm), 'Kaito', { account })
  const faults = await Promise.all([faultsOf(dm, 'dm', ['player', 'dm']), faultsOf(player, 'player', ['player'])])
  expect(faults.flat()).toEqual([])
})

async function faultsOf(page: Page, role: GuideKey, guides: GuideKey[]): Promise<string[]> {
  const faults: string[] = []
  for (const href of new Set(guides.flatMap(targetsOf))) {
    const isFound = href.startsWith('/download/')
      ? (await page.request.get(href)).headers()['content-type']?.match(/^(?:text\/plain|application\/json)/)
      : await isShown(page, href, role === 'dm')
    if (!isFound) faults.push(`${role}: ${href}`)
  }
  return faults
}

/** Follows a link within the application and looks at what comes, until it is there or nothing more can be expected. */
async function isShown(page: Page, href: string, isDm: boolean): Promise<boolean> {
  await page.evaluate((to) => window.history.pushState(null, '', to), href)
  const [path = '', anchor = ''] = href.split('#')
  // The account page and the website's have titles for whoever searches the web.
  const hasOwnTitle = path === '/account' || isPublicPage(path)
  const screen = (hasOwnTitle && pageHeadAt(path)?.title) || pageTitle(href, isDm)
  // At home, a player's window is called after the character alone.
  const title = screen === 'Home' && !isDm ? 'Kaito' : screen
  return page
    .waitForFunction(
      ([address, name, title]) => {
        const { pathname, hash } = window.location
        // Some addresses lead on to where their part of the screen went.
        const hasMoved = pathname !== new URL(address, window.location.href).pathname
        if (!document.querySelector('h1') || document.querySelector('main [role=status]')?.textContent?.endsWith('…'))
          return false
        if (hasMoved && hash === '') return !document.title.startsWith(title)
        if (name === '') return document.title.startsWith(title)
        // This one is a dialog over the screen.
        if (name === 'management') return document.querySelector('[role=dialog]') !== null
        const { top = -1, height = 0 } = document.getElementById(name)?.getBoundingClientRect() ?? {}
        return height > 0 && top >= 0 && top < window.innerHeight
      },
      [href, anchor, title] as const,
    )
    .then(
      () => true,
      () => false,
    )
}
