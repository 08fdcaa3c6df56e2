import { useRouter } from '@tanstack/react-router'
import { type ReactNode, useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { reportFailure } from '#ledger/run.ts'
import { useRoomLink, useTable } from '#ledger/use-ledger.ts'
import { playerCharacterChoices } from '#model/rules/characters/character-control.ts'
import { playerView } from '#model/view/player-view.ts'
import { localActor, type Seat } from '#storage/device/seat.ts'
import { lendDevice } from '#storage/device/whose.ts'
import { Button } from '#ui/controls/button.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { Form } from '#ui/controls/form.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { TextLink } from '../links/text-link.tsx'
import { isOpenTo } from '../links/is-open-to.ts'
import { navigateTo } from '../links/navigate-to.ts'

interface HandOverDialogProps {
  seat: Seat
  /** Stands in its place when a shared campaign is joined meanwhile. */
  inRoom: ReactNode
  onClose: () => void
}

/** Makes the DM's browser a player's, for the characters who play on it. */
export function HandOverDialog({ seat, inRoom, onClose }: HandOverDialogProps) {
  const router = useRouter()
  const { joined } = useRoomLink()
  const table = useTable()
  const [chosen, setChosen] = useState<readonly string[]>()
  if (joined) return inRoom
  const players = table && playerCharacterChoices(table)
  const playerIds = players?.map(({ id }) => id) ?? []
  // With several, the DM says whose turn it is: whoever had the device last isn't likely to get it again.
  const expected = playerIds.length === 1 ? playerIds : []
  const purseIds = playerIds.filter((id) => (chosen ?? expected).includes(id))
  const handOver = async () => {
    if (!table || purseIds.length === 0) return
    const player: Seat = { ...seat, role: 'player', purseIds }
    const { shops } = playerView(table, localActor(player), { directory: true })
    lendDevice({ ...player, shopIds: shops.map(({ id }) => id) })
    // What the DM just did, with its receipt, is none of the player's business.
    toast.dismiss()
    onClose()
    // Whoever gets the device in a shop stays there; where players have nothing to do, they begin at their Home.
    const { pathname } = router.state.location
    if (pathname === '/settings' || !isOpenTo(pathname, false)) navigateTo(router, '/', { ignoreBlocker: true })
  }
  return (
    <ThemedDialog open onOpenChange={onClose} title="Switch to player?">
      <Form className="grid gap-4" onSend={() => reportFailure(handOver)}>
        <p className="small hint">
          This browser will act as a player. You will need the campaign password to become the dungeon master again.{' '}
          {/* Somebody else's copy brings a password that only they know, and without a connection there is no other way back. */}
          <TextLink href="/settings#password" onClick={onClose}>
            Don’t know it?
          </TextLink>
        </p>
        {!players && <p role="status">Loading…</p>}
        {players?.length === 0 && <p>Add a player character to the party first.</p>}
        {players && players.length > 0 && (
          <fieldset>
            <legend className="label">Who plays on it?</legend>
            {players.length > 1 && <TextButton onClick={() => setChosen(playerIds)}>Everybody</TextButton>}
            <TickRows rows={players} ticked={purseIds} onTick={setChosen} />
          </fieldset>
        )}
        <DialogFoot>
          <Button variant="secondary" onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" disabled={purseIds.length === 0}>
            Switch to player
          </Button>
        </DialogFoot>
      </Form>
    </ThemedDialog>
  )
}
