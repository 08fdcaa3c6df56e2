/*
 * Shows the public directory of profiles, with a form to filter it and a button that adds further
 * pages. The address holds the wanted search, and the filter in state adds to it how far the list
 * has been read. Sending the form changes the address, the changed address sets the filter, and
 * each new filter object starts a request whose answer replaces or extends the list. How far
 * somebody has read is kept in the history entry, so that coming back loads as many pages again.
 */
import { useRouter, useSearch } from '@tanstack/react-router'
import { Search } from 'lucide-react'
import { useEffect, useId, useMemo, useState } from 'react'
import type { CommunityDirectoryPage, ListedCommunityProfile } from '#contract/accounts/community-operations.ts'
import { countOf } from '#model/base/text.ts'
import { failureText } from '#platform/failure-text.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { useChanged } from '#platform/use-changed.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { PageHero } from '#site/page-hero.tsx'
import { SiteFrame } from '#site/site-frame.tsx'
import { SmallCaps } from '#site/site-marks.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { CommunityInvite, ownProfileHref } from './community-invite.tsx'
import { CommunityBadges, GameSuggestions, MemberPortrait, ZoneClock } from './community-marks.tsx'
import {
  type CommunityDirectoryFilter,
  communityDirectoryQuery,
  fetchCommunityDirectory,
  isUnfilteredDirectoryQuery,
} from './community-requests.ts'
import { localTimeInZone, timeZoneChoices, timeZoneLabel } from './time-zones.ts'
import './community.css'

/**
 * Both fields are optional, because entries made elsewhere have neither. Profile cards write the
 * first, and showing more writes the second.
 */
declare module '@tanstack/react-router' {
  interface HistoryState {
    /** With which search of the directory a profile was found. It is no part of the profile’s address, which people share. */
    directorySearch?: string
    /** How many profiles the directory showed, for whoever comes back to it. */
    directoryLength?: number
  }
}

/** The public list of members who look for players, or for a table. */
export function CommunityDirectory() {
  // Until an unfiltered answer has come, listed is undefined, and the filters show only if the
  // address itself holds a search. A listed of 0 hides the filters, the count and the section
  // about the reader's own profile, and leaves the invitation.
  const { sought, search, filter, apply, showMore, answer, profiles, error, isLoading, listed } = useDirectory()
  const keepFocus = useKeptFocus(isLoading)
  const fault = error && (
    <div className="mt-4">
      <ErrorLine>
        {error}{' '}
        <Button variant="secondary" onClick={() => apply({ ...filter })}>
          Try again
        </Button>
      </ErrorLine>
    </div>
  )
  // False before the first answer and for an empty result. With 20 of 45 profiles shown it is
  // true, and with 45 of 45 the button goes.
  const isShort = answer !== undefined && profiles.length < answer.total
  return (
    <SiteFrame>
      <PageHero kicker="Looking for group" title="Find your" accent="party.">
        <p className="site-lead">
          Dungeon Masters looking for players and players looking for a table. Make a profile from your account, choose
          who can see it, and find each other here.
        </p>
      </PageHero>
      <div className="community-board">
        {answer && listed !== undefined && listed < 3 && (
          <CommunityInvite none={listed === 0} signedIn={answer.signedIn} />
        )}
        {/* Whoever comes with a search can change it. */}
        {(listed ?? !isUnfilteredDirectoryQuery(sought)) ? (
          <DirectoryFilters sought={sought} onSearch={search} />
        ) : null}
        {!filter.offset && fault}
        {answer && listed !== 0 && (
          <p role="status" className="pt-3 pb-2 small hint">
            {countText(answer)}
          </p>
        )}
        {isLoading && !answer && <p role="status">Loading profiles…</p>}
        {profiles.length > 0 && (
          <ul className="community-ads" aria-busy={isLoading}>
            {profiles.map((profile, place) => (
              // Who is listed between two pages moves the others: the last one of a page may come again.
              <li key={`${profile.handle} ${place}`}>
                <ProfileCard profile={profile} sought={sought} />
              </li>
            ))}
          </ul>
        )}
        {/* Whoever wanted more is at the end of the list. */}
        {!!filter.offset && fault}
        {isShort && (
          <Button
            variant="secondary"
            className="community-more"
            disabled={isLoading}
            onClick={() => {
              // Comes before showMore, which sets off the loading that disables this very button
              // while it has the focus.
              keepFocus()
              showMore()
            }}
          >
            {isLoading ? 'Loading…' : 'Show more'}
          </Button>
        )}
        {listed !== 0 && (
          <section className="community-own">
            <div>
              <SmallCaps>Your profile</SmallCaps>
              <p>
                Add your games, time zone and what you are looking for. Profiles are hidden until you choose who can see
                them.
              </p>
            </div>
            <AppLink href={ownProfileHref} className={buttonClass('secondary')}>
              Set up my profile
            </AppLink>
          </section>
        )}
      </div>
    </SiteFrame>
  )
}

/** What the address asks for. */
function useSought(): CommunityDirectoryFilter {
  // No offset is taken from the address: a search from there starts with the first page. The memo
  // returns the same object while the five values are equal, so a render alone doesn't look like a
  // new search.
  const { role, lfg, game, tz, q }: CommunityDirectoryFilter = useSearch({ strict: false })
  return useMemo(() => ({ role, lfg, game, tz, q }), [role, lfg, game, tz, q])
}

/**
 * Holds the state of the directory. What was asked for last is in filter, while answer and
 * profiles keep what came last, so the old list stays in view during loading and after a failure.
 */
function useDirectory() {
  const router = useRouter()
  const sought = useSought()
  const [filter, setFilter] = useState(sought)
  const [answer, setAnswer] = useState<CommunityDirectoryPage>()
  const [profiles, setProfiles] = useState<ListedCommunityProfile[]>([])
  const [error, setError] = useState('')
  // Starts as true, since the effect sends the first request without going through apply.
  const [isLoading, setLoading] = useState(true)
  /** How many the reader could find without any filter. */
  const [listed, setListed] = useState<number>()

  useEffect(() => {
    const show = (found: CommunityDirectoryPage) => {
      setLoading(false)
      setAnswer(found)
      // Filtered answers leave the number alone, so it outlasts later searches.
      if (isUnfilteredDirectoryQuery(filter)) setListed(found.total)
      // With an offset the answer is a further page and goes to the end; without one it begins the
      // list anew.
      setProfiles((shown) => (filter.offset ? [...shown, ...found.profiles] : found.profiles))
    }
    const fail = (fault: unknown) => {
      setLoading(false)
      setError(failureText(fault, 'Could not load the directory.'))
    }
    // The length is read from the history entry when the request starts, so a changed entry alone
    // doesn't load anything. What is returned here is the effect's cleanup, which runs before the
    // next filter's request and on leaving the page.
    return whileWanted(() => readDirectory(filter, router.latestLocation.state.directoryLength), show, fail)
  }, [filter, router])

  // Needs a new object to load again: React skips a state that is identical, and the effect would
  // not run. That is why trying again passes a copy of the filter, whose offset asks for the same
  // page once more.
  const apply = (next: CommunityDirectoryFilter) => {
    setFilter(next)
    setLoading(true)
    setError('')
  }
  // Follows the address however it changed, by the form or by going back, and drops the offset of
  // the former search.
  if (useChanged(sought)) apply(sought)
  const search = (wanted: CommunityDirectoryFilter) => {
    // Compared as query text, since the draft and the address are different objects. Going to the
    // same address would leave sought as it is and load nothing.
    const query = communityDirectoryQuery(wanted)
    // The same search again looks for who is new.
    if (query === communityDirectoryQuery(sought)) apply({ ...sought })
    else navigateTo(router, `/community${query}`, { resetScroll: false })
  }
  const showMore = () => {
    const offset = profiles.length
    apply({ ...filter, offset })
    // The new page's length isn't known yet, but one more than is shown is enough to reach into
    // it. With pages of 20, the first click stores 21, and on return 21 / 20 rounds up to 2 pages.
    const state = { directoryLength: offset + 1 }
    void router.navigate({ to: '.', search: true, state, replace: true, resetScroll: false })
  }
  return { sought, search, filter, apply, showMore, answer, profiles, error, isLoading, listed }
}

/** The next profiles, or from the first on as many pages as the reader has seen before. */
async function readDirectory(filter: CommunityDirectoryFilter, seen = 0): Promise<CommunityDirectoryPage> {
  const first = await fetchCommunityDirectory(filter)
  const { profiles, total } = first
  // A further page is wanted alone. An empty first page has to end here too, as its length is the
  // divisor below.
  if (filter.offset || profiles.length === 0) return first
  // The first answer's length serves as the page size, and total caps what was seen, so no page is
  // asked for beyond the end. A seen of 0 gives no further pages.
  const pageCount = Math.ceil(Math.min(seen, total) / profiles.length)
  // With 45 seen and pages of 20 this gives 0, 20 and 40, and the slice drops 0, which is already
  // here.
  const offsets = Array.from({ length: pageCount }, (_, page) => page * profiles.length).slice(1)
  // The pages are fetched at the same time but stay in order. If one fails, the whole reading
  // fails, and no list with a gap is shown.
  const others = await Promise.all(offsets.map((offset) => fetchCommunityDirectory({ ...filter, offset })))
  return { ...first, profiles: [first, ...others].flatMap((page) => page.profiles) }
}

function countText({ total, signedIn }: CommunityDirectoryPage): string {
  const count = total === 0 ? 'No profiles match yet.' : countOf(total, 'profile')
  return signedIn ? count : `${count} · Sign in to also see members-only profiles.`
}

interface DirectoryFiltersProps {
  sought: CommunityDirectoryFilter
  onSearch: (filter: CommunityDirectoryFilter) => void
}

function DirectoryFilters({ sought, onSearch }: DirectoryFiltersProps) {
  const [draft, setDraft] = useState(sought)
  // What is typed stays in the draft until it is sent. A new search in the address replaces it, so
  // the fields match the list after going back.
  if (useChanged(sought)) setDraft(sought)
  const [zones] = useState(timeZoneChoices)
  const gamesId = useId()
  // Merges into the latest draft, so that two changes before a render both count.
  const change = (changes: CommunityDirectoryFilter) => setDraft((last) => ({ ...last, ...changes }))
  const search = () => onSearch(draft)
  const { field } = inputsFor(draft, change)
  return (
    <Form className="community-filters" aria-label="Filter profiles" onSend={search}>
      <div className="community-filter-fields">
        <div className="community-filter-pair">
          <SelectField
            label="Role"
            none="Anyone"
            options={{ dm: 'Dungeon Masters', player: 'Players' }}
            {...field('role')}
          />
          <SelectField
            label="Looking for"
            none="Any"
            options={{ players: 'Looking for players', group: 'Looking for a group' }}
            {...field('lfg')}
          />
        </div>
        <TextField
          label="Game"
          list={gamesId}
          maxLength={30}
          value={draft.game ?? ''}
          onChange={(game) => change({ game })}
        />
        <GameSuggestions id={gamesId} />
        <SelectField
          label="Time zone"
          none="Any"
          options={zones.map((zone) => ({ value: zone, label: timeZoneLabel(zone) }))}
          {...field('tz')}
        />
        <TextField label="Name" maxLength={60} value={draft.q ?? ''} onChange={(q) => change({ q })} />
      </div>
      <Button type="submit">
        <Search className="ico" aria-hidden />
        <span>Search</span>
      </Button>
    </Form>
  )
}

interface ProfileCardProps {
  profile: ListedCommunityProfile
  sought: CommunityDirectoryFilter
}

function ProfileCard({ profile, sought }: ProfileCardProps) {
  const { handle, name, games, time_zone: zone, lfg_note: note } = profile
  // The card carries the search of the address, not the draft or the offset. Without a time zone
  // its line stays empty.
  return (
    <AppLink
      href={`/community/${handle}`}
      state={{ directorySearch: communityDirectoryQuery(sought) }}
      className="community-ad"
    >
      <MemberPortrait profile={profile} size={64} />
      <div className="community-ad-who">
        <h2>{name}</h2> <span className="meta">@{handle}</span>
        <CommunityBadges profile={profile} />
      </div>
      <p className="community-ad-games">{games.join(' · ')}</p>
      <p className="community-ad-time">
        {zone && (
          <>
            <ZoneClock zone={zone} />
            <span>
              <span className="meta">{timeZoneLabel(zone)}</span>
              <span className="read-aloud"> · </span>
              <b>now {localTimeInZone(zone)}</b>
            </span>
          </>
        )}
      </p>
      <p className="community-ad-note">{note}</p>
    </AppLink>
  )
}
