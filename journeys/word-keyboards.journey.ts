/*
 * Types as keyboards do that compose a word before they commit it, which plain key presses don't
 * show. The helper sends the growing composition and then the final text through the browser's
 * debugging protocol, so these tests need a Chromium browser. One test checks that a room code
 * arrives in plain letters, the other what Ctrl+Z brings back in a field that tidies its text.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { onPhone, travel } from './travel.ts'

/** As keyboards do that put a word together, and may write it in another way until it is whole. */
async function compose(page: Page, word: string, written = word): Promise<void> {
  const keyboard = await page.context().newCDPSession(page)
  // For "12" the composition is "1" and then "12", with the caret at its end. The committed text
  // then replaces it, and may differ, as "12 " does.
  for (let end = 1; end <= word.length; end += 1)
    await keyboard.send('Input.imeSetComposition', {
      text: word.slice(0, end),
      selectionStart: end,
      selectionEnd: end,
    })
  await keyboard.send('Input.insertText', { text: written })
}

test('a Japanese keyboard types a room code', async () => {
  const { page } = await travel('/share')
  await page.getByRole('button', { name: / to continue/ }).click()
  await page.getByRole('button', { name: 'Join a room' }).click()
  const code = page.getByRole('textbox', { name: 'Room code' })
  await code.click()
  await compose(page, 'Ｋ７ＭＱ２Ｐ')
  await expect.poll(() => code.inputValue()).toBe('K7MQ2P')
})

test('Ctrl+Z takes back what a suggesting keyboard wrote, and brings nothing else', async () => {
  const { page } = await travel('/characters', {
    ...onPhone,
    asDm: true,
    campaign: campaign({ purses: [purse({ id: 'ada', name: 'Ada', sheet: blankCharacterSheet() })] }),
  })
  await page.getByRole('link', { name: 'Ada' }).tap()
  await page.getByRole('button', { name: 'Edit sheet' }).tap()
  const armor = page.getByRole('textbox', { name: 'Armor class' })
  await armor.tap()
  await compose(page, '12', '12 ')
  await page.getByRole('textbox', { name: 'Conditions' }).tap()
  await expect.poll(() => armor.inputValue()).toBe('12')
  await armor.tap()
  await compose(page, '15', '15 ')
  // One press more than needed must not reach past the value that the field had before this visit.
  for (let time = 0; time < 3; time += 1) await page.keyboard.press('Control+z')
  await expect.poll(() => armor.inputValue()).toBe('12')
  // What somebody deleted comes back, though the page had written just what was left.
  for (const key of ['End', '3', 'Shift+ArrowLeft', 'Delete', 'Control+z']) await page.keyboard.press(key)
  // With the 3 typed, the field held 123. Deleting the 3 left 12, and the undo has to restore it.
  await expect.poll(() => armor.inputValue()).toBe('123')
})
