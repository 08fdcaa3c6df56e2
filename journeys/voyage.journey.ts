/*
 * Plays one downtime voyage from both sides, the DM in a wide window and the player on a phone,
 * joined through the link read from the DM's room. The player fills in the proposal, bends the
 * route on the map and takes it back into the request, twice over, so form and map have to carry
 * each other's state. The DM approves the request first and the downtime second, and the player's
 * page must then show the arrival without a step of its own.
 */
import { expect, test } from 'vitest'
import { coast } from '#model/testing/sea-chart.ts'
import { createDmAccount } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, onPhone, tapOn, travel, wide } from './travel.ts'

test('a player draws a ship’s way on a phone, the DM lets it depart, and it comes to port', async () => {
  const account = await createDmAccount(stage().site, `voyage-${Date.now()}@example.org`)
  const { page: dm } = await travel('/share', { asDm: true, account, viewport: wide, campaign: coast() })
  await startRoom(dm)

  const player = await joinRoom(await readLink(dm), 'Ana', onPhone)
  await goTo(player, '/features/properties')
  await player.getByRole('tab', { name: 'Downtime voyages' }).click()
  await player.getByRole('combobox', { name: 'Voyage destination' }).click()
  await player.getByRole('option', { name: /^Mill/ }).click()
  await player.getByLabel('Ana works as sailing crew').check()
  await player.getByLabel('Maximum travel budget (cp)', { exact: true }).fill('900')
  await expectUsable(player)

  await player.getByRole('link', { name: 'Draw this route on the map' }).click()
  const start = await player.getByRole('img', { name: 'Start: Docks' }).boundingBox()
  const end = await player.getByRole('img', { name: 'Destination: Mill' }).boundingBox()
  if (!start || !end) throw new Error('The ports are not on the map.')
  // Halfway between the outer edges of both ports, and lower by a quarter of their distance. With
  // the start at x 100, y 200 and a destination 20 wide at x 260, the tap lands at 190, 240, off
  // the straight way between them.
  const [middle, below] = [(start.x + end.x + end.width) / 2, start.y + (end.x - start.x) / 4]
  await tapOn(player.getByRole('application'), middle, below)
  await player.getByRole('button', { name: /^Waypoint 2: / }).waitFor()
  await expectUsable(player)
  await player.getByRole('button', { name: 'Use in voyage request' }).click()
  await player.getByText(/^Mapped duration: \d{4} minutes$/).waitFor()
  await expect.poll(() => player.getByLabel('Ana works as sailing crew').isChecked()).toBe(true)
  // The way is there to be drawn further.
  const tiles = await player.getByLabel('Intermediate route tiles').inputValue()
  await player.getByRole('link', { name: 'Draw this route on the map' }).click()
  // The name holds the tiles that the form had before the map was opened again, so a route that
  // came back changed, or empty, is never found here.
  await player.getByRole('button', { name: `Waypoint 2: ${tiles}. Tap to remove; drag to move.` }).waitFor()
  await player.getByRole('button', { name: 'Use in voyage request' }).click()
  await player.getByRole('form', { name: 'Propose downtime voyage' }).getByRole('button', { name: 'Save' }).click()
  await player.getByText(/Awaiting DM review\./).waitFor()

  await goTo(dm, '/features/review')
  await dm.getByRole('button', { name: 'Approve voyage' }).click()
  await dm.getByText('Approved').first().waitFor()
  await goTo(dm, '/features/downtime')
  await dm.getByLabel('In-game days').fill('4')
  await dm.getByRole('button', { name: 'Preview downtime' }).click()
  await dm.getByRole('button', { name: 'Approve downtime now' }).click()
  await player
    .getByText(/Arrived through approved downtime\./)
    .first()
    .waitFor()
  await expectUsable(player)
})
