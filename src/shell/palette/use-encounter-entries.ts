import { useEffect, useState } from 'react'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import type { PaletteEntry } from './palette-entry.ts'

/** The DM's encounters. The campaign itself lacks them, so they are asked for when the search opens. */
export function useEncounterEntries(): readonly PaletteEntry[] {
  const { role } = useSeat()
  const { joined, code = '' } = useRoomLink()
  const place = joined ? code : 'device'
  const [entries, setEntries] = useState<readonly PaletteEntry[]>([])
  useEffect(() => {
    let isWanted = role === 'dm'
    const find = async () => {
      const { encounters } = await encounterRequest('encounters', { code: place })
      const found = encounters.filter(({ code: kept }) => kept === place)
      if (isWanted) setEntries(found.map(encounterEntry))
    }
    // Without a connection, a room's encounters are found in their own list once it is back.
    if (isWanted) find().catch(() => undefined)
    return () => {
      isWanted = false
    }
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
