/*
 * Shows one NPC to whoever meets them on a map, after two gates: the table must be loaded, and the
 * NPC must exist and be present for this seat. An NPC with a controller purse gets only the
 * description and the interaction panel. Anyone else gets the conversation first, with both of
 * those folded beneath it, and only that path can call onFarewell.
 */
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { npcPresentForGroups } from '#model/rules/npcs/npc-presence.ts'
import { seatStandpoints } from '#model/rules/party/group-members.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { NpcConversation } from '../talk/npc-conversation.tsx'
import { NpcInteraction } from './npc-interaction.tsx'
import './people.css'

/** Somebody who is met on a map. */
export function NpcMapService({ npcId, onFarewell }: { npcId: string; onFarewell: () => void }) {
  const table = useTable()
  const seat = useSeat()
  if (!table) return <p role="status">Loading…</p>
  const npc = findById(readWorld(table.journal.world).npcs, npcId)
  // The DM passes without a presence check. An unknown id leaves this undefined, so it ends in the
  // same hint as an absent NPC.
  const isHere = npc && (seat.role === 'dm' || npcPresentForGroups(npc, table, seatStandpoints(table, seat)))
  if (!isHere) return <p className="hint">This NPC is unavailable here.</p>
  const description = npc.description && <p className="people-words">{npc.description}</p>
  if (npc.controllerPurseId !== null) {
    return (
      <>
        {description}
        <NpcInteraction npc={npc} table={table} />
      </>
    )
  }
  return (
    <>
      <NpcConversation npc={npc} table={table} onFarewell={onFarewell} />
      <FoldSection title={`More about ${npc.name}`}>
        {description}
        <NpcInteraction npc={npc} table={table} />
      </FoldSection>
    </>
  )
}
