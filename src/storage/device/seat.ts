import { must } from '#model/base/refusal.ts'
import { sameParts } from '#model/base/same-parts.ts'
import type { Actor } from '#model/records/actor.ts'
import { anybodysKey, keepValue, type KeptKey, ownersKey, parseValue, readValue } from '#platform/device-values.ts'
import { createListeners } from '#platform/listeners.ts'
import { getActiveCampaignId } from '../state/active-campaign.ts'
import { mainCampaign } from '../state/campaign-entries.ts'
import { isGuestSession } from '../state/guest-session.ts'
import {
  assertNotPreviewing,
  beginPreview,
  getPlayerPreview,
  stopPlayerPreview,
  subscribePlayerPreview,
} from '../state/preview.ts'
import { isSameList } from '#model/base/settled.ts'
import type { Rights } from '#model/records/actor.ts'

/** What this device may do in the open campaign. Without a player's seat, it is the DM's. */
export interface Seat {
  role: 'dm' | 'player'
  purseIds: readonly string[]
  /** The shops that a player's seat may use. */
  shopIds: readonly string[]
  openedAt: number
  /** A player's device that took the DM's role with the campaign's password. */
  elevated: boolean
  /** The DM gave the device to a player on purpose: it stays one's, with or without a character. */
  handedOver?: boolean
}

export const defaultSeat: Seat = Object.freeze({
  role: 'dm',
  purseIds: Object.freeze([]),
  shopIds: Object.freeze([]),
  openedAt: 0,
  elevated: false,
})

const listeners = createListeners()
let stored: Seat | undefined
let previewSeat: { of: unknown; seat: Seat } | undefined

export function seatKey(campaignId: string): KeptKey {
  return campaignId === mainCampaign.id ? anybodysKey('velto.seat.v1') : ownersKey`velto.seat.v1.${campaignId}`
}

function texts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((entry): entry is string => typeof entry === 'string' && entry !== '') : []
}

function normalizeSeat(value: unknown): Seat {
  const { role, purseIds, shopIds, openedAt, elevated, handedOver } = (value ?? {}) as Partial<
    Record<keyof Seat, unknown>
  >
  return {
    role: role === 'player' ? 'player' : 'dm',
    purseIds: texts(purseIds),
    shopIds: texts(shopIds),
    openedAt: typeof openedAt === 'number' && Number.isFinite(openedAt) ? openedAt : 0,
    elevated: elevated === true,
    ...(handedOver === true && { handedOver }),
  }
}

/** As the device keeps it at this moment, for any of its campaigns. */
export function readSeatOf(campaignId: string): Seat {
  return normalizeSeat(parseValue(readValue(seatKey(campaignId))))
}

/** Whether another window gave a campaign to a player with the device, or took it back. */
export function tellsOfHandOver({ key, oldValue, newValue }: StorageEvent): boolean {
  const [was, is] = [oldValue, newValue].map((text) => normalizeSeat(parseValue(text)).handedOver)
  return was !== is && key !== null && key.startsWith(seatKey(mainCampaign.id))
}

/** The seat that the campaign's store keeps, whatever is being previewed. Read once, until the campaign changes. */
export function readStoredSeat(): Seat {
  if (stored) return stored
  const key = seatKey(getActiveCampaignId())
  const value = parseValue(readValue(key))
  stored = value === undefined ? defaultSeat : normalizeSeat(value)
  if (stored.role === 'player' && stored.purseIds.length === 0 && !stored.handedOver) {
    // Nobody can play without a character: the device would be locked out of its own campaign.
    stored = defaultSeat
    keepValue(key, JSON.stringify(stored))
  }
  return stored
}

/** The seat that screens go by: the previewed player's while the DM previews. */
export function getSeat(): Seat {
  return getPreviewSeat() ?? readStoredSeat()
}

export function getPreviewSeat(): Seat | null {
  const preview = getPlayerPreview()
  if (!preview) return null
  if (previewSeat?.of !== preview)
    previewSeat = {
      of: preview,
      seat: { ...defaultSeat, role: 'player', purseIds: preview.purseIds, openedAt: preview.startedAt },
    }
  return previewSeat.seat
}

/** The shops that the previewed player finds open: in a room, the player's own seat would name them. */
export function setPreviewShops(shopIds: readonly string[]): void {
  if (!previewSeat || sameParts(previewSeat.seat.shopIds, shopIds)) return
  previewSeat = { ...previewSeat, seat: { ...previewSeat.seat, shopIds } }
}

export function setSeat(seat: Seat): void {
  assertNotPreviewing()
  stored = normalizeSeat(seat)
  if (!isGuestSession()) keepValue(seatKey(getActiveCampaignId()), JSON.stringify(stored))
  listeners.notify()
}

/** Goes over to the seat of the campaign that is open now. */
export function resetSeat(): void {
  stopPlayerPreview()
  stored = undefined
  listeners.notify()
}

/** Tells of every other seat, and of previews that begin and end. */
export function subscribeSeat(listener: () => void): () => void {
  const [leaveSeat, leavePreview] = [listeners.subscribe(listener), subscribePlayerPreview(listener)]
  return () => {
    leaveSeat()
    leavePreview()
  }
}

export function startPlayerPreview(player: { name: string; purseIds: readonly string[] }): void {
  must(readStoredSeat().role === 'dm', 'Only the DM can preview as a player.')
  beginPreview(player)
}

/** Whether a player brought their part of a campaign along, as a file: where the DM hands the device over, all of it is there. */
export function isPlayerCopy({ role, handedOver = false }: Seat = readStoredSeat()): boolean {
  return role === 'player' && !handedOver
}

/** Who acts on this device. */
export function localActor({ role, purseIds }: Seat = readStoredSeat()): Actor {
  return { id: 'local', name: role === 'dm' ? 'Dungeon master' : 'Player', role, purseIds }
}

/** The seat that a room's membership gives this device, when that changes anything. */
export function seatFromRoomSeat(seat: Seat, room: { role: string; purseIds: unknown }): Seat | null {
  const purseIds = texts(room.purseIds)
  if (room.role !== 'player' || purseIds.length === 0) return null
  return seat.role === 'player' && isSameList(seat.purseIds, purseIds)
    ? null
    : { ...seat, role: 'player', purseIds, elevated: false }
}

/** The seat as it is kept at this moment: message notices are raised in windows that may not have followed a change. */
export function readNoticeSeat(): Rights {
  const { role, purseIds } = readSeatOf(getActiveCampaignId())
  return { role, purseIds }
}
