/*
 * Presses buttons that spend, sell or give away several times in quick succession and checks that
 * the campaign changes once and shows at most one message. The buttons stand in two lists of
 * `Spending`, one for the DM and one for players, and `spend` runs each entry on the same page and
 * campaign, so `town` is stocked to last through all of them. `countChanges` counts stored
 * revisions inside the page, and `countedOn` reads that number along with the messages on the
 * screen. Misses gather in `faults`, which is compared with an empty list at the very end.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { emptyFinance } from '#model/records/finance/finance-state.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { faction, holding, purse, shop, stockLine } from '#model/testing/campaign.ts'
import { fair } from '#model/testing/fair.ts'
import { person, serviceProvider } from '#model/testing/services.ts'
import { harbour } from '#model/testing/ship.ts'
import { handToPlayer } from './hand-device.ts'
import { goTo, onPhone, pressHastily, tabTo, travel } from './travel.ts'

const mira = person('mira', { services: ['inn'] })
/**
 * The arrears give the "Ship expenses" tab something to pay, which the last entry of the DM's list
 * needs.
 */
const ships = harbour({ vessel: { arrearsCopper: 70 } })
/**
 * Spread together with `owed` into a single loan of Ana's. Its principal of 500 is what "Pay
 * remaining debt" finds to repay.
 */
const mule = { id: 'mule', name: 'A mule', purseId: 'ana', lenderId: '', rateBps: 0, periodDays: 7, compound: false }
const owed = { payment: 0, principal: 500, interest: 0, due: 0, carryDays: 0, interestRemainder: 0, paid: 0 }
const word = { id: 'word', name: 'A good word', cost: 4, description: '', available: true, hidden: false }
/**
 * The barter waits for Ana's answer, without which there would be nothing to accept. `as const`
 * keeps `status` the literal 'pending' instead of any string.
 */
const swap = { id: 'swap', revision: 0, awaitingId: 'ana', status: 'pending', note: '', at: 1 } as const

/** Where everything can be bought, and nobody is short of anything. */
const town = fair({
  purses: [
    purse({ copper: 90_000 }),
    purse({ id: 'ben', name: 'Ben' }),
    purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 90_000 }),
    purse({ id: 'chest', name: 'Corn chest', control: 'npc', nonParty: true }),
    mira.purse,
  ],
  holdings: [
    ...ships.holdings,
    holding({ category: 'general', quantity: 9 }),
    holding({ id: 'lamp', name: 'Lamp', category: 'general', purseId: 'fund', quantity: 9 }),
    holding({ id: 'gem', name: 'Gem', purseId: 'fund', pool: { at: 1, source: 'add-loot' } }),
  ],
  shops: [shop({ locationId: 'docks' })],
  stock: [stockLine({ quantity: 9 })],
  listings: [{ id: 'tent', name: 'Tent', kind: 'item', copper: 100, quantity: 9, notes: '' }],
  journal: {
    fleet: ships.journal.fleet,
    propertyOperations: ships.journal.propertyOperations,
    finance: { ...emptyFinance(), loans: [{ ...mule, ...owed }] },
    services: { providers: [serviceProvider('inn')], orders: [] },
    factions: [faction({ standing: { ana: [100, 100] }, favorMarket: [{ ...word, kind: 'favor' }] })],
    world: {
      ...emptyWorld(),
      npcs: [mira.npc],
      trades: [
        { ...swap, left: { purseId: 'ben', copper: 5, items: [] }, right: { purseId: 'ana', copper: 7, items: [] } },
      ],
    },
  },
})

/**
 * One button to be pressed hastily. `at` is the address to open, and `button` its accessible name:
 * a string must match in full, a pattern may match a part. If several match, the last is pressed.
 */
interface Spending {
  at: string
  button: string | RegExp
  /** What has to be done before. */
  before?: (page: Page) => Promise<unknown>
}

/**
 * Takes the last match, so a button in a dialog that comes later in the document wins over one of
 * the same name on the screen. A string matches a part of the name here.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).last().click()
const fill = async (page: Page, fields: Readonly<Record<string, string>>) => {
  // Fields are filled one after another in the order they are written, so a field that appears
  // only after another can be listed behind it.
  for (const [label, text] of Object.entries(fields)) await page.getByLabel(label).fill(text)
}
/** Who pays, and who gets it: the form begins with nobody. */
const choose = async (page: Page, people: Readonly<Record<string, string>>) => {
  for (const [label, id] of Object.entries(people)) await page.getByLabel(label).last().selectOption(id)
}

/** Every button that spends, sells or gives away with one press. */
const byDm: Spending[] = [
  { at: '/shop/shop', button: /^Buy/ },
  {
    at: '/shop/shop',
    button: /^Sell 1/,
    before: async (page) => {
      await page.getByLabel('Sell to a character').check()
      await page.getByRole('combobox', { name: /^Sell to/ }).selectOption('ana')
    },
  },
  { at: '/shop/shop', button: 'Sell' },
  {
    at: '/market#global-market',
    button: 'Buy commodity',
    before: async (page) => {
      await page.getByRole('link', { name: /^View Wheat/ }).click()
      await choose(page, { 'Who trades': 'ana' })
    },
  },
  {
    at: '/party?action=give',
    button: 'Give',
    before: async (page) => {
      await choose(page, { 'Give from': 'ana', 'Give to': 'ben' })
      await fill(page, { 'Coins to give': '5 gp' })
    },
  },
  {
    at: '/party?action=pay',
    button: 'Pay funds',
    before: async (page) => {
      await choose(page, { 'Funds for the payment': 'fund' })
      await fill(page, { 'Payment amount': '5 gp', 'Payment note': 'The ferry' })
    },
  },
  {
    at: '/party?action=add',
    button: 'Add coins',
    before: async (page) => {
      await press(page, 'Coins')
      await fill(page, { 'Amount found': '5 gp' })
    },
  },
  {
    at: '/party?action=split',
    button: /^Put in 9,000 gp/,
    // The fund starts with 90,000 copper, 900 gp at 100 copper to the gp. Splitting 9,000 gp asks
    // for ten times that, which brings up the button that puts the amount in.
    before: async (page) => {
      await choose(page, { 'Split from': 'fund' })
      await fill(page, { 'Amount to split': '9000 gp' })
    },
  },
  {
    at: '/party?action=split',
    button: /^Split/,
    // Here the fund can pay, and the button that spends comes only after the review. That first
    // press is part of the preparation and isn't repeated.
    before: async (page) => {
      await choose(page, { 'Split from': 'fund' })
      await fill(page, { 'Amount to split': '5 gp' })
      await press(page, 'Review split')
    },
  },
  {
    at: '/party?section=funds',
    button: 'Sell & split',
    before: async (page) => {
      await press(page, 'Sell & split')
      await page.getByRole('checkbox', { name: 'Sell Lamp' }).check()
      await press(page, 'Review sale & split')
    },
  },
  { at: '/party?section=pool', button: /^Take out of pool/, before: (page) => press(page, 'Claims on Gem') },
  { at: '/features/trading', button: 'Accept barter' },
  {
    at: '/features/factions?faction=guild',
    button: 'Record purchase',
    before: async (page) => {
      await press(page, /^Favor market/)
      await press(page, 'Actions for A good word')
      await page.getByRole('menuitem', { name: 'Record a purchase…' }).click()
      await choose(page, { 'Record a purchase for': 'ana' })
    },
  },
  { at: '/features/npcs?npc=mira', button: /Book · pay/, before: (page) => press(page, /We need rooms/) },
  {
    at: '/features/properties',
    button: 'Save',
    // The payer's field shows that the tab has changed. Only then is the last "Save" looked up, so
    // that it is the one of this tab.
    before: async (page) => {
      await page.getByRole('tab', { name: 'Ship expenses' }).click()
      await page.getByLabel('Ship arrears payer').waitFor()
    },
  },
]
/**
 * Two of these four only file a request, "Request loan" and "Submit request". A request is stored
 * as a change as well, so it has to count once like a payment.
 */
const byPlayer: Spending[] = [
  {
    at: '/market',
    button: /^Buy/,
    before: async (page) => {
      await page.getByRole('tab', { name: /^Holdings and property/ }).click()
      await choose(page, { 'Pay for Tent from': 'ana' })
    },
  },
  { at: '/features/bank', button: 'Make repayment', before: (page) => press(page, 'Pay remaining debt') },
  {
    at: '/features/bank',
    button: 'Request loan',
    before: async (page) => {
      await choose(page, { 'Borrow for': 'ana' })
      await fill(page, { 'Loan amount': '5 gp', 'Loan reason': 'Oats' })
    },
  },
  {
    at: '/features/bank',
    button: 'Submit request',
    before: async (page) => {
      await choose(page, { 'Who pays': 'ana' })
      await fill(page, { 'Payment amount in copper': '5', 'Payment description': 'Oats' })
    },
  },
]

test('whatever a hasty thumb spends, sells or gives away counts once, and is told once', async () => {
  const { page } = await travel('/shop/shop', { asDm: true, campaign: town, before: countChanges, ...onPhone })

  // Enter that is held down buys once, too.
  await tabTo(page.getByRole('button', { name: /^Buy/ }))
  // Pressing a key again without letting go sends repeats, as a held key does. Thirty of them, 50
  // ms apart, hold Enter for about a second and a half, and the stock of 9 may only fall to 8.
  for (let repeats = 0; repeats < 30; repeats += 1) {
    await page.keyboard.down('Enter')
    await page.waitForTimeout(50)
  }
  await page.keyboard.up('Enter')
  await page.getByText('8 left').waitFor()

  // Collected instead of thrown, so one run names every button that counted wrongly. A wait that
  // times out still ends the test at once.
  const faults: unknown[] = []
  const spend = async ({ at, button, before }: Spending) => {
    // Each begins on a screen of its own, where nothing has been told.
    await goTo(page, '/features')
    // A message left over from the entry before would otherwise be counted as one of this entry.
    await expect.poll(async () => (await countedOn(page))[1]).toBe(0)
    await goTo(page, at)
    await before?.(page)
    // Read after the preparation, so that whatever `before` may have changed isn't put down to the
    // button.
    const [changes] = await countedOn(page)
    // As fast as a double tap may be, and once more as slowly as a hand may tremble.
    await pressHastily(page.getByRole('button', { name: button, exact: true }).last(), [150, 400])
    await expect.poll(async () => (await countedOn(page))[0]).toBeGreaterThan(changes)
    // The first change has arrived, but a second one could still be on its way. Without this pause
    // it would be missed, or be counted for the next entry.
    await page.waitForTimeout(300)
    // With 4 changes before, 5 is right; 6 is noted as a fault with `times` 2. No message at all
    // is accepted, two are not.
    const [after, told] = await countedOn(page)
    // Some are told of in place, where there is room for one message.
    if (after !== changes + 1 || told > 1) faults.push({ at, button, times: after - changes, told })
  }
  // One at a time, since all entries share the page, its counter and the goods.
  for (const each of byDm) await spend(each)

  // What lies at the same place on the next screen isn't meant, either.
  await goTo(page, '/market')
  await pressHastily(page.getByRole('button', { name: 'New shop', exact: true }))
  await press(page, 'Remove shop')
  await pressHastily(page.getByRole('button', { name: 'Remove', exact: true }).last())
  await page.getByText('Shop removed.').waitFor()
  // A leftover press that had opened something on the market would have led to another address.
  expect(new URL(page.url()).pathname).toBe('/market')

  // A dialog that has opened lies beside the finger, and a press beside it closes it: only a calm one does.
  await goTo(page, '/party?section=funds')
  await pressHastily(page.getByRole('button', { name: 'Give', exact: true }), [300, 300])
  // If one of the extra presses had closed the dialog, there would be no button here and the click
  // would time out.
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  // No names are given, so the device goes to whoever plays any of the characters. The players'
  // list comes last because this role holds from here on.
  await handToPlayer(page)
  for (const each of byPlayer) await spend(each)
  expect(faults).toEqual([])
})

/** How often the campaign has changed since the page was opened, and how many messages it shows. */
const countedOn = (page: Page) =>
  page.evaluate((): [number, number] => [
    (window as unknown as { changes: number }).changes,
    document.querySelectorAll('[data-sonner-toast]').length,
  ])

/** Each change of the campaign is stored with a revision of its own, and told of once it is. */
function countChanges() {
  // Runs in the page, not in the test, so it can use only what the window offers and nothing from
  // this module.
  const counted = Object.assign(window, { changes: 0 })
  const { put } = IDBObjectStore.prototype as {
    put: (this: IDBObjectStore, ...all: unknown[]) => IDBRequest<IDBValidKey>
  }
  IDBObjectStore.prototype.put = function (value: { id?: unknown }, ...key) {
    // Counts when the transaction completes, so one that is aborted doesn't count. Other records
    // written in the same transaction add nothing.
    if (value.id === 'revision') this.transaction.addEventListener('complete', () => (counted.changes += 1))
    return put.call(this, value, ...key)
  }
}
