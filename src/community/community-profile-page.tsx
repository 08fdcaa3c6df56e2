/*
 * Shows one member's profile at its own address, with a way back to the directory and, for other
 * signed-in members, a form to report it. The handle leads to a request whose answer or fault
 * becomes a single page state, and only the ready state draws the profile. Parts that have details
 * of their own, such as copying a name or sending a report, keep their state to themselves. The
 * way back depends on the search that was put into the history state when the profile was opened
 * from the directory.
 */
import { useLocation, useRouter } from '@tanstack/react-router'
import { type MouseEvent, type ReactNode, useEffect, useState } from 'react'
import type { CommunityProfileAnswer, PublicCommunityProfile } from '#contract/accounts/community-operations.ts'
import { copyText } from '#platform/copy-text.ts'
import { failureText } from '#platform/failure-text.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { AccountError } from '#rooms/account-service/account-request.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { useAction } from '#shell/use-action.ts'
import { PageHero } from '#site/page-hero.tsx'
import { SiteFrame } from '#site/site-frame.tsx'
import { SmallCaps } from '#site/site-marks.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { ownProfileHref } from './community-invite.tsx'
import { CommunityBadges, communityLookingForLabels, MemberPortrait, ZoneClock } from './community-marks.tsx'
import { fetchCommunityProfile, reportCommunityProfile } from './community-requests.ts'
import { localTimeInZone, timeZoneLabel } from './time-zones.ts'
import './community.css'

/**
 * The state decides which data exists: a message comes only with an error, and the profile and the
 * viewer's standing only with ready. Checking the state first is what lets the code read them.
 */
type PageState =
  | { state: 'loading' | 'missing' }
  | { state: 'error'; message: string }
  | ({ state: 'ready' } & CommunityProfileAnswer)

/** One member's profile, as the directory leads to it. */
export function CommunityProfilePage({ handle }: { handle: string }) {
  // Another profile is another page.
  return (
    <SiteFrame>
      <LoadedProfile key={handle} handle={handle} />
    </SiteFrame>
  )
}

function LoadedProfile({ handle }: { handle: string }) {
  // The parent uses the handle as key, so another handle starts here again with loading and
  // doesn't show the former member under the new address.
  const [page, setPage] = useState<PageState>({ state: 'loading' })
  // The clean-up that whileWanted returns gives up the request when the page is left before the
  // answer has come.
  useEffect(
    () =>
      whileWanted(
        () => fetchCommunityProfile(handle),
        (answer) => setPage({ state: 'ready', ...answer }),
        (fault) => setPage(faultState(fault)),
      ),
    [handle],
  )

  if (page.state === 'ready') return <ReadyProfile {...page} />
  const isLoading = page.state === 'loading'
  return (
    <PageHero kicker="Looking for group" title={isLoading ? 'Loading profile…' : 'Profile not found'}>
      {page.state === 'missing' && (
        <p className="site-lead">
          There is no profile at this address, or it is not visible to you. Members choose who can see their profile;
          some are for signed-in members only.
        </p>
      )}
      {page.state === 'error' && <ErrorLine>{page.message}</ErrorLine>}
      {!isLoading && <DirectoryLink className={buttonClass('secondary')}>Back to the directory</DirectoryLink>}
    </PageHero>
  )
}

/** Leads back to what was searched for there, and to the place where this profile was found. */
function DirectoryLink(props: { className: string; children: ReactNode }) {
  const { history } = useRouter()
  // Undefined when the profile was opened without coming from the directory, for example from a
  // link elsewhere. An empty string means that it came from the directory without a search, so the
  // two must not be treated alike.
  const search = useLocation({ select: ({ state }) => state.directorySearch })
  const goBack = (event: MouseEvent) => {
    // With a modifier key the browser opens a new tab or window, which has no history to go back
    // in. There, and without a known search, the plain link is followed.
    if (search === undefined || event.ctrlKey || event.metaKey || event.shiftKey) return
    // Otherwise the link would be followed as well and add another directory entry on top of the
    // step back.
    event.preventDefault()
    history.back()
  }
  // The address carries the search too, so a new tab shows the same results.
  return <AppLink href={`/community${search ?? ''}`} onClick={goBack} {...props} />
}

function faultState(fault: unknown): PageState {
  const message = failureText(fault, 'Could not load this profile.')
  // Either sign is enough: the status 404, or a message with the words “No profile”, which ties
  // this line to that wording. A 500 with another message becomes an error that shows the message.
  const isMissing = (fault instanceof AccountError && fault.status === 404) || message.includes('No profile')
  return isMissing ? { state: 'missing' } : { state: 'error', message }
}

function ReadyProfile({ profile, self, signedIn }: CommunityProfileAnswer) {
  // The note stands under what the member is looking for, or under “Note” when nothing is set. A
  // note can thus appear without a badge for it.
  const { handle, name, lfg, lfg_note: note, introduction } = profile
  return (
    <>
      <header className="community-person-head">
        <MemberPortrait profile={profile} size={128} />
        <div>
          <SmallCaps>Looking for group</SmallCaps>
          <h1>{name}</h1>
          <p className="hint">@{handle}</p>
          <CommunityBadges profile={profile} />
        </div>
      </header>
      <div className="community-person">
        <div className="community-words">
          {self && (
            <p>
              This is your profile. <TextLink href={ownProfileHref}>Edit it in My account</TextLink>.
            </p>
          )}
          {note && (
            <section className="sheet" data-tone="paper">
              <h2 className="subheading">{lfg ? communityLookingForLabels[lfg] : 'Note'}</h2>
              <p>{note}</p>
            </section>
          )}
          {introduction && (
            <section>
              <h2 className="subheading">About</h2>
              <p>{introduction}</p>
            </section>
          )}
        </div>
        <TableDetails profile={profile} />
        <div className="community-foot">
          <DirectoryLink className="link">
            <span className="arrow arrow--back">←</span> Back to the directory
          </DirectoryLink>
          {signedIn && !self && <ProfileReport handle={handle} />}
        </div>
      </div>
    </>
  )
}

/**
 * Hands each detail to Term, empty or not, so that the same rows appear for each member and gaps
 * are named instead of left out.
 */
function TableDetails({ profile }: { profile: PublicCommunityProfile }) {
  // An empty list of games joins to an empty string, which Term treats like a missing value.
  const { games, time_zone: zone, play_times: times, discord, member_since: since } = profile
  return (
    <section>
      <h2 className="subheading">Table details</h2>
      <dl className="community-terms">
        <Term name="Games">{games.join(', ')}</Term>
        <Term name="Time zone">
          {zone && (
            <>
              <ZoneClock zone={zone} />
              <span>
                {timeZoneLabel(zone)} ({`now ${localTimeInZone(zone)}`.trim()})
              </span>
            </>
          )}
        </Term>
        <Term name="Usual play times">{times}</Term>
        <Term name="Discord">{discord && <CopiedName name={discord} />}</Term>
        <Term name="Member since">
          {new Date(since).toLocaleDateString(undefined, { month: 'long', year: 'numeric' })}
        </Term>
      </dl>
    </section>
  )
}

function Term({ name, children }: { name: string; children: ReactNode }) {
  // The test is for any falsy child, because unset fields arrive as empty strings, and ?? would
  // let those through as blank rows.
  return <FactRow label={name}>{children || <span className="hint">Not listed</span>}</FactRow>
}

function CopiedName({ name }: { name: string }) {
  // Stays true once the name was copied, until the profile is left. A refused copy leaves the
  // button at “Copy”.
  const [isCopied, setCopied] = useState(false)
  // Where the browser keeps its clipboard to itself, the name can still be read.
  const copy = () =>
    copyText(name).then(
      () => setCopied(true),
      () => {},
    )
  return (
    <>
      <code translate="no">{name}</code>
      <Button variant="secondary" onClick={() => void copy()}>
        {isCopied ? 'Copied' : 'Copy'}
      </Button>
    </>
  )
}

/**
 * Opening swaps the button for the form, and a report that was sent swaps them back with a word of
 * thanks. The reason lives here and not in the form, so Cancel keeps it for the next opening, and
 * a failed request leaves the form open with its text.
 */
function ProfileReport({ handle }: { handle: string }) {
  const [isOpen, setOpen] = useState(false)
  const { isBusy, fault, carryOut } = useAction()
  const [reason, setReason] = useState('')
  const [outcome, setOutcome] = useState('')
  // Called before the form opens, while the button is still shown; opening hides that button.
  const keepFocus = useKeptFocus(isOpen)
  const open = () => {
    keepFocus()
    setOpen(true)
  }
  const send = () =>
    carryOut(async () => {
      // Takes away the thanks for an earlier report, so it can't stand there while a new one is on
      // its way.
      setOutcome('')
      // The form is closed and emptied only after this has succeeded. A fault skips the lines
      // below and is shown in place of the outcome.
      await reportCommunityProfile(handle, reason)
      setOpen(false)
      setReason('')
      setOutcome('Thanks. Site staff will review this profile.')
    }, 'Could not send the report.')
  // The status paragraph is there even when it is empty, because screen readers announce a change
  // in a live region more reliably than a region that has just been added.
  return (
    <div className="community-report">
      <p role="status">{fault || outcome}</p>
      {isOpen && (
        <Form onSend={send}>
          <fieldset disabled={isBusy}>
            <LongTextField
              label="What is wrong with this profile?"
              ref={takeFocus}
              required
              minLength={3}
              maxLength={500}
              rows={3}
              value={reason}
              onChange={setReason}
            />
            <Button type="submit">Send report</Button>
            <Button variant="ghost" onClick={() => setOpen(false)}>
              Cancel
            </Button>
          </fieldset>
        </Form>
      )}
      <TextButton hidden={isOpen} onClick={open}>
        Report this profile
      </TextButton>
    </div>
  )
}

/**
 * Declared outside the component so that it is the same function on each render. React then calls
 * it when the field appears, and with null when it goes. A function written inline would be called
 * after every render and take the focus back at each keystroke.
 */
function takeFocus(field: HTMLElement | null): void {
  field?.focus()
}
