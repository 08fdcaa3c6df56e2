/*
 * Shows a dialog that names the open campaign and offers ways to another one. A player who is
 * joined to a room gets a text in place of CampaignManager, which is otherwise shown without its
 * own heading, as the dialog already has a title. The same onClose serves the dialog, the links
 * and the manager's onSwitched, so switching campaigns closes the dialog too.
 */
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { useCampaignName } from '#ledger/use-campaign-name.ts'
import type { SlotDialogProps } from '#shell/frame/shell-slots.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { CampaignManager } from './campaign-manager.tsx'

/** Leads from the open campaign to the others, on this device and elsewhere. */
export function CampaignSwitcher({ onClose }: SlotDialogProps) {
  const name = useCampaignName()
  // Used in two ways: with joined it replaces the manager, alone it hides the import link. A
  // player outside a room therefore sees the manager's text for players, but no import.
  const isPlayer = useSeat().role === 'player'
  const { joined } = useRoomLink()
  return (
    <ThemedDialog open onOpenChange={onClose} title="Campaigns" returnFocus=".campaign-switcher">
      <div className="grid grid-cols-1 gap-4">
        <p className="small hint">Current campaign · {name}</p>
        {isPlayer && joined ? (
          <p>
            Resume another campaign from your saved account memberships, or leave this room before joining a different
            one.
          </p>
        ) : (
          <CampaignManager heading={false} onSwitched={onClose} />
        )}
        <p className="grid justify-items-start gap-2">
          {!isPlayer && (
            <ArrowLink href="/settings#backups" onClick={onClose}>
              Import a campaign from a file
            </ArrowLink>
          )}
          <ArrowLink href="/account" onClick={onClose}>
            Saved account campaigns
          </ArrowLink>
          <ArrowLink href="/share" onClick={onClose}>
            Room, invitations & connections
          </ArrowLink>
        </p>
      </div>
    </ThemedDialog>
  )
}
