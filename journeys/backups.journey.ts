/*
 * Takes backups out of a campaign and puts them back, in two tests. In the first, a
 * password-protected file passes from one browser to another and is imported there; a purchase
 * then changes the campaign, so that loading the copy has something to undo. In the second, two
 * saves are made, one is removed by keyboard, and the stored campaign is damaged by hand. The save
 * that is left has to bring it back.
 */
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { goToShop, ropeIn, travel } from './travel.ts'

const password = 'Speak, friend, and enter'

test('a campaign is saved, locked, carried to another device and opened there with its password only', async () => {
  const { page } = await travel('/settings', { asDm: true })
  const section = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) })
  const dialog = page.getByRole('dialog')

  await section('Players & permissions').click()
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByLabel('Confirm password').fill(password)
  await page.getByRole('button', { name: 'Save password' }).click()
  await page.getByRole('switch', { name: 'Protect saves' }).click()
  await page.getByText('Saves ask for this password.').waitFor()

  await section('Account & backups').click()
  await page.getByLabel('Save name').fill('Before the dragon')
  // The download comes only once the password is right, so the dialog has to be gone through while
  // the wait for the event is already running. The wrong password goes first to show that the
  // dialog stays open for another try.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    (async () => {
      await page.getByRole('button', { name: 'Download backup' }).click()
      await dialog.getByLabel('Password').fill('wrong')
      await dialog.getByRole('button', { name: 'Continue' }).click()
      await dialog.getByText('That password does not match this save.').waitFor()
      await dialog.getByLabel('Password').fill(password)
      await dialog.getByRole('button', { name: 'Continue' }).click()
    })(),
  ])
  expect(download.suggestedFilename()).toMatch(/^coinreckon-before-the-dragon-.*\.json$/)
  const file = await text(await download.createReadStream())
  // With its quotation mark: what is locked is random letters, and four of them sometimes make a name.
  expect(file).not.toContain('"Hemi')

  // This second browser stands for the other device, so the backup reaches it through the file's
  // text alone.
  const other = await travel('/settings', { asDm: true })
  const there = other.page
  const question = there.getByRole('dialog')
  await there.getByLabel('Backup file').setInputFiles({
    name: download.suggestedFilename(),
    mimeType: 'application/json',
    buffer: Buffer.from(file),
  })
  await question.getByLabel('Password', { exact: true }).fill(password)
  await question.getByRole('button', { name: 'Continue' }).click()
  await there.getByRole('button', { name: 'Import backup' }).click()
  await there.getByText('Backup imported.').waitFor()

  await there.getByRole('link', { name: 'Desk' }).click()
  await goToShop(there)
  await ropeIn(there).getByRole('button', { name: 'Buy' }).click()
  // The rope's stock has gone from 6 to 5 here; the restored copy has to show 6 again at the end.
  await there.getByText('5 left').waitFor()
  await there.getByRole('button', { name: 'Settings & Management' }).click()
  await there.getByRole('button', { name: 'Account & backups' }).click()
  await there.getByRole('link', { name: 'Device backups & restore' }).click()
  // A string given as hasText is matched regardless of case.
  const copy = there.getByRole('listitem').filter({ hasText: 'before the dragon' })
  await copy.getByRole('button', { name: 'Load' }).click()
  await there.getByRole('button', { name: 'Load backup', exact: true }).dblclick()
  await there.getByText('Copy restored on this device.').waitFor()
  // A double click loads it once.
  await expect.poll(() => there.getByText('Before restoring a copy').count()).toBe(1)
  await there.getByRole('link', { name: 'Desk' }).click()
  await goToShop(there)
  await ropeIn(there).getByText('6 left').waitFor()
})

test('a campaign that can’t be read any more makes room for its copy', async () => {
  const { page, openWindow } = await travel('/settings', { asDm: true })
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByText('Backup saved on this device.').waitFor()
  await page.getByLabel('Save name').fill('Spare')
  // Enter in the name field saves, too. It makes the second save, so one is left to load after
  // Spare is removed.
  await page.getByLabel('Save name').press('Enter')
  // Locators look for their element only when used, so the later steps can be named before the
  // menu and the question exist.
  const steps = [
    page.getByRole('button', { name: 'Actions for Spare' }),
    page.getByRole('menuitem', { name: 'Remove' }),
    page.getByRole('button', { name: 'Remove', exact: true }),
  ]
  for (const step of steps) {
    // Whoever walks there presses another key in between: Enter at once would count as half of the last one.
    await step.press('Shift')
    await step.press('Enter')
  }
  await page.getByText('Save removed.').waitFor()
  // Whoever uses the keyboard goes on with the neighbour.
  await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toMatch(/^Actions for /)
  await page.evaluate(
    () =>
      new Promise((done) => {
        const opening = indexedDB.open('velto')
        opening.onsuccess = () => {
          const damage = opening.result.transaction('meta', 'readwrite')
          // A text where the maps belong makes the record unreadable for the application.
          // Resolving when the transaction completes makes sure that the damage is committed
          // before the window closes.
          damage.objectStore('meta').put({ id: 'journal', value: { world: { maps: 'torn' } } })
          damage.oncomplete = done
        }
      }),
  )
  await page.close()

  const next = await openWindow()
  await next.getByText('The ledger on this device could not be opened.').waitFor()
  await next.getByRole('listitem').getByRole('button', { name: 'Load' }).first().click()
  await next.getByRole('button', { name: 'Load backup', exact: true }).click()
  await next.getByText('Copy restored on this device.').waitFor()
  await next.getByRole('link', { name: 'Desk' }).click()
  // Reaching the shop shows that the restored campaign can be used again, not just that a message
  // appeared.
  await goToShop(next)
})
