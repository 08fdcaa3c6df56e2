/*
 * Builds a fight, plays it and reads it back from its own exported file, all in one browser page
 * that changes between phone and desk widths. The creature index is answered from the fixed list
 * here, so that the generator's choice is known beforehand. Each step of the test starts from what
 * the one before left on the screen: the order of turns, the hit points and the round carry
 * through a reload, a save and an import. Checks of focus and reach run between the steps, since a
 * press that works can still leave a keyboard or a thumb stranded.
 */
import { buffer } from 'node:stream/consumers'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { expectUsable, overflow } from './expect-usable.ts'
import { photographed } from './photographed.ts'
import { atEachWidth, onPhone, phone, pressHastily, travel, wide } from './travel.ts'

/** The creature index, as far as a fight in a cellar needs it. */
const creatures = [
  ['srd_giant-rat', 'Giant Rat', 0.125, 25, 7],
  ['srd_goblin', 'Goblin', 0.25, 50, 7],
].map(([key, name, cr, xp, hp]) => ({
  key,
  name,
  document: { key: 'srd-2014' },
  type: { name: 'Humanoid' },
  armor_class: 12,
  hit_points: hp,
  challenge_rating: cr,
  experience_points: xp,
  initiative_bonus: 2,
  environments: [{ name: 'Urban' }],
}))

/**
 * The lines drawn into the picture. The reviewed result further down follows from them: 1/2 is
 * read as CR 0.5, and with no initiative given it shows +0.
 */
const statblock = ['Miller', 'Armor Class 11', 'Hit Points 22 (4d8 + 4)', 'Challenge 1/2 (100 XP)']

async function openEncounters() {
  const { page } = await travel('/party', { asDm: true, acceptDownloads: true, ...onPhone })
  // Set before the Encounters link is pressed, so that the page's requests to the index are
  // answered here. The index has another origin than the page, so without the allow-origin header
  // the browser would keep the answer from it; next: null says that no further page of results
  // follows.
  await page.route('https://api.open5e.com/**', (route) =>
    route.fulfill({ json: { next: null, results: creatures }, headers: { 'access-control-allow-origin': '*' } }),
  )
  await page.getByRole('link', { name: 'Encounters' }).first().click()
  return page
}

const tab = (page: Page, name: string) => page.getByRole('tab', { name }).click()
/**
 * Other things can be marked as current too, so the mark counts only where something that unfolds
 * lies inside. A locator is looked up at each use, so this one follows the turn.
 */
const acting = (page: Page) => page.locator('[aria-current=true]').filter({ has: page.locator('[aria-expanded]') })

/**
 * Reads the focus once, without waiting; callers wrap it in expect.poll, because focus may move a
 * moment after the press.
 */
const hasFocus = (target: Locator) => target.evaluate((element) => element === document.activeElement)

/** Whether a thumb can press it without scrolling first, and nothing lies over it. */
const isAtHand = (target: Locator) =>
  target.evaluate((element) => {
    // The middle of the target is probed. With top 700 and height 48 that is 724: in a window 720
    // high nothing is found there, and contains(null) is false. An icon inside a button still
    // counts as the button.
    const { left, top, width, height } = element.getBoundingClientRect()
    return element.contains(document.elementFromPoint(left + width / 2, top + height / 2))
  })

test('an encounter is built from the index and a picture, fought for three rounds, and taken along as a file', async () => {
  const page = await openEncounters()
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
  await press('Build an encounter')
  await tab(page, 'Builder & generator')
  await page.getByLabel('Encounter name').fill('The undercroft')
  await press('Use current party')
  await press('Use reviewed party size & level')
  // Both presses have to reach the form before enemies are generated; the value is polled, as
  // inputValue reads it just once.
  await expect.poll(() => page.getByLabel('Party size').inputValue()).toBe('5')
  await page.getByRole('combobox', { name: 'Generation target' }).selectOption('Exact enemy CR')
  // Of the two creatures only the goblin has 0.25, the rat having 0.125. So the six that are added
  // are goblins, and a Goblin 2 is there to be found later.
  await page.getByRole('combobox', { name: 'Enemy CR' }).selectOption('1/4')
  await page.getByLabel('Enemy count').fill('6')
  await press('Generate & add enemies')
  await page.getByText('Added 6 enemies.').waitFor()
  await atEachWidth(page, expectUsable)
  // Beside the list of encounters, a small laptop has the least room.
  await page.setViewportSize({ width: 1280, height: 720 })
  await expect.poll(() => overflow(page)).toBe(0)
  await page.setViewportSize(phone)

  const picture = { name: 'miller.png', mimeType: 'image/png', buffer: await photographed(page, statblock) }
  await page.getByLabel('Import statblock picture').setInputFiles(picture)
  await page.getByText('Miller · AC 11 · HP 22 · Initiative +0 · CR 0.5 · 100 XP').waitFor()
  await press('Add reviewed creature')
  const roster = page.getByRole('tabpanel').getByRole('list')
  const row = (name: string) => roster.getByRole('button', { name: new RegExp(name) }).first()
  await row('Miller').waitFor()

  // The highest begins, once somebody has a turn; who hasn't rolled comes last.
  const card = (name: string) =>
    page
      .getByRole('group')
      .filter({ has: page.getByRole('heading', { name }) })
      .last()
  // Two of the seven get a roll. Miller's 17 puts him before the goblin's 4, and five goblins stay
  // without one.
  await card('Goblin 2').getByLabel('Initiative', { exact: true }).fill('4')
  await card('Miller').getByLabel('Initiative', { exact: true }).fill('17')
  await press('Save encounter')
  await page.getByText('Encounter saved.').waitFor()
  await press('Start encounter')
  const turns = page.getByRole('group', { name: 'Turn order' })
  await expect.poll(() => hasFocus(turns)).toBe(true)
  await atEachWidth(page, expectUsable)

  const next = turns.getByRole('button', { name: 'Next turn' })
  // The group with the Current turn button, whoever's it is. As it is found anew at each use, the
  // same damage locator serves every turn of the loop below.
  const hand = page.getByRole('group').filter({ has: page.getByRole('button', { name: 'Current turn' }) })
  const damage = hand.getByRole('button', { name: 'Damage' })
  // The card may move to another place, and keeps the focus there.
  await card('Miller').getByRole('button', { name: 'Set active' }).click()
  await turns.getByText('Miller').waitFor()
  await expect.poll(() => hasFocus(hand.getByRole('button', { name: 'Current turn' }))).toBe(true)
  // Escape leads from the card back to its row in the list, so the keyboard doesn't lose its
  // place.
  await page.keyboard.press('Escape')
  await expect.poll(() => hasFocus(row('Miller'))).toBe(true)
  // The amount that each press of Damage takes, so it is filled in before the first turn. For
  // Miller: 22, then 17 in the first round and 12 in the second.
  await page.getByLabel('HP adjustment').first().fill('5')
  // Six goblins and Miller make seven turns; the seventh press of Next turn brings Miller back, in
  // round 2. The first three turns are played on the phone, the other four on the wide screen.
  for (let turn = 0; turn < 7; turn += 1) {
    if (turn === 3) await page.setViewportSize(wide)
    // Looked at before the clicks, since a click scrolls its target into view by itself and would
    // hide that a thumb couldn't reach it.
    expect([await isAtHand(damage), await isAtHand(next)]).toEqual([true, true])
    await damage.click()
    await next.click()
  }
  await turns.getByText('Round 2').waitFor()
  await turns.getByText('Miller').waitFor()
  await expect.poll(() => acting(page).textContent()).toContain('17 / 22')
  await atEachWidth(page, expectUsable)

  // The page goes in the middle of the round, with all that happened since the last save. A hasty thumb hits once.
  await pressHastily(damage)
  // Nothing on the screen tells when the page has kept the hit, so a fixed time passes before the
  // reload. Afterwards 12 / 22 shows that the hit was kept, and that it counted once: twice would
  // have left 7.
  await page.waitForTimeout(500)
  await page.reload()
  await page.getByText('Unsaved changes').waitFor()
  await turns.getByText('Round 2').waitFor()
  await expect.poll(() => acting(page).textContent()).toContain('12 / 22')
  await atEachWidth(page, () => expect.poll(() => isAtHand(damage)).toBe(true))
  await press('Save encounter')
  await page.getByText('Encounter saved.').waitFor()
  await expect.poll(() => hasFocus(page.getByRole('button', { name: 'Save encounter' }))).toBe(true)

  // Whoever opens the fight by keyboard goes on where it is shown, and not at the top of the screen.
  await page.setViewportSize(phone)
  await page.getByRole('link', { name: 'Desk' }).click()
  await page.getByRole('link', { name: /Open encounter/ }).press('Enter')
  await expect.poll(() => hasFocus(acting(page))).toBe(true)
  // Damage is the second stop after the card that has the turn; another control placed between
  // them would change this count.
  for (let stop = 0; stop < 2; stop += 1) await page.keyboard.press('Tab')
  await expect.poll(() => hasFocus(damage)).toBe(true)
  await page.setViewportSize(wide)

  await tab(page, 'Roll history')
  await page.getByLabel('Roll label').fill('Saving throw')
  await press('Roll dice')
  await page.getByRole('region', { name: 'Roll history' }).getByText('Saving throw').waitFor()
  await atEachWidth(page, expectUsable)
  await tab(page, 'Battle tracker')
  // Round 4 is typed in by hand and not saved yet, so finding it after the import shows that the
  // file holds the draft as it stood.
  await page.getByRole('textbox', { name: 'Round' }).fill('4')
  await turns.getByText('Round 4').waitFor()

  // The wait starts before the press, because a download that began earlier than the wait would be
  // missed.
  const download = page.waitForEvent('download')
  await press('Export draft')
  const file = await download
  expect(file.suggestedFilename()).toBe('The_undercroft.json')
  const saved = await buffer(await file.createReadStream())
  // Saved before the import, so that the file doesn't come in over unsaved changes.
  await press('Save encounter')
  await page.getByText('Encounter saved.').waitFor()
  await page
    .getByLabel('Import encounter JSON')
    .setInputFiles({ name: 'again.json', mimeType: 'application/json', buffer: saved })
  // The imported fight offers to be started, and still has its round, its turn and Miller's 12 hit
  // points.
  await page.getByRole('button', { name: 'Start encounter' }).waitFor()
  await turns.getByText('Round 4').waitFor()
  await expect.poll(() => acting(page).textContent()).toContain('12 / 22')
})
