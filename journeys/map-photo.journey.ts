/*
 * Plays through a session on a phone: a photo becomes a map, outlives a reload, gets a grid and an
 * encounter, and is given another grid while three characters stand on it. The steps form one
 * chain and rely on what earlier ones left on the screen, so panels and messages are closed before
 * the map is used again.
 */
import { expect, test } from 'vitest'
import { campaign, purse } from '#model/testing/campaign.ts'
import { findBarriers } from './find-barriers.ts'
import { photographed } from './photographed.ts'
import { onPhone, tapOn, travel } from './travel.ts'

const party = ['Ada', 'Bo', 'Cai']

test('a DM with nothing but a phone takes a photo of a drawn map and fights on it', async () => {
  const purses = party.map((name) => purse({ id: name, name }))
  const { page } = await travel('/maps', { asDm: true, ...onPhone, campaign: campaign({ purses }) })
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).first().tap()
  // Closing the message matters as much as reading it: “Map saved.” comes twice, and one left over
  // from the first time would satisfy the second wait.
  const hear = async (text: string) => {
    await page.getByText(text).waitFor()
    await tap('Close message')
  }
  const buffer = await photographed(page, ['Guard room', '', '', 'Crypt', '', '', 'Well'])
  const photo = { name: 'IMG_2031.png', mimeType: 'image/png', buffer }
  await page.getByLabel('Artwork of the first map').setInputFiles(photo)
  await page.getByText('Map image ready.').waitFor()
  await page.getByLabel('Map name').fill('Old cellar')
  // A call comes, and the phone ends the page.
  await page.waitForFunction(() => Object.values(localStorage).some((text) => text.includes('Old cellar')))
  // The name isn't filled in again after this, so “Placed 3 on Old cellar” further down shows that
  // it came back along with the picture.
  await page.reload()
  await tap('Open map library')
  await tap('Import map')
  await page.getByAltText('Imported map preview').waitFor()
  await tap('Save map')
  await hear('Map saved.')

  await tap('Initiative')
  await tap('Start encounter here')
  await tap('New encounter…')
  await tap('Create encounter')
  await tap('Share this map and start')
  await page.getByText('Encounter started.').waitFor()
  await tap('Close encounter panel')
  // The tools for play lie over half of the map.
  await tap('Map tools hotbar')
  await tap('Combat token')
  await tap('Add tokens with an automatic grid')
  await page.getByText('25 × ').waitFor()
  await tap('Close Combat token panel')
  await tap('Place party')
  const map = page.getByRole('application')
  await tapOn(map, 180, 300)
  await hear('Placed 3 on Old cellar')
  // The pattern is anchored at both ends, so a button that merely mentions a name isn't counted.
  const figures = () => map.getByRole('button', { name: /^(Ada|Bo|Cai)$/ }).count()
  await expect.poll(figures).toBe(party.length)
  // On squares as small as these, Bo's room for fingers reaches over Ada's face.
  const ada = map.getByRole('button', { name: 'Ada', exact: true })
  const { x = 0, y = 0, width = 0, height = 0 } = (await ada.boundingBox()) ?? {}
  // Ten pixels right of Ada's centre. The pressed state waited for next tells whose token took the
  // tap.
  await page.touchscreen.tap(x + width / 2 + 10, y + height / 2)
  await map.getByRole('button', { name: 'Ada', exact: true, pressed: true }).waitFor()
  await tap('Close inspector')

  // The squares don't fit what is drawn.
  await tap('Grid & scale')
  await tap('Edit grid, scale and map')
  await page.getByLabel('Grid columns').fill('12')
  // The picture with its lines stays above the numbers.
  const picture = await page.getByAltText('Imported map preview').boundingBox()
  // A top edge above zero means that the picture wasn't scrolled out of sight when the field was
  // filled in.
  expect(picture?.y).toBeGreaterThan(0)
  await tap('Save map')
  await hear('Map saved.')
  await page.getByText('Combat grid: 12 × ').waitFor()
  // Going from 25 columns to 12 must not lose a token, so the three are counted again on the new
  // grid.
  await expect.poll(figures).toBe(party.length)
  await tap('Close Grid & scale panel')

  await tap('Map settings')
  await page.getByRole('navigation', { name: 'Settings groups' }).getByText('Shortcuts & help').tap()
  await page.getByRole('heading', { name: 'Shortcuts & help' }).waitFor()
  await expect.poll(() => findBarriers(page)).toEqual([])
  await tap('Close settings')
  await page.getByText('Round 1 ·').waitFor()

  // On the smallest phone, with the system's large text, the turn order has room beside its buttons.
  await page.setViewportSize({ width: 375, height: 553 })
  // Against the usual 16 pixels, sizes that follow the root's font grow by a quarter.
  await page.addStyleTag({ content: 'html { font-size: 20px }' })
  await tap('Map tools hotbar')
  await tap('Initiative')
  const order = page.getByRole('list', { name: 'Turn order' })
  // The element around the list is measured, as that is the room the list gets; the list itself
  // can be longer than what is seen of it.
  await expect.poll(() => order.evaluate((list) => list.parentElement?.clientHeight)).toBeGreaterThan(100)
})
