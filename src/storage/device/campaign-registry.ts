import { must, refuse } from '#model/base/refusal.ts'
import { cutText } from '#model/base/text.ts'
import { randomId } from '#contract/cryptography.ts'
import { copyRecentCampaign, forgetRecentCampaign } from '#platform/campaign-recents.ts'
import { keepValue, parseValue, readValue, valueKeys } from '#platform/device-values.ts'
import { askToKeepStorage } from '#platform/kept-storage.ts'
import { createListeners } from '#platform/listeners.ts'
import { toast } from '#platform/toasts.ts'
import { onWindowFocus } from '#platform/window-focus.ts'
import { closeCampaignDb, deleteCampaignDb, isCampaignStored } from '../db/campaign-db.ts'
import { noteUnlisted, removeUnlisted } from '../db/unlisted-databases.ts'
import {
  type ActiveCampaign,
  deletionKey,
  followActiveCampaign,
  getActiveCampaign,
  removedElsewhere,
  setActiveCampaignId,
  leadToSeat,
  setDeviceCampaignId,
} from '../state/active-campaign.ts'
import {
  type CampaignEntry,
  campaignName,
  campaignsKey,
  mainCampaign,
  readCampaignEntry,
  storedCampaigns,
} from '../state/campaign-entries.ts'
import { isGuestSession } from '../state/guest-session.ts'
import { sameValue } from '../state/room-state.ts'
import { assertOutsideRoom, roomLink } from '../state/room-link.ts'
import { ownerKey, ownerOf, verifiedAccountId, whoseCampaign } from './whose.ts'
import { markSafe } from './backup-keys.ts'
import { forgetDrafts } from './kept-drafts.ts'
import { getSeat, isPlayerCopy, readSeatOf, resetSeat, seatKey, type Seat } from './seat.ts'

/** The campaigns of this device, and the one that this window shows. */
interface CampaignRegistry {
  readonly campaigns: readonly CampaignEntry[]
  readonly active: ActiveCampaign
}

const initial: CampaignRegistry = { campaigns: [mainCampaign], active: mainCampaign }
const listeners = createListeners()
let registry = initial
let loaded = false
let deleting = false
/** A deletion that failed when this window loaded; the next load tries again. */
let failedDeletion: string | undefined

export const subscribeCampaignRegistry = listeners.subscribe

export function getInitialCampaignRegistry(): CampaignRegistry {
  return initial
}

export function getCampaignRegistry(): CampaignRegistry {
  if (!loaded) load()
  return registry
}

/** What the open campaign is called, unless it has the name that every new one has. */
export function givenCampaignName(): string | undefined {
  // A guest's isn't in the list, and somebody who only joins a room gets none.
  if (isGuestSession()) return undefined
  const { name } = getActiveCampaign()
  return name === mainCampaign.name || name === campaignName('') ? undefined : name
}

export function campaignDeletionFailed(): boolean {
  return failedDeletion !== undefined
}

export function isDeletingCampaign(): boolean {
  return deleting
}

function load(): void {
  loaded = true
  globalThis.window?.addEventListener('storage', ({ key }) => {
    if (key === campaignsKey || key === null) follow()
  })
  // Pages that were asleep have missed what other windows told.
  onWindowFocus(follow)
  globalThis.window?.addEventListener('pointerdown', leadHere, { capture: true, passive: true })
  onWindowFocus(leadHere)
  const campaigns = storedCampaigns()
  registry = readRegistry(campaigns ?? [])
  // An unreadable list is neither trusted nor written over: a backup, or another version, may still make sense of it.
  if (!campaigns) return
  keepList(registry.campaigns)
  setDeviceCampaignId(registry.active.id)
  void dropUnusedCampaign()
  removeUnlisted().catch(() => {})
  const journal = readValue(deletionKey)
  const deletion = readDeletion(journal)
  if (journal === null || !deletion) return
  deleting = true
  deleteCampaignDb(deletion.target.db).then(
    () => finishDeletion(deletion),
    () => {
      deleting = false
      failedDeletion = journal
      show({ ...registry })
    },
  )
}

/** A new device has the name of a first campaign only. Where an account's was opened instead, nothing could be done with it. */
async function dropUnusedCampaign(): Promise<void> {
  const isUnused = () => registry.active.db !== mainCampaign.db && readValue(ownerKey(mainCampaign.id)) === null
  if (!isUnused() || (await isCampaignStored(mainCampaign.db)) || !isUnused()) return
  const campaigns = (storedCampaigns() ?? []).filter(({ db }) => db !== mainCampaign.db)
  if (campaigns.length > 0 && keepList(campaigns)) follow()
}

/** A link that is opened in a new tab leads into the campaign of the window that it stands in. */
function leadHere(): void {
  const { active } = registry
  leadToSeat((isGuestSession() && roomLink().seatId) || null)
  if (!active.isRemoved && !isGuestSession()) setDeviceCampaignId(active.id)
}

function readRegistry(campaigns: readonly CampaignEntry[]): CampaignRegistry {
  const active = getActiveCampaign()
  return { campaigns: campaigns.length > 0 ? campaigns : [active], active }
}

/** Takes up what other windows did to the campaigns, the one that is open here included. */
function follow(): void {
  const campaigns = storedCampaigns()
  if (!campaigns) return
  const { name: known } = registry.active
  followActiveCampaign()
  const next = readRegistry(campaigns)
  if (sameValue(next, registry)) return
  show(next)
  const { name } = next.active
  // A player's window shows a room instead.
  if (apartMark.test(name) && !apartMark.test(known) && !isGuestSession())
    toast.info(`Another window went back to the room. This one shows what you changed on this device: “${name}”.`, {
      duration: Infinity,
    })
}

function show(next: CampaignRegistry): void {
  registry = next
  listeners.notify()
}

function keepList(campaigns: readonly CampaignEntry[]): boolean {
  return keepValue(campaignsKey, JSON.stringify(campaigns))
}

/** Shows a list that was kept, and the campaign that is open from now on if it is another one. */
function adopt(campaigns: readonly CampaignEntry[], nextId?: string): void {
  if (nextId !== undefined) setActiveCampaignId(nextId)
  else followActiveCampaign()
  registry = readRegistry(campaigns)
}

const noRoom =
  'This browser has no space left for that, so nothing was changed. Remove what you no longer need here and try again.'

/** Goes over to the active campaign's own database and seat. */
function switchOver(): void {
  void closeCampaignDb()
  resetSeat()
  listeners.notify()
}

/** Makes sure that this window may change the list, and takes up what other windows did to it. */
function guard({ strict = false, leaving = true } = {}): void {
  getCampaignRegistry()
  const journal = readValue(deletionKey)
  const isFailed = !deleting && journal !== null && journal === failedDeletion
  must(!isFailed || !strict, 'An earlier campaign deletion failed. It will retry when Coinreckoner is reloaded.')
  must(
    isFailed || (!deleting && journal === null),
    'A campaign deletion is still finishing. Close other Coinreckoner tabs if it is waiting.',
  )
  must(storedCampaigns(), 'This device’s list of campaigns can’t be read. Nothing was changed; reload and try again.')
  follow()
  if (!leaving) return
  // Without a campaign there is no way out of its room either.
  if (!registry.active.isRemoved) assertOutsideRoom()
  must(
    getSeat().role === 'dm' || isBeforeForeignCampaign(),
    'A player link cannot create, change, or delete campaigns.',
  )
}

/** Whoever has the device of another DM's player may still have campaigns of their own. */
function isBeforeForeignCampaign(): boolean {
  return !isGuestSession() && verifiedAccountId() !== null && whoseCampaign(registry.active.id) !== 'own'
}

function newCampaign(name: string): CampaignEntry {
  const id = randomId()
  return { id, name: campaignName(name), db: `velto-${id}`, blank: true }
}

export function createCampaign(name: string): void {
  openNewCampaign(newCampaign(name))
}

/** Opens a new campaign once its database is filled. Whatever fails before, the one that was open stays, and no other is there. */
export async function createFilledCampaign(name: string, fill: (database: string) => Promise<void>): Promise<void> {
  assertMayCreate()
  const entry = newCampaign(freeName(name, (count) => (count === 1 ? '' : ` ${count}`)))
  await noteUnlisted(entry.db)
  try {
    await fill(entry.db)
    openNewCampaign(entry)
  } catch (error) {
    await deleteCampaignDb(entry.db).catch(() => undefined)
    throw error
  }
}

function assertMayCreate(): string {
  guard()
  return verifiedAccountId() ?? refuse('Sign in before creating a campaign.')
}

function openNewCampaign(entry: CampaignEntry): void {
  const account = assertMayCreate()
  const campaigns = [...registry.campaigns, entry]
  // Without its owner nobody could open it.
  if (!keepValue(ownerKey(entry.id), account) || !keepList(campaigns)) {
    keepValue(ownerKey(entry.id), null)
    refuse(noRoom)
  }
  markSafe(entry.id)
  adopt(campaigns, entry.id)
  switchOver()
  askToKeepStorage()
}

function findCampaign(id: string): CampaignEntry | undefined {
  return registry.campaigns.find((entry) => entry.id === id)
}

function assertOwn(id: string): void {
  const whose = whoseCampaign(id)
  must(whose !== 'else', 'Sign in to the account that owns this campaign.')
  must(whose !== 'locked', 'A player has had this campaign. Claim it first, with its password.')
}

export function renameCampaign(id: string, name: string): void {
  guard()
  assertOwn(id)
  must(findCampaign(id), removedElsewhere)
  const campaigns = registry.campaigns.map((entry) =>
    entry.id === id ? { ...entry, name: campaignName(name) } : entry,
  )
  must(keepList(campaigns), noRoom)
  adopt(campaigns)
  listeners.notify()
}

/**
 * Calls the open campaign as its room is called, where another device renamed that or this one has no name for it; false:
 * it was renamed here, and the room has to hear of it.
 */
export function followRoomName(roomName: string, isUnnamed: boolean): boolean {
  getCampaignRegistry()
  follow()
  const entry = findCampaign(registry.active.id)
  if (!entry || (!isUnnamed && entry.name !== roomName && entry.name !== entry.roomName)) return false
  if (entry.name === roomName && entry.roomName === roomName) return true
  const campaigns = registry.campaigns.map((each) => (each === entry ? { ...entry, name: roomName, roomName } : each))
  if (keepList(campaigns)) {
    adopt(campaigns)
    listeners.notify()
  }
  return true
}

export function openCampaign(id: string): void {
  guard()
  const campaign = findCampaign(id)
  if (!campaign || campaign.db === registry.active.db) return
  must(ownerOf(id) !== null, 'Claim this device campaign after signing in before opening it.')
  assertOwn(id)
  showCampaign(id)
}

/**
 * Makes a campaign the account's own that nobody has signed in for yet, and opens it. One that its DM handed to a player is
 * only opened: the gate before it asks for its password.
 */
export function claimCampaign(id: string): void {
  const account = assertMayCreate()
  must(ownerOf(id) === null, 'Sign in to the account that owns this campaign.')
  must(!isPlayerCopy(readSeatOf(id)), 'This is a player copy. Resume a campaign you own from My account.')
  if (whoseCampaign(id) === 'locked') return showCampaign(id)
  must(keepValue(ownerKey(id), account), noRoom)
  openCampaign(id)
}

/** On a lent device, every window shows what is played there, and nothing where that is gone. */
export function openLentCampaign(id: string): void {
  if (id !== getCampaignRegistry().active.id) showCampaign(id)
}

function showCampaign(id: string): void {
  adopt(registry.campaigns, id)
  switchOver()
}

/** What a deletion writes down first, so that a closed page doesn't leave half of it. */
interface Deletion {
  target: CampaignEntry
  next: { campaigns: readonly CampaignEntry[]; activeId: string }
}

function readDeletion(text: string | null): Deletion | undefined {
  const { target, next } = (parseValue(text) ?? {}) as { target?: unknown; next?: Partial<Deletion['next']> }
  const entry = readCampaignEntry(target)
  const campaigns = Array.isArray(next?.campaigns) ? next.campaigns.map((value) => readCampaignEntry(value)) : []
  const readable = campaigns.filter((value) => value !== undefined)
  if (!entry || readable.length === 0 || readable.length < campaigns.length) return undefined
  return { target: entry, next: { campaigns: readable, activeId: String(next?.activeId) } }
}

export const assertMayDelete = () => guard({ strict: true })

export async function deleteCampaign(id: string): Promise<void> {
  assertMayDelete()
  const target = findCampaign(id)
  if (!target) return
  assertOwn(id)
  const others = registry.campaigns.filter((entry) => entry !== target)
  const account = verifiedAccountId()
  const next =
    others.find(({ db }) => db === registry.active.db) ??
    // Where only other people's campaigns are left, none of them may open in its place.
    others.find((entry) => whoseCampaign(entry.id) === 'own') ??
    newCampaign('')
  const campaigns = others.includes(next) ? others : [...others, next]
  if (campaigns !== others && account) keepValue(ownerKey(next.id), account)
  const deletion = { target, next: { campaigns, activeId: next.id } }
  keepValue(deletionKey, JSON.stringify(deletion))
  deleting = true
  listeners.notify()
  try {
    await deleteCampaignDb(target.db)
  } catch (error) {
    keepValue(deletionKey, null)
    deleting = false
    listeners.notify()
    throw error
  }
  finishDeletion(deletion)
}

/** The beginnings of the keys under which screens remember something of a campaign. */
const rememberedOf = (id: string) => [
  `velto.quests.v1.${id}.`,
  `coinreckon.away.v1.${id}.`,
  `coinreckon.desk.setup-dismissed.v1.${id}:`,
  `coinreckon.journal-seen.v1.${id}`,
]

function finishDeletion({ target, next }: Deletion): void {
  const isOther = (entry: CampaignEntry) => entry.id !== target.id
  const left = (storedCampaigns() ?? []).filter(isOther)
  const known = left.length > 0 ? left : next.campaigns.filter(isOther)
  const added = next.campaigns.filter((entry) => entry.id === next.activeId && known.every(({ id }) => id !== entry.id))
  const campaigns = [...known, ...added]
  keepList(campaigns)
  const { active } = registry
  const isOpen = campaigns.some(({ db }) => db === active.db)
  adopt(campaigns, isOpen ? undefined : (campaigns.find(({ id }) => id === next.activeId) ?? campaigns[0])?.id)
  for (const key of rememberedOf(target.id).flatMap((start) => valueKeys(start))) keepValue(key, null)
  forgetDrafts(`${target.db}/`)
  forgetRecentCampaign(target.id)
  keepValue(deletionKey, null)
  deleting = false
  // Whoever removed another campaign goes on with what they were doing.
  if (isOpen) listeners.notify()
  else switchOver()
}

const apartMark = / \(this device(?: \d+)?\)$/

/** What tells a campaign that went on without its room from the room's own, and from earlier ones. */
function apartName(name: string): string {
  const [start = ''] = name.split(apartMark)
  return freeName(start, (count) => (count === 1 ? ' (this device)' : ` (this device ${count})`), name)
}

/** The first name of this kind that no campaign has, unless it is its own. */
function freeName(start: string, endOf: (count: number) => string, own?: string): string {
  const names = new Set(registry.campaigns.map(({ name }) => name))
  for (let count = 1; ; count += 1) {
    const end = endOf(count)
    const name = campaignName(cutText(start, 60 - end.length) + end)
    if (name === own || !names.has(name)) return name
  }
}

/**
 * Tells a campaign that goes on without its room from the room's own, and gives its new name. `id` is another one where
 * the room needs the old.
 */
export function setCampaignApart({ id: oldId, name }: CampaignEntry, id = oldId): string {
  guard({ leaving: false })
  const ownName = apartName(name)
  const campaigns = registry.campaigns.map((entry) => (entry.id === oldId ? { ...entry, id, name: ownName } : entry))
  must(keepValue(ownerKey(id), readValue(ownerKey(oldId))) && keepList(campaigns), noRoom)
  markSafe(id)
  copyRecentCampaign(oldId, id)
  adopt(campaigns)
  listeners.notify()
  return ownName
}

/** Opens the device's copy of an account's shared campaign; one that is new in the list may have its database already. */
export function selectAccountCampaign(id: string, name: string, seat: Seat, filled?: string): void {
  guard({ leaving: false })
  must(findCampaign(id) || /^account-[A-Za-z0-9_-]+$/.test(id), 'Invalid account campaign.')
  // An earlier copy may go on there as a campaign of its own.
  const isTaken = registry.campaigns.some(({ db }) => db === `velto-${id}`)
  const db = filled ?? `velto-${isTaken ? randomId() : id}`
  const entry: CampaignEntry = { id, name: campaignName(name), db, blank: true }
  const campaigns = findCampaign(id) ? registry.campaigns : [...registry.campaigns, entry]
  const before = readValue(seatKey(id))
  if (!keepValue(seatKey(id), JSON.stringify(seat)) || !keepList(campaigns)) {
    keepValue(seatKey(id), before)
    refuse(noRoom)
  }
  adopt(campaigns, id)
  switchOver()
}
