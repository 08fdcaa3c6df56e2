// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { keepVerifiedAccount } from '#storage/device/whose.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { sendCommand } from '../run.ts'
import { followCampaign, getSnapshot } from '../snapshot.ts'
import { linkToDevice } from './assign-sheet.ts'
import { linkSheet, readSheetLinks, sheetLinksKey } from './sheet-links.ts'

/**
 * The service's version of the sheet. The campaign's own copy can move on from it, as the level
 * does further down.
 */
const mira = { ...blankCharacterSheet(), name: 'Mira' }
const account = { accountId: 'kim', campaignId: 'a', allowed: ['ana', 'ben'] }

// The seat and the account are set anew for each test, because linking checks both: the seat must
// own the character, and the account must be the one that the service names.
beforeEach(async () => {
  await emptyDevice()
  localStorage.clear()
  setSeat(defaultSeat)
  keepVerifiedAccount('kim')
  // The list has both characters, neither of them in an online campaign, which linking would
  // refuse. Any other address answers with Mira's sheet, so `cleo` brings in that same body.
  vi.stubGlobal('fetch', async (address: string) =>
    Response.json(
      address.endsWith('/sheets')
        ? { userId: 'kim', campaigns: [], characters: ['mira', 'cleo'].map((id) => ({ id, campaign_code: '' })) }
        : { body: mira },
    ),
  )
})
afterEach(() => {
  keepVerifiedAccount(null)
  // The next file may run in the same page.
  localStorage.clear()
  vi.unstubAllGlobals()
})

/**
 * Reads the stored campaign and not the snapshot, so a change counts only once it has been
 * written.
 */
const stored = async (purseId: string) => (await readCampaign()).purses.find(({ id }) => id === purseId)

test('a sheet stands for one character, and a character for one sheet', () => {
  const link = (sheetId: string, purseId: string) => linkSheet({ ...account, sheetId, purseId })
  link('mira', 'ana')
  // Linking again moves the sheet: `ana` is free afterwards, and only the link to `ben` is left.
  expect(link('mira', 'ben')).toEqual([{ sheetId: 'mira', purseId: 'ben' }])
  expect(() => link('cleo', 'ben')).toThrow('That campaign character already has a linked sheet. Unlink it first.')
  expect(() => link('cleo', 'somebody')).toThrow('Choose a character controlled by your current campaign seat.')
  // An empty `purseId` takes the link away, which is what lets `cleo` have `ben` on the next line.
  link('mira', '')
  expect(link('cleo', 'ben')).toEqual([{ sheetId: 'cleo', purseId: 'ben' }])

  // Stored links are checked when they are read. `half` names no character and is dropped, and of
  // the two that claim `ana` the first one stays.
  const [first, twin, half] = [{ sheetId: 'x', purseId: 'ana' }, { sheetId: 'y', purseId: 'ana' }, { sheetId: 'z' }]
  localStorage.setItem(sheetLinksKey('kim', 'a'), JSON.stringify([half, first, twin]))
  expect(readSheetLinks('kim', 'a')).toEqual([first])
  // This isn't JSON. Reading it gives no links and doesn't throw.
  localStorage.setItem(sheetLinksKey('kim', 'a'), 'nothing')
  expect(readSheetLinks('kim', 'a')).toEqual([])
})

test('no two accounts and campaigns share their links', () => {
  // Joined with a plain dot, both pairs would read `a.b.c` and share one entry.
  expect(sheetLinksKey('a.b', 'c')).not.toBe(sheetLinksKey('a', 'b.c'))
  expect(() => sheetLinksKey('a'.repeat(257), 'c')).toThrow('Open your account and campaign first.')
})

test('a character’s own sheet is replaced only when the user says so, and a linked one never', async () => {
  const own = { ...blankCharacterSheet(), name: 'Ana', notes: 'Owes Ben' }
  await changeCampaign(() => campaign({ purses: [purse({ sheet: own }), purse({ id: 'ben' }), purse({ id: 'dora' })] }))
  const close = followCampaign()
  await expect.poll(() => getSnapshot().ready).toBe(true)
  const campaignId = getActiveCampaignId()
  const purses = ['ana', 'ben', 'dora'].map((id) => ({ id, name: id }))
  // Starts linking at once and gives back the promise together with the spy, so a test can see
  // both the outcome and whether the user was asked.
  const link = (sheetId: string, purseId: string, answer = false) => {
    const mayReplace = vi.fn(async () => answer)
    const device = { campaignId, name: 'Saltmarsh', ownerId: 'kim', purses }
    return [linkToDevice({ device, sheetId, purseId, mayReplace }), mayReplace] as const
  }
  const ana = () => stored('ana')

  const [declined, asked] = link('mira', 'ana')
  expect(await declined).toBe(false)
  expect(asked).toHaveBeenCalledTimes(1)
  // A refusal by the user leaves the name, the notes and the rest of the sheet as they were.
  expect(await ana()).toMatchObject({ name: 'Ana', sheet: own })

  expect(await link('mira', 'ana', true)[0]).toBe(true)
  // The import replaces the name and the sheet, but the coins remain the campaign's.
  expect(await ana()).toMatchObject({ name: 'Mira', profileId: 'mira', coins: purse().coins })
  // Ana gains levels in the campaign while the service still has the old sheet. Linking the same
  // sheet again must skip the import, or level 5 would be lost.
  await sendCommand({ kind: 'character', purseId: 'ana', before: mira, sheet: { ...mira, level: 5 } })
  expect(await link('mira', 'ana', true)[0]).toBe(true)
  expect(await ana()).toMatchObject({ sheet: { level: 5 } })

  // The answer would be yes, but the question is never put: the existing link is checked first,
  // and a linked character has to be unlinked before it takes another sheet.
  const [refused, notAsked] = link('cleo', 'ana', true)
  await expect(refused).rejects.toThrow('already has a linked sheet')
  expect(notAsked).not.toHaveBeenCalled()
  expect(await ana()).toMatchObject({ profileId: 'mira' })

  // Ben has no sheet of his own, so there is nothing to lose and nobody is asked.
  const [blank, unasked] = link('cleo', 'ben')
  expect(await blank).toBe(true)
  expect(unasked).not.toHaveBeenCalled()

  expect(await link('cleo', 'dora')[0]).toBe(true)
  // A sheet plays one character at a time: when `cleo` goes to Dora, Ben loses his `profileId`.
  expect(await stored('ben')).not.toHaveProperty('profileId')
  close()
})

test('a linked character without a sheet gets the account’s, and one that has a sheet keeps it', async () => {
  const own = { ...blankCharacterSheet(), name: 'Ben' }
  await changeCampaign(() => campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben', sheet: own })] }))
  const links = { ...account, campaignId: getActiveCampaignId() }
  // This writes the link alone. The campaign still has no sheet for Ana until it is followed.
  linkSheet({ ...links, sheetId: 'mira', purseId: 'ana' })
  linkSheet({ ...links, sheetId: 'cleo', purseId: 'ben' })
  const close = followCampaign()
  // Following brings in the sheet in its own time, hence the poll. The link had to be there before
  // that.
  await expect.poll(() => stored('ana')).toMatchObject({ profileId: 'mira', sheet: mira })
  // Ben is linked too, but his own sheet comes first. Nobody could be asked here, so nothing is
  // replaced.
  expect(await stored('ben')).toMatchObject({ name: 'Ben', sheet: own })
  close()
})
