import type { Locator, Page } from 'playwright-core'
import type { ProductShotName } from '#site/product-shots.ts'

export interface Shot {
  name: ProductShotName
  path: string
  /** What somebody does there before the picture is taken. */
  before?: (page: Page) => Promise<unknown>
  /** The picture begins here. */
  from: (page: Page) => Locator
  /** On a phone, where that is something else. */
  fromOnPhone?: (page: Page) => Locator
  /** How much of what stands above it comes along. */
  above?: number
  /** How far below the header that is, if something else stays up there. */
  below?: number
  /** A part of the screen, instead of its whole width beside the rail. */
  part?: { x: number; y?: number; width: number }
}

const heading = (name: string | RegExp) => (page: Page) => page.getByRole('heading', { name }).first()
const text = (words: string | RegExp) => (page: Page) =>
  page.getByRole('main').getByText(words, { exact: true }).first()
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()

/** The dice fall as they did last time. */
export async function steadyDice(page: Page) {
  await page.evaluate(() => {
    const draw = crypto.getRandomValues.bind(crypto)
    crypto.getRandomValues = (values) => (values instanceof Uint32Array ? values.fill(16) : draw(values))
  })
}

async function attack(page: Page) {
  await steadyDice(page)
  await press(page, /attack/i)
  await page.waitForTimeout(1500)
}

async function proposeBarter(page: Page) {
  await press(page, 'New barter offer')
  const sides = [
    { name: 'First side', tray: 'Offering', account: 'Your offering account', who: 'Drugis Falkson', lot: 'Hand axe' },
    { name: 'Second side', tray: 'Requesting', account: 'Other participant', who: 'Hemi', lot: 'Gold ring' },
  ]
  for (const { name, tray, account, who, lot } of sides) {
    // A phone shows one side at a time.
    const flip = page.getByRole('group', { name: 'Side of the table' }).getByRole('button', { name: tray })
    if (await flip.isVisible()) await flip.click()
    await page.getByRole('combobox', { name: account }).click()
    await page.getByRole('option', { name: who }).click()
    await page
      .getByRole('region', { name })
      .getByRole('button', { name: `Add ${lot}` })
      .click()
  }
}

/** What the DM sees on the device, in the order in which it is photographed. */
export const dmShots: readonly Shot[] = [
  {
    name: 'ledger',
    path: '/?view=overview',
    before: (page) => press(page, /^Activity & balances/),
    from: heading('Recent activity'),
    below: 6,
  },
  {
    name: 'loot',
    path: '/encounters?review=1&encounter=local-chapel',
    from: text('Recipient preview'),
    above: 32,
  },
  { name: 'party', path: '/party?section=funds', from: heading('Inventory'), fromOnPhone: text('Combined wealth') },
  { name: 'character', path: '/characters?id=party:hrogvir', before: attack, from: text(/^level 5/i) },
  { name: 'market', path: '/shop/hearth', from: heading('Shop inventory'), fromOnPhone: text('Backpack') },
  {
    name: 'trade',
    path: '/features/economy',
    before: (page) => press(page, /^View Salt/),
    from: (page) => page.getByRole('region', { name: 'Selected commodity' }),
    fromOnPhone: heading('Seasonal price history'),
    below: 64,
  },
  { name: 'barter', path: '/features/trading', before: proposeBarter, from: heading('Propose a barter') },
  {
    name: 'maps',
    path: '/maps?map=tollgate',
    from: (page) => page.getByRole('main'),
    part: { x: 225, y: 290, width: 560 },
  },
  {
    name: 'encounter',
    path: '/encounters?resume=1&encounter=local-tollgate',
    from: heading('Initiative & combat'),
    below: 72,
  },
  {
    name: 'downtime',
    path: '/features/downtime',
    before: (page) => press(page, 'Preview downtime'),
    from: text('Between sessions'),
  },
  {
    name: 'properties',
    path: '/features/properties?property=store',
    before: (page) => page.getByRole('tab', { name: 'Construction, upgrades' }).click(),
    from: (page) => page.getByRole('tablist', { name: 'Property operations' }),
  },
  {
    name: 'ships',
    path: '/features/properties?property=heron',
    from: (page) => page.getByText('100/100').first().locator('xpath=ancestor::*[self::svg or self::figure][last()]'),
  },
  { name: 'journal', path: '/features/journal', from: text('The campaign chronicle') },
]

/** In a shared room, where the party talks: the DM at a desk, Kaito's player with a phone. */
export const roomShot: Shot = {
  name: 'room',
  path: '/share?chat=1',
  from: text(/^Saturday/),
  part: { x: 490, width: 534 },
  fromOnPhone: heading('Party chat'),
}
export const homeShot: Shot = {
  name: 'phone-home',
  path: '/?view=home',
  before: (page) => press(page, 'Not now'),
  from: heading('Home'),
}
