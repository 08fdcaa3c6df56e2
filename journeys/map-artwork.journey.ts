/*
 * Swaps a map's artwork for a larger cut of the same picture and checks that the guard still
 * stands on the same spot of the scene, then undoes it and looks for leftovers in the editor. The
 * three pictures are cut in the browser from one file by middleOf, so it is known exactly how they
 * overlap. Places are compared as fractions of the shown picture, which makes them independent of
 * zoom and window size.
 */
import { expect, test } from 'vitest'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { keepCampaign } from './keep-campaign.ts'
import { blank, onPhone, travel } from './travel.ts'

/** The middle of a picture, so large. */
async function middleOf(share: number): Promise<number[]> {
  // This function runs in the page, so it can use nothing of this module but its argument, and
  // hands back plain numbers because a buffer wouldn't survive the way.
  const picture = await createImageBitmap(await (await fetch('/art/property-default.webp')).blob())
  const canvas = new OffscreenCanvas(picture.width * share, picture.height * share)
  // The offset is negative and pushes the edges off the canvas: a share of 0.5 gives -0.25, so a
  // quarter is lost on each side.
  const corner = (share - 1) / 2
  canvas.getContext('2d')?.drawImage(picture, picture.width * corner, picture.height * corner)
  return Array.from(new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer()))
}

test('on larger artwork, what stands on a map keeps its place, and one press brings the old artwork back', async () => {
  const { page } = await travel(blank, { asDm: true, ...onPhone })
  const cut = async (share: number) => Buffer.from(await page.evaluate(middleOf, share))
  const [part, small, large] = [await cut(0.3), await cut(0.5), await cut(1)]
  const guard = { id: 'guard', label: 'Guard', kind: 'other', column: 2, row: 2, visibility: 'party' }
  const town = mapRecordSchema.parse({
    id: 'town',
    name: 'Town',
    image: `data:image/png;base64,${small.toString('base64')}`,
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    grid: { columns: 20, rows: 10 },
    tokens: [guard],
  })
  // The map contains a picture that was made in this page, so the campaign can be stored only now,
  // and the map is opened after that.
  await keepCampaign(
    page,
    campaign({ purses: [purse()], journal: { world: { ...readWorld(undefined), maps: [town] } } }),
  )
  await page.goto('/maps?map=town')
  const guardPlace = async () => {
    const picture = await page.getByRole('img', { name: 'Town' }).first().boundingBox()
    const box = await page.getByRole('button', { name: 'Guard', exact: true }).boundingBox()
    if (!picture || !box) return []
    const { x, y, width, height } = box
    return [(x + width / 2 - picture.x) / picture.width, (y + height / 2 - picture.y) / picture.height]
  }
  // Two digits mean a tolerance of 0.005, enough for rounding to whole pixels.
  const near = (share: number) => expect.closeTo(share, 2) as number
  // The guard stands in the middle of square 2, 2: 2.5 / 20 is 0.125 and 2.5 / 10 is 0.25.
  await expect.poll(guardPlace).toEqual([near(0.125), near(0.25)])
  const openEditor = async () => {
    await page.getByRole('button', { name: 'Map settings' }).last().click()
    await page.getByRole('button', { name: 'Edit map & anchors' }).click()
  }
  await openEditor()
  // The smaller cut is chosen first and replaced without saving, so the second message also shows
  // that the comparison is still with the saved picture.
  for (const [buffer, told] of [
    [part, 'The new picture doesn’t show all that the last one did'],
    [large, 'This picture shows more around the last one.'],
  ] as const) {
    await page.getByLabel('Map artwork or video').setInputFiles({ name: 'town.png', mimeType: 'image/png', buffer })
    await page.getByText(told).waitFor()
  }
  await page.getByRole('button', { name: 'Save map' }).click()
  // The old picture fills the middle half of the new one, so a place p becomes 0.25 + p / 2: 0.125
  // turns into 0.3125, and 0.25 into 0.375.
  await expect.poll(guardPlace).toEqual([near(0.3125), near(0.375)])
  await page.getByRole('button', { name: 'Undo', exact: true }).click()
  await page.locator('.map-art img[src^="blob:"]').waitFor({ state: 'detached' })
  await expect.poll(guardPlace).toEqual([near(0.125), near(0.25)])
  // What was saved doesn't wait in the editor for a second time.
  await page.reload()
  await openEditor()
  await page.getByLabel('Grid columns').waitFor()
  await expect.poll(() => page.getByText('You wrote this earlier').count()).toBe(0)
  await expect.poll(() => page.getByLabel('Grid columns').inputValue()).toBe('20')
})
