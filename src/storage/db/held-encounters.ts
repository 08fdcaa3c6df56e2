import { parseOrRefuse, refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { encounterSchema, newEncounter } from '#model/records/encounters/encounter.ts'
import type { DeviceEncounter } from '#model/records/encounters/kept-encounter.ts'
import { concludeEncounter, saveEncounter, startEncounter } from '#model/rules/encounters/change-encounter.ts'
import type { EncounterRequests } from '#contract/encounters/encounter-requests.ts'
import { readMeta } from './campaign-db.ts'
import { idbRequest } from './idb.ts'
import { writeMeta } from './write-transaction.ts'

/*
 * The host's device holds the encounters of its room, each with what was done here and the room doesn't have yet.
 */

/** What can wait for the room. */
export const waitingPaths = [
  'encounters/create',
  'encounters/save',
  'encounters/start',
  'encounters/conclude',
  'encounters/remove',
] as const

type WaitingPath = (typeof waitingPaths)[number]

export type EncounterStep = {
  [Path in WaitingPath]: { key: string; path: Path; request: EncounterRequests[Path]['request'] }
}[WaitingPath]

export type KeptEncounter = Omit<DeviceEncounter, 'code' | 'rolls' | 'saves'>

export interface HeldEncounter {
  id: string
  /** As the room had it last, unless it was created here. */
  kept?: KeptEncounter | undefined
  /** The oldest first. */
  waiting: readonly EncounterStep[]
  /** The keys of what the room took last: whoever never heard so does it again, and it would count twice here. */
  taken?: readonly string[]
}

const prefix = 'roomEncounter:'
const recordId = (id: string) => `${prefix}${id}`

export async function readHeldEncounters(): Promise<readonly HeldEncounter[]> {
  const found = (await readMeta()).getAll(IDBKeyRange.bound(prefix, `${prefix}\uffff`))
  return (await idbRequest<{ value: HeldEncounter }[]>(found)).map(({ value }) => value)
}

export async function readHeldEncounter(id: string): Promise<HeldEncounter | undefined> {
  return (await idbRequest<{ value: HeldEncounter } | undefined>((await readMeta()).get(recordId(id))))?.value
}

/** Goes on with what is held of an encounter; with nothing, it isn't held any more. */
export async function changeHeldEncounter(
  id: string,
  change: (held: HeldEncounter | undefined) => HeldEncounter | undefined,
): Promise<HeldEncounter | undefined> {
  return writeMeta(async (meta) => {
    const held = (await idbRequest<{ value: HeldEncounter } | undefined>(meta.get(recordId(id))))?.value
    const next = change(held)
    if (next && next !== held) meta.put({ id: recordId(id), value: next })
    if (!next && held) meta.delete(recordId(id))
    return next
  })
}

/** The room has ended for this device, and so has what it held of it. */
export async function forgetHeldEncounters(): Promise<void> {
  const range = IDBKeyRange.bound(prefix, `${prefix}\uffff`)
  await writeMeta((meta) => void meta.delete(range))
}

export const notHere = 'This encounter isn’t on this device.'

/** Does a step by the same rules as the room; `seen` is the revision that it is for, unless its request knows. Nothing is left of a removed one. */
export function afterStep(
  id: string,
  kept: KeptEncounter | undefined,
  { path, request }: EncounterStep,
  table: CampaignTable,
  seen?: number,
): KeptEncounter | undefined {
  if (path === 'encounters/remove') return undefined
  if (path === 'encounters/create') {
    const body = parseOrRefuse(encounterSchema, request.encounter ?? newEncounter())
    return kept ?? { id, body, revision: 0, status: 'draft' as const, updated_at: Date.now(), award: null }
  }
  if (!kept) return refuse(notHere)
  const revision = seen ?? request.revision
  const changed =
    path === 'encounters/save'
      ? saveEncounter(kept, request)
      : path === 'encounters/start'
        ? startEncounter(kept, revision, table)
        : concludeEncounter(kept, revision, table, request.endedAt)
  return { ...kept, ...changed, revision: kept.revision + 1, updated_at: Date.now() }
}
