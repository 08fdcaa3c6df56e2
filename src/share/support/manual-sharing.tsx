/*
 * Renders the fold with the tools for passing campaign data on by link or file. The DM gets a list
 * of characters with invitation links, someone outside a room gets the message composer, and the
 * last part offers the import of a player's report. The parts take no props: they read the room
 * state and the seat through the same hooks, so they follow a change of either on their own.
 * Copying a link and importing a file both run inside reportFailure.
 */
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { characterControl } from '#model/rules/characters/character-control.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { getRoomState } from '#rooms/room-state-store.ts'
import { Button } from '#ui/controls/button.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { Person } from '#ui/icons/person.tsx'
import { copyCharacterLink } from '../hand-out.ts'
import { SavedMessageComposer } from './saved-messages.tsx'

/** Playing without a room: what passes from device to device as links and files. */
export function ManualSharing() {
  // What is shown depends on the role of the seat, while copyLink checks the role that the room
  // state carries. A DM's seat therefore sees the invitations before any room is joined, with a
  // hint in place of the list.
  const { joined } = useRoomState()
  const isDm = useSeat().role === 'dm'
  return (
    <FoldSection title="Manual sharing & files" hint="An alternative for playing without an online room.">
      <div className="grid gap-4">
        <p className="small hint">
          Online rooms sync automatically. Use these tools for exchanging campaign files without a room.
        </p>
        {isDm && <SessionInvitations />}
        {!joined && (
          <FoldSection title="Offline messages">
            <SavedMessageComposer />
          </FoldSection>
        )}
        <ManualSharingPanel />
      </div>
    </FoldSection>
  )
}

/**
 * Stands outside the component so that useLedgerValue gets the same function on each render.
 * Purses that a player doesn't control get no row and so no invitation.
 */
const playedCharacters = ({ purses }: CampaignTable) => purses.filter((purse) => characterControl(purse) === 'player')

/** An invitation for each character. */
function SessionInvitations() {
  const { joined, lastSync, viewOnly } = useRoomState()
  // Without a ledger value the list is empty, so the rows are simply absent.
  const characters = useLedgerValue(playedCharacters) ?? []
  const copyLink = (character: string) =>
    reportFailure(async () => {
      // Read again at the click, because the room may have changed since the render that drew the
      // button. Both checks have to come before the copy, so that no link goes out for a room that
      // isn't joined or hasn't synced yet.
      const room = getRoomState()
      must(room.joined && room.role === 'dm', 'Start a session before inviting players.')
      must(room.lastSync > 0, 'Wait for the current session to finish loading before copying its invitation.')
      await copyCharacterLink(room, character)
    })
  return (
    <div>
      <p className="small">
        Player invitations work only during the current session. Manage each player's permissions in Players &
        permissions. Offline play is available only to the campaign's DM.
      </p>
      {joined ? (
        <ul className="hub-links">
          {characters.map(({ id, name, portrait }) => (
            <li key={id}>
              <Person small name={name} portrait={portrait} />
              <span className="name">{name}</span>
              <Button variant="secondary" disabled={lastSync === 0 || viewOnly} onClick={() => void copyLink(id)}>
                Copy link
              </Button>
            </li>
          ))}
        </ul>
      ) : (
        <p className="small hint">
          Start a room to invite players. Existing campaign backups and activity reports remain readable by the DM.
        </p>
      )}
    </div>
  )
}

/** What a player did on a device of their own, on its way into the DM's campaign. */
function ManualSharingPanel() {
  const { joined } = useRoomState()
  const isDm = useSeat().role === 'dm'
  const { takeBill } = useLedgerActions()
  const take = async (file: File) => {
    // The import starts only after a yes. Declining ends here, with the chosen file never handed
    // to takeBill.
    const isSure = await askConfirm({
      title: 'Import player activity?',
      body: `${file.name}: account, inventory, and stock changes will be checked against the original player copy. Conflicting reports are rejected without applying changes.`,
      tone: 'danger',
      copy: ledgerActions.download,
      confirmLabel: 'Check and import',
    })
    if (isSure) await reportFailure(() => takeBill(file), 'Import failed.')
  }
  // Being in a room is tested before the role, so a DM who has joined gets this notice too and no
  // import button. The import is left to a DM outside a room.
  if (joined)
    return (
      <p className="small hint">
        Shared modes synchronize player activity directly. Leave the room before importing or exporting player reports.
      </p>
    )
  if (!isDm)
    return <p className="small hint">Join the DM’s current session to play. Campaign data stays with the DM.</p>
  return (
    <div className="grid justify-items-start gap-2">
      <p className="small hint">
        Import an existing player activity report to recover earlier offline play. Conflicting funds, inventory, and
        stock changes are rejected. Players must use a current session invitation for future play.
      </p>
      <FileButton
        label="Import player activity"
        accept="application/json,.json"
        disabled={false}
        onChoose={(file) => void take(file)}
      >
        Import player activity
      </FileButton>
    </div>
  )
}
