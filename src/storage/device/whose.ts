import { refuse } from '#model/base/refusal.ts'
import { anybodysKey, keepValue, type KeptKey, ownersKey, readValue, valueKeys } from '#platform/device-values.ts'
import { createListeners } from '#platform/listeners.ts'
import { getActiveCampaign, getActiveCampaignId } from '../state/active-campaign.ts'
import { mainCampaign, storedCampaigns } from '../state/campaign-entries.ts'
import { isGuestSession } from '../state/guest-session.ts'
import { isPreviewing } from '../state/preview.ts'
import { roomLink } from '../state/room-link.ts'
import { forgetDrafts, windowPlaces } from './kept-drafts.ts'
import { readSeatOf, readStoredSeat, type Seat, setSeat, subscribeSeat } from './seat.ts'

/*
 * Whose something on this device is: a campaign with its backups, a seat, what somebody was writing. One device serves
 * DMs with their accounts, players with one, guests, and whoever a DM lends it to. Sessions end by themselves, accounts
 * are deleted, and a server may lose them: what somebody left stays theirs all the same. Every door asks here.
 */

/*
 * Who is here
 */

const accountKey = anybodysKey('coinreckon.verified-account')
/** The account that was signed in last. It goes on here while the account service can't be reached. */
const lastAccountKey = anybodysKey('coinreckon.offline-owner')
/** The same while its session is over because of its age. */
const agedAccountKey = anybodysKey('coinreckon.offline-owner.aged.v1')
const accounts = createListeners()
/** Whether the account's own password was given on this page, since a player had the device last. */
let hasProof = false
/** Whether a player had the device just then. Who gets it later has nothing to say. */
let isTurnOpen = false

/** Tells of everybody who comes and goes. */
export function subscribeVerifiedAccount(listener: () => void): () => void {
  const [leaveAccounts, leaveSeat] = [accounts.subscribe(listener), subscribeSeat(listener)]
  return () => {
    leaveAccounts()
    leaveSeat()
  }
}

/** The account that this window has made sure of, and that whoever sits here may act as: never a lender's. */
export function verifiedAccountId(): string | null {
  return isLent() ? null : signedInAccountId()
}

/** The same, whoever sits here: for the way back to the DM. */
export function signedInAccountId(): string | null {
  return readValue(accountKey, 'sessionStorage')
}

/** For the gate before the campaign, and for whoever signs out. */
export function keepVerifiedAccount(id: string | null): void {
  keepValue(accountKey, id, 'sessionStorage')
  if (verifiedAccountId() === null) accounts.notify()
  else noteGuest(null)
}

const guestKey = anybodysKey('coinreckon.window.guest.v1')

/** Notes which guest sits down in this window: another one may have used it until now. */
export function noteGuest(guest: string | null): void {
  if (guest !== readValue(guestKey, 'sessionStorage')) keepValue(guestNameKey, null, 'sessionStorage')
  keepValue(guestKey, guest, 'sessionStorage')
  accounts.notify()
}

/** Who uses this window, or did last: what their seats left behind in it is shown to nobody else. */
export function windowUser(): string {
  return verifiedAccountId() ?? readValue(guestKey, 'sessionStorage') ?? ''
}

const guestNameKey = anybodysKey('coinreckon.window.guest.renamed.v1')

/** The guest who uses this window has corrected their name, and is the same to all that they left behind in it. */
export function noteGuestName(guest: string): void {
  keepValue(guestNameKey, guest, 'sessionStorage')
}

/** Whether a guest's seat was that of whoever uses this window, or did last. */
export function isWindowUser(guest: string): boolean {
  return guest === windowUser() || (verifiedAccountId() === null && guest === readValue(guestNameKey, 'sessionStorage'))
}

/** How long the gate may take to ask who has just signed in. */
const patience = 10_000

/** Waits for the gate: whoever has just signed in may be quicker than its own answer. */
export function untilVerified(): Promise<void> {
  return new Promise((done) => {
    const stop = accounts.subscribe(check)
    const timer = setTimeout(end, patience)
    function check() {
      if (verifiedAccountId() !== null) end()
    }
    function end() {
      clearTimeout(timer)
      stop()
      done()
    }
    check()
  })
}

/** What the account service said of who is signed in: null for nobody, undefined where it couldn't be asked. */
export type AccountCheck = string | null | undefined

/**
 * A session that ended because of its age shuts the campaign as soon as there is a connection, be it for a moment on a
 * journey. Without one, nobody could sign in: the campaign opens again.
 */
export function noteAccountCheck(check: AccountCheck, hasAged: boolean): void {
  const last = readValue(lastAccountKey) ?? readValue(agedAccountKey)
  const id = check === undefined ? last : check
  keepValue(agedAccountKey, check === null && hasAged ? last : null)
  keepValue(lastAccountKey, id)
  keepVerifiedAccount(id)
}

/** Whether another window found that nobody is signed in any more: a session also ends by itself, which no window tells. */
export function tellsOfSessionEnd({ key, newValue }: StorageEvent): boolean {
  return key === lastAccountKey && newValue === null
}

/** Whether the open campaign's owner, or another one, would go on without being checked. */
export function isOpenToLastAccount(owner = ownerOf(getActiveCampaignId())): boolean {
  return owner !== null && owner === readValue(lastAccountKey)
}

/**
 * Who lent this device to a player, with the campaign that is played on it: no other one opens meanwhile. The account
 * stays signed in, since its DM comes back with the campaign's password.
 */
export function findLenders(): Map<string, string> {
  const campaigns = storedCampaigns() ?? []
  const lenders = new Map<string, string>()
  for (const { id } of campaigns.length > 0 ? campaigns : [mainCampaign]) {
    const owner = readValue(ownerKey(id))
    if (owner !== null && !lenders.has(owner) && isHandedOver(id)) lenders.set(owner, id)
  }
  return lenders
}

/** Whether a player has the device. Somebody who signed in here with another account than its DM's isn't concerned. */
export function isLent(): boolean {
  const account = signedInAccountId()
  return account !== null && findLenders().has(account)
}

export function lendDevice(seat: Seat): void {
  const own = readStoredSeat()
  setSeat({ ...seat, role: 'player', handedOver: true })
  if (isHandedOver(getActiveCampaignId())) return noteProof(false)
  // It would open as the DM's when its player loads the page anew.
  setSeat(own)
  refuse('This browser has no space left, so it can’t be lent. Free some storage, then try again.')
}

/** The DM is back. Who played on the device is remembered for the next time. */
export function takeDeviceBack(): void {
  isTurnOpen = false
  setSeat({ ...readStoredSeat(), role: 'dm', elevated: true, handedOver: false })
}

/** Somebody has signed in with the account's password; or whoever has the device from now on hasn't. */
export function noteProof(isGiven: boolean): void {
  hasProof = isGiven
  isTurnOpen = isGiven && findLenders().size > 0
  accounts.notify()
}

/** Whoever has just signed in on a lent device has to say who goes on: it may have been for the player. */
export function isWhoseTurnAsked(): boolean {
  return isTurnOpen && isLent()
}

/** Whether the open campaign's DM has just signed in, and may set a password for it without the old one. */
export function hasProvedOwnership(): boolean {
  return hasProof && ownsOpenCampaign()
}

/*
 * Campaigns
 */

/** Where the device keeps whose a campaign is; the record outlives the campaign, since its backups do too. */
export function ownerKey(campaignId: string): KeptKey {
  return ownersKey`velto.owner.${campaignId}`
}

let lostAccounts: readonly string[] = []

/**
 * Accounts that the server doesn't have any more: deleted, or gone with its data. Their records stay, since a server may
 * get its data back.
 */
export function noteLostAccounts(ids: readonly string[]): void {
  lostAccounts = ids
}

/** The account that a campaign of this device belongs to; null where nobody is left who could open it. */
export function ownerOf(campaignId: string): string | null {
  const owner = readValue(ownerKey(campaignId))
  return owner !== null && lostAccounts.includes(owner) ? null : owner
}

/** The accounts that ever had a campaign here. */
export function deviceOwners(): string[] {
  return [...new Set(valueKeys(ownerKey('')).flatMap((key) => readValue(key) || []))]
}

/** Whether its DM gave a campaign to a player with the device, and hasn't taken it back. */
function isHandedOver(campaignId: string): boolean {
  const { role, handedOver = false } = readSeatOf(campaignId)
  return role === 'player' && handedOver
}

/**
 * Whose a campaign is, and the backups of it: the account's `own`; somebody `else`’s; or `nobody`’s, from before there were
 * accounts, never used, or left by an account that is gone. Whoever comes may claim that, except from a player who has it:
 * what is `locked` opens with its password.
 */
export function whoseCampaign(campaignId: string, account = verifiedAccountId()): 'own' | 'else' | 'nobody' | 'locked' {
  const owner = ownerOf(campaignId)
  if (owner !== null) return owner === account ? 'own' : 'else'
  return isHandedOver(campaignId) ? 'locked' : 'nobody'
}

/** People who share a device see and touch nothing of each other's campaigns. */
export function isShut(campaignId: string): boolean {
  return ['else', 'locked'].includes(whoseCampaign(campaignId))
}

/** Whether the open campaign belongs to the account that this window has made sure of. */
export function ownsOpenCampaign(): boolean {
  return whoseCampaign(getActiveCampaignId()) === 'own'
}

/*
 * Seats in rooms, and what somebody was writing
 */

/** A guest's seat is for whoever comes: nobody could tell them apart. An account's is for that account alone. */
export function isOwnSeat({ userId }: { userId?: string }): boolean {
  return userId === undefined || userId === verifiedAccountId()
}

/** Whoever has the open campaign here: its DM, a player in a room, or one whom the device was lent to; nobody in a preview. */
export function campaignDraftPlace(): string | undefined {
  const { db, isRemoved } = getActiveCampaign()
  if (isPreviewing() || isRemoved) return undefined
  const { role, purseIds, handedOver } = readStoredSeat()
  if (role === 'player' && !handedOver) {
    const { code, seatId } = roomLink()
    if (code && seatId) return `${code}/${seatId}`
  }
  if (isGuestSession()) return undefined
  return `${db}/${role === 'dm' ? 'dm' : purseIds.toSorted().join('+')}`
}

/** Where the device remembers how somebody looks at maps, and what they drew there: by account, campaign, room, role … */
export const mapViewKey = (viewer: readonly unknown[]) => ownersKey`coinreckon.map-view.v1:${JSON.stringify(viewer)}`

/**
 * Another campaign takes the place of the open one, and perhaps other players the places of those whom the device was lent
 * to: they would read what the last ones were writing, and find their notes on the maps.
 */
export function forgetLentPlayers(): void {
  const { id, db } = getActiveCampaign()
  forgetDrafts(`${db}/`, `${db}/dm/`)
  const players = mapViewKey(['', id, db, 'device', 'player']).slice(0, -1)
  for (const key of valueKeys(players)) keepValue(key, null)
}

/** For what its writer can't send any more, as the seat is gone. */
export function windowDraftPlace(user = windowUser()): string {
  return windowPlaces + encodeURIComponent(user)
}

/** Whether somebody else has the device by now than whoever writes in this place. */
export function isOthersDraft(place: string): boolean {
  return place !== windowDraftPlace() && place !== campaignDraftPlace()
}

/** Whoever is signed in, for what belongs to no campaign. */
export function accountDraftPlace(id = verifiedAccountId()): string | undefined {
  return id ? `account/${id}` : undefined
}
