/*
 * Plays a DM who takes a permission from Ana and hides the black market, then gives both back, and
 * checks each time what Ana's preview offers. The steps run once by keys and once by touch,
 * because the ways of pressing are handed in as functions. After each change, seenByPlayer walks
 * through the sheet and the map as the previewed player and counts buttons. The second round
 * starts from the state that the first one leaves, so the order of the steps matters.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, purse, shop } from '#model/testing/campaign.ts'
import { expectUsable } from './expect-usable.ts'
import { onPhone, travel, wide } from './travel.ts'

const pixel =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
/**
 * This id ties the table together: the town map, both shops and the party's current location refer
 * to 'port', so one place on the map leads to both shops.
 */
const port = { id: 'port', kind: 'region', parentId: null, name: 'Port', description: '' } as const
const town = mapRecordSchema.parse({
  id: 'town',
  name: 'Port',
  image: pixel,
  locationId: 'port',
  visible: true,
  anchors: [],
  markers: [],
})

/** Ana may edit her whole sheet, and buy from the black market. */
const table = campaign({
  purses: [purse({ editingAllowed: true })],
  shops: [
    shop({ locationId: 'port' }),
    shop({ id: 'back', name: 'The Back Door', locationId: 'port', blackMarket: true }),
  ],
  journal: {
    market: { locations: [port], currentLocationId: 'port' },
    world: { ...emptyWorld(), maps: [town], blackMarketActive: true },
  },
})

/** Whoever walks here presses another key in between: a second one at once would count as half of the last press. */
const pressing = (key: string) => async (control: Locator) => {
  await control.press('Shift')
  await control.press(key)
}
const byKeys = pressing(' ')
/**
 * A link answers to Enter but not to the space bar, so what navigates needs a press of its own.
 */
const linkByKeys = pressing('Enter')
const byTouch = (control: Locator) => control.tap()

test.each([
  ['by keys', { viewport: wide }, byKeys, linkByKeys],
  ['on a phone', onPhone, byTouch, byTouch],
])('the DM decides %s what a player may do and see, and finds it so in the preview', async (_, device, press, go) => {
  const { page } = await travel('/party#management', { asDm: true, ...device, campaign: table })
  const dialog = page.getByRole('dialog')
  const button = (name: string) => page.getByRole('button', { name })
  const spells = dialog.getByRole('checkbox', { name: 'Ana: Known spells' })
  const openPermissions = async () => {
    await press(dialog.getByRole('button', { name: 'Players & permissions' }))
    await press(dialog.locator('summary'))
  }

  // The address opens the dialog by itself. Closing it has to put the focus on the button that
  // opens it, or whoever uses keys would lose their place.
  await dialog.getByText('Campaign controls & personal preferences').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => button('Settings & Management').evaluate((one) => one === document.activeElement)).toBe(true)
  await press(button('Settings & Management'))
  await openPermissions()
  // A press toggles the box, so it has to be ticked at first: here it turns to false, in the
  // second round back to true.
  await press(spells)
  await expect.poll(() => spells.isChecked()).toBe(false)
  await expectUsable(page)
  await go(dialog.getByRole('link', { name: 'What players can see' }))
  await press(button('Hide black market'))
  // The button is named after what it would do next, so its new name tells that the change has
  // arrived before the preview starts.
  await button('Reveal black market').waitFor()
  await press(button('Preview as Ana'))
  const before = await seenByPlayer(page, press, go)
  // Attacks and the ordinary shop stay at 1 in both rounds, while spells and the black market go
  // from 0 to 1. An empty page therefore can't pass for a forbidden one.
  expect(before).toEqual({ attacks: 1, spells: 0, shop: 1, blackMarket: 0 })

  await press(button('Stop preview'))
  await press(button('map navigation menu'))
  await press(button('Settings & Management'))
  await openPermissions()
  await press(spells)
  await expect.poll(() => spells.isChecked()).toBe(true)
  await go(dialog.getByRole('link', { name: 'What players can see' }))
  await press(button('Reveal black market'))
  await button('Hide black market').waitFor()
  await press(button('Preview as Ana'))
  const after = await seenByPlayer(page, press, go)
  expect(after).toEqual({ attacks: 1, spells: 1, shop: 1, blackMarket: 1 })
})

type Press = (control: Locator) => Promise<void>

/** How many ways the previewed player has to change each part of the sheet, and into each shop. */
async function seenByPlayer(page: Page, press: Press, go: Press) {
  const count = (name: string) => page.getByRole('button', { name }).count()
  await go(page.getByRole('link', { name: 'Open character sheet' }))
  await press(page.getByRole('button', { name: 'Edit sheet' }))
  // Counting doesn't wait, and a page that is still loading would give 0. So this tab, and the
  // dialog further down, have to be there first.
  await page.getByRole('tab', { name: 'Combat' }).waitFor()
  const attacks = await count('Add attack')
  await press(page.getByRole('tab', { name: 'Spells' }))
  const spells = await count('Add custom spell')
  await go(page.getByRole('link', { name: 'Maps' }))
  await press(page.getByRole('button', { name: 'Here', exact: true }))
  await page.getByRole('dialog', { name: 'Here' }).waitFor()
  return { attacks, spells, shop: await count('The Full Sack'), blackMarket: await count('The Back Door') }
}
