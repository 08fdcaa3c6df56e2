/*
 * Lets the host decide what each seated player may do, and bring back or shut out those who have
 * left. RoomSettings lists seats first and departed ones after them, in reverse order of the
 * room's list. Each row sends its changes through the shared room actions as a seatAction with the
 * seat's id, so isLocked disables the rows' changing buttons together. What the rows show comes
 * from the published room state, apart from a checkbox that shows the wish until its request is
 * done.
 */
import { useState } from 'react'
import type { DepartedSeat, SeatEntry } from '#contract/rooms/room-answers.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { RoomState } from '#storage/state/room-state.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { copyFreshInvitation } from './hand-out.ts'
import { seatName } from './participants.tsx'
import { ReleaseButton } from './release-button.tsx'
import { useRoomActions } from './room-action.tsx'

/**
 * Kick and ban share this text, built from the room as it was when the button was pressed. In a
 * view-only room it points to the time when play resumes, since the share buttons are disabled
 * there.
 */
const linkChanged = ({ viewOnly }: RoomState) =>
  `Done. The join link changed, so the old one no longer works. ${
    viewOnly
      ? 'Players can be invited again when play resumes.'
      : 'Use Share join link to invite anyone still to join; seated players keep playing.'
  }`

/** Who may do what in the room, and who has to go. */
export function RoomSettings() {
  const { seats, departed } = useRoomState()
  return (
    <FoldSection title="Room settings" hint="Player permissions and turn order.">
      <p className="small hint">Manage who can spend party funds or release a character so someone can join again.</p>
      {seats.some(({ role }) => role === 'player') && (
        <ul className="hub-farewells small hint">
          <li>
            <strong>Dismiss player</strong> releases the character. The join link still works for the player. On a new
            device, a fresh invitation brings back their private notes, too.
          </li>
          <li>
            <strong>Kick</strong> changes the join link. Coming back takes a fresh invitation from you.
          </li>
          <li>
            <strong>Ban</strong> changes the join link. The player’s account can’t come back to this room.
          </li>
        </ul>
      )}
      <ul className="mt-2">
        {seats.map((seat) => (
          <SeatRights key={seat.id} seat={seat} />
        ))}
        {/* Where players come on other devices each week, it is a long list. */}
        {departed.toReversed().map((member) => (
          <Departed key={member.id} member={member} />
        ))}
      </ul>
    </FoldSection>
  )
}

/** Two may have the same name. */
function useNameWithCharacter(seat: SeatEntry | DepartedSeat): string {
  const character = useLedgerValue(({ purses }) => findById(purses, seat.purseId ?? '')?.name)
  // A player Jo with the character Ana reads “Jo (Ana)”, on the row and in the labels and
  // questions made from it. Without a purse, or where the purse is no longer found, seatName
  // decides.
  return character ? `${seat.name} (${character})` : seatName(seat)
}

/**
 * The buttons follow from status and invitation. A kicked player can get a fresh invitation even
 * where one exists, so both buttons may show. A banned one can't have one made. Any other status
 * offers to make one only while there is none. Copying ignores isLocked, as it doesn't go through
 * changeRoom.
 */
function Departed({ member }: { member: DepartedSeat }) {
  const { id, status, purseId, invitation } = member
  const name = useNameWithCharacter(member)
  const room = useRoomState()
  const { isLocked, changeRoom } = useRoomActions()
  return (
    <li className="hub-right hub-right--gone">
      <span className="name">
        {name} <span className="hint">· {status}</span>
      </span>
      <div className="actions">
        {(status === 'kicked' || (status !== 'banned' && !invitation)) && (
          <Button
            variant="secondary"
            aria-label={`Create fresh invitation for ${name}`}
            disabled={isLocked}
            onClick={() => void changeRoom((tools) => tools.seatAction('invite', id))}
          >
            Create fresh invitation
          </Button>
        )}
        {invitation && (
          <Button variant="secondary" onClick={() => void copyFreshInvitation(room, invitation, purseId)}>
            Copy fresh invitation
          </Button>
        )}
      </div>
    </li>
  )
}

/**
 * Every seat gets “Make current turn” in a room that isn't live, the DM's own included. Party
 * funds, dismissing, kicking and banning are for players only.
 */
function SeatRights({ seat }: { seat: SeatEntry }) {
  const room = useRoomState()
  const { isLocked, changeRoom, changeWhenSure } = useRoomActions()
  const { id, role, allowParty } = seat
  const name = useNameWithCharacter(seat)
  // The box shows what was chosen while the room is still being told.
  const [wished, setWished] = useState<boolean>()
  const allow = async (checked: boolean) => {
    // Set before the request, so the box follows the press at once. It is read with ??, so an
    // unticked wish (false) counts too and only undefined falls back to allowParty.
    setWished(checked)
    await changeRoom((tools) => tools.seatAction('permission', id, { allowParty: checked }))
    // Hands the box back to the room's own value. Were the wish kept, a later change of the
    // permission would stay hidden behind it.
    setWished(undefined)
  }
  // Asks first and hands the action over as a function, so the request isn't made by pressing the
  // button alone. The dialog warns about pending turns, which ban's dialog doesn't mention.
  const kick = () =>
    changeWhenSure(
      {
        title: `Kick ${name}?`,
        body: 'Rejoining requires a fresh invitation. The join link changes; seated players keep playing. Pending turns must be resolved first.',
        confirmLabel: 'Kick player',
      },
      (tools) => tools.seatAction('kick', id),
      linkChanged(room),
    )
  const ban = () =>
    changeWhenSure(
      {
        title: `Ban ${name} from this campaign?`,
        body: 'Campaign access and reports will be blocked. The join link changes; seated players keep playing.',
        confirmLabel: 'Ban player',
      },
      (tools) => tools.seatAction('ban', id),
      linkChanged(room),
    )
  return (
    <li className="hub-right">
      <span className="name">{name}</span>
      {!room.live && (
        <Button
          variant="secondary"
          disabled={isLocked}
          onClick={() => void changeRoom((tools) => tools.seatAction('start', id))}
        >
          Make current turn
        </Button>
      )}
      {role === 'player' && (
        <>
          <CheckboxRow
            label="Allow party fund"
            checked={wished ?? allowParty}
            disabled={isLocked}
            onChange={(checked) => void allow(checked)}
          />
          <div className="actions">
            <ReleaseButton seats={[seat]}>Dismiss player</ReleaseButton>
            <Button variant="ghost" aria-label={`Kick ${name}`} disabled={isLocked} onClick={() => void kick()}>
              Kick
            </Button>
            <Button variant="ghost" aria-label={`Ban ${name}`} disabled={isLocked} onClick={() => void ban()}>
              Ban
            </Button>
          </div>
        </>
      )}
    </li>
  )
}
