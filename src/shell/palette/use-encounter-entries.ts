import { useEffect, useState } from 'react'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import type { PaletteEntry } from './palette-entry.ts'

/** The DM's encounters. The campaign itself lacks them, so they are asked for when the search opens. */
export function useEncounterEntries(): readonly PaletteEntry[] {
  const { role } = useSeat()
  const { joined, code = '' } = useRoomLink()
  const place = joined ? code : 'device'
  const [entries, setEntries] = useState<readonly PaletteEntry[]>([])
  useEffect(() => {
    if (role !== 'dm') return undefined
    return whileWanted(
      () => encounterRequest('encounters', { code: place }),
      ({ encounters }) => setEntries(encounters.filter(({ code: kept }) => kept === place).map(encounterEntry)),
      // Without a connection, a room's encounters are found in their own list once it is back.
      () => {},
    )
  }, [role, place])
  return entries
}

const encounterEntry = ({ id, name }: { id: string; name: string }): PaletteEntry => ({
  id: `encounter:${id}`,
  group: 'Records',
  label: name,
  hint: 'Encounter',
  href: `/encounters?encounter=${encodeURIComponent(id)}`,
  keywords: 'fight battle',
})
