import { randomId } from '#contract/cryptography.ts'
import type { SentTo } from '#contract/accounts/account-operations.ts'
import { encounterIdIn } from '#contract/encounters/encounter-id.ts'
import type {
  EncounterDetail,
  EncounterPath,
  EncounterRequests,
  EncounterSummary,
} from '#contract/encounters/encounter-requests.ts'
import { attempt, refuse } from '#model/base/refusal.ts'
import { sameParts } from '#model/base/same-parts.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { RoomEncounter } from '#model/rules/encounters/room-encounter.ts'
import { withoutTableLoot } from '#model/rules/encounters/change-encounter.ts'
import { mergeEncounter } from '#model/rules/encounters/merge-encounter.ts'
import { campaignXpMode } from '#model/rules/characters/experience.ts'
import { isGoneFault } from '#platform/poller.ts'
import { toast } from '#platform/toasts.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import {
  afterStep,
  changeHeldEncounter,
  notHere,
  type EncounterStep,
  type HeldEncounter,
  type KeptEncounter,
  readHeldEncounter,
  readHeldEncounters,
  waitingPaths,
} from '#storage/db/held-encounters.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { changeEncounterDraft, tellEncounterDrafts } from '#storage/ops/encounter-drafts.ts'
import { getActiveCampaign } from '#storage/state/active-campaign.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { AccountError, accountRequest, verifiedAccountRequest } from '../account-service/account-request.ts'
import { isAnswered } from '../account-service/is-answered.ts'
import { cleanCampaignName } from '../campaign-names.ts'
import { getRoomState } from '../room-state-store.ts'
import { tellsOfLine, unreachable } from './ask-room.ts'
import { takeDraftsBack } from './share-encounters.ts'
import { userPatience } from './write-lock.ts'

/*
 * The room has the last word on its encounters. Its host's device holds them as well: without a line, the DM goes on with
 * those, and what is done there is sent and merged once the room can be reached.
 */

type AskedPath = Exclude<EncounterPath, 'encounters/index' | 'encounters/generate'>

const readSeat = () => {
  const seat = readRoomSeat()
  return seat?.role === 'dm' ? seat : undefined
}

/** A line that is known to be down needn't be waited for. */
function assertLine(): void {
  if (tellsOfLine(getRoomState().error) || globalThis.navigator?.onLine === false) throw new TypeError(unreachable)
}

const patience = 15_000
/** Nobody waits so long for the first answer where this device has one, too. */
const glance = 4000

function ask<Path extends AskedPath>(
  path: Path,
  request: EncounterRequests[Path]['request'],
  signal: AbortSignal = AbortSignal.timeout(patience),
): Promise<EncounterRequests[Path]['answer']> {
  if (path === 'encounters') return verifiedAccountRequest('encounters', undefined, signal)
  const operation = path as Exclude<AskedPath, 'encounters'>
  return accountRequest(operation, request as SentTo<typeof operation>, signal)
}

/** Asks the account service for its encounters and those of rooms; this device answers for the room that it hosts. */
export async function askForEncounter<Path extends AskedPath>(
  path: Path,
  request: EncounterRequests[Path]['request'],
  signal?: AbortSignal,
): Promise<EncounterRequests[Path]['answer']> {
  const seat = readSeat()
  if (!seat) return ask(path, request, signal)
  const { id = '', code = '' } = request as { id?: string; code?: string }
  if (path === 'encounters') return list(seat.code, signal)
  if (path === 'encounters/detail') return read(seat.code, id, signal)
  if (path === 'encounters/create' ? code === seat.code : await readHeldEncounter(id)) {
    const known = waitingPaths.find((each) => each === path)
    const { requestKey = randomId() } = request as { requestKey?: string }
    if (known) return change({ key: requestKey, path: known, request } as EncounterStep)
    // It concerns what was done before, too.
    await sendSteps(id)
  }
  const answer = await ask(path, request, signal)
  // Those that are done aren't held.
  if (path === 'encounters/award') await changeHeldEncounter(id, () => undefined)
  return answer
}

async function list(code: string, signal?: AbortSignal): Promise<EncounterRequests['encounters']['answer']> {
  // Without any here, nobody knows whether the room has some: a slow answer is worth waiting for.
  const isHeld = (await readHeldEncounters()).length > 0
  try {
    assertLine()
    const answer = await ask('encounters', {}, signal ?? (isHeld ? AbortSignal.timeout(glance) : undefined))
    void hold(answer.encounters.filter((encounter) => encounter.code === code)).catch(() => undefined)
    return answer
  } catch (error) {
    signal?.throwIfAborted()
    if (isJudged(error)) throw error
    return { ...(await listHere(code)), isOffline: true }
  }
}

async function listHere(code: string): Promise<EncounterRequests['encounters']['answer']> {
  const [held, table] = await Promise.all([readHeldEncounters(), readCampaign()])
  const encounters = held.flatMap((each): EncounterSummary[] => {
    const { id, body, status, updated_at } = shown(each, table) ?? {}
    if (!id || !body || !status) return []
    return [{ id, code, name: body.name, status, updated_at: updated_at ?? 0, hasTurn: body.activeId !== '' }]
  })
  const name = getRoomState().campaignName || (cleanCampaignName(getActiveCampaign().name) ?? 'Campaign')
  return { campaigns: [{ code, name }], encounters: encounters.toSorted((a, b) => b.updated_at - a.updated_at) }
}

/** What shows while the line is asked. Without any, nobody knows whether the room has none. */
export async function heldList(): Promise<EncounterRequests['encounters']['answer'] | undefined> {
  const seat = readSeat()
  const known = seat && (await listHere(seat.code))
  return known?.encounters.length ? known : undefined
}

/** The same of one encounter. */
export async function heldDetail(id: string): Promise<EncounterDetail | undefined> {
  const seat = readSeat()
  const held = seat && (await readHeldEncounter(id))
  return held && readHere(seat.code, held)
}

async function read(code: string, id: string, signal?: AbortSignal): Promise<EncounterDetail> {
  let held = await readHeldEncounter(id)
  if (held && held.waiting.length > 0) {
    await sendSoon(id)
    held = await readHeldEncounter(id)
    if (held && held.waiting.length > 0) return readHere(code, held)
  }
  try {
    assertLine()
    const detail = await ask('encounters/detail', { id }, signal ?? (held && AbortSignal.timeout(glance)))
    await keep(detail).catch(() => undefined)
    return detail
  } catch (error) {
    signal?.throwIfAborted()
    if (!held || isJudged(error)) throw error
    return readHere(code, held)
  }
}

async function readHere(code: string, held: HeldEncounter): Promise<EncounterDetail> {
  const table = await readCampaign()
  const kept = shown(held, table) ?? refuse(notHere)
  const isWaiting = held.waiting.length > 0
  return { ...kept, code, purses: table.purses, xpMode: campaignXpMode(table), ...(isWaiting && { isWaiting }) }
}

/** All that this device holds of the room's encounters, for the day when it goes on alone. */
export async function encountersHere(): Promise<{ encounters: RoomEncounter[]; isUnsent: boolean }> {
  const [held, table] = await Promise.all([readHeldEncounters(), readCampaign()])
  const encounters = held.flatMap((each): RoomEncounter[] => {
    const now = shown(each, table)
    return now ? [{ ...now, name: now.body.name, updatedAt: now.updated_at, rolls: [] }] : []
  })
  return { encounters, isUnsent: held.some(({ waiting }) => waiting.length > 0) }
}

/** As the room had it last, with what waits on top. What no longer fits is told once the room refuses it. */
function shown({ id, kept, waiting }: HeldEncounter, table: CampaignTable): KeptEncounter | undefined {
  return waiting.reduce((now, step) => {
    const next = attempt(() => ({ kept: afterStep(id, now, step, table, now?.revision) }))
    return typeof next === 'string' ? now : next.kept
  }, kept)
}

async function keep({ id, code, body, revision, status, updated_at, award }: EncounterDetail): Promise<void> {
  // Another campaign may have been opened while the answer was on its way.
  if (readSeat()?.code !== code) return
  await changeHeldEncounter(id, (held = { id, waiting: [] }) => {
    const { kept, waiting } = held
    // What waits may be in there already, as its answer was lost or is on its way: it would count twice.
    if (waiting.length > 0) return held
    const isKnown = kept && (kept.revision > revision || (kept.revision === revision && kept.updated_at === updated_at))
    return isKnown ? held : { ...held, kept: { id, body, revision, status, updated_at, award } }
  })
}

let lastHeld: readonly EncounterSummary[] = []

/** Fetches what is new of a room's encounters, but for those that are done. */
async function hold(all: readonly EncounterSummary[]): Promise<void> {
  if (sameParts(all, lastHeld)) return
  const listed = all.filter(({ status }) => status !== 'awarded')
  const held = new Map((await readHeldEncounters()).map((each) => [each.id, each]))
  const ids = new Set(listed.map(({ id }) => id))
  for (const [id, { waiting }] of held)
    if (!ids.has(id) && waiting.length === 0) await changeHeldEncounter(id, () => undefined)
  for (const { id, updated_at } of listed)
    if (held.get(id)?.kept?.updated_at !== updated_at) await keep(await ask('encounters/detail', { id }))
  const code = readSeat()?.code
  if (code !== undefined) await takeDraftsBack(code, await readHeldEncounters())
  lastHeld = [...held.values()].some(({ waiting }) => waiting.length > 0) ? [] : all
}

/** Does something here as the room will do it, and sends it there, now or later. */
async function change(step: EncounterStep): Promise<{ id: string }> {
  const { path, request } = step
  const { id } = path === 'encounters/create' ? await created(request) : request
  const table = await readCampaign()
  await changeHeldEncounter(id, (held = { id, waiting: [] }) => {
    // A save whose answer was lost may be pressed again.
    if (held.waiting.some(({ key }) => key === step.key) || held.taken?.includes(step.key)) return held
    const now = shown(held, table)
    // The room numbers its changes, and this device only guesses: which one was seen says nothing here.
    afterStep(id, now, step, table, now?.revision)
    return { ...held, waiting: [...held.waiting, step] }
  })
  let refusal: unknown
  awaited.set(step.key, (told) => (refusal = told))
  await sendSoon(id)
  awaited.delete(step.key)
  if (refusal) throw refusal
  return { id }
}

/** Hears of the refusal of what was done just now, by its key. */
const awaited = new Map<string, (refusal: unknown) => void>()

/** Sends what waits of an encounter. A line that is dying takes long to say so: whoever waits goes on before. */
async function sendSoon(id: string): Promise<void> {
  const sent = sendSteps(id).catch(() => {
    sharedWith = ''
  })
  await Promise.race([sent, new Promise((done) => setTimeout(done, userPatience))])
}

async function created(request: { code: string; id?: string }): Promise<{ id: string }> {
  request.id ??= randomId()
  return { id: await encounterIdIn(request.code, request.id) }
}

/** Who sends of an encounter last: two at once would send the same, and the room refuses the second. */
const senders = new Map<string, Promise<void>>()

function sendSteps(id: string): Promise<void> {
  const sent = (senders.get(id) ?? Promise.resolve()).catch(() => undefined).then(() => sendEachStep(id))
  senders.set(id, sent)
  return sent
}

/** More than a device sends before it hears of the first. */
const mostTaken = 20

async function sendEachStep(id: string): Promise<void> {
  for (;;) {
    const step = (await readHeldEncounter(id))?.waiting[0]
    if (!step) return
    assertLine()
    const refusal = await send(id, step).then(
      () => undefined,
      (error: unknown) => {
        if (!isJudged(error)) throw error
        return error
      },
    )
    const tell = awaited.get(step.key)
    if (!tell && isGoneFault(refusal)) {
      await putBack(id, step.key)
      return
    }
    // A fight that was prepared here is nowhere else.
    if (refusal && !tell && step.path === 'encounters/create') throw refusal
    const table = await readCampaign()
    await changeHeldEncounter(id, (held) => {
      // Whoever looked at the encounter meanwhile may have sent it, too: it counts once.
      if (!held?.waiting.some(({ key }) => key === step.key)) return held
      const kept = refusal ? held.kept : shown({ ...held, waiting: [step] }, table)
      const waiting = held.waiting.filter(({ key }) => key !== step.key)
      const taken = refusal ? held.taken : [...(held.taken ?? []), step.key].slice(-mostTaken)
      return kept || waiting.length > 0 ? { id, kept, waiting, ...(taken && { taken }) } : undefined
    })
    if (refusal) await (tell ? tell(refusal) : handBack(id, step))
    // Whoever has it open, here or in another window, reads that it waits.
    if (!tell) tellEncounterDrafts()
  }
}

/** Deleted from another device meanwhile: what was saved here without a line goes on as an encounter of its own. */
async function putBack(id: string, key: string): Promise<void> {
  const [held, table] = await Promise.all([readHeldEncounter(id), readCampaign()])
  const body = held?.waiting.some(({ path }) => path === 'encounters/save') ? shown(held, table)?.body : undefined
  const code = readSeat()?.code
  if (body && code) {
    const encounter = withoutTableLoot(body)
    await change({ key, path: 'encounters/create', request: { code, id: key, encounter } })
    toast.warning(`${encounter.name} was deleted on another device. What you saved is back, as a new encounter.`)
  }
  await changeHeldEncounter(id, () => undefined)
  tellEncounterDrafts()
}

/** Whoever is signed out, or asks too much, tries again later. */
const isJudged = (error: unknown) =>
  isAnswered(error) && !(error instanceof AccountError && (error.status === 401 || error.status === 429))

/** Nothing counts twice: an answer may have been lost, and another window may send the same. */
async function send(id: string, { key, path, request }: EncounterStep, isAgain = false): Promise<void> {
  if (path === 'encounters/create') {
    await ask(path, request)
    return
  }
  if (path === 'encounters/save') {
    await ask(path, { requestKey: key, ...request })
    return
  }
  if (path === 'encounters/remove') {
    const { encounters } = await ask('encounters', {})
    if (encounters.some((each) => each.id === id)) await ask(path, request)
    return
  }
  const { revision, status } = await ask('encounters/detail', { id })
  // A concluded fight begins again only for whoever saw that it was: to all others, it has begun long ago.
  const isBegun = status !== 'draft' && !(status === 'review' && revision === request.revision)
  if (path === 'encounters/start' ? isBegun : status === 'review' || status === 'awarded') return
  try {
    await ask(path, { ...request, revision })
  } catch (error) {
    if (isAgain || !isJudged(error)) throw error
    await send(id, { key, path, request }, true)
  }
}

/**
 * What the room refuses later, nobody waits for any more: it stands in the encounter as unsaved. What was done after it is
 * no part of that: it is still on its way, and would count twice.
 */
async function handBack(id: string, { path, request }: EncounterStep): Promise<void> {
  if (path !== 'encounters/save') return
  const { encounter, before = encounter, revision } = request
  const { waiting = [] } = (await readHeldEncounter(id)) ?? {}
  const latest = waiting.reduce((now, step) => (step.path === path ? step.request.encounter : now), encounter)
  await changeEncounterDraft(id, (draft = { before: latest, revision, draft: latest }) => ({
    ...draft,
    before: mergeEncounter(encounter, before, draft.before, (mine) => mine),
    revision,
    sent: undefined,
  }))
}

/** Sends all that was done here and that the room doesn't have yet. */
export async function sendWaitingEncounters(): Promise<void> {
  for (const { id, waiting } of await readHeldEncounters()) if (waiting.length > 0) await sendSteps(id)
}

/** The seat whose encounters this device holds and that has all that was done to them here. */
let sharedWith = ''

/** For a room that has fallen back to older data: what this device has of its fights is newer, and wrong. */
export async function fetchEncountersAnew(): Promise<void> {
  for (const { id, waiting } of await readHeldEncounters())
    if (waiting.length === 0) await changeHeldEncounter(id, () => undefined)
  lastHeld = []
  sharedWith = ''
}

/** Sends what waited for the line, and fetches what the room has. Asked again and again, it does so when there is a reason. */
export async function shareEncounters(): Promise<void> {
  const seat = readSeat()
  if (!seat || seat.token === sharedWith || isPreviewing()) return
  sharedWith = seat.token
  try {
    await sendWaitingEncounters()
    await hold((await ask('encounters', {})).encounters.filter(({ code }) => code === seat.code))
  } catch {
    sharedWith = ''
  }
}
