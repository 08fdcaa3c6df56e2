import type { Encounter } from '#model/records/encounters/encounter.ts'
import { randomId } from '#contract/cryptography.ts'
import { sendsOnce } from '../repeated-requests.ts'
import { encounterRequest } from './encounter-request.ts'

interface NewEncounter {
  code: string
  id: string
  encounter: Encounter
}

const sendOnce = sendsOnce<NewEncounter>()

/**
 * Creates an encounter in a place and gives its id. Sent again after a lost answer, the same encounter is created only
 * once; another one never takes its place.
 */
export async function createEncounter(
  code: string,
  encounter: Encounter,
  /** What is new each time that one is created. */
  prepare = (made: Encounter) => made,
  ask = encounterRequest,
): Promise<string> {
  const request = () => ({ code, id: randomId(), encounter: prepare(encounter) })
  const { id } = await sendOnce([code, encounter], request, (sent) => ask('encounters/create', sent))
  return id
}
