/*
 * Tests the DM's controls of the player display against a campaign stored on the device: which
 * combatants the table is told of, which map it sees, and how that carries over when the fight or
 * the map changes. A test stores encounters, puts one of them on a map, follows the campaign and
 * opens the controls by the button. A later change is first stored and then brought into the
 * snapshot with showNewest, and only after that do the controls show it. The last test takes the
 * hook for the line alone.
 */
import { act, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { createEncounter } from '#ledger/encounters/create-encounter.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import { tabletopSessionSchema } from '#model/records/world/tabletop-session.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, combatOn, mapRecord, purse } from '#model/testing/campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { PlayerDisplayButton, type PlayerDisplayRequest } from './player-display-button.tsx'
import { PlayerDisplayController } from './player-display-controller.tsx'
import { useDisplayLine } from './use-display-line.ts'

beforeEach(emptyDevice)

/**
 * Replaces the whole campaign rather than changing it, so whatever the display remembers from one
 * fight to the next can't come from here.
 */
const fightOn = (encounterId: string, mapId = 'bridge') =>
  changeCampaign(() => {
    // Without tvEnabled, PlayerDisplayButton renders nothing and the controls couldn't be opened.
    const tabletop = tabletopSessionSchema.parse({ tvEnabled: true })
    const world = {
      ...emptyWorld(),
      maps: [mapRecord('bridge', { name: 'Bridge', encounterId: 'earlier' }), mapRecord('cellar', { name: 'Cellar' })],
      combat: combatOn(mapId, encounterId),
      tabletop,
    }
    return campaign({
      purses: [purse(), purse({ id: 'mira', name: 'Mira', control: 'npc', nonParty: true })],
      journal: { world },
    })
  })

const create = (...names: string[]) => {
  const combatants = names.map((name) => ({ ...newCustomEnemy(name), name }))
  // The joined name is what the encounter is chosen by later, such as 'ana and dragon'.
  return createEncounter('device', { ...newEncounter(), name: names.join(' and '), combatants })
}
/**
 * Waits until the combatant is listed, since the controls may still be loading the encounter; a
 * checked box means that the table is told the name.
 */
const isTold = async (name: string) => (await screen.findByRole<HTMLInputElement>('checkbox', { name })).checked

test.each([
  ['concluded', true],
  ['left', false],
])(
  'the table goes on from a fight that was %s to the next one on its map, and knows there whom it knew',
  async (_, isConcluded) => {
    await ensureDeviceCampaignReady()
    const [first, second] = [await create('ana', 'mira', 'orc'), await create('ana', 'mira', 'troll')]
    await encounterRequest('encounters/start', { id: first, revision: 0 })
    // Starting was asked for at revision 0, so concluding names revision 1. The other case skips
    // this and leaves the first fight unfinished.
    if (isConcluded) await encounterRequest('encounters/conclude', { id: first, revision: 1 })
    await fightOn(first)
    // followCampaign returns the way to stop, which runs when the test is over, so the next test
    // isn't followed by this one.
    onTestFinished(followCampaign())
    render(
      <>
        <PlayerDisplayButton mapId="bridge" encounterId={first} />
        <PlayerDisplayController />
      </>,
    )
    await userEvent.click(await screen.findByRole('button', { name: 'Player display' }))
    for (const name of ['ana', 'mira', 'orc']) await userEvent.click(await screen.findByRole('checkbox', { name }))

    // Another encounter on the same map: the display must go over to it without a press.
    await fightOn(second)
    await act(showNewest)
    expect(await isTold('troll')).toBe(false)
    expect(await isTold('ana')).toBe(true)
    // The innkeeper who helped them may lie in wait for them now.
    expect(await isTold('mira')).toBe(false)
    // The orc was only in the first fight; its box has to go, not merely lose its tick.
    await waitFor(() => expect(screen.queryByRole('checkbox', { name: 'orc' })).toBeNull())
  },
)

test('a fight on the next map is shown there with one press, and one that is only prepared tells of nobody', async () => {
  await ensureDeviceCampaignReady()
  const [first, second] = [await create('ana', 'orc'), await create('ana', 'troll')]
  // This one is stored but never put on a map, so it stays a prepared fight.
  await create('ana', 'dragon')
  await fightOn(first)
  onTestFinished(followCampaign())
  const opened = (shown: PlayerDisplayRequest) => (
    <>
      <PlayerDisplayButton {...shown} />
      <PlayerDisplayController />
    </>
  )
  const { rerender } = render(opened({ mapId: 'bridge', encounterId: first }))
  const button = await screen.findByRole('button', { name: 'Player display' })
  await userEvent.click(button)
  await userEvent.click(await screen.findByRole('checkbox', { name: 'ana' }))
  await userEvent.click(screen.getByRole('button', { name: 'Show display' }))

  // Both the fight and its map are new here. The display stays on the bridge until the DM presses
  // the button that offers the cellar.
  await fightOn(second, 'cellar')
  await act(showNewest)
  // The tracker knows only its fight.
  rerender(opened({ encounterId: second }))
  fireEvent.click(button)
  await userEvent.click(await screen.findByRole('button', { name: 'Show Cellar instead' }))
  expect(await isTold('troll')).toBe(false)
  expect(await isTold('ana')).toBe(true)

  // Looking back at where they fought before, the table keeps the fight that it is in.
  for (const map of ['Bridge', 'Cellar'])
    await userEvent.selectOptions(screen.getByRole('combobox', { name: 'Display map' }), map)
  expect(await isTold('ana')).toBe(true)

  await userEvent.selectOptions(screen.getByRole('combobox', { name: 'Display encounter' }), 'ana and dragon')
  expect(await isTold('dragon')).toBe(false)
  // Ana is known in the running fight, but that must not carry over to a prepared one: even her
  // presence there would tell what is coming.
  expect(await isTold('ana')).toBe(false)

  // The table comes back to its fight, and knows whom it knew.
  await userEvent.selectOptions(screen.getByRole('combobox', { name: 'Display encounter' }), 'ana and troll')
  expect(await isTold('troll')).toBe(false)
  expect(await isTold('ana')).toBe(true)
})

test('the table follows its fight to another map, and stays where the DM has turned it elsewhere', async () => {
  await ensureDeviceCampaignReady()
  const fight = await create('ana', 'orc')
  await fightOn(fight)
  onTestFinished(followCampaign())
  render(
    <>
      <PlayerDisplayButton mapId="bridge" encounterId={fight} />
      <PlayerDisplayController />
    </>,
  )
  await userEvent.click(await screen.findByRole('button', { name: 'Player display' }))
  const shown = screen.getByRole<HTMLSelectElement>('combobox', { name: 'Display map' })
  // The same encounter as before, with only its map changed, so the display goes along without a
  // press.
  await fightOn(fight, 'cellar')
  await act(showNewest)
  expect(shown.value).toBe('cellar')
  await userEvent.selectOptions(shown, 'No map')
  // The fight moves back to the bridge, but the DM has chosen to show no map since, and that
  // choice holds.
  await fightOn(fight)
  await act(showNewest)
  expect(shown.value).toBe('')
})

test('each map is seen as it was left, and a new one whole', async () => {
  await ensureDeviceCampaignReady()
  await fightOn('none')
  onTestFinished(followCampaign())
  render(
    <>
      <PlayerDisplayButton mapId="bridge" />
      <PlayerDisplayController />
    </>,
  )
  await userEvent.click(await screen.findByRole('button', { name: 'Player display' }))
  // Looks the sliders up anew on each call, zoom first and horizontal position second, so the
  // pairs below are in that order.
  const place = () =>
    [/^Map zoom/, /^Horizontal position/].map((name) => screen.getByRole<HTMLInputElement>('slider', { name }))
  for (const slider of place()) fireEvent.change(slider, { target: { value: '90' } })
  const seen: string[][] = []
  for (const map of ['Cellar', 'No map', 'Bridge']) {
    await userEvent.selectOptions(screen.getByRole('combobox', { name: 'Display map' }), map)
    seen.push(place().map(({ value }) => value))
  }
  // The cellar and the empty display begin at zoom 100 and position 0, and neither overwrites the
  // 90 and 90 that were set on the bridge.
  expect(seen).toEqual([
    ['100', '0'],
    ['100', '0'],
    ['90', '90'],
  ])
})

test('nothing is read for a display before its window is there: while Firefox makes one, that would fail', () => {
  const { result } = renderHook(useDisplayLine)
  const joined: string[] = []
  const kept = () => joined.filter((sessionId) => JSON.stringify(sessionStorage).includes(sessionId))
  let whileOpening: string[] = []
  act(() =>
    result.current.join((sessionId) => {
      joined.push(sessionId)
      // The id is noted first, since kept() looks only for noted ones; the other way round it
      // would find nothing even if the session were stored already.
      whileOpening = kept()
    }),
  )
  // Nothing is stored while the callback runs, and the session is there once join has returned.
  expect([whileOpening, kept()]).toEqual([[], joined])
  // Had the callback never run, both sides above would be two empty lists and the comparison would
  // pass.
  expect(joined).toHaveLength(1)
})
