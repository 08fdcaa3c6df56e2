import { must } from '#model/base/refusal.ts'
import { createListeners } from '#platform/listeners.ts'
import { getOnlineStatus } from '#platform/online-status.ts'
import { serverNow } from '#platform/server-clock.ts'
import { sameValue } from './room-state.ts'

/** What the device's own storage needs to know of a shared room; the rooms' client keeps it up to date. */
export interface RoomLink {
  joined: boolean
  /** The room's code, while joined. */
  code?: string
  /** This device's seat there. */
  seatId?: string
  /** Between sessions, players only look. The DM goes on preparing. */
  viewOnly?: boolean
  /** Whether this seat may act now. */
  mine: boolean
  live: boolean
  /** How many actions of this seat the room hasn't accepted yet. */
  pending?: number
  /** Whose turn it is, as it reads within a sentence. */
  who: string
  /** Something went wrong with the room, and isn't mended yet. */
  isTroubled?: boolean
}

const alone: RoomLink = { joined: false, mine: true, live: true, who: '' }
const listeners = createListeners()
let link = alone

export function roomLink(): RoomLink {
  return link
}

/** The time in which the campaign's dates are told: those of a room come from the server, whatever this device's clock says. */
export const campaignNow = (): number => (link.joined ? serverNow() : Date.now())

/** Whether the room may be out of reach, and with it all that only the room can do. */
export const isCutOff = (): boolean => link.isTroubled === true || !getOnlineStatus()

export const wayOnWithoutRoom = 'To go on without the room, open Multiplayer and press “Disconnect with recovery copy”.'

/** For a DM who needs another campaign than the room's. */
export const wayOutOfRoom = (): string =>
  isCutOff() ? wayOnWithoutRoom : 'To leave the room, end play in Multiplayer, then press “Leave room online” there.'

/** In a room, this device shows the room's campaign, which would soon overwrite what a file brings. */
export function assertOutsideRoom(): void {
  must(!link.joined, `This device is in a shared room, and shows its campaign. ${wayOutOfRoom()}`)
}

/** Without `notify`, those who follow the room hear of it only when the link itself is another one. */
export function setRoomLink(next: RoomLink = alone, notify = true): void {
  const isNews = !sameValue(link, next)
  if (isNews) link = next
  if (isNews || notify) listeners.notify()
}

export const subscribeRoomLink = listeners.subscribe
