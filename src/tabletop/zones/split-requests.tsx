/*
 * Shows a player the open wishes to leave the party: their own, which they can withdraw, and those
 * of others that are up for a vote in which they have a say. The requests are read from the table
 * on each render, and a button sends its command through one shared `act`, which locks all the
 * cards until the command is done. Beside the cards, an effect compares the status of each own
 * request with the one it saw before, so that an ending is told once, even when no card is left to
 * draw. Both kinds of vote card share the tally and the clock.
 */
import { Check, Clock } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import { reportCommand } from '#ledger/run.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ZoneRequest } from '#model/records/party/zone-request.ts'
import { placeKeyName } from '#model/rules/world/place-keys.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'
import {
  forgetAnswer,
  forgetSeparation,
  requestCharacterName,
  requestMapName,
  tellEndedRequest,
} from '../follow/tell-move.ts'
import { campaignNow } from '#storage/state/room-link.ts'
import { countVoteAt } from './count-vote.ts'
import './split-requests.css'

interface SplitRequestsProps {
  table: CampaignTable
  seat: Seat
}

/**
 * One array for all renders. A fresh `[]` each time would count as changed requests and run the
 * effect in `useEndings` after every render.
 */
const none: readonly ZoneRequest[] = []

/** What players decide together: who may leave the party, and what became of their own wish to. */
export function SplitRequests({ table, seat }: SplitRequestsProps) {
  // Any role but a player gets the empty list, so the hooks below still run and nothing is drawn.
  const requests = seat.role === 'player' ? (table.journal.world?.zoneRequests ?? none) : none
  // Empty while no command runs. The cards don't look at which id it is, only at whether there is
  // one.
  const [busyId, setBusyId] = useState('')
  const { viewOnly: isPaused = false } = useRoomLink()
  // Has to stay above the early return: hooks must run on every render, and the ending of the last
  // open request is just what leaves no card to show.
  useEndings(table, seat, requests)
  const open = requests.filter(({ status }) => status === 'open')
  const isOwn = ({ purseId }: ZoneRequest) => seat.purseIds.includes(purseId)
  const own = open.filter(isOwn)
  // `mine` has three states: undefined for a player without a say in this vote, null for one who
  // has not voted yet, and otherwise the vote given. So null must pass here, and a plain truth
  // test would hide the card from those who still have to vote. Requests of others that wait for
  // the session's end are left out.
  const votes = open.filter(
    (request) => request.mode === 'vote' && !isOwn(request) && request.tally?.mine !== undefined,
  )
  if (own.length + votes.length === 0) return null
  const act = async (requestId: string, command: DeviceCommand) => {
    setBusyId(requestId)
    await reportCommand(command, { fallback: "That didn't go through. Try again." })
    setBusyId('')
  }
  // One flag for all the cards: a command on one request disables the buttons of the others too,
  // and so does a room that is view-only.
  const card = { table, act, isBusy: busyId !== '' || isPaused }
  return (
    <div role="group" aria-label="Party-split requests" className="split-requests">
      {own.map((request) => (
        <OwnRequest key={request.id} {...card} request={request} />
      ))}
      {votes.map((request) => (
        <VoteCard key={request.id} {...card} request={request} />
      ))}
    </div>
  )
}

/** Tells when one of the player's own wishes ends. One that had ended before this was shown is no news. */
function useEndings(table: CampaignTable, { purseIds }: Seat, requests: readonly ZoneRequest[]): void {
  // The status each own request had when last looked at. It is a ref because a change to it needs
  // no new render.
  const seen = useRef(new Map<string, ZoneRequest['status']>())
  // An effect event sees the newest table and purses without making them triggers, so the statuses
  // are compared when the requests change and not with every other change at the table.
  const tell = useEffectEvent(() => {
    for (const request of requests) {
      if (!purseIds.includes(request.purseId)) continue
      // Read before it is overwritten on the next line. A request first seen as open gives
      // undefined, which clears the purse's earlier answer. Once it is no longer open, `last` is
      // 'open' and the ending is told. On the pass after that, `last` is the ended status, so
      // nothing is told twice.
      const last = seen.current.get(request.id)
      seen.current.set(request.id, request.status)
      if (last === undefined && request.status === 'open') forgetAnswer(request.purseId)
      if (last === 'open' && request.status !== 'open') tellEndedRequest(table, request)
    }
  })
  useEffect(() => tell(), [requests])
  // Keyed on the whole table, so it also runs when something other than the requests has changed.
  useEffect(() => forgetSeparation(table, purseIds), [table, purseIds])
}

interface CardProps {
  table: CampaignTable
  request: ZoneRequest
  act: (requestId: string, command: DeviceCommand) => Promise<void>
  isBusy: boolean
}

/**
 * Draws one of two cards: a request with the mode 'session-end' waits in a queue, and one with any
 * other mode is shown as a vote of the party. Both use the same withdraw button.
 */
function OwnRequest({ table, request, act, isBusy }: CardProps) {
  const { id: requestId, mode, purseId, toMapId, fromZone, deadline, majority, sessionId } = request
  const name = requestCharacterName(table, purseId)
  const destination = <strong>{requestMapName(table, toMapId)}</strong>
  // Without a session to be found, the label below is just "Queued", with no name after it.
  const session = findById(table.journal.sessions, sessionId ?? '')
  const withdraw = (
    <Button
      variant="secondary"
      disabled={isBusy}
      onClick={() => void act(requestId, { kind: 'zone-request-withdraw', requestId })}
    >
      Withdraw
    </Button>
  )
  if (mode === 'session-end')
    return (
      <section role="status" aria-label="Waiting for the session to end" className="split-card">
        <h2 className="subheading">Waiting for the session to end</h2>
        <p>
          {name} will go to {destination} when the DM ends the session, if it still makes sense then. The DM may also
          decide sooner.
        </p>
        <div className="split-card-acts">
          {withdraw}
          <span className="split-clock">
            <Clock className="ico" aria-hidden /> Queued{session && ` · ${session.name}`}
          </span>
        </div>
        <p className="small hint">If the party moves first, the DM sees whether this request still applies.</p>
      </section>
    )
  return (
    <section role="status" aria-label="Asking the party" className="split-card">
      <h2 className="subheading">Asking the party…</h2>
      <p>
        Going to {destination} would split {name} off. Your DM set this to a party vote (
        {majority === 'unanimous' ? 'unanimous' : 'majority'}).
      </p>
      <div className="split-state">
        <VoteTally request={request} />
        {deadline !== undefined && <VoteClock requestId={requestId} deadline={deadline} suffix=" left" />}
      </div>
      <div className="split-card-acts">{withdraw}</div>
      <p className="small hint">
        Your token stays in {placeKeyName(table, fromZone)} until the vote passes. A tie keeps the party together.
      </p>
    </section>
  )
}

/** Somebody else would like to leave: this player has a word in it. */
function VoteCard({ table, request, act, isBusy }: CardProps) {
  const { id: requestId, purseId, toMapId, fromZone, deadline, tally } = request
  const name = requestCharacterName(table, purseId)
  const textId = useId()
  // Before this player has voted, `mine` is null: 'yes' is drawn as the primary button, but
  // neither button counts as pressed. After a 'no', that button is the primary one, is pressed and
  // has the check mark. Both stay usable, because a second vote changes the first.
  const choice = (vote: 'yes' | 'no', label: ReactNode) => (
    <Button
      variant={vote === (tally?.mine ?? 'yes') ? 'primary' : 'secondary'}
      aria-pressed={tally?.mine === vote}
      disabled={isBusy}
      onClick={() => void act(requestId, { kind: 'zone-vote', requestId, vote })}
    >
      {tally?.mine === vote && <Check className="ico" aria-hidden />}
      {label}
    </Button>
  )
  return (
    <section
      role="alertdialog"
      aria-label="Party vote"
      aria-describedby={textId}
      className="split-card"
      data-tone="paper"
      data-voted={Boolean(tally?.mine)}
    >
      <div id={textId}>
        <h2 className="subheading">
          {name} wants to leave {placeKeyName(table, fromZone)}
        </h2>
        <p>
          If the vote passes, {name} goes to <strong>{requestMapName(table, toMapId)}</strong> and is no longer with the
          party. You can merge again when you meet up.
        </p>
      </div>
      <div className="split-state">
        <VoteTally request={request} />
        {deadline !== undefined && <VoteClock requestId={requestId} deadline={deadline} />}
      </div>
      <div className="split-card-acts">
        {choice('yes', `Let ${name} go`)}
        {choice('no', 'Keep together')}
      </div>
      <p className="small hint">The DM can approve or reject at any time. You can change your vote until it closes.</p>
    </section>
  )
}

function VoteTally({ request: { tally } }: Pick<CardProps, 'request'>) {
  // A request without a tally counts as three zeros and draws no marks.
  const { yes = 0, no = 0, waiting = 0 } = tally ?? {}
  // One entry for each voter, with those who still have to vote last: 1 yes, 0 no and 1 waiting
  // give 'yes' and ''. The counts must be whole and not negative, or `Array` throws.
  const votes = [...Array<string>(yes).fill('yes'), ...Array<string>(no).fill('no'), ...Array<string>(waiting).fill('')]
  return (
    <p role="img" aria-label={`${yes} yes, ${no} no, ${waiting} waiting`} className="split-tally">
      {votes.map((vote, index) => (
        // oxlint-disable-next-line react/no-array-index-key -- they are only counted
        <i key={index} data-vote={vote} />
      ))}{' '}
      {yes} yes · {no} no · {waiting} waiting
    </p>
  )
}

/** "4:07". */
export function countdownText(deadline: number, now: number): string {
  // Rounded to the nearest second and held at zero, so a deadline that has passed reads "0:00".
  // With 247,400 ms left this gives 247, which the next line turns into 4 minutes and 7 seconds.
  const seconds = Math.max(0, Math.round((deadline - now) / 1000))
  // Minutes are not carried over into hours: 3,900 seconds read "65:00".
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

/** Counts down to the end of a vote, and then has it counted. */
function VoteClock({ requestId, deadline, suffix = '' }: { requestId: string; deadline: number; suffix?: string }) {
  // `campaignNow` is handed over uncalled, so React reads it once for the first render. Later
  // times arrive through `setNow`, which `countVoteAt` is given below.
  const [now, setNow] = useState(campaignNow)
  useEffect(() => countVoteAt(deadline, requestId, setNow), [requestId, deadline])
  return (
    <span className="split-clock" role="timer">
      <Clock className="ico" aria-hidden /> {countdownText(deadline, now)}
      {suffix}
    </span>
  )
}
