/*
 * Follows one character's token between maps while three players and the DM share a room. The DM
 * first lets tokens follow the players' view and adds the cellar to the inn's zone, so going to
 * the cellar needs no consent while the mine calls for a vote. Ada's moves are made on her phone
 * and checked on Bo's page, which stays on the inn. After one refused and one granted vote, the
 * connection breaks in the middle of a step and the step is tried again. Each part starts from
 * where the last one left the token and her view.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, onPhone, phone, travel } from './travel.ts'
import { hero } from './two-rooms.ts'

/**
 * The target doubles as the way's own id, so one map can't hold two ways to the same target
 * without their ids clashing.
 */
const way = (targetMapId: string, label: string, x: number) => ({
  id: targetMapId,
  label,
  targetMapId,
  x,
  y: 0.75,
  visibility: 'party',
})

/**
 * The given fields come last and replace the defaults: the inn gets its place 'haven' this way,
 * while the cellar and the mine keep null. All three share one tiny picture, as nothing here looks
 * at the artwork.
 */
const map = (id: string, name: string, fields: object) =>
  mapRecordSchema.parse({
    id,
    name,
    image:
      'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAMAAAACCAIAAAASFvFNAAAAEElEQVR42mMQmSgAQQxwFgAqmAQ/wePIEQAAAABJRU5ErkJggg==',
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    grid: { columns: 12, rows: 8, feetPerTile: 5, diagonal: 'equal', x: 0, y: 0, width: 1, height: 1 },
    ...fields,
  })

/** The inn of a town, and a cellar and a mine that belong to no place yet. */
const found = campaign({
  purses: [purse({ id: 'ada', name: 'Ada' }), purse({ id: 'bo', name: 'Bo' }), purse({ id: 'cleo', name: 'Cleo' })],
  journal: {
    market: {
      locations: [
        { id: 'coast', kind: 'region', parentId: null, name: 'The coast', description: '' },
        { id: 'haven', kind: 'town', parentId: 'coast', name: 'Haven', description: '' },
      ],
      currentLocationId: 'haven',
    },
    world: {
      ...readWorld(undefined),
      maps: [
        map('inn', 'Inn', {
          locationId: 'haven',
          tokens: [hero('ada', 'Ada', 1), hero('bo', 'Bo', 3), hero('cleo', 'Cleo', 5)],
          connected: { links: [way('cellar', 'Cellar stairs', 0.5), way('mine', 'Mine gate', 0.6)] },
          // Whoever leaves sees nothing of the inn any more.
          tabletop: { movement: 'auto', vision: 'individual', ambientLight: true },
        }),
        map('cellar', 'Cellar', { connected: { links: [way('inn', 'Up', 0.5)] } }),
        // A dungeon in which everybody sees for themselves, and that no way leads out of.
        map('mine', 'Old mine', {
          type: 'dungeon',
          tabletop: { movement: 'auto', vision: 'individual', ambientLight: true },
        }),
      ],
    },
  },
})

async function join(link: string, character: string, device: object = {}): Promise<Page> {
  const page = await joinRoom(link, character, device)
  await page.getByRole('link', { name: 'Maps' }).first().click()
  // The mine's gate is drawn on the inn alone, so seeing it means that the right map is open.
  await page.getByTitle('Map: Mine gate').waitFor()
  return page
}

test('a token goes where its player looks, and the party votes on whether it may leave', async () => {
  const account = await createDmAccount(stage().site, 'together@example.org')
  const { page: dm } = await travel('/maps?map=inn', {
    asDm: true,
    account,
    campaign: found,
    // Somebody steps on while the DM's device still draws what was seen before.
    expectedFault: /status of 409/,
  })
  await dm.getByRole('button', { name: 'Map settings' }).click()
  await dm.getByRole('switch', { name: "Character tokens follow players' map view" }).click()
  // Waits until the switch has really turned on before the next dialog opens over it.
  await expect.poll(() => dm.getByRole('switch', { checked: true }).count()).toBe(1)
  await dm.getByRole('button', { name: /^Zones…/ }).click()
  const zones = dm.getByRole('dialog', { name: 'Zones' })
  await zones.getByRole('combobox', { name: 'Add map…' }).click()
  await dm.getByRole('option', { name: 'Cellar' }).click()
  // The button for removing the cellar appears once it is on the list, so the zone isn't saved too
  // early.
  await zones.getByRole('button', { name: 'Remove Cellar' }).waitFor()
  await expect.poll(() => findBarriers(dm)).toEqual([])
  await zones.getByRole('button', { name: 'Save zone' }).click()
  await zones.waitFor({ state: 'detached' })
  await goTo(dm, '/share')
  await startRoom(dm)
  const link = await readLink(dm)
  // Ada's page alone may report failed loads, because it is the one that goes offline further
  // down.
  const [ada, bo, cleo] = [
    await join(link, 'Ada', { ...onPhone, expectedFault: /INTERNET_DISCONNECTED|preload CSS|dynamically imported/ }),
    await join(link, 'Bo'),
    await join(link, 'Cleo', onPhone),
  ]
  const self = ada.getByRole('button', { name: 'Ada, you' })
  /** Wherever Ada's player looks, her token is on the screen. */
  const seesHerself = () =>
    expect
      .poll(async () => {
        // A token without a box gets -1 for its corner and fails the check. Otherwise all four
        // edges must lie within the phone's screen, so a token that is half cut off doesn't count.
        const { x = -1, y = -1, width = 0, height = 0 } = (await self.boundingBox()) ?? {}
        return x >= 0 && y >= 0 && x + width <= phone.width && y + height <= phone.height
      })
      .toBe(true)
  const vote = (page: Page, choice: string) =>
    page.getByRole('alertdialog', { name: 'Party vote' }).getByRole('button', { name: choice }).click()

  // The cellar was added to the zone, so the token moves at once and nobody is asked.
  await ada.getByTitle('Map: Cellar stairs').click()
  await ada.getByText('Still with the party: same zone (Haven)').waitFor()
  await ada.getByRole('button', { name: 'Ada, you' }).waitFor()
  // On Bo's page her token is called just 'Ada'; on her own it is 'Ada, you'. The exact name keeps
  // other labels that contain it out.
  const onInn = bo.getByRole('button', { name: 'Ada', exact: true })
  await onInn.waitFor({ state: 'detached' })
  // Undo brings the token back to the inn but leaves her view in the cellar, which is why she
  // still has to take the way up afterwards.
  await ada.getByRole('button', { name: 'Undo' }).click()
  await onInn.waitFor()
  await ada.getByTitle('Map: Up').click()

  // The mine has no way out on its own map: the player looks at the last one again.
  const goBack = async () => {
    await ada.getByRole('button', { name: /^Old mine.*navigation menu/ }).click()
    await ada.getByRole('button', { name: 'Back to map' }).click()
  }
  await ada.getByTitle('Map: Mine gate').click()
  // Asking counts as her own yes. Bo's makes it two with one waiting, and Cleo's no then ends the
  // vote with Ada staying.
  await ada.getByRole('status', { name: 'Asking the party' }).getByText('1 yes · 0 no · 2 waiting').waitFor()
  await vote(bo, 'Let Ada go')
  await cleo.getByText('2 yes · 0 no · 1 waiting').waitFor()
  await expect.poll(() => findBarriers(cleo)).toEqual([])
  await vote(cleo, 'Keep together')
  await ada.getByText('Ada stays with the party: the vote tied.', { exact: true }).waitFor()
  // The next vote is another one.
  await bo.getByRole('alertdialog', { name: 'Party vote' }).waitFor({ state: 'detached' })
  // The exact text matters here, because Ada's own message is a longer one with the same
  // beginning.
  await bo.getByText('Ada stays with the party.', { exact: true }).waitFor()

  // The refusal held back her token but not her view, so she has to return to the inn before she
  // can use the gate again.
  await goBack()
  // Whoever looks at something else is asked there.
  await goTo(cleo, '/party')
  await ada.getByTitle('Map: Mine gate').click()
  await vote(bo, 'Let Ada go')
  await cleo.getByText('Ada wants to leave Haven').waitFor()
  // Cleo is on the party page and answers through another button than the one in the map's dialog.
  // With her yes added to Bo's, the token may go.
  await cleo.getByRole('button', { name: 'Let them go' }).click()
  await cleo.getByText('Ada left the party.').waitFor()
  await ada.getByText("You left Haven. You're now separate from the party.").waitFor()
  await seesHerself()
  // After a reload nothing is left of the page's memory, so the token's place has to come from
  // what was saved.
  await ada.reload()
  await seesHerself()
  // Looking at the inn again is enough to rejoin: no vote is held for coming back.
  await goBack()
  await ada.getByText('Ada is back with the party').waitFor()
  await onInn.waitFor()
  await seesHerself()

  // The line breaks while she takes a step.
  const column = async () => (await onInn.boundingBox())?.x
  // Taken before the line breaks and compared at the end, to prove that the step reached Bo's page
  // after all.
  const before = await column()
  await self.focus()
  await ada.keyboard.press('Enter')
  await ada.getByRole('heading', { name: 'Map inspector' }).waitFor()
  const place = await onInn.boundingBox()
  await ada.context().setOffline(true)
  // The map tells it without moving under her finger.
  await ada.getByText('Offline · No new server confirmation').waitFor()
  await expect.poll(() => onInn.boundingBox()).toEqual(place)
  // The step is tried without a connection. It must be reported as not made, while the token stays
  // in view.
  await ada.keyboard.press('ArrowRight')
  await seesHerself()
  await ada.getByText('Not moved.').waitFor()
  // What was never opened can't come now, and takes nothing else along.
  await ada.getByRole('button', { name: 'Layers', exact: true }).click()
  // The layers panel is loaded when it is first opened, so offline it fails. Its message has to
  // stay inside the panel, and the map behind it must still show her token.
  await ada.getByText('This part can’t be loaded now.').waitFor()
  await ada.getByRole('button', { name: 'Close', exact: true }).click()
  await seesHerself()
  await ada.context().setOffline(false)
  // The connection has to be back before this, as the button sends the step that failed.
  await ada.getByRole('button', { name: 'Try again' }).click()
  await expect.poll(column).not.toBe(before)
  await ada.reload()
  await seesHerself()
})
