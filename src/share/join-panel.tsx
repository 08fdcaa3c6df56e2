import { useNavigate, useRouter } from '@tanstack/react-router'
import { clsx } from 'clsx'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { toast } from '#platform/toasts.ts'
import type { RoomLookup } from '#contract/rooms/room-answers.ts'
import { sharedCampaignLabel } from '#contract/rooms/shared-campaign-label.ts'
import { failureText } from '#platform/failure-text.ts'
import { findById } from '#model/base/index-of-id.ts'
import { lookupRoom } from '#rooms/client/look-up-room.ts'
import { cleanCampaignName } from '#rooms/campaign-names.ts'
import { armJoinTips, rememberJoinName } from '#rooms/join-memory.ts'
import { resumeMember } from '#rooms/resume-member.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { getRoomState } from '#rooms/room-state-store.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { wasGuests } from '#storage/device/room/last-seats.ts'
import { verifiedAccountId } from '#storage/device/whose.ts'
import { passOverEarlierTalk } from '#shell/chat/read-marks.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { Person } from '#ui/icons/person.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { assertLeadsIn, type Invitation, isRoomCode } from './invitation.ts'
import { AccountSeat, JoinForm } from './join-form.tsx'
import { StillWaiting, useRoomActions } from './room-action.tsx'
import { TableScene } from './table-scene.tsx'
import type { LostSeat } from './way-back.tsx'

declare module '@tanstack/react-router' {
  interface HistoryState {
    /** Who is free for a player whose own character has died. */
    characterId?: string
  }
}

interface FoundRoom {
  /** What the campaign is called; without a name, its code says which one it is. */
  name?: string | undefined
  characters: RoomLookup['characters']
  isDm?: boolean | undefined
  ownId?: string | undefined
}

interface JoinPanelProps {
  link: Invitation
  /** The seat that this browser had there until now. */
  lost?: LostSeat
  /** Tells when somebody begins and ends taking a seat. */
  onSeating: (isSeating: boolean) => void
  onBack: () => void
}

/** A player's way into a room: its code, then a character, then a name. An invitation brings the code along. */
export function JoinPanel({ link, lost, onSeating, onBack }: JoinPanelProps) {
  const { isBusy, isLocked, isOnline, runRoomAction } = useRoomActions()
  const router = useRouter()
  const navigate = useNavigate()
  const [code, setCode] = useState(link.code)
  const [found, setFound] = useState<FoundRoom>()
  const [chosenId, setChosenId] = useState<string>()
  const [fault, setFault] = useState('')
  const isLink = link.code !== '' && code === link.code
  const address = () => router.state.location.searchStr
  const lookUp = () => lookupRoom(code, isLink ? link.session : undefined)

  /** What goes wrong stays in sight: whoever is new here has to read it. */
  const attempt = (action: () => Promise<void>) =>
    runRoomAction(async () => {
      setFault('')
      await action().catch((error: unknown) => setFault(failureText(error, 'The room could not be reached.')))
    })

  const findCharacters = () =>
    attempt(async () => {
      const asked = address()
      const { characters, campaignName, isDm, ownId } = await lookUp()
      // Another invitation was opened meanwhile.
      if (address() !== asked) return
      // Of an account, the room itself knows whom it plays.
      const isOwn = ({ id }: { id: string }) => (lost ? id === lost.purseId : !verifiedAccountId() && wasGuests(id))
      const { characterId } = router.state.location.state
      const own = findById(characters, characterId ?? '') ?? characters.find(isOwn) ?? characters[0]
      if (isLink) assertLeadsIn(link, characters)
      const invited = isLink && link.character ? findById(characters, link.character) : own
      setFound({ characters, name: cleanCampaignName(campaignName), isDm, ownId })
      setChosenId(invited?.id)
      if (!invited && characters.length > 0)
        setFault('Your character isn’t free any more. Choose another one, or ask the DM to release it.')
      // What comes next loads while the player types a name.
      void loadRoomTools()
      void router.preloadRoute({ to: '/', search: { view: 'home' } })
    })

  // A link is looked up by itself, once: after a failure, the button is there to try again.
  const isLookedUp = useRef(link.code === '')
  const [isUnread, setUnread] = useState(link.code !== '')
  const isFollowing = isUnread && isOnline
  useEffect(() => {
    if (isLocked || isLookedUp.current) return
    isLookedUp.current = true
    void findCharacters().finally(() => setUnread(false))
  })

  useReleases(found !== undefined && !isBusy, async () => {
    const { characters } = await lookUp()
    // Unless it is about another room by now.
    setFound((known) => (known === found ? { ...known, characters } : known))
    // As where somebody is free from the beginning.
    if (found?.characters.length === 0) setChosenId(characters[0]?.id)
  })

  /** Somebody was faster: who is left shows at once, and the player chooses anew. */
  const offerOthers = async (goneId: string) => {
    const room = await lookUp().catch(() => undefined)
    if (!room) return
    const characters = room.characters.filter(({ id }) => id !== goneId)
    setFound((known) => known && { ...known, characters })
    setChosenId(undefined)
  }

  const join = async (purseId: string, character: string, name: string) => {
    onSeating(true)
    await attempt(async () => {
      const asked = address()
      const { invitation, session } = link
      const { joinRoom, isRefusedByRoom } = await loadRoomTools()
      try {
        await joinRoom(code, { purseId, name, ...(isLink && { invitation, sessionId: session }) })
      } catch (error) {
        if (isRefusedByRoom(error)) await offerOthers(purseId)
        throw error
      }
      // Whoever takes a second device has read on the first one what they have read.
      if (purseId !== found?.ownId) passOverEarlierTalk(await readCampaign(), getRoomState())
      rememberJoinName(name)
      armJoinTips()
      if (address() === asked) await navigate({ to: '/', search: { view: 'home' }, replace: true })
      toast.success(`You're playing ${character}`)
    })
    onSeating(false)
  }

  const choose = (id: string) => {
    setChosenId(id)
    setFault('')
  }
  const characters = found?.characters ?? []
  const [roomCode = ''] = code.toUpperCase().split('.')
  const chosen = characters.find(({ id }) => id === chosenId)
  return (
    <>
      <div className="join-head">
        <Button variant="ghost" disabled={isBusy} onClick={onBack}>
          Back
        </Button>
        <h2 className={clsx('join-name', found && !found.name && 'join-name--code')}>
          {found && <span className="join-to">Joining </span>}
          {found ? (found.name ?? sharedCampaignLabel(roomCode)) : 'Join your party'}
        </h2>
      </div>
      <TableScene>
        {chosen && (
          <span key={chosen.id} className="join-seated">
            <Person name={chosen.name} />
          </span>
        )}
      </TableScene>
      {lost && <p role="status">{lost.why}</p>}
      {found?.isDm && <OwnRoom code={roomCode} />}
      {characters.length > 0 ? (
        <JoinForm
          room={roomCode}
          isDm={found?.isDm ?? false}
          own={characters.find(({ id }) => id === found?.ownId)}
          characters={characters}
          chosen={chosen}
          onChoose={choose}
          isInvited={isLink && link.invitation !== ''}
          fault={fault}
          onJoin={join}
        />
      ) : found ? (
        <>
          <p>
            No characters are available. Ask the host to add a character or release one already assigned. If none comes
            up here after a while, press “Find characters”.
          </p>
          <p>
            <AccountSeat />
          </p>
        </>
      ) : (
        <p role="status" className="small hint">
          {isFollowing ? (
            'Finding the characters in this room…'
          ) : (
            <>
              Enter code <span className="arrow">→</span> Choose character <span className="arrow">→</span> Join
            </>
          )}
        </p>
      )}
      {/* On a slow phone, one of the taps through the opening landed in the code, and what it led to came above that. */}
      {isFollowing ? (
        <StillWaiting isWaiting />
      ) : (
        <CodeForm
          code={code}
          isWaiting={isBusy && characters.length === 0}
          isLocked={isLocked}
          fault={found ? '' : fault}
          onChange={(text) => {
            setCode(text)
            setFound(undefined)
            setFault('')
          }}
          onFind={() => void findCharacters()}
        />
      )}
    </>
  )
}

/** Whoever tries the link that they sent to others, or has it on another device, seldom wants to play there. */
function OwnRoom({ code }: { code: string }) {
  const { isBusy, runRoomAction } = useRoomActions()
  return (
    <div className="join-slip join-slip--back" data-tone="paper">
      <p>
        <strong>You are the DM here.</strong>
      </p>
      <Button disabled={isBusy} onClick={() => void runRoomAction(() => resumeMember({ code, role: 'dm' }))}>
        Go on as the DM
      </Button>
    </div>
  )
}

/** Half an hour of looks is limited for a whole network, and a club's phones may be waiting behind one. */
const lookPause = 15_000
const mostLooks = 8

/** Looks for a while whether the DM frees a character meanwhile, and again when the player comes back to the page. */
function useReleases(isWaiting: boolean, look: () => Promise<void>) {
  const onLook = useEffectEvent(look)
  useEffect(() => {
    if (!isWaiting) return undefined
    let looks = 0
    const stop = () => {
      clearInterval(timer)
      document.removeEventListener('visibilitychange', lookAgain)
    }
    const lookAgain = () => {
      if (document.visibilityState === 'hidden' || !navigator.onLine) return
      looks += 1
      if (looks >= mostLooks) clearInterval(timer)
      // The button is still there, and says what is wrong.
      void onLook().catch(stop)
    }
    const timer = setInterval(lookAgain, lookPause)
    document.addEventListener('visibilitychange', lookAgain)
    return stop
  }, [isWaiting])
}

/** With the session that it leads to, and a few letters more. */
const longestCode = 64
/** A phone copies all of a message, not just the code at its end. */
const codeInMessage = /[a-z\d]+\.[a-f\d-]{36}/i
/** Whoever copied the DM's whole message means the link in it. */
const joinLink = /\/share\?[\w%&=+.*-]*\bjoin=[\w%&=+.*-]*\w/

/** Japanese and Korean keyboards also write wide letters. */
const codeIn = (text: string) =>
  joinLink.test(text)
    ? text
    : (codeInMessage.exec(text)?.[0] ?? text)
        .normalize('NFKC')
        .replace(/[^a-z\d.-]/gi, '')
        .slice(0, longestCode)

interface CodeFormProps {
  code: string
  isWaiting: boolean
  isLocked: boolean
  /** Why the room wasn't found. */
  fault: string
  onChange: (code: string) => void
  onFind: () => void
}

function CodeForm({ code, isWaiting, isLocked, fault, onChange, onFind }: CodeFormProps) {
  const router = useRouter()
  const [error, setError] = useState('')
  const field = useRef<HTMLInputElement>(null)
  const submit = () => {
    if (isRoomCode(code)) return onFind()
    setError(
      code
        ? 'That isn’t the whole room code. Copy all of it, as your DM sent it, or open the link.'
        : 'Enter the room code from your DM.',
    )
    field.current?.focus()
  }
  return (
    <Form className="join-code" aria-label="Room code" onSend={submit}>
      <label className="field">
        <span className="label">Room code</span>
        <TextInput
          ref={field}
          className="join-code-field"
          value={code}
          placeholder="Enter your code"
          autoCapitalize="characters"
          // Phones write Latin letters then, whatever else they write.
          inputMode="email"
          autoComplete="off"
          spellCheck={false}
          aria-invalid={error !== ''}
          aria-describedby={error ? 'room-code-error' : undefined}
          mend={codeIn}
          onChange={(value) => {
            setError('')
            const [link] = joinLink.exec(value) ?? []
            if (link) navigateTo(router, link)
            else onChange(value)
          }}
        />
      </label>
      <Button type="submit" variant="secondary" disabled={isLocked}>
        {isWaiting ? 'Please wait…' : 'Find characters'}
      </Button>
      <StillWaiting isWaiting={isWaiting} />
      <ErrorLine id="room-code-error">{error || fault}</ErrorLine>
    </Form>
  )
}
