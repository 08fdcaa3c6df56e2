import { canonicalJson } from '#model/base/canonical-json.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { randomId } from '#contract/cryptography.ts'
import { isAnswered } from '../is-answered.ts'
import { encounterRequest } from './encounter-request.ts'

/** What was sent and not answered yet. */
let unanswered: { content: string; id: string } | undefined

/**
 * Creates an encounter in a place and gives its id. Sent again after a lost answer, the same encounter is created only
 * once; another one never takes its place.
 */
export async function createEncounter(code: string, encounter: Encounter, ask = encounterRequest): Promise<string> {
  const content = canonicalJson([code, encounter])
  const sent = unanswered?.content === content ? unanswered : { content, id: randomId() }
  unanswered = sent
  try {
    const { id } = await ask('encounters/create', { code, id: sent.id, encounter })
    unanswered = undefined
    return id
  } catch (error) {
    if (isAnswered(error)) unanswered = undefined
    throw error
  }
}
