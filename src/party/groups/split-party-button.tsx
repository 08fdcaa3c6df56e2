/*
 * Gives the DM the button that opens the split dialog. The dialog opens either by a click, which
 * is kept in local state, or because the parent asks for it with isAsked. Its code is loaded
 * through a dynamic import, apart from that of the button.
 */
import { UsersRound } from 'lucide-react'
import { useState } from 'react'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { mostGroups } from '#model/records/party/party-group.ts'
import { activeGroups } from '#model/rules/party/party-groups.ts'
import { Button } from '#ui/controls/button.tsx'
import { dialogOnPress } from '#ui/dialogs/dialog-on-press.tsx'

const PartySplitDialog = dialogOnPress(async () => (await import('./split-party-dialog.tsx')).PartySplitDialog)

interface SplitPartyButtonProps {
  /** The party can't be split now; what was planned stays. */
  isOff?: boolean
  /** Whether the address asks for it. */
  isAsked?: boolean
  /**
   * A parent that sets isAsked has to clear it here. The dialog shows while either flag is set, so
   * resetting the local one alone would leave it open.
   */
  onClose?: () => void
}

/** Where the DM begins to split the party. */
export function SplitPartyButton({ isOff = false, isAsked = false, onClose }: SplitPartyButtonProps) {
  const { role } = useSeat()
  const table = useTable()
  const [isOpen, setOpen] = useState(false)
  if (role !== 'dm') return null
  // A missing table counts as 0. The label depends on this number too: 0 offers to split the whole
  // party, anything above to split off one more group.
  const groups = table ? activeGroups(table).length : 0
  const isFull = groups >= mostGroups - 1
  return (
    <>
      <Button
        id="split-party-button"
        variant="secondary"
        className="as-icon"
        disabled={!table}
        offBecause={isFull ? 'At most 6 groups' : isOff ? 'Split the party when it is your turn.' : undefined}
        onClick={() => setOpen(true)}
      >
        <UsersRound className="ico" aria-hidden />
        <span>{groups > 0 ? 'Split off a group' : 'Split the party into groups'}</span>
      </Button>
      {table && !isFull && (isOpen || isAsked) && (
        <PartySplitDialog
          table={table}
          onClose={() => {
            setOpen(false)
            onClose?.()
          }}
        />
      )}
    </>
  )
}
