import { useEffect, useEffectEvent } from 'react'
import { toast } from '#platform/toasts.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { npcPresentForGroups } from '#model/rules/npcs/npc-presence.ts'
import { purseStandpoints } from '#model/rules/party/group-members.ts'
import { copyText } from '#platform/copy-text.ts'
import { TextArea } from '#ui/controls/text-area.tsx'

interface HalfWritten {
  npcId: string
  npcName: string
  purseId: string
  text: string
  /** Nothing else keeps the text from then on. */
  giveUp: () => void
}

/**
 * The DM may hide an NPC, or send the party on, while somebody writes to them: the form goes, and what stood in it is
 * handed back. Which of the two it was, players don't learn. Gives the way to take the text back, once it was sent.
 */
export function useMessageKept({ npcId, npcName, purseId, text, giveUp }: HalfWritten): () => void {
  const { purseIds } = useSeat()
  const id = `unsent ${npcId} ${purseId}`
  const handBack = useEffectEvent(() => {
    const { table } = getSnapshot()
    // Without a table, the campaign or the seat is another one.
    if (!table || text.trim() === '') return
    const npc = findById(readWorld(table.journal.world).npcs, npcId)
    if (npc && npcPresentForGroups(npc, table, purseStandpoints(table, purseId, purseIds))) return
    if (!npc) giveUp()
    tellUnsent({ id, npcName, text })
  })
  useEffect(() => () => handBack(), [])
  return () => toast.dismiss(id)
}

interface Unsent extends Pick<HalfWritten, 'npcName' | 'text'> {
  id: string
  isCopied?: boolean
}

function tellUnsent({ isCopied = false, ...unsent }: Unsent): void {
  const { id, npcName, text } = unsent
  const copy = async () => {
    try {
      await copyText(text)
      tellUnsent({ ...unsent, isCopied: true })
    } catch {
      toast.error('Copy is unavailable. Select and copy the message instead.')
    }
  }
  toast.warning(`${npcName} can’t be reached any more, so this can’t be sent.`, {
    id,
    // Copied, the text is safe, and the message may leave.
    duration: isCopied ? 4000 : Infinity,
    className: 'toast-two-buttons',
    description: <TextToKeep text={text} />,
    action: {
      label: isCopied ? 'Copied' : 'Copy',
      onClick: (event) => {
        event.preventDefault()
        void copy()
      },
    },
  })
}

/** It can be scrolled and selected: a drag there doesn't wipe the message away. */
function TextToKeep({ text }: { text: string }) {
  return (
    <TextArea
      readOnly
      rows={3}
      aria-label="Message not sent"
      className="mt-1 mb-2 w-full resize-none"
      value={text}
      onPointerDown={(event) => event.stopPropagation()}
      onMouseDown={(event) => event.stopPropagation()}
    />
  )
}
