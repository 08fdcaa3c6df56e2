import type { Encounter } from '#model/records/encounters/encounter.ts'
import { openCampaignDb } from '../db/campaign-db.ts'
import { idbRequest } from '../db/idb.ts'
import { writeTransaction } from '../db/write-transaction.ts'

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
  const meta = (await openCampaignDb()).transaction('meta').objectStore('meta')
  const keys = await idbRequest(meta.getAllKeys(IDBKeyRange.bound(prefix, `${prefix}\uffff`)))
  return keys.flatMap((key) => (typeof key === 'string' ? key.slice(prefix.length) : []))
}

export async function readEncounterDraft(id: string): Promise<EncounterDraft | undefined> {
  const meta = (await openCampaignDb()).transaction('meta').objectStore('meta')
  return idbRequest<EncounterDraft | undefined>(meta.get(recordId(id)))
}

/** Phones drop a page in the background without asking: what is kept here comes back. Without a draft, it is forgotten. */
export async function keepEncounterDraft(id: string, draft: EncounterDraft | undefined): Promise<void> {
  await writeTransaction(['meta'], (transaction) => {
    const meta = transaction.objectStore('meta')
    if (draft) meta.put({ ...draft, id: recordId(id) })
    else meta.delete(recordId(id))
  })
}
