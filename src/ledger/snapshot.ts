import { toast } from '#platform/toasts.ts'
import { isLostRoom } from '#contract/rooms/room-answers.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { listedByName } from '#model/view/listed-by-name.ts'
import { failureText } from '#platform/failure-text.ts'
import { getKnownCampaign, isOpenCampaign, readCampaign } from '#storage/db/change-table.ts'
import { followMessages, isSameCampaign } from '#storage/device/message-notices.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { getSeat, subscribeSeat } from '#storage/device/seat.ts'
import { broadcastWorkspaceEvent, subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { prepareTable } from '#storage/ops/prepare-table.ts'
import { campaignDatabaseName, getActiveCampaign } from '#storage/state/active-campaign.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { roomLink, subscribeRoomLink } from '#storage/state/room-link.ts'
import { loadRoomClient, resumeRoomOnLoad } from '#rooms/resume-room.ts'
import { getRoomState, hasRoomCampaign } from '#rooms/room-state-store.ts'
import { sheetLinksPrefix } from '#rooms/account-service/character-sheet-change.ts'
import { valueKeys } from '#platform/device-values.ts'
import { createListeners } from '#platform/listeners.ts'
import { onWindowFocus } from '#platform/window-focus.ts'

/** The open campaign as this window's screens see it. */
export interface Snapshot {
  ready: boolean
  table?: CampaignTable
  /** Why the campaign could not be read. */
  fault?: string
  /** It could not be read again: the last one goes on showing. */
  isStale?: true
}

const { subscribe, notify } = createListeners()
let snapshot: Snapshot = { ready: false }
let shownCampaigns = 0
/** The whole campaign, of which players see a part. */
let whole: CampaignTable | undefined

function show(next: Snapshot): void {
  if (!snapshot.table || !next.table || !isSameCampaign(snapshot.table, next.table)) shownCampaigns += 1
  snapshot = next
  followMessages(next.table)
  notify()
}

export const subscribeSnapshot = subscribe

export function getSnapshot(): Snapshot {
  return snapshot
}

/** Another number for each campaign that this window shows. What a campaign begins with is no news. */
export function countShownCampaigns(): number {
  return shownCampaigns
}

/** The whole campaign, for what this device draws for players, whoever sits here. No screen may show it. */
export function getWholeTable(): CampaignTable | undefined {
  return whole
}

/** Loads with the first player; from then on, what an action changed shows as soon as the action has ended. */
let tableForSeat: ((table: CampaignTable) => CampaignTable) | undefined

/**
 * Shows the campaign to whoever sits here. With a player, or the DM trying to be one, no screen gets more than that
 * player may know, not even for the moment in which the view is worked out.
 */
async function present(table: CampaignTable): Promise<void> {
  whole = table
  const room = readRoomSeat()
  // What a DM's window shows already goes on showing, with all that is half written there.
  if (room && !hasRoomCampaign(table) && !(room.role === 'dm' && snapshot.ready)) return awaitRoom()
  const seat = getSeat()
  if (seat.role === 'dm') {
    const listed = listedByName(table)
    if (listed !== snapshot.table || snapshot.isStale) show({ ready: true, table: listed })
    return
  }
  tableForSeat ??= (await import('#storage/ops/table-for-seat.ts')).tableForSeat
  if (getSeat() === seat && whole === table) show({ ready: true, table: listedByName(tableForSeat(table)) })
}

/** The room's client tells when it can't be asked. */
function awaitRoom(): void {
  const { error } = getRoomState()
  const fault = error && !isLostRoom(error) ? unreached() : error
  if (snapshot.ready || (snapshot.fault ?? '') !== fault) show({ ready: false, ...(fault && { fault }) })
}

function unreached(): string {
  const what = getSeat().role === 'dm' ? 'campaign' : 'character'
  return `The room can't be reached just now. Your ${what} comes back with the connection.`
}

/** Who sits here, at which campaign. What shops a player finds changes with every place. */
const whoSits = () => JSON.stringify([campaignDatabaseName(), { ...getSeat(), shopIds: [] }])

/**
 * The room's campaign is on the device before its seat is followed. A player who may use the party fund from now on sees
 * that one: after the one before, all that was ever done with the fund would pass for news.
 */
function followSeat(): () => void {
  let last = whoSits()
  return subscribeSeat(() => {
    const now = whoSits()
    if (now !== last) show({ ready: false })
    last = now
    if (whole) void present(unwritten ?? getKnownCampaign() ?? whole)
  })
}

/**
 * Shows what an action of this window committed, without reading it again, and lets the other windows know. While a
 * large campaign was written, the user may have gone over to another one: that one stays on the screen.
 */
export function publishTable(table: CampaignTable): void {
  unwritten = undefined
  if (!isOpenCampaign(table)) return
  void present(table)
  broadcastWorkspaceEvent()
}

/** What shows while the disk still writes it. Until then, whatever is read there is older. */
let unwritten: CampaignTable | undefined

/** Shows what is on its way to the disk, if this window shows what it was made from. */
export function showAhead(after: CampaignTable, before: CampaignTable): void {
  if (whole !== before) return
  unwritten = after
  void present(after)
}

/** Shows what the device has by now, such as what others at the table did. */
export async function showNewest(): Promise<void> {
  unwritten = undefined
  await present(await readCampaign())
}

const unreadable = 'The ledger on this device could not be opened.'

/** Whether a copy of the campaign would help. */
export const isUnreadable = (fault: string) => fault.startsWith(unreadable)

/** A campaign that shows already goes on showing; without one, its place tells what is wrong. */
function tellFault(error: unknown): void {
  const fault = failureText(error, '')
  if (snapshot.ready) {
    toast.error(fault || 'This window could not refresh. Your draft is retained.')
    show({ ...snapshot, isStale: true })
  } else show({ ready: false, fault: `${unreadable} ${fault}`.trim() })
}

/** Few devices have characters that are linked to an account's: only those load what looks after them. */
function followSheetLinks(): () => void {
  let leave: (() => void) | undefined
  let isOpen = valueKeys(sheetLinksPrefix).length > 0
  if (isOpen)
    void import('./sheets/fill-characters.ts').then(({ fillLinkedCharacters }) => {
      if (isOpen) leave = fillLinkedCharacters()
    })
  return () => {
    isOpen = false
    leave?.()
  }
}

async function pollRoom(): Promise<void> {
  if (roomLink().joined) await (await loadRoomClient()).pollRoom()
  // Another window of this device has made a room of the campaign.
  else if (readRoomSeat()) await resumeRoomOnLoad()
}

/** The campaign that is read already, by the name of its database. */
let ahead: { database: string; reading: Promise<CampaignTable> } | undefined

/** Begins with the campaign as soon as somebody may see it: its screens take as long to be drawn. */
export function readAhead(): void {
  const reading = prepareCampaign()
  ahead = { database: campaignDatabaseName(), reading }
  // Whoever follows the campaign hears of it.
  reading.catch(() => {})
}

function takeAhead(): Promise<CampaignTable> | undefined {
  const taken = ahead
  ahead = undefined
  return taken?.database === campaignDatabaseName() ? taken.reading : undefined
}

/** With its first content. A campaign that can't be prepared may still be readable; if not, reading it tells why. */
async function prepareCampaign(): Promise<CampaignTable> {
  return isPreviewing() ? readCampaign() : prepareTable().catch(readCampaign)
}

/** How long a burst of changes in other windows is gathered before one reading. */
const burst = 100

/**
 * Opens the campaign and keeps up with what other windows do; gives the way to stop. Nothing of it is shown after that:
 * the next campaign may be somebody else's.
 */
export function followCampaign(): () => void {
  let isOpen = true
  const readBefore = takeAhead()
  const first = readBefore ?? prepareCampaign()
  async function reload(): Promise<void> {
    await first.catch(() => {})
    await showTable(readCampaign)
  }
  async function showTable(read: () => Promise<CampaignTable>): Promise<void> {
    try {
      const table = await read()
      if (isOpen && !unwritten) await present(table)
    } catch (error) {
      if (isOpen) tellFault(error)
    }
  }
  let waiting: ReturnType<typeof setTimeout> | undefined
  function reloadSoon(): void {
    // Another window removed it: what shows is the last there is of it.
    if (getActiveCampaign().isRemoved) return
    waiting ??= setTimeout(() => {
      waiting = undefined
      // What a room has that this device doesn't know yet comes first; the room's client tells when it can't be asked.
      void pollRoom().then(reload, reload)
    }, burst)
  }
  const unsubscribe = subscribeWorkspaceEvents(({ kind }) => {
    if (kind === 'data') reloadSoon()
  })
  // Phones put pages to sleep, which then miss what other windows tell.
  const leaveFocus = onWindowFocus(reloadSoon)
  // In a room, players see the maps as the table shows them.
  const leaveRoom = subscribeRoomLink(() => void reload())
  const leaveSeat = followSeat()
  const leaveSheets = followSheetLinks()
  void showTable(() => first).then(() => {
    if (!isPreviewing()) seedCatalog().catch(() => {})
    // Another window may have changed something since.
    if (readBefore) void reload()
  })
  void resumeRoomOnLoad()
  return () => {
    isOpen = false
    whole = unwritten = undefined
    leaveSeat()
    leaveSheets()
    unsubscribe()
    leaveFocus()
    leaveRoom()
    clearTimeout(waiting)
    show({ ready: false })
  }
}

/** None of the first screens shows the catalog. */
async function seedCatalog(): Promise<void> {
  const { seedStarterCatalog } = await import('#storage/ops/seed-campaign.ts')
  await seedStarterCatalog()
}
