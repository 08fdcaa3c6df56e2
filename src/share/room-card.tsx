/*
 * Renders the card that names the shared campaign and hands out the ways into its room. Room
 * state, the campaign's name and two values read from the ledger decide on every render which
 * parts appear; the card keeps no state of its own. Both invitation buttons pass the current room
 * to helpers of hand-out, wrapped in reportFailure. They are disabled while a room action locks
 * the controls or the room is view-only.
 */
import { reportFailure } from '#ledger/run.ts'
import { useCampaignName } from '#ledger/use-campaign-name.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { isPlayerCharacter } from '#model/rules/party/character-placement.ts'
import { isForThisMachineOnly } from '#platform/app-origins.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { purseAnchorId } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { isFromEarlier, sessionInfo } from '#shell/session/session-info.ts'
import { openSessionSheet } from '#shell/session/sheet-state.ts'
import { Button } from '#ui/controls/button.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { copySessionCode, shareJoinLink } from './hand-out.ts'
import { useRoomActions } from './room-action.tsx'

/** What this room is, and how others get into it. */
export function RoomCard() {
  const room = useRoomState()
  const name = useCampaignName()
  const { isLocked } = useRoomActions()
  // The role 'dm' makes the host; any other role gets the player's wording. Each of the three
  // paragraphs on reachability, characters and sessions tests isHost first, so a player sees none
  // of them.
  const isHost = room.role === 'dm'
  // Between sessions nobody can join, and the next one has another link.
  const isClosed = isLocked || room.viewOnly
  // Opening a room records no evening: that a session does.
  const info = useLedgerValue(({ journal }) => sessionInfo(journal))
  // Undefined both when sessionInfo gave nothing and when no session runs, which is why the
  // paragraph on sessions tests info as well. With info and nothing running it offers “Start a
  // session”; with a running session for which isFromEarlier holds, “Start the next session”; with
  // any other running session it stays away.
  const running = info?.running
  // An empty list of purses counts as being without a party, since some() is false on an empty
  // array. Purses that fail isPlayerCharacter don't help either, so a ledger may hold purses and
  // still show the hint.
  const isWithoutParty = useLedgerValue((table) => !table.purses.some((purse) => isPlayerCharacter(table, purse)))
  return (
    <section className="sheet hub-invitation" data-tone="paper" aria-label="Your shared campaign">
      <p className="caps hint">Your shared campaign</p>
      <h2 className="heading">{isHost ? 'Your party’s room' : 'Adventure together'}</h2>
      <dl className="lines">
        <div>
          <dt className="font-semibold">{name}</dt>
          <dd className="hint">{isHost ? 'You are the host' : 'You joined as a player'}</dd>
        </div>
        <div>
          <dt className="hint">Campaign ID</dt>
          <dd className="font-semibold" translate="no">
            {room.code}
          </dd>
        </div>
      </dl>
      <div className="actions">
        <Button disabled={isClosed} onClick={() => void reportFailure(() => shareJoinLink(room))}>
          Share join link
        </Button>
        <Button variant="secondary" disabled={isClosed} onClick={() => void reportFailure(() => copySessionCode(room))}>
          Copy session code
        </Button>
      </div>
      {isHost && isForThisMachineOnly && !room.viewOnly && (
        <p>
          Phones can’t open this link: the server lets only this computer in. Stop it, start it with{' '}
          <code>HOST=0.0.0.0 npm start</code>, and reload this page. Then share the link.
        </p>
      )}
      {isHost && isWithoutParty && (
        <p>
          Nobody can join yet: each player chooses one of your characters.{' '}
          <TextLink href={`/party#${purseAnchorId('new')}`}>Add characters</TextLink>
        </p>
      )}
      {isHost && room.live && !room.viewOnly && info && (!running || isFromEarlier(running)) && (
        <p>
          <TextButton onClick={openSessionSheet}>{running ? 'Start the next session' : 'Start a session'}</TextButton>
          {running
            ? ` if this is a new evening: “${running.name}” has run since ${formatMoment(running.startedAt)}.`
            : ', too: its recap tells only of what happens from then on.'}
        </p>
      )}
      <p className="say hint">
        {room.viewOnly
          ? 'Players can be invited again when play resumes.'
          : isHost
            ? 'Use Copy session code or Share join link to invite players. The campaign ID alone does not grant access.'
            : 'Your DM invites players to this room. Share the link only with someone your DM expects; the campaign ID alone does not grant access.'}
      </p>
    </section>
  )
}
