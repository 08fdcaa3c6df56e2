/*
 * Plays one long voyage with three windows on the same campaign: the DM's, Ana's on a phone and,
 * from the second port on, Ben's. The helpers above the test each do one errand and wait for its
 * confirmation, so that the next window finds the change in place. Most of the plot follows one
 * pattern: a player proposes, the DM approves under review, and passing days carries it out. The
 * order can't be changed freely, because cargo, damage, days and money add up to the figures
 * checked along the way and to the purse at the end.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Shipment } from '#model/records/estates/estate-post.ts'
import { emptyPropertyOperations } from '#model/records/estates/property-operations.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { mapGridSchema } from '#model/records/world/map-grid.ts'
import { holding, purse, shop, stockLine } from '#model/testing/campaign.ts'
import { millTemplate } from '#model/testing/estate.ts'
import { newPropertySite } from '#model/rules/estates/setup-purchased-property.ts'
import { fair } from '#model/testing/fair.ts'
import { hastyPause } from '#platform/one-press.ts'
import { createDmAccount } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { atEachWidth, goTo, onPhone, travel } from './travel.ts'

/**
 * Stands at the mill, where the ship arrives, and permits repairs. Its charges are zero, so they
 * add nothing to the sum checked at the end.
 */
const yard = {
  id: 'yard',
  propertyId: null,
  name: 'Mill Yard',
  locationId: 'mill',
  public: true,
  accessPurseIds: [],
  slots: 2,
  maxLengthFeet: 200,
  maxDimensions: '',
  dockCopper: 0,
  dryCopper: 0,
  yardCopper: 0,
  repair: true,
  upgrades: true,
}

/** Ten squares of sea lie between the port and the mill: 2,000 minutes at 48 miles a day. */
const sea = {
  id: 'sea',
  name: 'The sound',
  image: '/art/field.webp',
  locationId: null,
  visible: true,
  anchors: [
    { locationId: 'port', x: 0.5 / 12, y: 0.5 },
    { locationId: 'mill', x: 10.5 / 12, y: 0.5 },
  ],
  markers: [],
  grid: mapGridSchema.parse({ columns: 12, rows: 5, feetPerTile: 35_200 }),
}

/** Comes to Ben's house on the quay while everybody is at sea. */
const cart: Shipment = {
  id: 'cart',
  propertyId: 'mill',
  ownerId: 'ben',
  holdingId: 'boards',
  sentDay: 0,
  dueDay: 1,
  status: 'in-transit',
  message: '',
}
/**
 * Ties the boards to the shipment: `shipmentId` must be the id of `cart`, just as the `holdingId`
 * of `cart` names the boards.
 */
const onItsWay = { kind: 'transit', propertyId: 'mill', shipmentId: 'cart' } as const

/**
 * Ana's purse starts with 10,000 cp, half of which the ship costs. The shop stands at the mill,
 * out of the way until the voyage is over, while the house awaiting the boards is in the port that
 * the ship leaves.
 */
const table = fair({
  purses: [purse({ copper: 10_000 }), purse({ id: 'ben', name: 'Ben', copper: 500 })],
  shops: [shop({ id: 'stores', name: 'Mill Stores', locationId: 'mill' })],
  stock: [stockLine({ shopId: 'stores', copper: 100 })],
  holdings: [
    holding({ id: 'mill', purseId: 'ben', name: 'Quay house', kind: 'property', locationId: 'port' }),
    holding({ id: 'boards', purseId: 'ben', name: 'Boards', weight: 1, custody: onItsWay }),
    holding({ id: 'barrels', name: 'Barrels of pitch', quantity: 10 }),
    holding({ id: 'sword', name: 'Sunblade', weight: 3, unidentified: { name: 'Wrapped blade', weight: 3 } }),
  ],
  listings: [
    { id: 'heron', name: 'The Grey Heron', kind: 'property', copper: 5000, quantity: 1, notes: '', locationId: 'port' },
  ],
  journal: {
    tradeEconomy: undefined,
    propertyOperations: {
      ...emptyPropertyOperations(),
      templates: [millTemplate],
      sites: [newPropertySite('mill', millTemplate, [])],
      shipments: [cart],
    },
    fleet: readFleet({ facilities: [yard] }),
    world: { ...emptyWorld(), maps: [sea] },
  },
})

/**
 * Forms are found by their accessible name, which also keeps equal labels in different forms
 * apart.
 */
const slip = (page: Page, name: string) => page.getByRole('form', { name })
/** A list of properties, or one side of the chosen one. */
const turnTo = (page: Page, name: string) => page.getByRole('tab', { name }).click()

async function goToProperty(dm: Page, name: string) {
  await goTo(dm, '/features/properties')
  await dm.getByRole('region', { name: 'Owned properties' }).getByRole('button', { name }).first().click()
}

/**
 * For lists that open on a click. The option is looked for in the whole page instead of the form,
 * so it is found wherever the list is drawn. Native selects are handled with `selectOption`
 * instead.
 */
async function choose(page: Page, form: string, label: string, option: string) {
  await slip(page, form).getByRole('combobox', { name: label }).click()
  await page.getByRole('option', { name: option }).click()
}

/**
 * The form's name doubles as the start of its confirmation, so `form` has to match both word for
 * word.
 */
async function record(page: Page, form: string, button: string) {
  await slip(page, form).getByRole('button', { name: button }).click()
  await page.getByText(`${form} recorded.`).first().waitFor()
}

/**
 * `what` is part of the button's name and must fit a single request: a click on a locator that
 * matches several buttons throws.
 */
async function approve(dm: Page, what: string) {
  await goTo(dm, '/features/review')
  await dm.getByRole('button', { name: `Approve ${what}` }).click()
  await dm.getByText('Approved').first().waitFor()
}

/**
 * Works only while the ship appears in the preview, as its name is the sign that the preview is
 * complete. The return of the preview button then tells that the days have passed, and callers may
 * rely on the new day.
 */
async function passDays(dm: Page, days: number) {
  await goTo(dm, '/features/downtime')
  await dm.getByLabel('In-game days').fill(`${days}`)
  await dm.getByRole('button', { name: 'Preview downtime' }).click()
  await dm.getByText('The Grey Heron').first().waitFor()
  await atEachWidth(dm, expectUsable)
  await dm.getByRole('button', { name: 'Approve downtime now' }).click()
  await dm.getByRole('button', { name: 'Preview downtime' }).waitFor()
}

/** The DM offers a ship whose purchase brings all that sails it. */
async function offerShip(dm: Page) {
  // The template is saved first, because the listing can then pick it. Its option reads `Owned
  // ship Saved template`, which sets it apart from the preset of the same name.
  await turnTo(dm, 'DM estate workshop')
  await dm.getByRole('button', { name: 'New template' }).click()
  await dm.getByRole('combobox', { name: 'Property / building preset' }).click()
  await dm.getByRole('option', { name: 'Owned ship' }).click()
  await slip(dm, 'Save property template').getByRole('button', { name: 'Save' }).click()
  await dm.getByText('“Owned ship” saved.').waitFor()
  await turnTo(dm, 'For sale')
  await dm.getByRole('button', { name: 'Edit The Grey Heron listing' }).click()
  await dm.getByRole('combobox', { name: 'Property operations template' }).click()
  await dm.getByRole('option', { name: 'Owned ship Saved template' }).click()
  await dm.getByRole('button', { name: 'Save property listing' }).click()
  await dm.getByText('Property listing saved.').waitFor()
}

async function buyShip(player: Page) {
  await player.getByRole('button', { name: 'View The Grey Heron' }).click()
  await player.getByRole('button', { name: 'Review property purchase' }).click()
  await player.getByRole('heading', { name: 'Review your purchase' }).waitFor()
  // Takes the pause from the application itself, so the confirmation isn't taken for the second
  // half of a hasty double press, even if that time is changed.
  await player.waitForTimeout(hastyPause)
  await player.getByRole('button', { name: /^Confirm purchase/ }).click()
  await player.getByRole('link', { name: 'View owned properties' }).click()
}

async function giveGold(from: Page, to: string) {
  await goTo(from, '/party?action=give')
  const dialog = from.getByRole('dialog')
  await dialog.getByLabel('Give to').selectOption(to)
  await dialog.getByLabel('Coins to give').fill('1 gp')
  await dialog.getByRole('button', { name: 'Give', exact: true }).click()
  // The emptied field is the sign that the gift went through. Closing the dialog earlier could cut
  // it short.
  await expect.poll(() => dialog.getByLabel('Coins to give').inputValue()).toBe('')
  await dialog.getByRole('button', { name: 'Close' }).click()
}

/** Both are aboard: a fight is planned for both. */
async function planFight(dm: Page) {
  await goTo(dm, '/encounters')
  const press = (name: string) => dm.getByRole('button', { name, exact: true }).first().click()
  await press('Build an encounter')
  await dm.getByRole('tab', { name: 'Builder & generator' }).click()
  await press('Use current party')
  await press('Use reviewed party size & level')
  // Two means that Ben counts as well, although he hasn't joined with a window of his own yet.
  await expect.poll(() => dm.getByLabel('Party size').inputValue()).toBe('2')
}

test('two sail to another port, trade there, mend the ship and come home to what was delivered meanwhile', async () => {
  // Time and a random number make the address new for each run, so an account left on the site by
  // an earlier run doesn't collide.
  const account = await createDmAccount(stage().site, `ship-${Date.now()}-${Math.random()}@example.org`)
  const { page: dm } = await travel('/features/properties', { asDm: true, account, campaign: table })
  await offerShip(dm)
  await goTo(dm, '/share')
  await startRoom(dm)

  // The link is kept, since Ben joins with it much later.
  const link = await readLink(dm)
  const player = await joinRoom(link, 'Ana', onPhone)
  await goTo(player, '/features/properties')
  await buyShip(player)
  await turnTo(player, 'Storage & material staging')
  await slip(player, 'Move stored goods').getByLabel('Item quantity').fill('10')
  await choose(player, 'Move stored goods', 'Item lot', 'Barrels of pitch')
  await slip(player, 'Move stored goods').getByLabel('Weight per item').fill('100')
  await record(player, 'Move stored goods', 'Deposit items')
  await slip(player, 'Move stored goods').getByLabel('Item quantity').fill('1')
  await choose(player, 'Move stored goods', 'Item lot', 'Wrapped blade')
  await record(player, 'Move stored goods', 'Deposit items')
  // Ten barrels at 100 lb and a blade of 3 lb make 1,003. Both deposits give the same message, so
  // it is this figure that proves that both are aboard.
  await player.getByText('docked · Port · 1,003/10,000 lb cargo').waitFor()
  await turnTo(player, 'Crew & passengers')
  await record(player, 'Request boarding / disembarking', 'Submit request')
  await atEachWidth(player, expectUsable)

  await goToProperty(dm, 'The Grey Heron')
  await turnTo(dm, 'DM ship settings')
  const settings = slip(dm, 'Review ship settings')
  // Over the 1,440 minutes of a day this is half a copper a minute at sea, and the 72 below a
  // twentieth of one when docked.
  await settings.getByLabel('Daily sailing maintenance/provisions (cp)').fill('720')
  await settings.getByLabel('Daily docked maintenance (cp)').fill('72')
  await record(dm, 'Review ship settings', 'Save')
  await atEachWidth(dm, expectUsable)
  await approve(dm, 'board')
  await goToProperty(dm, 'The Grey Heron')
  await turnTo(dm, 'Crew & passengers')
  // Ana's own request is approved above. Boarding the group brings Ben along, who is named aboard
  // at the mill.
  await record(dm, 'Board a whole group', 'Board The party as a group')

  await turnTo(player, 'Downtime voyages')
  const voyage = 'Propose downtime voyage'
  await choose(player, voyage, 'Voyage destination', 'Mill')
  await slip(player, voyage).getByLabel('Voyage route map').selectOption({ index: 1 })
  // Ten squares of 35,200 feet are 352,000 feet or about 66.7 miles. At 48 miles a day, which is 2
  // an hour, that takes 2,000 minutes.
  await slip(player, voyage).getByText('Mapped duration: 2000 minutes').waitFor()
  const budget = slip(player, voyage).getByLabel('Maximum travel budget (cp)')
  // The suggestion covers the whole way: 2,000 minutes at half a copper are 1,000 cp. The 7 gp put
  // in its place are less than even one full day at sea costs, which brings up the warning and
  // later the halt.
  await expect.poll(() => budget.inputValue()).toBe('10 gp')
  await budget.fill('7 gp')
  await slip(player, voyage)
    .getByText(/the ship stops at sea/)
    .waitFor()
  await slip(player, voyage).getByLabel('Ana works as sailing crew').check()
  await atEachWidth(player, expectUsable)
  // With a voyage to decide on, there is no form for another one.
  await slip(player, voyage).getByRole('button', { name: 'Save' }).click()
  await player.getByText('Awaiting DM review.').first().waitFor()
  await approve(dm, 'voyage')
  await player.getByText('sailing · Underway · 1,003/10,000 lb cargo').waitFor()
  await atEachWidth(player, expectUsable)
  await planFight(dm)
  await passDays(dm, 1)
  await goTo(player, '/?view=home')
  await player.getByRole('link', { name: /^The voyage of The Grey Heron is held up/ }).waitFor()
  await atEachWidth(player, expectUsable)
  await goTo(dm, '/features/review')
  await dm.getByRole('button', { name: 'Resume voyage' }).waitFor()
  await atEachWidth(dm, expectUsable)
  await dm.getByRole('button', { name: 'Resume voyage' }).click()
  await dm.getByText('Done').first().waitFor()
  // The way takes one day and 560 minutes, so two days are enough to arrive.
  await passDays(dm, 2)
  await goTo(player, '/features/properties')
  await player.getByText('docked · Mill · 1,003/10,000 lb cargo').waitFor()
  await player.getByText('Aboard: Ana, Ben.').first().waitFor()
  await atEachWidth(player, expectUsable)

  const ben = await joinRoom(link, 'Ben', onPhone)
  await goTo(ben, '/market')
  await ben.getByRole('link', { name: 'Visit Mill Stores' }).click()
  await ben.getByRole('button', { name: 'Buy 1 gp' }).click()
  await ben.getByText('Purchase recorded.').first().waitFor()
  // The gold goes there and back, which tries giving in both directions and leaves Ana's purse as
  // it was.
  await giveGold(ben, 'Ana')
  await giveGold(player, 'Ben')
  await goTo(player, '/features/properties')

  await goToProperty(dm, 'The Grey Heron')
  await turnTo(dm, 'DM damage & teleport overrides')
  // Taken from 200 this leaves 170, and the repair further down asks for the same 30 back.
  await slip(dm, 'Record ship damage').getByLabel('Incoming damage').fill('30')
  await record(dm, 'Record ship damage', 'Save')
  // Forms about a ship begin anew when it changes.
  await player.getByText('170/200').first().waitFor()
  await turnTo(player, 'dry storage & shipyards')
  // The ship goes into the yard before any work is proposed, and the yard is the facility that
  // permits repairs.
  await choose(player, 'Change ship storage / launch', 'Ship facility', 'Mill Yard')
  await slip(player, 'Change ship storage / launch').getByLabel('Ship storage mode').selectOption('shipyard')
  await record(player, 'Change ship storage / launch', 'Save')
  await turnTo(player, 'Repairs & ship upgrades')
  const repair = 'Propose ship work'
  await slip(player, repair).getByLabel('HP to repair').fill('30')
  // Without paid workers, Ana is the one who does the repair.
  await slip(player, repair).getByLabel('Paid shipwright workers').fill('0')
  await choose(player, repair, 'Character repair worker', 'Ana')
  await record(player, repair, 'Save')
  await atEachWidth(player, expectUsable)
  await approve(dm, 'work')
  await passDays(dm, 2)
  await player.getByText('200/200').first().waitFor()

  await goToProperty(dm, 'The Grey Heron')
  await turnTo(dm, 'DM damage & teleport overrides')
  // No days are passed between this and the next check, so the ship changes port at once, with its
  // cargo still at 1,003 lb.
  await choose(dm, 'DM Override · Teleport Ship', 'Teleport destination', 'Port Coast')
  await record(dm, 'DM Override · Teleport Ship', 'Teleport ship, cargo and occupants')
  await player.getByText('docked · Port · 1,003/10,000 lb cargo').waitFor()

  await goToProperty(dm, 'Quay house')
  await turnTo(dm, 'Materials & deliveries')
  // The cart was due on day 1, and five days have passed by now. It waited because Ben, who owns
  // the house, was aboard.
  await dm.getByText('An authorized manager or the party must receive this delivery.').first().waitFor()
  await dm.getByRole('button', { name: 'Retry on approved downtime' }).click()
  await dm.getByText('Delivery will be retried').first().waitFor()
  // With Ben back in port, one more day lets the retried delivery find somebody to receive it.
  await passDays(dm, 1)
  await goTo(ben, '/features/properties')
  await turnTo(ben, 'Materials & deliveries')
  await ben.getByText(/Received on day/).waitFor()
  // 50 gp for the ship; 720 cp for a day at sea, 280 for the rest of the way, 44 for the rest of that day in port, 72 for
  // another one there, and as much for the day without a budget. The gifts were as good as each other.
  await goTo(player, '/party?section=funds')
  // The second day at sea has 560 minutes, which at half a copper are 280 cp. The other 880 in
  // port at a twentieth are 44. So 10,000 − 5,000 − 720 − 280 − 44 − 72 − 72 leaves 3,812 cp.
  await player.getByText('38 gp, 1 sp, 2 cp').first().waitFor()
})
