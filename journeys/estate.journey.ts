/*
 * Takes a mill through a month of play, with the DM and a player each in a page of their own. The
 * DM first sets the rules of the place, then opens a room, and from there the work passes to and
 * fro: the player asks, the DM approves in the inbox, and the player goes on in the page that was
 * left open. Small helpers find forms and tabs by the names that people see. The amounts in the
 * starting campaign and in the setup belong together, so a change to one of them shifts the goods
 * and coins expected at the end.
 */
import type { Page } from 'playwright-core'
import { test } from 'vitest'
import { emptyPropertyOperations } from '#model/records/estates/property-operations.ts'
import { holding, purse, shop } from '#model/testing/campaign.ts'
import { fair } from '#model/testing/fair.ts'
import { createDmAccount } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { atEachWidth, goTo, onPhone, travel } from './travel.ts'

/**
 * It lies in the same place as the shop, whose post office is opened during the setup.
 */
const mill = holding({ id: 'mill', name: 'Marl Mill', kind: 'property', unitCopper: 50_000, locationId: 'port' })
/**
 * Of the 12, 10 go into the mill and 2 come back. That leaves the 8 that the barn needs, and 4
 * with their owner.
 */
const logs = holding({ id: 'logs', name: 'Alder logs', quantity: 12 })
/** A mill that nobody runs yet, and timber in its owner's cart. */
const table = fair({
  purses: [purse({ copper: 10_000 })],
  holdings: [mill, logs],
  shops: [shop({ name: 'Port Chandler', locationId: 'port' })],
  journal: {
    propertyOperations: {
      ...emptyPropertyOperations(),
      templates: [{ key: 'barn', name: 'Barn', propertyType: 'other', capabilities: ['storage'] }],
    },
    tradeEconomy: undefined,
  },
})

/**
 * Found by the name that a screen reader would tell. The lookup happens at each use, so a slip
 * that is kept in a variable still works when its buttons change.
 */
const slip = (page: Page, name: string) => page.getByRole('form', { name })
const unfold = (page: Page, name: string) => page.getByRole('button', { name }).click()
/** A list of properties, or one side of the chosen one. */
const turnTo = (page: Page, name: string) => page.getByRole('tab', { name }).click()

/**
 * For lists drawn by the page, which have to be opened and then pressed; the browser's own lists
 * take selectOption instead. The option is sought in the whole page, not just in the form.
 */
async function choose(page: Page, form: string, label: string, option: string) {
  await slip(page, form).getByRole('combobox', { name: label }).click()
  await page.getByRole('option', { name: option }).click()
}

/** In the DM's inbox. */
async function approve(dm: Page, what: string) {
  // A part of the button's name is enough for a match, so a short word such as work will do. This
  // leaves the DM in the inbox, and whoever calls it has to lead the page on.
  await goTo(dm, '/features/review')
  await dm.getByRole('button', { name: `Approve ${what}` }).click()
  await dm.getByText('Approved').first().waitFor()
}

/**
 * The form's name has to be the one that the page repeats in its confirmation, as in "Postal rules
 * recorded." Fields are to be filled in before the call.
 */
async function record(page: Page, form: string, button: string) {
  await slip(page, form).getByRole('button', { name: button }).click()
  await page.getByText(`${form} recorded.`).first().waitFor()
}

/** From nothing to a mill that stores timber, can get a barn, and has a manager who reads letters. */
async function setUpMill(dm: Page) {
  await turnTo(dm, 'DM estate workshop')
  await dm.getByRole('button', { name: 'New template' }).click()
  await dm.getByRole('combobox', { name: 'Property / building preset' }).click()
  await dm.getByRole('option', { name: 'Logging camp or sawmill' }).click()
  const template = slip(dm, 'Save property template')
  // Saved twice on purpose: the first time makes the template, the second changes one that exists
  // already.
  await template.getByRole('button', { name: 'Save' }).click()
  await template.getByText('Changes apply to future plans.').waitFor()
  await template.getByLabel('research').check()
  await template.getByRole('button', { name: 'Save' }).click()
  await template.getByRole('button', { name: 'All templates' }).waitFor()
  await dm.getByRole('button', { name: 'Add material' }).click()
  // Comes before the recipe, whose form asks for an amount of this timber. The form is saved with
  // the values that it offers.
  await slip(dm, 'Add a reviewed material definition').getByRole('button', { name: 'Save' }).click()
  await dm.getByRole('button', { name: 'Add work' }).click()
  const recipe = slip(dm, 'Add construction, gathering or production recipe')
  await recipe.getByLabel('Work name').fill('Raise a barn')
  await recipe.getByLabel('Recipe key').fill('barn')
  // One worker needs 20 days for this, which fits into the 30 days that pass later. The labor
  // costs 2000 copper, or 20 gp.
  await recipe.getByLabel('Required full labor days').fill('20')
  await recipe.getByLabel('Full contractor labor cost (copper)').fill('2000')
  await recipe.getByLabel('Required Building timber (bundle)').fill('8')
  await choose(dm, 'Add construction, gathering or production recipe', 'Completed building / upgrade template', 'Barn')
  await atEachWidth(dm, expectUsable)
  await recipe.getByRole('button', { name: 'Save' }).click()
  await dm.getByText('Raise a barn').first().waitFor()
  await unfold(dm, 'City post offices & delivery rules')
  // 30 copper are the 3 sp that the player's one letter costs.
  await slip(dm, 'Postal rules').getByLabel('Postage per letter (copper)').fill('30')
  await slip(dm, 'Postal rules').getByLabel('Post office: Port Chandler').check()
  await record(dm, 'Postal rules', 'Save')

  await turnTo(dm, 'Owned')
  await turnTo(dm, 'Deed & settings')
  // The words "Saved template" belong to the option's name, and lead to the template that was made
  // above.
  await choose(dm, 'Property settings', 'Property template', 'Logging camp or sawmill Saved template')
  await slip(dm, 'Property settings').getByLabel("Enable this property's operations").check()
  // Because of this the player has to request a withdrawal and collect it later, while a deposit
  // goes through at once.
  await slip(dm, 'Property settings').getByLabel('Require DM approval before player withdrawals').check()
  await record(dm, 'Property settings', 'Save')
  await turnTo(dm, 'Staff & managers')
  const hire = slip(dm, 'Hire property staff')
  await hire.getByLabel('Staff name').fill('Tamsin')
  await hire.getByLabel('Manager with delegated duties').check()
  // The duty that fits the player's letter, which asks the manager for a report.
  await hire.getByLabel('reports').check()
  await record(dm, 'Hire property staff', 'Approve contract')
  await atEachWidth(dm, expectUsable)
}

test('timber is stored at a mill, and a barn stands a month later', async () => {
  // The time and a random number make an address of its own for each run, so that it doesn't meet
  // an account that is there already.
  const account = await createDmAccount(stage().site, `estate-${Date.now()}-${Math.random()}@example.org`)
  const { page: dm } = await travel('/features/properties', { asDm: true, account, campaign: table })
  // Done before the room opens, so the player joins a campaign in which the mill already works.
  await setUpMill(dm)
  await goTo(dm, '/share')
  await startRoom(dm)

  const player = await joinRoom(await readLink(dm), 'Ana', onPhone)
  await goTo(player, '/features/properties')
  await turnTo(player, 'Storage & material staging')
  const move = slip(player, 'Move stored goods')
  await move.getByLabel('Item quantity').fill('10')
  await record(player, 'Move stored goods', 'Deposit items')
  await player.getByText('10 × Alder logs').waitFor()
  await move.getByLabel('Storage action').selectOption('withdraw')
  await move.getByLabel('Item quantity').fill('2')
  await record(player, 'Move stored goods', 'Request withdrawal')
  await atEachWidth(player, expectUsable)

  await approve(dm, 'withdrawal')
  // The player's page wasn't loaded again: the click waits until the approval has come through the
  // room and the button appears. Then 10 less 2 leaves 8.
  await record(player, 'Move stored goods', 'Collect approved withdrawal')
  await player.getByText('8 × Alder logs').waitFor()

  // Only the DM knows that the logs are what a barn is built of.
  await goTo(dm, '/features/properties')
  await turnTo(dm, 'Storage & material staging')
  await unfold(dm, 'DM material & weight review')
  await slip(dm, 'Material review: Alder logs').getByLabel('Weight per item').fill('40')
  // Saved before the player plans the work, which needs 8 bundles of timber and has only these
  // logs to take them from.
  await record(dm, 'Material review: Alder logs', 'Save')

  await turnTo(player, 'Construction, upgrades & downtime work')
  const plan = slip(player, 'Plan property work')
  await plan.getByLabel('Paid full-day workers').fill('1')
  await atEachWidth(player, expectUsable)
  await record(player, 'Plan property work', 'Submit for DM review')
  await turnTo(player, 'Letters & manager orders')
  await slip(player, 'Send a property letter').getByLabel('Manager instruction').selectOption('report')
  // Sent before the days pass, so that the answer can arrive within them.
  await record(player, 'Send a property letter', 'Pay postage & send')
  await atEachWidth(player, expectUsable)

  await approve(dm, 'work')
  await goTo(dm, '/features/downtime')
  await dm.getByLabel('In-game days').fill('30')
  await dm.getByRole('button', { name: 'Preview downtime' }).click()
  await dm.getByText('Raise a barn').first().waitFor()
  await atEachWidth(dm, expectUsable)
  await dm.getByRole('button', { name: 'Approve downtime now' }).click()
  // This button coming back is the sign that the approved days have been worked through.
  await dm.getByRole('button', { name: 'Preview downtime' }).waitFor()

  const own = player.getByRole('article', { name: 'Marl Mill' })
  await own.getByText('Logging camp or sawmill · Barn').waitFor()
  // The manager's report tells how things stood on the way, with 8 logs in store and the barn
  // unfinished. So it doesn't contradict the finished barn above, nor the empty storage below,
  // where the 8 logs have been built in.
  await own.getByText('Marl Mill: 8 stored items; 1 ongoing project; 1 active staff.').waitFor()
  await turnTo(player, 'Storage & material staging')
  await own.getByText('Storage is empty.').waitFor()
  await goTo(player, '/party?section=funds')
  // 100 gp, less 20 for the barn's builder and 3 sp for the letter.
  await player.getByText('79 gp, 7 sp').first().waitFor()
  // The 4 logs that weren't left at the mill: 12 less 10, and 2 taken back.
  await player.getByText('Alder logs').first().waitFor()
})
