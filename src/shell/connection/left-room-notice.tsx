import { useEffect, useState } from 'react'
import type { LibraryMember } from '#contract/accounts/account-operations.ts'
import { reportFailure } from '#ledger/run.ts'
import { useStored } from '#platform/store.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { libraryCampaignName } from '#rooms/campaign-names.ts'
import { findLeftRoom, opening, resumeMember } from '#rooms/resume-member.ts'
import { Button } from '#ui/controls/button.tsx'
import { confirmContextChange } from '../drafts/context-guard.ts'

/**
 * A DM who signed out, or left the room in another window, has a copy that looks just like the room's campaign: whatever
 * they prepared there would be missing at the table.
 */
export function LeftRoomNotice() {
  const [room, setRoom] = useState<LibraryMember>()
  const isOpening = useStored(opening) !== undefined
  // Without a connection, the next time tells it.
  useEffect(() => whileWanted(findLeftRoom, setRoom, () => {}), [])
  if (!room) return null
  const name = libraryCampaignName(room)
  const open = async () => {
    if (await confirmContextChange()) await resumeMember(room)
  }
  return (
    <div role="status" className="banner">
      <p>
        {room.closed
          ? `Your room “${name}” was closed from another device. What was done there last may be missing in this device’s copy.`
          : `This device goes on with a copy of its own: what you change here doesn’t reach your room “${name}”, nor does a backup that you load. To play with this copy, start a new room.`}
      </p>
      <Button variant="secondary" disabled={isOpening} onClick={() => void reportFailure(open)}>
        {isOpening ? 'Opening…' : room.closed ? 'Reopen the room' : 'Open the room'}
      </Button>
      <Button variant="ghost" onClick={() => setRoom(undefined)}>
        Dismiss
      </Button>
    </div>
  )
}
