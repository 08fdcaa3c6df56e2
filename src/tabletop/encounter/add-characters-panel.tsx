/*
 * Shows a side panel in which characters are ticked and then handed, all at once, to the caller
 * for placing. The ticks live here as purse ids, and the rows are worked out anew from table and
 * map on each render, so they follow changes to either.
 */
import { useState } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { Button } from '#ui/controls/button.tsx'
import { SidePanel } from '../frame/side-panel.tsx'
import { MemberList } from '../groups/member-list.tsx'
import { everyCharacter, type PartyMember } from '../groups/party-members.ts'

interface AddCharactersPanelProps {
  table: CampaignTable
  map: MapRecord
  /** Another point asks anew. */
  asked: unknown
  /** Sets them down where the panel was asked for. */
  place: (members: readonly PartyMember[]) => void
  onClose: () => void
}

/** Chooses characters who come to a point of the map, in the party's formation. */
export function AddCharactersPanel({ table, map, asked, place, onClose }: AddCharactersPanelProps) {
  // A tick first removes the id and then appends it, so no id is held twice.
  const [ticked, setTicked] = useState<readonly string[]>([])
  const rows = everyCharacter(table, map).map((member) => ({ ...member, isTicked: ticked.includes(member.purseId) }))
  // Taken from the rows and not from the ticks: the members keep the order of everyCharacter,
  // whatever the order of ticking, and an id whose character is gone drops out.
  const chosen = rows.filter(({ isTicked }) => isTicked)
  return (
    <SidePanel
      title="Add characters here"
      closeLabel="Close Add characters here"
      asked={asked}
      onClose={onClose}
      footer={
        <Button
          disabled={chosen.length === 0}
          onClick={() => {
            onClose()
            place(chosen)
          }}
        >
          {chosen.length === 0 ? 'Choose characters' : `Place ${chosen.length} here`}
        </Button>
      }
    >
      <p className="small hint">
        Tick the characters to place here, in the party’s formation. Characters already on this map move here.
      </p>
      <MemberList
        label="Characters"
        rows={rows}
        tick={(purseId, on) => setTicked([...ticked.filter((id) => id !== purseId), ...(on ? [purseId] : [])])}
      />
    </SidePanel>
  )
}
