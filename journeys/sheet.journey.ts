/*
 * Drives the character sheet through three browser journeys: an evening offline on a phone, two
 * windows changing one character, and two quick presses on a counter. Each test opens its own page
 * through `travel`, finds controls by the names a user meets, and then waits for text or polls a
 * value, since changes show some time after the press. Within a test the steps build on each
 * other, so the numbers checked late depend on the presses made early.
 */
import { expect, test } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { filledSheet } from './filled-sheet.ts'
import { findBarriers } from './find-barriers.ts'
import { likeOldestSafari, phone, travel, wide } from './travel.ts'

test('a player plays an evening from a phone without a connection', async () => {
  const { page } = await travel('/characters', {
    asDm: true,
    before: likeOldestSafari,
    viewport: phone,
    hasTouch: true,
    serviceWorkers: 'allow',
    expectedFault: /ERR_INTERNET_DISCONNECTED|ERR_FAILED/,
  })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  // Takes the boxes of both hit point buttons, the AC label and the first tab. A box is null when
  // its element isn't visible, and its y counts from the top of the viewport, so a part that is
  // hidden or has to be scrolled to makes the answer false.
  const inSight = async () => {
    const parts = [button('−1 HP'), button('+1 HP'), page.getByText('AC', { exact: true }), page.getByRole('tab')]
    const boxes = await Promise.all(parts.map((part) => part.first().boundingBox()))
    return boxes.every((box) => box !== null && box.y > 0 && box.y + box.height <= phone.height)
  }
  const takeOver = async (name: string) => {
    await button('Use reviewed character').click()
    // Until the character is stored, the review stays, with the same name further down.
    await page.getByRole('heading', { name, level: 2 }).waitFor()
  }
  const bringIn = async (name: string) => {
    const file = await filledSheet({ fields: { CharacterName: name } })
    await page.getByLabel('Import a new character').setInputFiles(file)
    await takeOver(name)
  }
  // Going offline before a service worker is active would leave the reload below with nothing to
  // answer it.
  await page.evaluate(() => navigator.serviceWorker.ready)
  // What reads files comes with the first one.
  await bringIn('Odalys')
  // The connection stays off to the end of this test, so the reloads, the imports and the save
  // that follow have to work from what the device holds.
  await page.context().setOffline(true)
  await page.reload()

  await page.getByRole('link', { name: 'Character sheets' }).tap()
  await bringIn('Brannoch Ironfoot')
  await expect.poll(inSight).toBe(true)

  // Seven taps of one point lead from 31 to 24. If one were dropped as a repeat, the text would
  // stop at 25 and the wait would fail.
  for (let hit = 0; hit < 7; hit += 1) await button('−1 HP').tap()
  await page.getByText('24 / 38').waitFor()
  await button('Roll Hand axe attack').tap()
  await page.getByText(/^Last roll · Roll Hand axe attack \d+$/).waitFor()

  await page
    .getByRole('button', { name: /Manage/ })
    .last()
    .tap()
  await button('Add spell slot level').tap()
  // It takes the focus to the new row, on a busy machine only once something is being written there.
  await page.locator('input:focus').waitFor()
  // Three slots less the one used below give the `2 remaining` looked for after the reload.
  await page.getByLabel('Level 1 slots maximum').fill('3')
  await button('Play sheet').tap()
  // What has only just come to lie under a thumb takes no tap.
  await button('Use level 1 slot').scrollIntoViewIfNeeded()
  await page.waitForTimeout(500)
  await button('Use level 1 slot').tap()
  await button('Save character').tap()
  await page.getByText('Character saved to this campaign.').waitFor()
  await expect.poll(() => findBarriers(page)).toEqual([])

  // What lived in the page's memory alone is gone after this, so hit points, slots and the roll
  // must have been stored.
  await page.reload()
  await page.getByText('24 / 38').waitFor()
  await page.getByText('2 remaining · Manage').waitFor()
  await page.getByRole('listitem').filter({ hasText: 'Hand axe attack' }).getByText('DEVICE ROLL').waitFor()

  // A roll moves no other button away from the finger.
  await page.getByRole('button', { name: 'Edit sheet' }).tap()
  await page.getByRole('tab', { name: 'Abilities & skills' }).tap()
  const strength = page.getByRole('button', { name: /^Roll STR/ })
  const others = [/^Roll DEX/, /^Roll CHA/].map((name) => page.getByRole('button', { name }))
  // The tab bar covers what only just is in view: a tap there would scroll first.
  await strength.evaluate((element) => element.scrollIntoView({ block: 'center' }))
  const places = () => Promise.all(others.map((button) => button.boundingBox()))
  // Measured after the scrolling, because boxes count from the viewport: a later scroll would
  // change them just as a shifted layout would.
  const before = await places()
  await strength.tap()
  // The result has to be on screen before the places are compared, or the comparison could pass
  // before it takes up any room.
  await page
    .getByRole('listitem')
    .filter({ has: strength })
    .getByText(/ · normal$/)
    .waitFor()
  await expect.poll(places).toEqual(before)

  // What was printed into a file comes back from there.
  const printed = { name: 'print.pdf', mimeType: 'application/pdf', buffer: await page.pdf() }
  await page.getByRole('link', { name: 'Character sheets' }).tap()
  await page.getByLabel('Import a new character').setInputFiles(printed)
  await takeOver('Brannoch Ironfoot')
  // The sheet was printed after the seven hits, so 24 shows that the current hit points went
  // through the PDF, too.
  await page.getByText('24 / 38').waitFor()
})

test('notes are kept beside the party, however often experience is awarded meanwhile', async () => {
  const { page, openWindow } = await travel('/characters#dice', { asDm: true, viewport: wide })
  await page.getByRole('button', { name: 'Split view' }).click()
  // A locator looks its element up anew at each use, so this one still serves after the reload.
  const sheet = page.getByRole('group', { name: /^Left pane/ })
  await sheet.getByRole('button', { name: 'Edit sheet' }).click()
  await sheet.getByRole('tab', { name: 'Character details' }).click()
  // This stays an unsaved draft, begun on the old experience, while the other window saves twice.
  await sheet.getByLabel('Character notes').fill('Owes Nedda 4 gp')

  const other = await openWindow('/characters#dice')
  await other.getByRole('button', { name: 'Details' }).click()
  for (const xp of ['300', '900']) {
    await other.getByLabel('Experience points').fill(xp)
    await other.getByRole('button', { name: 'Save character' }).click()
    await other.getByText('Character saved to this campaign.').waitFor()
    // The saved message may still stand from the first round. The number arriving here shows that
    // the award has reached the window with the draft.
    await sheet.getByText(`${xp} XP · `).waitFor()
  }
  // Saving the sheet as it was when the draft began would put the old experience back. That is why
  // both fields are read after the reload.
  await sheet.getByRole('button', { name: 'Save character' }).click()
  await sheet.getByText('Character saved to this campaign.').waitFor()
  await page.reload()
  await sheet.getByRole('button', { name: 'Details' }).click()
  await expect.poll(() => sheet.getByLabel('Character notes').inputValue()).toBe('Owes Nedda 4 gp')
  await expect.poll(() => sheet.getByLabel('Experience points').inputValue()).toBe('900')
})

test('the second of two hasty presses uses up the same as the first', async () => {
  const resources = ['Channel Divinity', 'Lay on Hands'].map(
    (name) => ({ name, current: 9, max: 9, recovery: 'long' }) as const,
  )
  const sheet = { ...blankCharacterSheet(), name: 'Ana', maxHp: 9, hp: 9, resources }
  const { page } = await travel('/characters', {
    asDm: true,
    viewport: wide,
    campaign: campaign({ purses: [purse({ sheet })] }),
  })
  await page.getByRole('link', { name: /^Ana/ }).click()
  // Two presses take 9 to 7. If the second were dismissed as an accident, 8 would remain.
  await page.getByRole('button', { name: 'Use Lay on Hands' }).dblclick()
  await page.getByText('7 of 9 remaining').waitFor()

  // On a phone whose text is twice as large, what is being written isn't behind the way to save it.
  await page.setViewportSize({ width: phone.width / 2, height: phone.height / 2 })
  await page.getByRole('button', { name: 'Edit sheet' }).click()
  await page.getByLabel('Temporary HP').fill('3')
  await page.getByRole('button', { name: 'Save character' }).waitFor()
  const conditions = page.getByLabel('Conditions')
  await conditions.focus()
  // Asks what is painted one pixel inside the label's top left corner. A bar lying over it makes
  // this false, and a field without a label gives undefined, which fails as well.
  const isInSight = await conditions.evaluate((field: HTMLInputElement) => {
    const { left = 0, top = 0 } = field.labels?.[0]?.getBoundingClientRect() ?? {}
    return field.labels?.[0]?.contains(document.elementFromPoint(left + 1, top + 1))
  })
  expect(isInSight).toBe(true)
  await page.getByRole('button', { name: 'Save character' }).click()
  await page.getByText('Character saved to this campaign.').waitFor()

  // At 400 % zoom, what has the focus isn't behind the hit points.
  await page.setViewportSize({ width: 320, height: 256 })
  // A window of 1,280 by 1,024 has 320 by 256 left at this zoom.
  await page.getByRole('button', { name: 'Play sheet' }).click()
  const use = page.getByRole('button', { name: 'Use Lay on Hands' })
  await use.focus()
  // Looks at the middle of the button. `contains` accepts the button itself as well as anything
  // inside it.
  const isSeen = (button: Element) => {
    const { left, top, width, height } = button.getBoundingClientRect()
    return button.contains(document.elementFromPoint(left + width / 2, top + height / 2))
  }
  await expect.poll(() => use.evaluate(isSeen)).toBe(true)
})
