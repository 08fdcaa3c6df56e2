import type { LibraryMember } from '#contract/accounts/account-operations.ts'
import { sharedCampaignLabel } from '#contract/rooms/shared-campaign-label.ts'
import { cutText } from '#model/base/text.ts'
import type { RoomState } from '#storage/state/room-state.ts'

/*
 * A shared campaign has up to three names: on the DM's device, in its room, and in a player's library.
 */

const genericName =
  /^(?:party overview|campaign|new campaign|dungeon master|shared campaign(?: · [a-z\d]+)?)?(?: \((?:restored|this device)(?: \d+)?\))?$/

const folded = (name: string) => name.replace(/\s+/g, ' ').trim()

/** Whether a name says nothing about the campaign. */
export function isGenericCampaignName(name: string): boolean {
  return genericName.test(folded(name).toLowerCase())
}

/** A name as it can be shown to others; undefined when there is nothing in it. */
export function cleanCampaignName(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const name = cutText(folded(value.replace(/\p{Cc}/gu, ' ')), 60).trim()
  return isGenericCampaignName(name) ? undefined : name
}

interface KnownNames extends Pick<RoomState, 'joined' | 'code' | 'role'> {
  deviceName: string
  roomName?: string
  libraryName?: string
}

/** What the open campaign is called: players never see what their device calls its own. */
export function campaignTitle({ deviceName, joined, code, role, roomName, libraryName }: KnownNames): string {
  const ownName = deviceName.trim() || 'Campaign'
  if (!joined || !code) return ownName
  if (role === 'player')
    return cleanCampaignName(roomName) ?? cleanCampaignName(libraryName) ?? sharedCampaignLabel(code)
  return isGenericCampaignName(ownName) ? (cleanCampaignName(roomName) ?? sharedCampaignLabel(code)) : ownName
}

export type LibraryNames = Pick<LibraryMember, 'name' | 'code'> & Partial<Pick<LibraryMember, 'campaignName'>>

export function campaignWindowTitle(campaign: string, character?: string): string {
  return character ? `${character} · ${campaign}` : `${campaign} · Coinreckoner`
}

/** The same in an account's library, where nobody has opened it yet. */
export function libraryCampaignName({ name, campaignName, code }: LibraryNames): string {
  return cleanCampaignName(name) ?? cleanCampaignName(campaignName) ?? sharedCampaignLabel(code)
}
