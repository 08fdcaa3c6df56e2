import { isRecord } from '#model/base/is-record.ts'
import { attempt, parseOrRefuse } from '#model/base/refusal.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { deviceEncounterSchema } from '#model/records/encounters/kept-encounter.ts'
import { saveEncounter } from '#model/rules/encounters/change-encounter.ts'
import { createListeners } from '#platform/listeners.ts'
import { readMeta } from '../db/campaign-db.ts'
import { idbRequest } from '../db/idb.ts'
import { writeMeta } from '../db/write-transaction.ts'
import { broadcastWorkspaceEvent, subscribeWorkspaceEvents } from '../device/workspace-events.ts'

/** What the DM changed in an encounter and didn't save yet. */
export interface EncounterDraft {
  /** The encounter that the changes began from. */
  before: Encounter
  revision: number
  draft: Encounter
  /** A save that may have been done or not: it is sent again as it was before anything else is. */
  sent?: { requestKey: string; encounter: Encounter } | undefined
}

const prefix = 'encounterDraft:'
const recordId = (id: string) => `${prefix}${id}`

/** The encounters with changes that aren't saved yet. */
export async function listEncounterDrafts(): Promise<string[]> {
  const meta = await readMeta()
  const keys = await idbRequest(meta.getAllKeys(IDBKeyRange.bound(prefix, `${prefix}\uffff`)))
  return keys.flatMap((key) => (typeof key === 'string' ? key.slice(prefix.length) : []))
}

/**
 * A campaign as a copy has it: its encounters with their changes, or whoever goes on from it finds a fight as it began. What
 * can't be saved stays out.
 */
export async function withEncounterDrafts<Whole extends { encounters: readonly unknown[] }>(
  whole: Whole,
  meta: IDBObjectStore,
): Promise<Whole> {
  const found = meta.getAll(IDBKeyRange.bound(prefix, `${prefix}\uffff`))
  const drafts = await idbRequest<(EncounterDraft & { id: string })[]>(found)
  const encounters = whole.encounters.map((encounter) => {
    const changed = drafts.find(({ id }) => isRecord(encounter) && id === recordId(String(encounter['id'])))
    // What is being saved may be in there already, and each hit would count twice.
    if (!changed || changed.sent) return encounter
    const saved = attempt(() => {
      const kept = parseOrRefuse(deviceEncounterSchema, encounter)
      return { ...kept, ...saveEncounter(kept, { ...changed, encounter: changed.draft }) }
    })
    return typeof saved === 'string' ? encounter : saved
  })
  return { ...whole, encounters }
}

/** Does something to the changes of an encounter: from nothing, it begins some, and nothing is left of them once they are saved. */
export type DraftStep = (draft: EncounterDraft | undefined) => EncounterDraft | undefined

const { subscribe, notify } = createListeners()

/**
 * Goes on with what the device keeps of an encounter's changes, whichever window they come from, and gives what it has
 * then. Phones drop a page in the background without asking: it comes back with all of them.
 */
export async function changeEncounterDraft(id: string, step: DraftStep): Promise<EncounterDraft | undefined> {
  let isNews = false
  const kept = await writeMeta(async (meta) => {
    const before = await idbRequest<EncounterDraft | undefined>(meta.get(recordId(id)))
    const after = step(before)
    isNews = after !== before
    if (isNews && after) meta.put({ ...after, id: recordId(id) })
    else if (isNews) meta.delete(recordId(id))
    return after
  })
  if (isNews) tellEncounterDrafts()
  return kept
}

/** Has this window and all others look again at what isn't saved, or only here. */
export function tellEncounterDrafts(): void {
  notify()
  broadcastWorkspaceEvent('drafts')
}

/** Encounters have other ids in a room than on the device; what is being changed there goes on under the new one. */
export async function moveEncounterDrafts(newIds: ReadonlyMap<string, string>): Promise<void> {
  if (newIds.size === 0) return
  await writeMeta(async (meta) => {
    for (const [id, newId] of newIds) {
      const draft = await idbRequest<EncounterDraft | undefined>(meta.get(recordId(id)))
      if (!draft) continue
      meta.delete(recordId(id))
      meta.put({ ...draft, id: recordId(newId) })
    }
  })
  tellEncounterDrafts()
}

/** Tells when this window or another one of the device has changed some encounter; gives the way to stop. */
export function subscribeEncounterDrafts(listener: () => void): () => void {
  const stops = [subscribe(listener), subscribeWorkspaceEvents(({ kind }) => kind === 'drafts' && listener())]
  return () => {
    for (const stop of stops) stop()
  }
}
