/*
 * Follows a small resource pack from the DM's import to its use, and then checks that a player
 * can't reach it. The import, the places and shops, and the catalog are separate steps that build
 * on each other. Afterwards the same device is handed to a player, who tries the saved address and
 * the search.
 */
import { expect, test } from 'vitest'
import { expectUsable } from './expect-usable.ts'
import { handToPlayer } from './hand-device.ts'
import { atEachWidth, goTo, onPhone, travel, wide } from './travel.ts'

/**
 * The extra fields come last, so they can also replace a default such as the empty warnings.
 */
const entry = (id: string, name: string, kind: string, fields: object = {}) => ({
  id,
  name,
  kind,
  text: `${name}, as the book tells it.`,
  sources: [{ book: 'Rivers and Tolls', pdfPage: 88, printedPage: '86' }],
  warnings: [],
  tags: [],
  ...fields,
})
const stats = { ac: 11, hp: null, cr: 2, xp: 450, initiativeBonus: 0 }
/**
 * The entries refer to each other by id: the smithy lies in the yard, the yard in the ash, and the
 * drowned is related to the yard. The texts further down count them: 5 references, of which 2 are
 * locations and 1 is a shop.
 */
const pack = {
  format: 'coinreckon.resource-pack',
  version: 1,
  id: 'lower-ash',
  revision: '2',
  title: 'The Lower Ash',
  description: '',
  attribution: 'Own notes',
  entries: [
    entry('drowned', 'Bell-drowned', 'creature', { stats, relatedIds: ['yard'] }),
    entry('tar', 'Barge tar, boiled', 'item', { category: 'boats', rarity: 'very rare', baseCopper: null }),
    entry('ash', 'Nether Ash', 'location', { locationKind: 'region', parentId: null }),
    entry('yard', 'Bell-founders’ yard', 'location', { locationKind: 'town', parentId: 'ash' }),
    entry('smithy', 'Ironfoot’s smithy', 'shop', { parentId: 'yard' }),
  ],
}
/**
 * Content and type are the same whatever the name, so 'notes.txt' can only be refused for its
 * name. 'lower-ash.JSON' shows that capitals in the ending do no harm.
 */
const file = (name: string) => ({ name, mimeType: 'application/json', buffer: Buffer.from(JSON.stringify(pack)) })

test('the DM brings in what a rulebook tells, and finds it from everywhere; players don’t', async () => {
  const { page } = await travel('/library', { asDm: true, ...onPhone })
  const packs = page.getByRole('region', { name: 'Resource packs' })
  const press = (name: string) => page.getByRole('button', { name }).click()
  const choose = (name: string) => packs.locator('input[type=file]').setInputFiles(file(name))
  await choose('notes.txt')
  await packs.getByText('Choose a JSON resource pack up to 1.5 MB.').waitFor()
  await choose('lower-ash.JSON')
  await press('Review resource pack')
  await packs.getByText('Import: 5 references · 1 warning').waitFor()
  await press('Apply resource pack')
  await packs.getByText('Resource pack imported. Its references are ready to use.').waitFor()

  await press('Review campaign locations and shops')
  await packs.getByText('2 new locations · 1 new closed, empty shop.').waitFor()
  await press('Apply campaign locations and shops')
  await packs.getByText('Campaign locations and shops imported.').waitFor()

  // The pack gives this item no price (baseCopper is null), so the first try must ask for one and
  // the second goes through with 12.
  await press('Add Barge tar, boiled to catalog')
  await packs.getByText('Enter a nonnegative whole-number price').waitFor()
  await packs.getByRole('textbox', { name: 'Price for Barge tar, boiled' }).fill('12')
  await press('Add Barge tar, boiled to catalog')
  await packs.getByText('Item added to this device’s catalog.').waitFor()
  await atEachWidth(page, expectUsable)

  await goTo(page, '/party')
  await page.getByRole('button', { name: 'Search (Ctrl+K)' }).click()
  await page.getByRole('combobox', { name: 'Search screens, records and actions' }).fill('drowned')
  await page.getByRole('option', { name: 'Bell-drowned Monster', selected: true }).waitFor()
  await page.keyboard.press('Enter')
  const card = page.getByRole('region', { name: 'Library entry' })
  await card.getByText('Unknown — source review required').waitFor()
  await atEachWidth(page, expectUsable)
  // The check at each width has changed the window, so the test sets a known size before it goes
  // on.
  await page.setViewportSize(wide)
  // This link comes from the creature's relatedIds.
  await card.getByRole('link', { name: 'Bell-founders’ yard' }).click()
  await card.getByText('Source location').waitFor()
  // The address of the yard's entry is kept so that the player can try it directly later.
  const address = page.url()
  await card.getByRole('link', { name: 'Close entry' }).press('Enter')
  // When the entry closes, keyboard focus must land on the records and not get lost.
  await page.locator('#records:focus').waitFor()

  await handToPlayer(page)
  await goTo(page, address)
  await page.getByText('This entry is unavailable in the current campaign or is not shared with you.').waitFor()
  await expect.poll(() => page.getByText('Resource pack').count()).toBe(0)
  // The DM has put the tar into the catalog, yet a player's search must not find it.
  await page.getByRole('searchbox', { name: 'Search library destinations and catalog' }).fill('tar')
  await page.getByText('No entries match your search.').waitFor()
  await atEachWidth(page, expectUsable)
})
