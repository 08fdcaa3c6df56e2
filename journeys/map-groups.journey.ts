/*
 * Drives groups of tokens over a 16 by 16 map in a browser: a party is set down beside a wall, a
 * crowd of 120 is placed, and a player's requested move goes to the DM for approval. Tokens are
 * judged by what is seen: squareOf turns screen boxes into squares and pointAt turns squares into
 * screen points, so both need the map's picture laid out first, which openHall waits for. In the
 * approval test two pages share one room, and the steps on one rely on what the other has already
 * done.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { type MapToken, mapTokenSchema } from '#model/records/world/map-token.ts'
import { type MapRecord, mapRecordSchema } from '#model/records/world/map-record.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, onPhone, pressHastily, travel } from './travel.ts'

/** A picture of a single pixel. */
const dot =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/**
 * Both the map's grid and the conversions between pixels and squares use this number; if they
 * differed, tokens would be read on wrong squares.
 */
const squares = 16
/**
 * The first four get tokens in the first test and Eva gets none, so placing the party has to
 * create a token as well as move others.
 */
const names = ['Ana', 'Ben', 'Cleo', 'Dov', 'Eva']
const heroes = names.map((name) => purse({ id: name.toLowerCase(), name }))

/**
 * Labels double as ids, so they must be unique on a map. The given fields come last and can
 * replace a default, as kind does for characters.
 */
const token = (label: string, column: number, row: number, fields: object = {}): MapToken =>
  mapTokenSchema.parse({ id: label, label, kind: 'other', column, row, visibility: 'party', ...fields })

const hall = (fields: Partial<MapRecord>) =>
  campaign({
    purses: heroes,
    journal: {
      world: {
        ...readWorld(undefined),
        maps: [
          mapRecordSchema.parse({
            id: 'hall',
            name: 'Hall',
            image: dot,
            locationId: null,
            visible: true,
            anchors: [],
            markers: [],
            grid: { columns: squares, rows: squares },
            ...fields,
          }),
        ],
      },
    },
  })

async function openHall(fields: Partial<MapRecord>): Promise<Page> {
  const { page } = await travel('/maps?map=hall', { asDm: true, campaign: hall(fields) })
  await map(page).waitFor()
  // The map's element can be there while its picture is still opening, and boxes measured then
  // would be of no use.
  await page.getByText('Opening map…').waitFor({ state: 'detached' })
  return page
}

const map = (page: Page) => page.getByRole('application')
/**
 * Exact, because “Rat 1” also begins “Rat 10”, and “Ana” begins “Ana asks to move here”. On the
 * player's own page the token is called “Ana, you”.
 */
const tokenOn = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/** The square on which a token stands, found by where it is seen. */
async function squareOf(page: Page, name: string): Promise<number[]> {
  const [picture, box] = await Promise.all([
    page.getByRole('img', { name: 'Hall' }).boundingBox(),
    tokenOn(page, name).boundingBox(),
  ])
  // A box is null while its element isn't visible. An empty list equals no square, so a poll for a
  // square goes on until the token shows.
  if (!picture || !box) return []
  // Squares are as high as they are wide, so one side serves both axes. With the picture at x 100
  // and 320 wide, a side is 20; a token at 140 and 20 wide has its centre at 150, and (150 - 100)
  // / 20 = 2.5 gives column 2.
  const side = picture.width / squares
  return [
    Math.floor((box.x + box.width / 2 - picture.x) / side),
    Math.floor((box.y + box.height / 2 - picture.y) / side),
  ]
}

/**
 * The reverse of squareOf. Half a side is added to hit the middle of a square counted from zero:
 * on sides of 20, column 6 lies 130 from the picture's left.
 */
async function pointAt(page: Page, column: number, row: number) {
  const { x = 0, y = 0, width = 0 } = (await page.getByRole('img', { name: 'Hall' }).boundingBox()) ?? {}
  const side = width / squares
  return { x: x + (column + 0.5) * side, y: y + (row + 0.5) * side }
}

/**
 * Keyed by name, so that two readings can be compared as a whole. A name without a token would
 * hold this up until the timeout, as boundingBox waits for its element.
 */
const placesOf = async (page: Page, who: readonly string[]) =>
  Object.fromEntries(await Promise.all(who.map(async (name) => [name, await squareOf(page, name)] as const)))

test('five characters are set down around a table behind a wall, and taken back', async () => {
  // A quarter of 16 squares is 4, so the wall runs down the whole map between columns 3 and 4. The
  // characters start left of it in column 1; the table lies right of it, on columns and rows 6 and
  // 7.
  const wall = {
    id: 'wall',
    kind: 'wall',
    a: { x: 0.25, y: 0 },
    b: { x: 0.25, y: 1 },
    open: false,
    blocksSight: true,
    blocksMovement: true,
  } as const
  const page = await openHall({
    tokens: [
      ...names.slice(0, 4).map((name, row) => token(name, 1, row, { kind: 'character', entityId: name.toLowerCase() })),
      token('Table', 6, 6, { sizeClass: 'large', anchor: 'corner' }),
      token('Guard', 3, 12),
    ],
    tabletop: tabletopSettingsSchema.parse({ walls: [wall] }),
  })
  const known = [...names.slice(0, 4), 'Table', 'Guard']
  const before = await placesOf(page, known)
  await page.keyboard.press('Shift+A')
  const panel = page.getByRole('dialog', { name: 'Place party' })
  await panel.getByText('not on this map').waitFor()
  // By keyboard, the group stands in the middle of the map, and goes on from there.
  const column = async () => /column (\d+)/.exec(await page.getByText('Placing 5 at column').innerText())?.[1]
  // Read rather than assumed, so the next check holds wherever the group starts out.
  const first = Number(await column())
  await page.keyboard.press('ArrowRight')
  await expect.poll(column).toBe(String(first + 1))
  // What is opened meanwhile isn't covered.
  await page.getByRole('button', { name: 'Layers' }).click()
  // Playwright clicks once the button itself would receive the click, so a covered panel would
  // time out here.
  await page.getByRole('button', { name: 'Close layers' }).click()
  const middle = await pointAt(page, 6, 6)
  await page.mouse.move(middle.x, middle.y)
  // The group is aimed at the table itself, hence the one moved to a free square.
  await page.getByText('Placing 5 at column 6, row 6 · cluster · 1 moved to free squares').waitFor()
  await panel.getByRole('button', { name: 'Circle' }).click()
  await page.keyboard.press('r')
  await panel.getByRole('button', { name: 'Rotate (now 90°)' }).waitFor()
  await page.keyboard.down('Alt')
  // Pressing Circle took the pointer to the panel, and the wheel acts where the pointer is, so it
  // has to be back over the map.
  await page.mouse.move(middle.x, middle.y)
  await page.mouse.wheel(0, -100)
  await page.keyboard.up('Alt')
  await panel.getByText('1 square').waitFor()
  await expect.poll(() => findBarriers(page)).toEqual([])
  await page.mouse.click(middle.x, middle.y)
  await page.getByText('Placed 5 on Hall').waitFor()
  const placed = Object.values(await placesOf(page, names))
  // A set compares arrays by identity, so each square becomes text such as “5,7” first. Five
  // different texts mean that no two characters share a square.
  expect(new Set(placed.map(String)).size).toBe(5)
  // On the table's side of the wall, and not on the table.
  for (const [column = 0, row = 0] of placed) {
    expect(column).toBeGreaterThanOrEqual(4)
    expect(column >= 6 && column < 8 && row >= 6 && row < 8).toBe(false)
  }

  await page.getByRole('button', { name: 'Undo' }).click()
  // Eva had no token before, so undoing has to remove hers, while the others go back to the places
  // measured at the start.
  await tokenOn(page, 'Eva').waitFor({ state: 'detached' })
  await expect.poll(() => placesOf(page, known)).toEqual(before)
})

test('a crowd goes in one batch, but more than a hundred are no step for one command', async () => {
  // Fifteen to a row fill columns 0 to 14 and rows 0 to 7. Rat 119 gets 119 % 15 = 14 and
  // floor(119 / 15) = 7, the square checked at the end.
  const crowd = Array.from({ length: 120 }, (_, index) => token(`Rat ${index}`, index % 15, Math.floor(index / 15)))
  const page = await openHall({ tokens: crowd })
  await map(page).focus()
  await page.keyboard.press('Control+a')
  await page.getByText('120 selected').first().waitFor()
  await page.keyboard.press('ArrowDown')
  await page.getByText('Move at most 100 tokens at once.').waitFor()
  await expect.poll(() => squareOf(page, 'Rat 0')).toEqual([0, 0])

  await page.getByRole('button', { name: 'Place', exact: true }).click()
  const middle = await pointAt(page, 8, 10)
  await page.mouse.click(middle.x, middle.y)
  await page.getByText('Placed 120 on Hall').waitFor()
  await expect.poll(() => squareOf(page, 'Rat 0')).not.toEqual([0, 0])
  // One undo has to cover the whole placement, which the first and the last rat show.
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => squareOf(page, 'Rat 0')).toEqual([0, 0])
  await expect.poll(() => squareOf(page, 'Rat 119')).toEqual([14, 7])
})

test('a player asks for a move by phone, and the DM who moved the token meanwhile keeps it there', async () => {
  const account = await createDmAccount(stage().site, 'moves@example.org')
  const tabletop = tabletopSettingsSchema.parse({ movement: 'approval' })
  const found = hall({ tokens: [token('Ana', 8, 8, { kind: 'character', entityId: 'ana' })], tabletop })
  const { page: dm } = await travel('/share', { asDm: true, account, campaign: found })
  await startRoom(dm)
  const link = await readLink(dm)

  const { page: jo } = await travel(link, onPhone)
  await jo.getByRole('button', { name: /^Coinreckoner\. Tap to continue/ }).tap()
  await jo.getByRole('radio', { name: 'Ana' }).check()
  await jo.getByLabel('Your name').fill('Jo')
  await jo.getByRole('button', { name: 'Join room' }).tap()
  await jo.getByText("You're playing Ana").waitFor()
  await jo.getByRole('link', { name: 'Maps' }).tap()
  await jo.getByText('Ask the DM: your moves wait for approval').waitFor()
  const devtools = await jo.context().newCDPSession(jo)
  // A touchEnd is sent without points, since no finger is left on the screen.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints })
  // Drags Ana's token two columns to the right. The caller must name the row it stands on now, or
  // the finger would miss it. A short step of 15 pixels comes before the long one to the target.
  const ask = async (row: number) => {
    const [from, to] = [await pointAt(jo, 8, row), await pointAt(jo, 10, row)]
    await touch('touchStart', from)
    await touch('touchMove', { ...from, x: from.x + 15 })
    await touch('touchMove', to)
    await touch('touchEnd')
    await jo.getByText('Ana: waiting for the DM').waitFor()
  }
  await ask(8)
  // Asking moves nothing: the token stays in place on the player's page, too, until the DM
  // decides.
  await expect.poll(() => squareOf(jo, 'Ana, you')).toEqual([8, 8])
  await expect.poll(() => findBarriers(jo)).toEqual([])

  await goTo(dm, '/maps?map=hall')
  const ghost = dm.getByRole('button', { name: 'Ana asks to move here' })
  await ghost.waitFor()
  await tokenOn(dm, 'Ana').focus()
  await dm.keyboard.press('Enter')
  await dm.keyboard.press('ArrowUp')
  // The open request was made for a token on row 8, so this step to row 7 outdates it.
  await expect.poll(() => squareOf(dm, 'Ana')).toEqual([8, 7])
  await goTo(dm, '/')
  await dm
    .getByRole('main')
    .getByRole('link', { name: /^Review Inbox/ })
    .click()
  const request = dm.getByRole('article', { name: /Token move: Ana/ })
  // Shown numbers count from one: the square 10, 8 that was asked for reads column 11, row 9.
  await request.getByText('to column 11, row 9').waitFor()
  await request.getByRole('button', { name: 'Approve move' }).click()
  await dm.getByText('Ana moved since; the request was cancelled.').first().waitFor()
  await dm.getByText('Cancelled').first().waitFor()
  await expect.poll(() => squareOf(jo, 'Ana, you')).toEqual([8, 7])
  // The next ask waits for this same text, so the old one must be gone first, or it would pass for
  // the new one.
  await jo.getByText('Ana: waiting for the DM').waitFor({ state: 'detached' })
  await jo.getByText('Your move: Ana moved since; the request was cancelled.').waitFor()

  // Nobody moves the token after this request, so approving it carries it out, and Ana ends on 10,
  // 7.
  await ask(7)
  await goTo(dm, '/maps?map=hall')
  // A locator looks its element up at each use, so the one made for the first request finds the
  // ghost of the second.
  await ghost.click()
  const card = dm.getByRole('dialog', { name: 'Token move' })
  await card.getByText('to column 11, row 8').waitFor()
  await expect.poll(() => findBarriers(dm)).toEqual([])
  await pressHastily(card.getByRole('button', { name: 'Approve move' }))
  await card.waitFor({ state: 'detached' })
  await expect.poll(() => squareOf(jo, 'Ana, you')).toEqual([10, 7])
})
