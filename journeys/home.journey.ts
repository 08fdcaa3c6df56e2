/*
 * Plays one campaign over two evenings in browser pages: a DM hosts a room, and Ana and Ben join
 * it through the same link. The campaign in found supplies the names and numbers that the later
 * texts rest on. Requests go from the players to the DM's inbox, are decided there, and come back
 * either live to an open page or in the list that news finds. The order of steps carries the test:
 * whoever closes a page before something happens must read of it after comeBack, and whoever stays
 * must see it without reloading.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { hastyPause } from '#platform/one-press.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { mapTokenSchema } from '#model/records/world/map-token.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { faction, holding, purse, quest } from '#model/testing/campaign.ts'
import { person, serviceTown } from '#model/testing/services.ts'
import { createDmAccount } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, phone, travel } from './travel.ts'

/**
 * Movement is set to approval and Ben's token stands at column 4, row 4, so a single arrow key
 * later turns into a request to the DM instead of a finished move.
 */
const bridge = mapRecordSchema.parse({
  id: 'bridge',
  name: 'Bridge',
  image:
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  locationId: 'docks',
  visible: true,
  anchors: [],
  markers: [],
  grid: { columns: 8, rows: 8 },
  tabletop: tabletopSettingsSchema.parse({ movement: 'approval' }),
  tokens: [
    mapTokenSchema.parse({
      id: 'ben',
      label: 'Ben',
      kind: 'character',
      entityId: 'ben',
      column: 4,
      row: 4,
      visibility: 'party',
    }),
  ],
})

const pass = {
  id: 'pass',
  name: 'A pass',
  kind: 'favor',
  cost: 4,
  description: '',
  available: true,
  hidden: false,
} as const

/** At the docks, Maro has a lamp to sell, a guild owes Ana something, and the DM decides who goes where. */
const found = serviceTown({
  providers: [],
  purses: [purse({ copper: 5000 }), purse({ id: 'ben', name: 'Ben' })],
  people: [person('maro')],
  holdings: [
    holding({ id: 'ring', name: 'Silver ring', unitCopper: 1000 }),
    holding({ id: 'lamp', name: 'Brass lamp', purseId: 'maro', unitCopper: 900 }),
  ],
  world: { maps: [bridge] },
  journal: {
    factions: [faction({ name: 'The Lamplighters', standing: { ana: [100, 20] }, favorMarket: [pass] })],
    quests: { quests: [quest({ audience: { kind: 'party' } })] },
  },
})

const onPhone = { viewport: phone, hasTouch: true, isMobile: true }
/**
 * Playwright refuses to click when several elements match, so a name given here must fit one
 * button on the page. The links in follow may repeat, and there the first one counts.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click()
const follow = (page: Page, name: string | RegExp) => page.getByRole('link', { name }).first().click()
const goHome = (page: Page) =>
  page.getByRole('navigation', { name: 'Sections' }).getByRole('link', { name: 'Home' }).tap()
const news = (page: Page) => page.getByRole('region', { name: 'Since you were away' })

/** A phone closed the tab. The link is last week's, and the DM has nothing to do with it. */
async function comeBack(page: Page, link: string, name: string): Promise<Page> {
  // The new page shares the browser context of the closed one, and with it the storage, which is
  // how the seat can be offered again by name.
  const next = await page.context().newPage()
  await next.goto(link)
  const goOn = next.getByRole('button', { name: `Go on as ${name}` })
  await goOn.waitFor()
  await expect.poll(() => findBarriers(next)).toEqual([])
  // Whoever sits down with an invitation isn't asked, even for a moment, whether to stay in that room.
  await next.evaluate(() => {
    // The title attribute of the body serves as a flag that outlasts the message: it starts empty
    // and becomes 'asked' once the text has been seen, even if the text is gone again by the time
    // the test looks.
    const look = () =>
      document.body.textContent.includes('You are already connected') && (document.body.title = 'asked')
    // The observer has to be in place before the tap. It watches nodes and not attributes, so
    // setting the title doesn't call it again.
    new MutationObserver(look).observe(document.body, { childList: true, subtree: true })
  })
  await goOn.tap()
  await next.getByRole('heading', { name, exact: true }).waitFor()
  const wasAsked = await next.evaluate(() => document.body.title)
  expect(wasAsked).toBe('')
  return next
}

test('over two evenings, a DM and two guests on phones hear what the others ask for and decide', async () => {
  const account = await createDmAccount(stage().site, 'two-evenings@example.org')
  const { page: dm } = await travel('/share', { asDm: true, account, campaign: found })
  await startRoom(dm)
  const link = await readLink(dm)
  // Both join at the same time, which also has the room deal with two newcomers at once.
  const [ana, ben] = await Promise.all([joinRoom(link, 'Ana', onPhone), joinRoom(link, 'Ben', onPhone)])
  await press(dm, /Session controls/)
  await press(dm, 'Start session')
  await press(dm, 'Use 0 days & start session')

  await ana.getByRole('heading', { name: 'Getting started' }).waitFor()
  await expect.poll(() => findBarriers(ana)).toEqual([])
  await follow(ana, 'Maps')
  await press(ana, 'Here')
  await press(ana, 'Talk: Maro')
  // The steps build one barter: Ana's ring, worth 1000 copper, for Maro's lamp, worth 900, and the
  // DM is to judge it. Each button appears as a result of the one before, so the order is fixed.
  for (const step of [/I'd like to make you an offer/, /^Silver ring/, /^Brass lamp/, /Let the Dungeon Master judge/])
    await press(ana, step)
  await ana.getByText("Sent to the DM's queue.").waitFor()
  await goTo(ana, '/features/factions')
  await ana.waitForTimeout(hastyPause)
  await press(ana, /^The Lamplighters/)
  await press(ana, /1 on offer/)
  await press(ana, 'Ask for this')
  await ana.getByText('Request sent to the DM.').waitFor()
  // Ana leaves before anything is decided. Both of her answers must therefore reach her as news
  // when she comes back.
  await ana.close()

  await follow(ben, 'Maps')
  // The token is picked up and moved by keyboard alone. The focus has to be on it before Enter,
  // and Enter has to come before the arrow.
  await ben.getByRole('button', { name: 'Ben, you' }).focus()
  await ben.keyboard.press('Enter')
  await ben.keyboard.press('ArrowRight')
  await ben.getByText('Ben: waiting for the DM').waitFor()

  await follow(dm, 'Desk')
  // The number must be 3: Ana's barter, Ana's favor and Ben's move. A request that got lost or was
  // sent twice would change the link's name and stop the test here.
  await follow(dm, /^Review Inbox ?3 ?3 other/)
  const card = (name: RegExp) => dm.getByRole('article', { name })
  const decide = (name: RegExp, decision: string) => card(name).getByRole('button', { name: decision }).click()
  // This press opens the field for a reason, and the later 'Deny' sends it. A name given as a
  // string matches any part of a button's name, so the second press works only while one button in
  // the card contains 'Deny'.
  await decide(/^Token move/, 'Deny…')
  await card(/^Token move/)
    .getByLabel('Reason (optional)')
    .fill('The bridge is up')
  await decide(/^Token move/, 'Deny')
  await decide(/^Barter/, 'Send counter-offer')
  await card(/^Favor/)
    .getByText('Add a reply')
    .click()
  await card(/^Favor/)
    .getByLabel('Reply (optional)')
    .fill('Ask for Hesk')
  await decide(/^Favor/, 'Approve')
  await dm.getByRole('heading', { name: 'All caught up' }).waitFor()
  // Ben's page has stayed open, so the refusal and its reason must arrive there without a reload.
  await ben.getByText('The DM declined your move: The bridge is up').waitFor()

  await follow(dm, 'Desk')
  await follow(dm, 'Multiplayer settings')
  await press(dm, 'End play & keep room online')
  // The button in the dialog has the same name as the one that opened it, hence the search inside
  // the dialog.
  await dm.getByRole('alertdialog').getByRole('button', { name: 'End play & keep room online' }).click()
  await ben.getByText('The map waits until the DM resumes play.').waitFor()
  await follow(dm, 'Maps')
  await press(dm, 'Fog rectangle')
  await dm.getByText('Whole map').click()
  await press(dm, 'Conceal all')
  await ben.getByText('Everything here is hidden for now.').waitFor()
  // Ben has seen the end of play and the fog live. He leaves before the downtime, so the 30 days
  // are news to him as well as to Ana.
  await ben.close()

  await follow(dm, 'Close map')
  await follow(dm, 'Time & downtime')
  // The 30 entered here comes back as '30 days passed' for both players, and by then Maro's
  // counter-offer has lapsed.
  await dm.getByLabel('In-game days').fill('30')
  await press(dm, 'Preview downtime')
  await press(dm, 'Approve downtime now')

  const later = await comeBack(ana, link, 'Ana')
  for (const answer of [
    'Maro wanted more for your offer, which has lapsed',
    'The Lamplighters granted your request: A pass · Ask for Hesk',
    '30 days passed',
  ])
    await news(later).getByRole('link', { name: answer }).waitFor()
  // The room's campaign came to a window that had none: nothing in it is new.
  await expect.poll(() => later.getByText(/^New quest/).count()).toBe(0)
  await expect.poll(() => findBarriers(later)).toEqual([])
  await press(dm, /Session controls/)
  await dm.getByRole('dialog').getByRole('button', { name: 'Start session' }).click()
  // Ana's page is open while the DM starts the session, so the notice has to vanish by itself.
  await later.getByText('Between sessions').first().waitFor({ state: 'detached' })
  const benLater = await comeBack(ben, link, 'Ben')
  await news(benLater).getByRole('link', { name: '30 days passed' }).waitFor()

  // The answer is in sight, and what can be said next.
  await follow(later, /^Maro wanted more/)
  const next = later.getByRole('button', { name: /Counter-offer lapsed/ })
  // The button's top edge must lie at least 100 pixels above the lower end of the phone's screen.
  // While the button isn't drawn, there is no box and y is undefined, which fails the comparison
  // and makes the poll try again.
  await expect.poll(async () => (await next.boundingBox())?.y).toBeLessThan(phone.height - 100)
  await next.tap()
  await later.getByRole('button', { name: /Show my goods/ }).waitFor()
  await goHome(later)

  // Who is there hears of it at once: beside whatever they do, and at Home in the list.
  await later.getByRole('region', { name: 'Player features' }).getByRole('link', { name: 'Bank' }).tap()
  await later.getByLabel('Payment amount in copper').fill('20')
  await later.getByLabel('Payment description').fill('The inn')
  await later.getByRole('button', { name: 'Submit request' }).tap()
  await follow(dm, 'Review Inbox')
  await decide(/^Payment: Ana, The inn/, 'Approve')
  // Ana is still where she sent the request, so this is the message beside her work. The same text
  // is looked for in the list at Home afterwards.
  await later.getByText('The DM approved your request: The inn').waitFor()
  await goHome(later)
  await news(later).getByRole('link', { name: 'The DM approved your request: The inn' }).waitFor()
  // A window may close before it hears that it was left.
  await later.close()

  const muchLater = await comeBack(ana, link, 'Ana')
  // The quest log link shows that the page has been drawn. Without this wait, the count of zero
  // below could come from a page that is still empty.
  await muchLater.getByRole('link', { name: /^Quest log/ }).waitFor()
  // Ana has read everything by now, so the whole region must be missing, not merely empty.
  await expect.poll(() => news(muchLater).count()).toBe(0)

  await goTo(muchLater, '/?view=overview')
  await muchLater.getByRole('region', { name: 'Your treasury' }).waitFor()
  await expect.poll(() => findBarriers(muchLater)).toEqual([])
  await goTo(muchLater, '/?view=sheet')
  await muchLater.getByRole('heading', { name: 'Handouts' }).waitFor()
  await expect.poll(() => findBarriers(muchLater)).toEqual([])
})
