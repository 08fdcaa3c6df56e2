import { useLocation } from '@tanstack/react-router'
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import type { RoomLookup } from '#contract/rooms/room-answers.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { readJoinName } from '#rooms/join-memory.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { subscribeVerifiedAccount, verifiedAccountId } from '#storage/device/whose.ts'
import { Button } from '#ui/controls/button.tsx'
import { PersonChoice } from '#ui/controls/person-choice.tsx'
import { Form } from '#ui/controls/form.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { askIfBack, namesakeText } from './ask-if-back.ts'
import { StillWaiting, useRoomActions } from './room-action.tsx'

interface JoinFormProps {
  room: string
  /** The room's DM plays along as a guest: their account has the DM's seat. */
  isDm: boolean
  /** Whom the account that is signed in plays there already. */
  own: RoomLookup['characters'][number] | undefined
  characters: RoomLookup['characters']
  chosen: RoomLookup['characters'][number] | undefined
  onChoose: (id: string) => void
  /** The DM sent this invitation to one player alone. */
  isInvited: boolean
  /** Why the room didn't take the player. */
  fault: string
  onJoin: (purseId: string, character: string, name: string) => Promise<void>
}

/** The slip that a player signs: a character and a name. */
export function JoinForm({ room, isDm, own, characters, chosen, onChoose, isInvited, fault, onJoin }: JoinFormProps) {
  const { isBusy, isLocked } = useRoomActions()
  const [known] = useState(() => readJoinName(room, characters))
  const [name, setName] = useState(known.name)
  const isNameProof = known.isAsked || isInvited
  const [error, setError] = useState('')
  const field = useRef<HTMLInputElement>(null)
  const submit = async () => {
    const player = name.trim()
    if (!player) {
      setError('Enter the name the party should call you.')
      field.current?.focus()
    } else if (chosen && (await askIfBack(room, chosen.id, player))) {
      setError('')
      await onJoin(chosen.id, chosen.name, player)
    } else if (chosen) setError(namesakeText)
  }
  return (
    <Form className="join-form" aria-label="Join room" onSend={submit}>
      {!isDm && <SeatOwner played={own?.id === chosen?.id ? undefined : own?.name} />}
      <p className="small hint">Choose your character, then join.</p>
      <PersonChoice
        label="Choose your character"
        name="join-character"
        people={characters}
        value={chosen?.id}
        onChange={onChoose}
        disabled={isBusy}
      />
      <p className="small hint">
        Is your character missing? Ask the DM to add it. If you have played it before, go on in that browser, or ask the
        DM to release it. <AccountSeat />
      </p>
      <div className="join-slip" data-tone="paper">
        <label className="field">
          <span className="label">Your name</span>
          <TextInput
            ref={field}
            className="input--blank"
            value={name}
            placeholder="What should the party call you?"
            maxLength={80}
            autoComplete="nickname"
            enterKeyHint="go"
            aria-invalid={error !== ''}
            aria-describedby={(error && 'join-name-error') || (isNameProof ? 'join-name-hint' : undefined)}
            onChange={(value) => {
              setName(value)
              if (value.trim()) setError('')
            }}
          />
        </label>
        <Button type="submit" disabled={isLocked || !chosen}>
          {/* One is chosen from the beginning: whoever only writes their name would sit down as somebody else. */}
          {isBusy ? 'Joining…' : `Join room${chosen && characters.length > 1 ? ` as ${chosen.name}` : ''}`}
        </Button>
        {isNameProof && (
          <p id="join-name-hint" className="small hint basis-full">
            Have you played here before? The name you had brings back your private notes.
          </p>
        )}
        <StillWaiting isWaiting={isBusy} />
        <ErrorLine id="join-name-error">{error || fault}</ErrorLine>
      </div>
      <p className="small hint">
        You need no account. To come back, open the link again in this browser. Private windows and many school
        computers forget your character and your private notes: sign in first there. Campaigns of your own on this
        device stay as they are.
      </p>
    </Form>
  )
}

/** On a new device, a seat that belongs to an account is there again for whoever signs in. */
export function AccountSeat() {
  const invitation = useLocation({ select: ({ href }) => href })
  if (useSyncExternalStore(subscribeVerifiedAccount, verifiedAccountId)) return null
  return (
    <>
      Did you play here with an account?{' '}
      <TextLink href={`/account?${new URLSearchParams({ from: invitation }).toString()}#account-sign-in`}>
        Sign in
      </TextLink>{' '}
      to go on at your table.
    </>
  )
}

/**
 * On a club's tablet, somebody else may still be signed in, who would read at home what is written in the seat. A family may
 * share an account: it has one seat in a room.
 */
function SeatOwner({ played }: { played: string | undefined }) {
  const accountId = useSyncExternalStore(subscribeVerifiedAccount, verifiedAccountId)
  const [name, setName] = useState('')
  useEffect(() => {
    if (!accountId) return
    accountRequest('auth/get-session').then(
      ({ user }) => setName(user?.name ?? ''),
      () => undefined,
    )
  }, [accountId])
  if (!accountId) return null
  return (
    <p className="banner">
      {name || 'An account'} is signed in here
      {played
        ? ` and plays ${played} already. With another character you join as a guest: only this browser keeps your seat.`
        : ': your seat and your private notes will be in that account.'}{' '}
      Not you? <TextLink href="/account">Sign out first</TextLink>
    </p>
  )
}
