/*
 * Puts requests to `SheetRouter` against a campaign stored on the device, and checks which are
 * answered and which are refused. Before each test the device is emptied, the campaign is written
 * and then followed, because the router looks characters up in the snapshot. A test may then set a
 * seat or begin a preview, and waits for the campaign to show before it asks. Seat and preview are
 * put back afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, position, purse } from '#model/testing/campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { beginPreview, stopPlayerPreview } from '#storage/state/preview.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { followCampaign, getSnapshot } from '../snapshot.ts'
import { SheetRouter } from './sheet-router.ts'

const sheet = blankCharacterSheet()
const npc = { control: 'npc', sheet } as const
/**
 * The spy's position is hidden and the elf's isn't: this parts the sheet that a player may read
 * from the one that is refused.
 */
const characterPositions = [position({ purseId: 'elf' }), position({ purseId: 'spy', visible: false })]
const table = campaign({
  purses: [purse(), purse({ id: 'elf', name: 'Elf', ...npc }), purse({ id: 'spy', name: 'Spy', ...npc })],
  journal: { world: { ...emptyWorld(), characterPositions, companionFundsVisible: true } },
})

let close: () => void
beforeEach(async () => {
  await emptyDevice()
  await changeCampaign(() => table)
  close = followCampaign()
})
afterEach(() => {
  close()
  stopPlayerPreview()
  setSeat(defaultSeat)
})

/** Another test’s campaign may still be shown. */
const shown = () => expect.poll(() => getSnapshot().table?.purses.map(({ id }) => id)).toContain('elf')
const roll = { requestKey: 'a-press-of-the-button', revision: 0, kind: 'initiative' } as const

test('a player reads a companion’s sheet, and neither rolls for it nor changes it', async () => {
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  await shown()
  const id = 'party:elf'
  // Empty because the seat doesn't own the elf: the router answers so without looking up rolls.
  expect(await SheetRouter('sheets/log', { id })).toEqual({ rolls: [], more: false })
  await expect(SheetRouter('sheets/roll', { id, ...roll })).rejects.toThrow('Only the DM can roll for this NPC.')
  await expect(SheetRouter('sheets/save', { id, sheet, before: sheet })).rejects.toThrow('Only the DM can edit')
  const hidden = 'This character is not controlled by your campaign seat.'
  await expect(SheetRouter('sheets/log', { id: 'party:spy' })).rejects.toThrow(hidden)
})

test('while the DM looks as a player, a character’s log can be read and nothing is written', async () => {
  const id = 'party:ana'
  await shown()
  // Has to come before the preview, during which the same request is refused.
  const rolled = await SheetRouter('sheets/roll', { id, ...roll })
  beginPreview({ name: 'Kim', purseIds: ['ana'] })
  await shown()
  expect(await SheetRouter('sheets/log', { id })).toEqual({ rolls: [rolled], more: false })
  await expect(SheetRouter('sheets/roll', { id, ...roll })).rejects.toThrow('Previewing as Kim — read-only.')
  await expect(SheetRouter('sheets/save', { id, sheet, before: sheet })).rejects.toThrow('read-only')
  // Refused although it is a readable operation: the exemption from the preview check also needs
  // an id that begins with `party:`.
  await expect(SheetRouter('sheets/detail', { id: 'of-an-account' })).rejects.toThrow('read-only')
})

test('a character of the open campaign isn’t assigned to another one', async () => {
  await shown()
  // The router has no answer to this operation for a `party:` id, so it refuses before it looks up
  // the character.
  const assignment = { id: 'party:ana', code: 'ABCD', purseId: 'ben', revision: 0, requestKey: 'a-press-of-the-button' }
  await expect(SheetRouter('sheets/assign', assignment)).rejects.toThrow('already belongs to the current campaign')
})
