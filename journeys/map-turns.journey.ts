/*
 * Plays a short fight on a map to check that turn order decides who may move. The DM opens a
 * campaign with two characters, starts the room and a fight in which Bo acts first, and only then
 * do the players join. Ada's drag is refused until the DM passes the turn to her, and the same
 * drag then succeeds. In between, a ping from her page must show up on both screens.
 */
import type { Page } from 'playwright-core'
import { expect, inject, test } from 'vitest'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { readLink, startRoom } from './host-campaign.ts'
import { openCampaign } from './open-campaign.ts'
import { startFight } from './start-fight.ts'
import { phone, travel } from './travel.ts'

/**
 * The token's own id differs from entityId, which ties it to the purse with the same id. Both
 * tokens share column 3, so the row is what keeps them apart.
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

const ford = mapRecordSchema.parse({
  id: 'ford',
  name: 'Ford',
  image:
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
  grid: { columns: 12, rows: 8 },
  tokens: [hero('ada', 'Ada', 2), hero('bo', 'Bo', 5)],
})

/** Sits down with a character and opens the map. */
async function join(link: string, character: string, device: object = {}): Promise<Page> {
  const { page } = await travel(link, device)
  await page.getByRole('button', { name: /^Coinreckoner\./ }).click()
  await page.getByRole('radio', { name: character }).check()
  await page.getByLabel('Your name').fill(`${character}’s player`)
  await page.getByRole('button', { name: 'Join room' }).click()
  // The seat is confirmed by this text, so the click on the maps doesn't interrupt joining.
  await page.getByText(`You're playing ${character}`).waitFor()
  await page.getByRole('link', { name: 'Maps' }).first().click()
  return page
}

/** Drags the own token two squares to the right. */
async function drag(page: Page, name: string) {
  const token = page.getByRole('application').getByRole('button', { name, exact: true })
  const { x = 0, y = 0, width = 0, height = 0 } = (await token.boundingBox()) ?? {}
  const [from, to] = [x + width / 2, y + height / 2]
  await page.mouse.move(from, to)
  await page.mouse.down()
  // Four steps give the page moves in between, as a hand would. A token at x 200 with a width of
  // 40 is taken at 220 and passes 240, 260 and 280 on its way to 300.
  await page.mouse.move(from + 80, to, { steps: 4 })
  await page.mouse.up()
}

test('two players see a ping and whose turn it is, and only who acts can move', async () => {
  const account = await createDmAccount(inject('site'), 'ford@example.org')
  const { page: dm } = await travel('/settings', { asDm: true, account })
  const purses = [purse({ id: 'ada', name: 'Ada' }), purse({ id: 'bo', name: 'Bo' })]
  await openCampaign(dm, campaign({ purses, journal: { world: { ...readWorld(undefined), maps: [ford] } } }))
  await dm.goto('/share')
  await startRoom(dm)
  const link = await readLink(dm)
  // The order of this list puts Bo before Ada, and the first expectations below rely on it.
  const combatants = ['bo', 'ada'].map((id) => ({ ...newCustomEnemy(id), side: 'ally' as const }))
  await startFight(dm, { account, map: ford, name: 'At the ford', combatants })
  const ada = await join(link, 'Ada')
  const bo = await join(link, 'Bo', { viewport: phone, hasTouch: true })

  await ada.getByText('Bo is acting').waitFor()
  await bo.getByText('Your turn: Bo').waitFor()
  const place = () => ada.getByRole('application').getByRole('button', { name: 'Ada', exact: true }).boundingBox()
  const before = await place()
  await drag(ada, 'Ada')
  await ada.getByText('Not your turn. Bo is acting. You can move Ada on their turn.').waitFor()
  // Read after the refusal is on the screen, so the drag has been dealt with and the token must be
  // exactly where it was.
  expect(await place()).toEqual(before)

  await ada.keyboard.press('p')
  const pingOn = (player: Page) => player.getByRole('img', { name: 'blue diamond map ping' }).first().isVisible()
  // A busy machine may look away for the few seconds of one.
  const ping = async () => {
    // Each attempt clicks again and so sends a new ping, then looks at both pages at once. Waiting
    // longer for a single one could miss it, since it fades.
    await ada.getByRole('application').click({ position: { x: 300, y: 300 } })
    return Promise.all([ada, bo].map(pingOn))
  }
  await expect.poll(ping, { interval: 700 }).toEqual([true, true])

  await dm.goto('/maps?map=ford')
  await dm.getByText('Round 1 · Bo’s turn').waitFor()
  await dm.getByRole('button', { name: 'Initiative' }).click()
  await dm.getByRole('button', { name: 'Next turn' }).click()
  // Both pages must know of the new turn before the drag, or it could still be judged by the old
  // one.
  await ada.getByText('Your turn: Ada').waitFor()
  await bo.getByText('Ada is acting').waitFor()
  // Leaves the pinging that 'p' began, so that the pointer takes hold of the token again.
  await ada.keyboard.press('Escape')
  await drag(ada, 'Ada')
  await expect.poll(async () => (await place())?.x).not.toBe(before?.x)
}, 240_000)
