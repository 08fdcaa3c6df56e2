import { randomId } from '#contract/cryptography.ts'
import type { SheetDetail } from '#contract/accounts/sheets.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must, refuse } from '#model/base/refusal.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { sheetWithoutPossessions } from '#model/rules/characters/character-sheet-view.ts'
import { notifyCharacterSheetChange } from '#rooms/account-service/character-sheet-change.ts'
import { getSeat } from '#storage/device/seat.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { runEdit } from '../run.ts'
import { getSnapshot } from '../snapshot.ts'
import { linkSheet, linksWith } from './sheet-links.ts'
import { SheetRouter } from './sheet-router.ts'
import { ownsPurse } from '#model/records/actor.ts'

/* Where an account's character plays: in a shared campaign, in the one on this device, or in none. */

/** The open campaign of this device, as a place for an account's characters. */
export interface DeviceSheetCampaign {
  campaignId: string
  name: string
  /** The account whose characters these are. */
  ownerId: string
  /** With the account's character that each of them plays. */
  purses: readonly { id: string; name: string; profileId?: string | undefined }[]
}

interface DeviceLink {
  device: DeviceSheetCampaign
  sheetId: string
  purseId: string
  /** Asked before a sheet that the campaign's character has already is replaced. */
  mayReplace: (purse: Purse) => Promise<boolean>
}

/** Lets a character of the account play as one of this device's campaign; false when the user rather keeps that one. */
export async function linkToDevice({ device, sheetId, purseId, mayReplace }: DeviceLink): Promise<boolean> {
  const { campaignId, ownerId, purses } = device
  const assertOpen = () =>
    must(
      !roomLink().joined && getActiveCampaignId() === campaignId,
      'Reopen the current campaign before linking this sheet.',
    )
  assertOpen()
  const { userId, characters } = await SheetRouter('sheets', {})
  const listed = findById(characters, sheetId)
  must(listed && userId === ownerId, 'Sign in to the sheet’s account before linking it.')
  must(
    !listed.campaign_code,
    'Choose Standalone character and save before linking a sheet assigned to an online campaign.',
  )
  const seat = getSeat()
  const allowed = purses.map(({ id }) => id).filter((id) => ownsPurse(seat, id))
  const link = { accountId: ownerId, campaignId, sheetId, purseId, allowed }
  // Before anything is written: the character may play another sheet.
  linksWith(link)
  const purse = findById(getSnapshot().table?.purses ?? [], purseId) ?? refuse('Character no longer exists.')
  // Whoever plays it already has gone on since: the account's sheet is that of the first day.
  if (purse.profileId !== sheetId) {
    if (hasOwnSheet(purse) && !(await mayReplace(purse))) return false
    const { body } = await SheetRouter('sheets/detail', { id: sheetId })
    assertOpen()
    linksWith(link)
    await runEdit(({ importCharacterProfile }) => importCharacterProfile(purseId, sheetId, body))
  }
  linkSheet(link)
  notifyCharacterSheetChange()
  return true
}

/** Whether somebody has filled in the character's sheet in the campaign itself. */
function hasOwnSheet({ name, portrait = '', sheet }: Purse): boolean {
  if (!sheet) return false
  const blank = { ...sheetWithoutPossessions(blankCharacterSheet()), name: sheet.name }
  return portrait !== '' || name !== sheet.name || !sameParts(sheet, blank)
}

interface Assignment {
  detail: SheetDetail
  /** A shared campaign's character; both empty for none. */
  code: string
  purseId: string
  requestKey: string
  device: DeviceSheetCampaign | undefined
}

/** Brings a character into a shared campaign, or out of all; `pending` while the DM has yet to agree. */
export async function assignSheet({ detail, device, ...wish }: Assignment): Promise<{ pending?: true }> {
  const { id, revision, assignmentRevision = revision } = detail
  const answer = await SheetRouter('sheets/assign', { ...wish, id, revision: assignmentRevision })
  if (answer.pending) return answer
  if (device && getActiveCampaignId() === device.campaignId) {
    const isLinked = getSnapshot().table?.purses.some(({ profileId }) => profileId === id)
    if (isLinked) await runEdit(({ detachAccountProfile }) => detachAccountProfile(id))
    linkSheet({ accountId: device.ownerId, campaignId: device.campaignId, sheetId: id, purseId: '', allowed: [] })
  }
  notifyCharacterSheetChange()
  return answer
}

/**
 * Makes a new character of the open campaign out of one of the account, with what it owns. False: it is there, but plays
 * apart from the account's, which a room that is played in turns can't tie to it before the turn has ended.
 */
export async function addToCampaign({ id, revision }: SheetDetail, sheet: CharacterSheet): Promise<boolean> {
  const { joined, live, code = '' } = roomLink()
  if (!joined) {
    await runEdit(({ addCampaignCharacter, importCharacterProfile }) => (context) => {
      importCharacterProfile(addCampaignCharacter(sheet)(context), id, sheet)(context)
    })
    notifyCharacterSheetChange()
    return true
  }
  const purseId = await runEdit(({ addCampaignCharacter }) => addCampaignCharacter(sheet))
  if (!live) return false
  try {
    await SheetRouter('sheets/assign', { requestKey: randomId(), id, revision, code, purseId })
    notifyCharacterSheetChange()
    return true
  } catch {
    return false
  }
}
