import { useEffect, useState } from 'react'
import type { EncounterSummary } from '#contract/encounters/encounter-requests.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { failureText } from '#platform/failure-text.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { freeName } from '#model/base/tell-apart.ts'
import { cutText } from '#model/base/text.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'

/** The encounters of the open campaign that aren't over yet; read again whenever `since` is another one. */
export function useUnfinishedEncounters(since?: string) {
  const { code = 'device' } = useRoomLink()
  const [encounters, setEncounters] = useState<readonly EncounterSummary[]>()
  const [fault, setFault] = useState('')
  useEffect(() => {
    const begun = captureSeatContext()
    const read = async (signal: AbortSignal) => {
      const answer = await encounterRequest('encounters', { code }, signal)
      assertSeatContext(begun)
      return answer.encounters.filter((row) => row.code === code)
    }
    const show = (found: readonly EncounterSummary[]) => {
      setEncounters(found)
      setFault('')
    }
    return whileWanted(read, show, (error) => setFault(failureText(error, 'Could not load encounters.')))
  }, [code, since])
  return {
    code,
    /** Undefined until they are read. */
    encounters: encounters?.filter(({ status }) => status === 'draft' || status === 'active'),
    /** What the next one on a map is called: many a map sees several. */
    nextName: ({ name }: MapRecord) => freeName(cutText(`${name} encounter`, 120), encounters ?? []),
    fault,
    /** One that was just created. */
    add: (name: string, id: string) =>
      setEncounters((known = []) => [{ id, name, code, status: 'draft', updated_at: Date.now() }, ...known]),
  }
}

/** The encounter that is fought on a map, or was prepared there. */
export const encounterOn = ({ encounterId = '', tokens = [] }: MapRecord, encounters: readonly EncounterSummary[]) =>
  findById(encounters, encounterId) ?? encounters.find(({ id }) => tokens.some((token) => token.encounterId === id))
