/*
 * Offers the DM a button and a dialog with the player characters, and starts a read-only preview
 * as the chosen one. The characters come from the campaign's table, and the seats of the room tell
 * whether that player may spend party funds. Nothing is rendered for those who cannot preview, or
 * while a preview runs.
 */
import { Eye } from 'lucide-react'
import { useState } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { playerCharacterChoices } from '#model/rules/characters/character-control.ts'
import { pursesOfPlayer } from '#model/rules/party/party-funds.ts'
import { startPlayerPreview } from '#storage/device/seat.ts'
import { Button } from '#ui/controls/button.tsx'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { useCanPreviewAsPlayer, usePlayerPreview } from './use-player-preview.ts'

interface PreviewAsPlayerDialogProps {
  /** Whether the address asks for it. */
  isAsked?: boolean
  onClose?: () => void
}

/** Lets the DM see the campaign exactly as one of the players does. */
export function PreviewAsPlayerDialog({ isAsked = false, onClose }: PreviewAsPlayerDialogProps) {
  const canPreview = useCanPreviewAsPlayer()
  const preview = usePlayerPreview()
  const table = useTable()
  const { seats } = useRoomState()
  // Undefined until the table is there, which keeps the button disabled and the dialog shut. An
  // empty list does open it, with a hint to add a character.
  const players = table && playerCharacterChoices(table)
  const [isOpen, setOpen] = useState(false)
  if (!canPreview || preview) return null
  // Both are needed: an address that asks for the dialog keeps it open whatever the state here
  // says, until the parent hears of it.
  const close = () => {
    setOpen(false)
    onClose?.()
  }
  const choose = ({ id, name }: { id: string; name: string }) =>
    void reportFailure(() => {
      // A character for whom no seat allows it, or who has no seat at all, is previewed without
      // that right.
      const spendsFunds = seats.some(({ purseId, allowParty }) => purseId === id && allowParty)
      // Closing comes second, so the dialog stays open if the start throws.
      startPlayerPreview({ name, purseIds: table ? pursesOfPlayer(table, id, spendsFunds) : [id] })
      close()
    }, 'The preview could not start.')
  return (
    <>
      <Button variant="ghost" className="as-icon" disabled={!players} onClick={() => setOpen(true)}>
        <Eye className="ico" aria-hidden /> <span>Preview as player</span>
      </Button>
      <ThemedDialog open={(isOpen || isAsked) && players !== undefined} onOpenChange={close} title="Preview as player">
        <p className="small hint mb-4">
          See the app exactly as this player does, to check that hidden NPCs, objectives, items and balances stay
          hidden. The preview is read-only: nothing can be changed, saved or sent until you stop it.
        </p>
        {players?.length === 0 && <p>Add a player character to the party first.</p>}
        <div className="grid gap-2">
          {players?.map((player) => (
            <Button
              key={player.id}
              variant="secondary"
              className="py-2 whitespace-normal wrap-anywhere"
              onClick={() => choose(player)}
            >
              {player.name}
            </Button>
          ))}
        </div>
      </ThemedDialog>
    </>
  )
}
