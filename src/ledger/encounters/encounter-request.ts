import type { EncounterDetail, EncounterPath, EncounterRequests } from '#contract/encounters/encounter-requests.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { keepValue, ownersKey, parseValue, readValue } from '#platform/device-values.ts'
import { createListeners } from '#platform/listeners.ts'
import { createSharedPoller } from '#platform/poller.ts'
import { loadRoomClient } from '#rooms/resume-room.ts'
import { windowUser } from '#storage/device/whose.ts'
import { broadcastWorkspaceEvent } from '#storage/device/workspace-events.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { answerOfAccount } from '../answer-of-account.ts'
import { showNewest } from '../snapshot.ts'

const changing = new Set<EncounterPath>([
  'encounters/create',
  'encounters/save',
  'encounters/start',
  'encounters/conclude',
  'encounters/remove',
  'encounters/roll',
])
/** These change the campaign too, which the screens then show. */
const awarding = new Set<EncounterPath>(['encounters/award', 'encounters/award-xp'])
/** Creatures are found in the open rules, wherever they are going to fight. */
const looking = new Set<EncounterPath>(['encounters/index', 'encounters/generate'])

const { subscribe, notify } = createListeners()

/** Heard when this window changed an encounter; workspace events tell of the others. */
export const subscribeEncounterChanges = subscribe

interface Left {
  one: Combatant
  encounterId: string
}

/** A reload heals nobody, so the window keeps them. */
const leftKey = () => ownersKey`coinreckon.left-fights.v1.${windowUser()}`
const readLeft = () => (parseValue(readValue(leftKey(), 'sessionStorage')) ?? []) as readonly Left[]
const mostLeft = 30

/** Those who left a fight in this window, as they were then: any fight, or that one, if it had begun for them. */
export const whoLeft = (encounterId?: string): Combatant[] =>
  readLeft().flatMap(({ one, encounterId: left }) => {
    const hasFought = one.initiative !== null || one.hp !== one.sheetHp
    return encounterId === undefined || (left === encounterId && hasFought) ? one : []
  })

/** What is saved may have begun before the last blows: whoever left after them is known already. */
export function rememberLeaving(
  encounterId: string,
  before: Pick<Encounter, 'combatants'> | undefined,
  { combatants }: Pick<Encounter, 'combatants'>,
): void {
  const known = readLeft()
  const isKnown = (id: string) => known.some((left) => left.one.id === id && left.encounterId === encounterId)
  const leaving = before?.combatants.filter(({ id }) => !findById(combatants, id) && !isKnown(id)) ?? []
  const elsewhere = known.filter(({ one: { id } }) => !findById(combatants, id) && !findById(leaving, id))
  const left = [...elsewhere, ...leaving.map((one) => ({ one, encounterId }))].slice(-mostLeft)
  keepValue(leftKey(), left.length > 0 ? JSON.stringify(left) : null, 'sessionStorage')
}

/** The one door for all that is asked of encounters, wherever they are kept. */
export async function encounterRequest<Path extends EncounterPath>(
  path: Path,
  request: EncounterRequests[Path]['request'],
  signal?: AbortSignal,
): Promise<EncounterRequests[Path]['answer']> {
  const { id = '', code = '' } = request as { id?: string; code?: string }
  const isOnDevice = code === 'device' || id.startsWith('local-')
  const answer = await (isOnDevice || looking.has(path) ? askDevice(path, request) : askAccount(path, request, signal))
  if (path === 'encounters/save') {
    const { before, encounter } = request as EncounterRequests['encounters/save']['request']
    rememberLeaving(id, before, encounter)
  }
  if (awarding.has(path)) await (isOnDevice ? showNewest() : keepAward(id, answer as AnswerToAward))
  if (changing.has(path) || awarding.has(path)) {
    broadcastWorkspaceEvent()
    if (path !== 'encounters/remove') encounterDetailPoller.refresh(id)
    notify()
  }
  signal?.throwIfAborted()
  return answer
}

type AnswerToAward = EncounterRequests['encounters/award']['answer']

async function keepAward(id: string, { award }: AnswerToAward): Promise<void> {
  const { code } = roomLink()
  if (!code) return
  const { noteRoomAward } = await import('#storage/ops/device-encounters.ts')
  // What was handed out counts, whatever this device can keep.
  await noteRoomAward(code, id, award).catch(() => undefined)
}

async function askDevice<Path extends EncounterPath>(
  path: Path,
  request: EncounterRequests[Path]['request'],
): Promise<EncounterRequests[Path]['answer']> {
  const { deviceEncounterRequest } = await import('#storage/ops/device-encounters.ts')
  return deviceEncounterRequest(path, request)
}

/** The account's own encounters, and those of the shared campaigns that it runs. */
async function askAccount<Path extends EncounterPath>(
  path: Path,
  request: EncounterRequests[Path]['request'],
  signal: AbortSignal | undefined,
): Promise<EncounterRequests[Path]['answer']> {
  if (changing.has(path) || awarding.has(path)) assertNotPreviewing()
  if (awarding.has(path) && roomLink().joined) await (await loadRoomClient()).sendWhatWaits()
  const { askForEncounter } = await import('#rooms/client/room-encounters.ts')
  const operation = path as Exclude<Path, 'encounters/index' | 'encounters/generate'>
  return answerOfAccount(askForEncounter(operation, request, signal))
}

/** Lets any number of screens follow an encounter by its id, with one request at a time. */
export const encounterDetailPoller = createSharedPoller<EncounterDetail>(
  (id) => encounterRequest('encounters/detail', { id }),
  async (id) => (await import('#rooms/client/room-encounters.ts')).heldDetail(id),
)
