import { useNavigate } from '@tanstack/react-router'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { must } from '#model/base/refusal.ts'
import { characterToTakeAlong } from '#model/rules/characters/character-sheet-view.ts'
import { downloadCharacter } from '#party/sheet/download-character.ts'
import type { SaveCopy } from '#platform/dialogs.ts'
import { toast } from '#platform/toasts.ts'
import { lookupRoom } from '#rooms/client/look-up-room.ts'
import { getSeat } from '#storage/device/seat.ts'
import { ownsOpenCampaign } from '#storage/device/whose.ts'
import { editingEnds } from '#shell/session/editing-ends.ts'
import { Button } from '#ui/controls/button.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { AccountCharacterImport } from './account-character-import.tsx'
import { CampaignSize } from './campaign-size.tsx'
import { isAccountSeat, OtherTables } from './other-tables.tsx'
import { Participants } from './participants.tsx'
import { useRoomActions } from './room-action.tsx'
import { RoomCard } from './room-card.tsx'
import { RoomSettings } from './room-settings.tsx'
import { SessionsOnTheirWay } from './sessions-on-their-way.tsx'
import { TurnControls } from './turn-controls.tsx'
import { useRoomArrival } from './use-room-arrival.ts'

/** By the line above, in whose place these words would come a second time. */
const connectionIsTold = ''

/** The room that this device sits in: who is there, whose move it is, and what the DM can do about it. */
export function JoinedRoom() {
  const { role, code } = useRoomState()
  const isHost = role === 'dm'
  // Until the room has answered, nobody knows whose turn it is, and what stood below that would be pushed away.
  const arrival = useRoomArrival()
  if (arrival === 'coming')
    return (
      <div className="hub-main">
        <Waits>{connectionIsTold}</Waits>
      </div>
    )
  return (
    <>
      {isHost && <RoomCard />}
      <div className="hub-main">
        {isHost && <SessionsOnTheirWay />}
        {arrival === 'away' ? (
          <Waits>{connectionIsTold}</Waits>
        ) : (
          <>
            <TurnControls />
            <Participants />
          </>
        )}
        {/* The DM's own campaign opens without a connection, too. */}
        <OtherTables key={`tables ${code}`} />
        {arrival !== 'away' && (
          <>
            {isHost ? <RoomSettings /> : <AccountCharacterImport key={code} code={code} />}
            {isHost && <CampaignSize key={code} />}
          </>
        )}
        {isHost && (
          <div className="hub-exits">
            <HostExits />
          </div>
        )}
      </div>
      {/* Players come here to end their turn, and seldom to invite somebody or to leave. */}
      {!isHost && (
        <div className="hub-player-card">
          <RoomCard />
          <PlayerExit />
        </div>
      )}
    </>
  )
}

/** Families and clubs who closed it each week sent a new link each week, and everybody chose their character anew. */
const goOnText =
  '\n\nTo play on another day, press “End play & keep room online” instead: your players keep their characters, and need no new link.'

/*
 * With a connection, the way out isn't locked when the room doesn't answer: what it says then tells why.
 */

function HostExits() {
  const { viewOnly } = useRoomState()
  const { isBusy, isOnline, isLocked, changeWhenSure } = useRoomActions()
  const editingText = useLedgerValue(editingEnds) ?? ''
  const endPlay = () =>
    changeWhenSure(
      {
        title: 'End play and keep room online?',
        body: `Archive this session and keep player sheets and campaign information available to view. Player changes and rolls pause until you resume play, also what players did offline and haven’t sent yet. The join link ends. Resolve pending turns first. You can then leave the room online and return from My account.${editingText}`,
        confirmLabel: 'End play & keep room online',
      },
      (room) => room.endSession(),
      'Session ended. Room remains online.',
    )
  const close = () =>
    changeWhenSure(
      {
        title: 'Close room and revoke player access?',
        body: `This archives the session and closes the room for everyone. Player access is cleared; reports of its sessions stay in My account. Players find their private journal notes again when they next play the same character: guests on the same device, under the same name. Pending changes must be resolved first: what players did offline and haven’t sent yet doesn’t reach the campaign any more.${viewOnly ? '' : goOnText}`,
        confirmLabel: 'Close room & revoke access',
      },
      (room) => room.setRoomMode('local'),
    )
  return (
    <>
      {!viewOnly && (
        <Button variant="secondary" disabled={isLocked} onClick={() => void endPlay()}>
          End play & keep room online
        </Button>
      )}
      <Button variant="ghost" className="loss" disabled={isBusy || !isOnline} onClick={() => void close()}>
        Close room & revoke access
      </Button>
    </>
  )
}

/** Once its player has left, only the DM can hand the character out. */
function saveOwnCharacter(): SaveCopy | undefined {
  const { table } = getSnapshot()
  if (!table) return undefined
  const own = table.purses.find(({ id, kind }) => kind === 'character' && getSeat().purseIds.includes(id))
  return own && (() => downloadCharacter(characterToTakeAlong(table, own)))
}

function PlayerExit() {
  const isOwn = isAccountSeat()
  const left = isOwn
    ? 'Reports of ended sessions stay in My account. Your private journal notes are back once you play here again.'
    : 'Your private journal notes are back once you play here again under the same name, on this device or with a fresh invitation from the DM. Do others use this device? They could open them, too: instead, keep your seat in an account, and sign out.'
  const { code, inviteSession, viewOnly } = useRoomState()
  const navigate = useNavigate()
  const { isBusy, isOnline, changeRoom, changeWhenSure } = useRoomActions()
  /** As somebody that is free there. */
  const joinAgain = (characterId: string | undefined) =>
    navigate({ to: '/share', search: { join: code, session: inviteSession }, state: { characterId } })
  const playAnother = () =>
    changeWhenSure(
      {
        title: 'Play another character?',
        body: `Resolve pending changes first. Your old character is free for others then. Your private journal notes come along${isOwn ? '' : ' under the same name'}; your private messages stay with the old character.${isOwn ? '' : ' Do two of you share this device? Keep yours, and open the invitation in a second tab for the other.'}`,
        confirmLabel: 'Choose another character',
      },
      async (room) => {
        // Whoever leaves for nobody would sit outside with the dead.
        const { characters } = await lookupRoom(code, inviteSession)
        const other = characters.find(({ id }) => !getSeat().purseIds.includes(id))
        must(other, 'No other character is free yet. Ask your DM to add or release one.')
        await room.leaveRoom()
        await joinAgain(other.id)
      },
    )
  const leave = () => {
    const copy = saveOwnCharacter()
    const [characterId] = getSeat().purseIds
    const kept = copy ? `${left} A copy takes your character along, to any campaign.` : left
    return changeWhenSure(
      {
        title: 'Leave this room?',
        body: `Resolve pending changes first. Leaving releases your character and clears campaign access from all your devices. ${kept}`,
        confirmLabel: 'Leave room',
        copy,
      },
      async (room) => {
        await room.leaveRoom()
        // Nothing else on the device leads back to whoever pressed it for fun, and the link is in somebody else's messages.
        const action = { label: 'Join again', onClick: () => void joinAgain(characterId) }
        toast.success('You left the room.', viewOnly ? {} : { duration: 60_000, action })
      },
    )
  }
  return (
    <>
      {!viewOnly && (
        <Button variant="ghost" disabled={isBusy || !isOnline} onClick={() => void playAnother()}>
          Play another character
        </Button>
      )}
      <Button variant="ghost" className="loss" disabled={isBusy || !isOnline} onClick={() => void leave()}>
        Leave room
      </Button>
      {/* Whoever is the DM elsewhere finds that among the other tables. */}
      {isOwn && !ownsOpenCampaign() && (
        <Button
          id="own-campaign"
          variant="ghost"
          disabled={isBusy}
          onClick={() => void changeRoom((room) => room.goBackAsDm())}
        >
          Open a campaign of your own
        </Button>
      )}
    </>
  )
}
