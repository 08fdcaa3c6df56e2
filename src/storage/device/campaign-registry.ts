import { must, refuse } from '#model/base/refusal.ts'
import { randomId } from '#contract/cryptography.ts'
import { keepValue, parseValue, readValue, valueKeys } from '#platform/device-values.ts'
import { askToKeepStorage } from '#platform/kept-storage.ts'
import { createListeners } from '#platform/listeners.ts'
import { closeCampaignDb, deleteCampaignDb } from '../db/campaign-db.ts'
import { getActiveCampaignId, setActiveCampaignId, setDeviceCampaignId } from '../state/active-campaign.ts'
import {
  type CampaignEntry,
  campaignName,
  campaignsKey,
  mainCampaign,
  readCampaignEntry,
  storedCampaigns,
} from '../state/campaign-entries.ts'
import { isGuestSession } from '../state/guest-session.ts'
import { roomLink } from '../state/room-link.ts'
import { belongsToSomebodyElse, ownerKey } from '../state/campaign-owner.ts'
import { verifiedAccountId } from '../state/verified-account.ts'
import { markSafe } from './backup-keys.ts'
import { getSeat, resetSeat, seatKey, type Seat } from './seat.ts'

/** The campaigns of this device, and the one that this window shows. */
interface CampaignRegistry {
  readonly campaigns: readonly CampaignEntry[]
  readonly activeId: string
}

const deletionKey = 'velto.deletion.v1'

const initial: CampaignRegistry = { campaigns: [mainCampaign], activeId: mainCampaign.id }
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
  const id = getActiveCampaignId()
  const name = storedCampaigns()?.find((campaign) => campaign.id === id)?.name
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
  const campaigns = storedCampaigns()
  // An unreadable list is neither trusted nor written over: a backup, or another version, may still make sense of it.
  if (!campaigns) return
  const known = campaigns.length > 0 ? campaigns : initial.campaigns
  registry = { campaigns: known, activeId: listedOr(known, getActiveCampaignId()) }
  keepList(known)
  setDeviceCampaignId(registry.activeId)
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

function listedOr(campaigns: readonly CampaignEntry[], ...ids: readonly (string | null | undefined)[]): string {
  return ids.find((id) => campaigns.some((entry) => entry.id === id)) ?? campaigns[0]?.id ?? mainCampaign.id
}

function show(next: CampaignRegistry): void {
  registry = next
  listeners.notify()
}

function keepList(campaigns: readonly CampaignEntry[]): boolean {
  return keepValue(campaignsKey, JSON.stringify(campaigns))
}

function adopt(next: CampaignRegistry): void {
  registry = next
  setActiveCampaignId(next.activeId)
}

const noRoom =
  'This browser has no room left to keep that, so nothing was changed. Remove what you no longer need here and try again.'

/** What the browser can't keep isn't shown either: it would be gone with the page. */
function persist(next: CampaignRegistry): void {
  must(keepList(next.campaigns), noRoom)
  adopt(next)
}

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
  const campaigns =
    storedCampaigns() ??
    refuse('This device’s list of campaigns can’t be read. Nothing was changed; reload and try again.')
  if (campaigns.length > 0)
    registry = { campaigns, activeId: listedOr(campaigns, registry.activeId, getActiveCampaignId()) }
  if (!leaving) return
  must(!roomLink().joined, 'Return to Local Mode before changing campaigns.')
  must(getSeat().role === 'dm', 'A player link cannot create, change, or delete campaigns.')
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
  const entry = newCampaign(name)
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
  adopt({ campaigns, activeId: entry.id })
  switchOver()
  askToKeepStorage()
}

function assertOwn(id: string): void {
  must(!belongsToSomebodyElse(id), 'Sign in to the account that owns this campaign.')
}

export function renameCampaign(id: string, name: string): void {
  guard()
  assertOwn(id)
  const campaigns = registry.campaigns.map((entry) =>
    entry.id === id ? { ...entry, name: campaignName(name) } : entry,
  )
  persist({ ...registry, campaigns })
  listeners.notify()
}

export function openCampaign(id: string): void {
  guard()
  if (id === registry.activeId || !registry.campaigns.some((entry) => entry.id === id)) return
  must(readValue(ownerKey(id)) !== null, 'Claim this device campaign after signing in before opening it.')
  assertOwn(id)
  persist({ ...registry, activeId: id })
  switchOver()
}

/** On a lent device, every window shows what is played there. */
export function openLentCampaign(id: string): void {
  if (id === getActiveCampaignId()) return
  adopt({ ...getCampaignRegistry(), activeId: id })
  switchOver()
}

/** What a deletion writes down first, so that a closed page doesn't leave half of it. */
interface Deletion {
  target: CampaignEntry
  next: CampaignRegistry
}

function readDeletion(text: string | null): Deletion | undefined {
  const { target, next } = (parseValue(text) ?? {}) as { target?: unknown; next?: Partial<CampaignRegistry> }
  const entry = readCampaignEntry(target)
  const campaigns = Array.isArray(next?.campaigns) ? next.campaigns.map((value) => readCampaignEntry(value)) : []
  const readable = campaigns.filter((value) => value !== undefined)
  if (!entry || readable.length === 0 || readable.length < campaigns.length) return undefined
  return { target: entry, next: { campaigns: readable, activeId: String(next?.activeId) } }
}

export async function deleteCampaign(id: string): Promise<void> {
  guard({ strict: true })
  const target = registry.campaigns.find((entry) => entry.id === id)
  if (!target) return
  assertOwn(id)
  const others = registry.campaigns.filter((entry) => entry !== target)
  const account = verifiedAccountId()
  const isNext = (entry: CampaignEntry) =>
    registry.activeId === id ? readValue(ownerKey(entry.id)) === account : entry.id === registry.activeId
  // Where only other people's campaigns are left, none of them may open in its place.
  const next = others.find(isNext) ?? newCampaign('')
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
]

function finishDeletion({ target, next }: Deletion): void {
  const isOther = (entry: CampaignEntry) => entry.id !== target.id
  const left = (storedCampaigns() ?? []).filter(isOther)
  const known = left.length > 0 ? left : next.campaigns.filter(isOther)
  const added = next.campaigns.filter((entry) => entry.id === next.activeId && known.every(({ id }) => id !== entry.id))
  const campaigns = [...known, ...added]
  keepList(campaigns)
  adopt({ campaigns, activeId: listedOr(campaigns, registry.activeId, getActiveCampaignId(), next.activeId) })
  for (const key of rememberedOf(target.id).flatMap((start) => valueKeys(start))) keepValue(key, null)
  keepValue(deletionKey, null)
  deleting = false
  switchOver()
}

/** Opens the device's copy of an account's shared campaign. */
export function selectAccountCampaign(id: string, name: string, seat: Seat): void {
  guard({ leaving: false })
  must(/^account-[A-Za-z0-9_-]+$/.test(id), 'Invalid account campaign.')
  const entry: CampaignEntry = { id, name: campaignName(name), db: `velto-${id}`, blank: true }
  const isListed = registry.campaigns.some((listed) => listed.id === id)
  const campaigns = isListed ? registry.campaigns : [...registry.campaigns, entry]
  const before = readValue(seatKey(id))
  if (!keepValue(seatKey(id), JSON.stringify(seat)) || !keepList(campaigns)) {
    keepValue(seatKey(id), before)
    refuse(noRoom)
  }
  adopt({ campaigns, activeId: id })
  switchOver()
}
