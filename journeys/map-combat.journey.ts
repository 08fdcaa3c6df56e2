/*
 * Plays a whole fight with three browsers in one room: the DM, Ada at a desk and Bo on a phone.
 * The DM prepares an encounter on Ford, starts it from Camp, takes turns, defeats the goblin,
 * hands in the result and begins another fight on Camp. Along the way the players' pages show what
 * reaches them, what stays hidden and whose token may move. It is one long story on shared state:
 * each part needs the encounter, the map and the turn that the part before it left behind.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { hastyPause } from '#platform/one-press.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, phone, pressHastily, travel, wide } from './travel.ts'

/** The creature index, as far as this fight needs it. */
const goblin = {
  key: 'srd_goblin',
  name: 'Goblin',
  document: { key: 'srd-2014' },
  type: { name: 'Humanoid' },
  armor_class: 12,
  hit_points: 7,
  challenge_rating: 0.25,
  experience_points: 50,
  initiative_bonus: 2,
  environments: [{ name: 'Hills' }],
}

/** A picture of a single pixel. */
const dot =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/**
 * The entityId is the id of a purse and makes the token that character's. The two heroes share a
 * column but not a row, so a drag to the right doesn't lead one over the other.
 */
const hero = (id: string, label: string, row: number) => ({
  id: `${id}-token`,
  label,
  kind: 'character',
  entityId: id,
  column: 3,
  row,
  visibility: 'party',
})

/**
 * The given fields come last and so win over the defaults. Camp takes them as they are, while Ford
 * adds its type, grid and tokens.
 */
const map = (id: string, name: string, fields: object = {}) =>
  mapRecordSchema.parse({
    id,
    name,
    image: dot,
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    ...fields,
  })

const found = campaign({
  // What a mouse drags is she, not her picture.
  purses: [purse({ id: 'ada', name: 'Ada', portrait: dot }), purse({ id: 'bo', name: 'Bo' })],
  journal: {
    world: {
      ...readWorld(undefined),
      maps: [
        map('camp', 'Camp'),
        map('ford', 'Ford', {
          type: 'battle',
          grid: { columns: 12, rows: 8 },
          tokens: [hero('ada', 'Ada', 2), hero('bo', 'Bo', 5)],
        }),
      ],
    },
  },
})

async function join(link: string, character: string, device: object = {}): Promise<Page> {
  const page = await joinRoom(link, character, device)
  await page.getByRole('link', { name: 'Maps' }).first().click()
  return page
}

const chart = (page: Page) => page.getByRole('application')
/**
 * It is enough that the heading is in the page: it needn't be visible, as a small screen may have
 * no room for it.
 */
const isOn = (page: Page, name: string) => page.getByRole('heading', { level: 1, name }).waitFor({ state: 'attached' })
/** Players find themselves by name, too. */
const token = (page: Page, name: string) => chart(page).getByRole('button', { name: new RegExp(`^${name}(, you)?$`) })

/** Chooses from the map's menu, at a free spot or on a token. */
async function chooseAction(page: Page, action: string, on = '') {
  // Without a token the click goes to a fixed spot of the chart, counted from its upper left
  // corner. With one, no position is given and Playwright clicks the token's middle.
  const place = on ? token(page, on) : chart(page)
  await place.click({ button: 'right', ...(!on && { position: { x: 700, y: 250 } }) })
  await page.getByRole('menuitem', { name: action }).click()
}

/** Drags a token two squares to the right. */
async function drag(page: Page, name: string) {
  const { x = 0, y = 0, width = 0, height = 0 } = (await token(page, name).boundingBox()) ?? {}
  const at = { x: x + width / 2, y: y + height / 2 }
  await page.mouse.move(at.x, at.y)
  await page.mouse.down()
  // The way is measured in widths of the token, which fills one square. The steps in between give
  // the page several moves, as a real drag would.
  await page.mouse.move(at.x + 2 * width, at.y, { steps: 4 })
  await page.mouse.up()
}

test('an encounter comes onto a map before everybody, is fought in turns there, and the table goes back', async () => {
  const account = await createDmAccount(stage().site, 'ford@example.org')
  const { page: dm } = await travel('/share', { asDm: true, account, campaign: found })
  // The answer to each request for creatures is this one goblin, whatever was searched for. The
  // header is needed because the page asks another origin, and the browser would otherwise keep
  // the answer from it.
  await dm.route('https://api.open5e.com/**', (route) =>
    route.fulfill({ json: { next: null, results: [goblin] }, headers: { 'access-control-allow-origin': '*' } }),
  )
  await startRoom(dm)
  const link = await readLink(dm)
  const ada = await join(link, 'Ada')
  const bo = await join(link, 'Bo', { viewport: phone, hasTouch: true })
  // Exact names matter here, as several buttons begin alike. It presses on the DM's page alone.
  const press = (name: string) => dm.getByRole('button', { name, exact: true }).click()

  await goTo(dm, '/maps?map=ford')
  await chooseAction(dm, 'Add creatures here')
  await dm.getByLabel('Search SRD creatures').fill('goblin')
  await dm.keyboard.press('Enter')
  await press('Add Goblin')
  await press('Add 1 creature here')
  await dm.getByText('Added 1 creature to the encounter, hidden from players').waitFor()

  // The encounter was prepared on Ford but is started from Camp, so the saved one and its map have
  // to be chosen by hand.
  await goTo(dm, '/maps?map=camp')
  await isOn(dm, 'Camp')
  await chooseAction(dm, 'Start encounter here')
  await dm.getByLabel('Saved encounter to start').selectOption({ label: 'Ford encounter · draft' })
  await dm.getByRole('combobox', { name: 'Encounter map' }).selectOption('Ford')
  await press('Start saved encounter here')
  await dm.getByText('Review and confirm this map’s calibrated grid scale.').waitFor()
  await dm.getByLabel('I reviewed 5 ft per tile on Ford').check()
  await expect.poll(() => findBarriers(dm)).toEqual([])
  await pressHastily(dm.getByRole('button', { name: 'Start saved encounter here' }))
  await dm.getByText('Encounter started.').waitFor()
  // The players haven't chosen this map themselves: the start of the encounter brings them here.
  for (const page of [dm, ada, bo]) await isOn(page, 'Ford')
  await expect.poll(() => findBarriers(dm)).toEqual([])

  // The page is opened again in the middle of the fight.
  await dm.reload()
  // Ada joins through the menu of her token and the rest through the panel. With the goblin and Bo
  // that makes three in the order.
  await chooseAction(dm, 'Add to initiative', 'Ada')
  await dm.getByText('Added 1 to initiative').last().waitFor()
  await press('Initiative')
  await dm.getByText('Bo isn’t in the turn order and can’t move.').waitFor()
  await press('Add to initiative')
  const order = dm.getByRole('list', { name: 'Turn order' }).getByRole('listitem')
  await expect.poll(() => order.allTextContents()).toHaveLength(3)
  // The first turn is the goblin's. It is still hidden, so the status gives no name; the second
  // press brings Ada's turn.
  for (const turn of ['No revealed active token', 'Ada’s turn']) {
    await press('Next turn')
    await dm.getByText(`Round 1 · ${turn}`).waitFor()
    await expect.poll(() => dm.getByRole('button', { name: 'Next turn' }).isEnabled()).toBe(true)
    // The wait keeps the two presses of this loop apart, so that the second counts as one of its
    // own.
    await dm.waitForTimeout(hastyPause)
  }
  await ada.getByText('Your turn: Ada').waitFor()
  await bo.getByText('Ada is acting').waitFor()
  // The list is read once without polling, which is enough because Bo's page has already shown the
  // new turn.
  const seen = await bo.getByRole('list', { name: 'Turn order' }).first().getByRole('listitem').allTextContents()
  expect(seen.join(' ')).not.toContain('Goblin')
  for (const page of [dm, ada, bo]) await expect.poll(() => findBarriers(page)).toEqual([])

  // Beside a panel, the order leaves room for who acts: the words stood in a column of single letters.
  await ada.keyboard.press('i')
  await ada.getByRole('dialog', { name: 'Initiative' }).waitFor()
  await ada.setViewportSize({ width: 640, height: 360 })
  // While the status isn't shown there is no width, and the poll goes on asking.
  const wordsRoom = async () => (await ada.getByLabel('Map combat status').boundingBox())?.width
  await expect.poll(wordsRoom).toBeGreaterThan(120)
  await ada.setViewportSize(wide)
  await ada.keyboard.press('i')

  await ada.keyboard.press('p')
  const isPinged = (page: Page) => page.getByRole('img', { name: 'blue diamond map ping' }).first().isVisible()
  // A busy machine may look away for the few seconds of one.
  const ping = async () => {
    await chart(ada).click({ position: { x: 300, y: 300 } })
    return Promise.all([dm, ada, bo].map(isPinged))
  }
  // Each round of the poll clicks again, so a ping that faded before all three pages were looked
  // at doesn't fail the test.
  await expect.poll(ping, { interval: 700 }).toEqual([true, true, true])
  await ada.keyboard.press('Escape')

  // Both places are read on the DM's page, so a move counts when it has come through the room and
  // not when the player's own page shows it.
  const column = async (name: string) => (await token(dm, name).boundingBox())?.x
  const before = [await column('Bo'), await column('Ada')]
  await drag(bo, 'Bo')
  await bo.getByText('Not your turn. Ada is acting. You can move Bo on their turn.').waitFor()
  // The map, which follows each press, leaves a link its click.
  await bo.getByRole('link', { name: 'your sheet' }).click()
  await bo.waitForURL('**/characters**')
  await bo.goBack()
  await drag(ada, 'Ada')
  // Ada's move is awaited first. It was made after Bo's attempt, so by the time it arrives, a move
  // of Bo's would have had its chance to show; checked at once, his place would prove nothing.
  await expect.poll(() => column('Ada')).not.toBe(before[1])
  await expect.poll(() => column('Bo')).toBe(before[0])

  // They open with the tracker.
  await press('Encounter map controls')
  await dm.getByRole('button', { name: /^Enemy.*Goblin/ }).click()
  const goblinsHits = dm.getByRole('group', { name: 'Goblin: hit points' })
  // The goblin has 7 hit points, so a damage of 7 brings it to exactly 0.
  await goblinsHits.getByLabel('HP adjustment').fill('7')
  await goblinsHits.getByRole('button', { name: 'Damage' }).click()
  await dm.getByText('Defeated').waitFor()
  // The question repeats the name of the button that raised it, so the answer is looked for inside
  // the alert alone.
  const agree = (name: string) => dm.getByRole('alertdialog').getByRole('button', { name }).click()
  await press('Conclude & review loot')
  await agree('Conclude & review loot')
  await press('Finish without loot')
  await agree('Finish')
  await dm.getByRole('heading', { name: 'Confirmed award receipt' }).waitFor()

  // With its loot given, the fight is no longer in the way of the next one, wherever that begins.
  await goTo(dm, '/maps?map=camp&plan=fight')
  await isOn(dm, 'Camp')
  await press('Start encounter here')
  await dm.getByText('Ford encounter is over, and its loot is given.').waitFor()
  await dm.getByText('Goblin still lies on Ford.').waitFor()
  await press('Clear away')
  // The one token is the goblin's; the heroes stay on Ford.
  await dm.getByText('1 token removed').waitFor()
  await press('New encounter…')
  await press('Create encounter')
  await dm.getByText('Created Camp encounter.').waitFor()
  await dm.getByRole('combobox', { name: 'Encounter map' }).selectOption('Camp')
  await press('Start saved encounter here')
  await dm.getByText('Encounter started.').waitFor()
  await press('Close tracker')
  await dm.getByText('Camp encounter', { exact: true }).waitFor()
  // They flee to the ford: whoever is there already goes on from there.
  await goTo(dm, '/maps?map=ford')
  await dm.getByText('To fight on here,').waitFor()
  await press('Return to exploration')
  await dm.getByText('Returned to exploration.').waitFor()
  // The second encounter took the players to Camp, and the DM's visit to Ford didn't pull them
  // along.
  for (const page of [ada, bo]) await isOn(page, 'Camp')
  // A phone's keyboard leaves half of the window, and what the search finds can be tapped there.
  await bo.getByRole('button', { name: 'Search maps and places' }).click()
  await bo.setViewportSize({ ...phone, height: 420 })
  await bo.getByRole('combobox', { name: 'Search maps and places' }).fill('Ford')
  await bo.getByRole('option', { name: /^Ford/ }).first().click()
  await isOn(bo, 'Ford')
  await isOn(dm, 'Ford')
  // This reads the words of the chosen option, as the DM sees them, instead of its value.
  const chosen = (name: string) => dm.getByRole('combobox', { name }).locator('option:checked').textContent()
  await expect.poll(() => chosen('Saved encounter to start')).toBe('Camp encounter · active')
  await expect.poll(() => chosen('Encounter map')).toBe('Ford')
})
