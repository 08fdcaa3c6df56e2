/*
 * Draws the Desk's tiles and loot rows: one tile for the encounter, one for the inbox, and links
 * to the fights whose loot waits. Both tiles end in Readout, which turns ready-made texts into a
 * single link, so the choice of words and counts is made before it. The encounter tile works from
 * its props, while the inbox tile reads the room's state, the online status and the review counts
 * itself. What isn't known yet is kept apart from what is known to be empty, so that missing data
 * doesn't read as nothing to do.
 */
import { clsx } from 'clsx'
import type { EncounterSummary } from '#contract/encounters/encounter-requests.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { countOf } from '#model/base/text.ts'
import { type ReviewType, reviewTypes } from '#model/rules/review/review-request.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { useReviewCounts } from '#shell/review/use-review-count.ts'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import type { CampaignEncounters } from './use-campaign-encounters.ts'

interface ReadoutProps {
  href: string
  icon: NavigationIcon
  label: string
  /** Empty while nobody knows yet. */
  main: string | number
  detail?: string | undefined
  action: string
  /** It goes on right now. */
  isNow?: boolean
}

/**
 * A number gets the figure style, and so does any text while something goes on: "Round 3" looks
 * like a count, "Loot review" doesn't. A missing detail leaves its span empty rather than out.
 */
function Readout({ href, icon, label, main, detail, action, isNow = false }: ReadoutProps) {
  return (
    <AppLink href={href} className={clsx('readout', isNow && 'readout--now')}>
      <NavigationEmblem icon={icon} size={56} />
      <span className="small hint">{label}</span>
      <strong className={isNow || typeof main === 'number' ? 'is-figure' : undefined}>{main}</strong>
      <span className="detail">{detail}</span>
      <span className="link">
        {action} <span className="arrow">→</span>
      </span>
    </AppLink>
  )
}

/**
 * The id is encoded because a character such as "&" in it would otherwise end the parameter early.
 */
const lootReview = (id: string) => `/encounters?encounter=${encodeURIComponent(id)}&review=1`

interface EncounterReadoutProps {
  known: CampaignEncounters | undefined
  hasFailed: boolean
}

/** The fight that goes on, or the one that comes next. */
export function EncounterReadout({ known, hasFailed }: EncounterReadoutProps) {
  // Undefined has two causes, which known tells apart below: nothing has arrived yet, or the
  // campaign has no encounter.
  const current = known?.current
  const isActive = current?.status === 'active'
  const isReview = current?.status === 'review'
  // Shown when there is no current encounter. Known data wins over a failure, so a later failure
  // doesn't turn "None planned yet" into an error.
  const message = known ? 'None planned yet' : hasFailed ? 'Encounter unavailable' : 'Loading encounter…'
  const state = isActive ? `Round ${known?.round}` : isReview ? 'Loot review' : 'Ready to play'
  return (
    <Readout
      href={isReview ? lootReview(current.id) : '/encounters?resume=1'}
      icon="Encounters"
      label={isActive ? 'Active encounter' : 'Encounter'}
      main={current ? state : message}
      detail={current?.name}
      action={known && !current ? 'Plan an encounter' : 'Open encounter'}
      isNow={isActive}
    />
  )
}

/** How the inbox's types are told in one line; the rest is "other". */
const reviewGroups: { name: string; one?: string; types: readonly ReviewType[] }[] = [
  { name: 'financial', types: ['payments', 'loans'] },
  { name: 'property', types: ['property', 'hires', 'ships'] },
  { name: 'treasure pool', types: ['pool'] },
  { name: 'messages', one: 'message', types: ['messages'] },
]

/** What waits in the inbox, as its badge counts it. */
export function ReviewReadout() {
  const { joined, lastSync, waitingImports } = useRoomState()
  const isOnline = useIsOnline()
  const counts = useReviewCounts()
  // Outside a room there is no sync to wait for; in one, a lastSync of 0 means that its imports
  // aren't known yet.
  const isTold = !joined || lastSync > 0
  // A type without a count adds 0, and so does every type while counts is undefined.
  const countTypes = (types: readonly ReviewType[]) => types.reduce((sum, type) => sum + (counts?.[type] ?? 0), 0)
  const named = reviewGroups.map(({ types, ...names }) => ({ ...names, count: countTypes(types) }))
  const inCampaign = countTypes(reviewTypes)
  // What no group names is left over here: with 9 in all, 2 financial, 1 property and 3 messages,
  // other is 3. A type may stand in one group at most, or it would be subtracted twice.
  const other = named.reduce((rest, { count }) => rest - count, inCampaign)
  const groups: { name: string; one?: string; count: number }[] = [...named, { name: 'other', count: other }]
  const total = inCampaign + waitingImports
  const nothing = isTold ? 'All caught up' : isOnline ? 'Checking imports…' : 'Nothing else waiting'
  const imports =
    !joined || isTold
      ? waitingImports > 0 && countOf(waitingImports, 'import')
      : isOnline
        ? 'Imports loading…'
        : 'Imports unavailable'
  // Empty groups become false, which the filter below removes before joining. A group with its own
  // singular changes for a count of 1: "1 message", but "1 financial".
  const parts = [
    ...groups.map(({ name, one = name, count }) => count > 0 && `${count} ${count === 1 ? one : name}`),
    imports,
  ]
  // A total of 0 is falsy and gives way to the text in nothing. Until the counts are there, main
  // is empty and no detail is passed.
  return (
    <Readout
      href="/features/review"
      icon="Handover"
      label="Review Inbox"
      main={counts ? total || nothing : ''}
      detail={counts && parts.filter(Boolean).join(' · ')}
      action="Open Review Inbox"
    />
  )
}

const mostRows = 3

/** The fights that are over and whose loot nobody has yet. */
export function LootReviewReadouts({ rows }: { rows: readonly EncounterSummary[] }) {
  // Five rows show three and leave 2 for the link. With three or fewer this is 0 or negative, and
  // the link is left out.
  const more = rows.length - mostRows
  return (
    <>
      {rows.slice(0, mostRows).map(({ id, name }) => (
        <AppLink key={id} href={lootReview(id)} className="waiting-row">
          <NavigationEmblem icon="gift" size={32} />
          <span>Ready for loot review</span>
          <strong>{name}</strong>
          <span className="link">
            Review and transfer loot <span className="arrow">→</span>
          </span>
        </AppLink>
      ))}
      {more > 0 && (
        <ArrowLink href="/encounters?review=1" className="loot-more">
          {countOf(more, 'more loot review')} in Encounters
        </ArrowLink>
      )}
    </>
  )
}
