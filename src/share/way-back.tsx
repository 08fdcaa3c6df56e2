import { useLocation, useRouter } from '@tanstack/react-router'
import { clsx } from 'clsx'
import { useEffect, useRef, useState } from 'react'
import { formatMoment } from '#platform/format-moment.ts'
import { toast } from '#platform/toasts.ts'
import { roomClosedText, wayBackText } from '#contract/rooms/room-answers.ts'
import { sharedCampaignLabel } from '#contract/rooms/shared-campaign-label.ts'
import { failureText } from '#platform/failure-text.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { useWantedPage } from '#shell/links/use-wanted-page.ts'
import { type LastSeat, listLastSeats } from '#storage/device/room/last-seats.ts'
import { Button } from '#ui/controls/button.tsx'
import { Person } from '#ui/icons/person.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import type { Invitation } from './invitation.ts'
import { StillWaiting, useRoomActions } from './room-action.tsx'
import { TableScene } from './table-scene.tsx'

/** A seat that is gone from its room, and why nobody goes on there. */
export interface LostSeat {
  purseId: string | undefined
  why: string
}

/** The seats that this browser had in the room of an invitation, unless that one is meant for something else. */
export function seatsFor({ code, character, invitation }: Invitation): LastSeat[] {
  if (invitation) return []
  return listLastSeats().filter((seat) => seat.code === code && (!character || seat.purseIds.includes(character)))
}

interface WayBackProps {
  /** Two players of one phone have one each. */
  seats: readonly LastSeat[]
  /** Tells when somebody begins and ends taking a seat. */
  onSeating: (isSeating: boolean) => void
  onBack: () => void
  /** The player wants another character, or has lost this one. */
  onOther: (lost?: LostSeat) => void
}

/** What an invitation shows to somebody who sat in its room before. */
export function WayBack({ seats, onSeating, onBack, onOther }: WayBackProps) {
  const { isBusy } = useRoomActions()
  const [latest, ...others] = seats
  if (!latest) return null
  const { code, campaignName, character } = latest
  return (
    <>
      <div className="join-head">
        <Button variant="ghost" disabled={isBusy} onClick={onBack}>
          Back
        </Button>
        <h2 className={clsx('join-name', !campaignName && 'join-name--code')}>
          {campaignName || sharedCampaignLabel(code)}
        </h2>
      </div>
      <TableScene>
        {others.length === 0 && (
          <span className="join-seated">
            <Person name={character} />
          </span>
        )}
      </TableScene>
      {seats.map((seat) => (
        <LastSeatSlip
          key={seat.seatId}
          seat={seat}
          isNamed={others.length > 0}
          onSeating={onSeating}
          onLost={onOther}
        />
      ))}
      <Button variant="secondary" disabled={isBusy} onClick={() => onOther()}>
        Choose another character
      </Button>
    </>
  )
}

interface LastSeatSlipProps extends Partial<Pick<WayBackProps, 'onSeating'>> {
  seat: LastSeat
  /** One of several, so it says which campaign it is. */
  isNamed?: boolean
  onLost: (lost: LostSeat) => void
}

export function LastSeatSlip({ seat, isNamed = false, onSeating, onLost }: LastSeatSlipProps) {
  const { code, seatId, character, player, campaignName, purseIds, at } = seat
  const { isLocked, runRoomAction } = useRoomActions()
  const router = useRouter()
  const wanted = useWantedPage()
  const [fault, setFault] = useState('')
  const [isSeating, setSeating] = useState(false)
  const kept = seat.waiting ? ' What you did without a connection is kept here until then.' : ''
  const goOn = () =>
    runRoomAction(async () => {
      setFault('')
      setSeating(true)
      onSeating?.(true)
      try {
        const { goOnInRoom, isAccessEnded } = await loadRoomTools()
        try {
          await goOnInRoom(seat)
        } catch (error) {
          if (!isAccessEnded(error)) throw error
          const told = failureText(error)
          const way = {
            'This browser is not seated at that table.': `${character} has no seat there any more. Join again.`,
            [roomClosedText]: `${told} ${wayBackText}`,
          }[told]
          return onLost({ purseId: purseIds[0], why: way ? way + kept : told })
        }
        // Until the next screen is there, they are still sitting down: the invitation is not for somebody in the room.
        await router.navigate({ href: wanted, replace: true })
        toast.success(`You're playing ${character}`)
      } catch (error) {
        const told = failureText(error, 'The room could not be reached.')
        setFault(told + kept)
      } finally {
        setSeating(false)
        onSeating?.(false)
      }
    })
  // Whoever came from the gate to go on has said so already. After a failure, the button is there to try again.
  const isWanted = useLocation({ select: ({ hash }) => hash === `go-on-${seatId}` })
  const hasBegun = useRef(false)
  useEffect(() => {
    if (!isWanted || isLocked || hasBegun.current) return
    hasBegun.current = true
    void goOn()
  })
  return (
    <div className={clsx('join-slip join-slip--back', isNamed && 'join-slip--listed')} data-tone="paper">
      <p>
        {/* On a club's tablet, whoever plays the character next shall not take it for theirs. */}
        <strong>{player || character} still has a seat here.</strong>
        {/* A campaign that was handed on, or shared anew, has several rooms of one name. */}
        {isNamed && (
          <span className="small hint block">
            {campaignName || sharedCampaignLabel(code)} · last played {formatMoment(at)}
            {seat.waiting && ' · what you did last waits until you go on'}
          </span>
        )}
      </p>
      <Button disabled={isLocked} onClick={() => void goOn()}>
        {isSeating ? 'Joining…' : `Go on as ${character}`}
      </Button>
      <StillWaiting isWaiting={isSeating} />
      <ErrorLine>{fault}</ErrorLine>
    </div>
  )
}
