/*
 * Starts a room after checking the account. On mount, the panel asks for the session and then the
 * library, and the outcome steers both the effect and the render. A library below its hosting
 * limit with no unarchived campaign run as DM leads straight to onCreate. Otherwise the panel
 * stays, and the Create button opens only when the account may host and any needed tick for a
 * separate room is set. A retry puts the check back to running, which makes the effect ask again.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { AccountLibrary, LibraryMember } from '#contract/accounts/account-operations.ts'
import { useActiveCampaign } from '#ledger/use-campaign-name.ts'
import { countOf } from '#model/base/text.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { hostingLimitAdvice, hostingLimitText } from '#rooms/account-service/hosting-limit.ts'
import { libraryCampaignName } from '#rooms/campaign-names.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useRoomActions } from './room-action.tsx'
import { type RoomMode, roomModes } from './room-modes.ts'

/**
 * Keyed by RoomMode, so a mode added to that type fails to compile until it has a hint here.
 */
const modeHints: Record<RoomMode, string> = {
  live: 'Everyone can make changes at the same time.',
  turns:
    'Online turns: each person uses their own device. One person makes changes at a time, then submits them and ends their turn. A connection is required.',
}

/**
 * Serves twice: as the mode of a room made without a click, and as the initial choice in the
 * selector.
 */
const firstMode: RoomMode = 'live'

/**
 * Four outcomes share this shape: still running; done with a library; done with hasFailed; and
 * done with neither, which means nobody is signed in. Code that reads it must keep the last two
 * apart, as only a failed check can still lead to a room.
 */
interface AccountCheck {
  isRunning: boolean
  library?: AccountLibrary
  hasFailed?: boolean
}

/** Whose account this is, and what it has online already. */
async function checkAccountLibrary(): Promise<AccountCheck> {
  // Both requests are awaited inside the try, so a failure of either one becomes hasFailed and not
  // a rejected promise.
  try {
    const { user } = await accountRequest('auth/get-session')
    // Spreading a missing user adds no key, so a signed-out visitor gets { isRunning: false }
    // alone, and the library is not requested.
    return { isRunning: false, ...(user && { library: await accountRequest('library?brief=1') }) }
  } catch {
    return { isRunning: false, hasFailed: true }
  }
}

/** Those that the DM may have wanted to go on with. What somebody only plays in has nothing to do with a room of their own. */
function savedCampaigns({ members }: AccountLibrary): AccountLibrary['members'] {
  // Closed campaigns stay in the list, so even a single closed one holds back the automatic start.
  return members.filter(({ archived, role }) => !archived && role === 'dm')
}

interface StartPanelProps {
  /** Why the last try made no room. */
  fault: string
  onBack: () => void
  /**
   * May be called without a click: the effect passes firstMode, the button passes the selected
   * mode.
   */
  onCreate: (mode: RoomMode) => void
}

/** Puts the campaign of this device online: at once, unless there is something to decide or to mend before. */
export function StartPanel({ fault, onBack, onCreate }: StartPanelProps) {
  const { isBusy, isLocked } = useRoomActions()
  const { name } = useActiveCampaign()
  // Begins as running, so the first effect starts the check and the status line shows from the
  // first render.
  const [check, setCheck] = useState<AccountCheck>({ isRunning: true })
  const [isSeparate, setSeparate] = useState(false)
  const [mode, setMode] = useState(firstMode)
  const { isRunning, library, hasFailed = false } = check
  // Lets the effect call the latest onCreate without depending on it; as a dependency, a new
  // function from the parent would restart the check while it runs.
  const create = useEffectEvent(onCreate)
  useEffect(() => {
    // Storing a result turns isRunning false and runs the effect once more; this return ends it
    // there.
    if (!isRunning) return undefined
    return whileWanted(checkAccountLibrary, (found) => {
      setCheck(found)
      // Taken from the result itself, because the state set just above is not visible until the
      // next render.
      const { library } = found
      // Each condition leaves something to the user: no library means signing in or retrying, a
      // reached limit means freeing a place, and a saved campaign means deciding on a separate
      // room.
      if (library && !library.hosting.atLimit && savedCampaigns(library).length === 0) create(firstMode)
    })
  }, [isRunning])

  // Empty while the check runs, when signed out and after a failure, so an empty list alone does
  // not prove that the account has no campaigns.
  const saved = library ? savedCampaigns(library) : []
  // A failed check asks for the same tick, since saved campaigns may exist unseen. With two saved
  // campaigns and room to host, Create stays disabled until the box is ticked; at the limit,
  // ticking does not help. Signed out, this is false, yet Create stays disabled because there is
  // neither a library nor a failure.
  const needsSeparate = saved.length > 0 || hasFailed
  // After a failed check, the server is the one to say whose account it is, and whether it may host.
  const mayCreate = (library ? !library.hosting.atLimit : hasFailed) && (isSeparate || !needsSeparate)
  return (
    <>
      <div className="join-head">
        <Button variant="ghost" disabled={isBusy} onClick={onBack}>
          Back
        </Button>
        <h2 className="join-name">Start a room</h2>
      </div>
      <p>
        Create a new shared room from this device’s current campaign. To continue a campaign from another device, resume
        it from My account. <TextLink href="/account">Resume a saved campaign</TextLink>
      </p>
      {isRunning && <p role="status">Checking your saved campaigns…</p>}
      {!isRunning && !library && (
        <p>
          Create an account or sign in to proceed as a Dungeon Master in your own campaign.{' '}
          <TextLink href="/account">Sign in</TextLink>
        </p>
      )}
      {library && <Hosting hosting={library.hosting} />}
      {saved.length > 0 && (
        <div className="banner">
          <div>
            <p className="font-semibold">You already have saved campaigns</p>
            <ul>
              {saved.map((member) => (
                <li key={member.code}>
                  {nameWithCode(member)}
                  {member.closed && ' · closed'}
                </li>
              ))}
            </ul>
            <p>
              Creating another room makes a separate copy. Portraits, loot and later changes will not sync between those
              rooms.
              {saved.some(({ closed }) => closed) &&
                ' A closed room reopens as you closed it: what you prepared on this device since then comes along only in a new room.'}
            </p>
            <p>
              The new room begins with “{name}” as it is on this device, with all that was played there. To begin it
              anew with another group, first load an earlier copy from your{' '}
              <TextLink href="/settings#backups">device backups</TextLink>.
            </p>
          </div>
        </div>
      )}
      {hasFailed && (
        <div className="banner">
          <ErrorLine>
            Your saved campaigns could not be checked. You can retry or deliberately create a separate room.
          </ErrorLine>
          <Button variant="secondary" onClick={() => setCheck({ isRunning: true })}>
            Retry account check
          </Button>
        </div>
      )}
      {needsSeparate && (
        <CheckboxRow
          label="Create a separate room from this device’s copy"
          checked={isSeparate}
          onChange={setSeparate}
        />
      )}
      <div className="hub-start-mode">
        <SegmentedControl label="Session mode" value={mode} options={roomModes} disabled={isBusy} onChange={setMode} />
        <p className="small hint">{modeHints[mode]}</p>
      </div>
      <Button disabled={isLocked || !mayCreate} onClick={() => onCreate(mode)}>
        {isBusy ? 'Starting…' : 'Create room'}
      </Button>
      <ErrorLine>{fault}</ErrorLine>
    </>
  )
}

/** How many online campaigns the account has, and may have. */
function Hosting({ hosting }: { hosting: AccountLibrary['hosting'] }) {
  // Built once, to stand alone below the limit or to head the alert at the limit.
  const text = <p className="font-semibold">{hostingLimitText(hosting)}</p>
  if (!hosting.atLimit) return text
  return (
    <div role="alert" className="banner">
      <div>
        {text}
        <p>
          You can host up to {countOf(hosting.limit, 'online campaign')}. {hostingLimitAdvice}{' '}
          <TextLink href="/account">Choose one in My account</TextLink>
        </p>
      </div>
    </div>
  )
}

/** One without a name is called by its code already. */
function nameWithCode(member: LibraryMember): string {
  const name = libraryCampaignName(member)
  // Avoids showing the code twice: with code K7Q2, “Harbour” becomes “Harbour · K7Q2”, while a
  // name that already ends in K7Q2 is returned unchanged.
  return name.endsWith(member.code) ? name : `${name} · ${member.code}`
}
