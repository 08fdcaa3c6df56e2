import { useState } from 'react'
import type { EncounterSummary } from '#contract/encounters/encounter-requests.ts'
import { singleOpenEncounter } from './encounter-list.ts'

export interface EncountersAddress {
  encounter?: string | undefined
  /** Links ask for the fight that goes on, or for the loot that waits, without knowing which encounter that is. */
  resume?: '1' | undefined
  review?: '1' | undefined
  /** Begins with the account's own drafts, which need no seat as DM. */
  storage?: 'personal' | undefined
}

/** The encounter that an address opened stays open, whatever becomes of the others. */
export function useShownEncounter(
  encounters: readonly EncounterSummary[] | undefined,
  code: string,
  address: EncountersAddress,
  changedIds: readonly string[] = [],
): string | undefined {
  const [shown, setShown] = useState<{ asked: string; id: string | undefined }>()
  const asked = JSON.stringify(address)
  if (address.encounter) return address.encounter
  if (shown?.asked === asked || !encounters) return shown?.id
  const id = usualEncounter(encounters, code, address, changedIds)?.id
  setShown({ asked, id })
  return id
}

function usualEncounter(
  encounters: readonly EncounterSummary[],
  code: string,
  { resume, review }: EncountersAddress,
  changedIds: readonly string[],
): EncounterSummary | null | undefined {
  if (!resume && !review) {
    // Many a fight is played without ever being saved or started.
    const [changed, another] = encounters.filter(
      (row) => row.code === code && row.status !== 'awarded' && (row.hasTurn || changedIds.includes(row.id)),
    )
    return singleOpenEncounter(encounters, code) ?? (another ? undefined : changed)
  }
  const unfinished = encounters.filter((row) => row.code === code && row.status !== 'awarded')
  return unfinished.find(({ status }) => status === (review ? 'review' : 'active')) ?? unfinished[0]
}
