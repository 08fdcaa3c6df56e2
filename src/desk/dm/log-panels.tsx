/*
 * Lists the latest activity and dice rolls in short logs of at most four entries. For activity,
 * latestHappenings merges ledger lines with journal events by time, and LatestHappenings draws
 * them below a count of what is recorded. Rolls come either from the shared room through
 * useRollLog or from the purses on this device, and both panels end in LatestRolls. The room panel
 * also tells it whether an empty list can be believed.
 */
import { RefreshCw } from 'lucide-react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterRoll } from '#model/records/characters/character-roll.ts'
import { rollsOf } from '#model/rules/characters/character-rolls.ts'
import { daysAsOne } from '#model/rules/ledger/daily-summary.ts'
import { toldLine } from '#model/rules/ledger/told-summary.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { useRollLog } from '#shell/dice/use-roll-log.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { useHistoryState } from '#shell/history/use-history.ts'
import { useNoneYet } from '#shell/history/use-none-yet.ts'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SignedAmount } from '#ui/money/signed-amount.tsx'
import { followLatestLines, latestEntries } from '../overview/latest-entries.ts'

const mostEntries = 4

/**
 * The common shape of ledger lines and journal events, which lets both be sorted by time in one
 * list.
 */
interface Happening {
  id: string
  at: number
  summary: string
  /** Whose money moved: the words of a purchase don't tell. */
  account?: string | undefined
  /** Only money that moved has an amount. */
  copper?: number
}

/** Some days of work are one entry. */
const latestLines = followLatestLines(20 * mostEntries)

/** What happened last, in money and in everything else. */
function latestHappenings({ ledger, journal, purses }: CampaignTable): Happening[] {
  // Days are folded after the cut to 20 * 4 = 80 lines, because folding shortens the list. Cutting
  // to 4 lines first could leave a single entry when all four belong to the same work.
  const lines = daysAsOne(latestLines(ledger)).map((line) => ({
    ...line,
    account: findById(purses, line.purseId)?.name,
  }))
  // Four events are enough, since no more than four entries outlast the merge.
  const events = latestEntries(journal.events, mostEntries)
  // Newest first; at equal times a ledger line stands before an event, because toSorted is stable
  // and the lines are spread first. The wording is made last, for the remaining entries only.
  return [...lines, ...events]
    .toSorted((a, b) => b.at - a.at)
    .slice(0, mostEntries)
    .map((happening) => ({ ...happening, summary: toldLine(happening) }))
}

export function ActivityPanel() {
  return (
    <>
      <h3 className="subheading">Activity log</h3>
      <LatestHappenings />
      <FeatureLink feature="reports" anchor="full-activity">
        Open full activity & reports
      </FeatureLink>
    </>
  )
}

function LatestHappenings() {
  const latest = useLedgerValue(latestHappenings) ?? []
  // Counts single ledger lines, not folded entries, so five lines told as one still count as 5.
  // When the history has more, the number gets a plus, such as 120+.
  const count = useLedgerValue(({ ledger, journal }) => ledger.length + journal.events.length) ?? 0
  const { more } = useHistoryState().ledger
  const none = useNoneYet('activity', 'No recorded activity yet.')
  return (
    <>
      {latest.length > 0 ? (
        <p className="small hint">
          Latest {latest.length} of {countOf(more ? `${count}+` : count, 'recorded event')}
        </p>
      ) : (
        <p>{none}</p>
      )}
      <ul className="desk-log">
        {latest.map(({ id, at, summary, account, copper }) => (
          <li key={id}>
            <p className="name" title={summary}>
              {summary}
            </p>
            <p className="small hint">
              {account && `${account} · `}
              <time dateTime={new Date(at).toISOString()}>{formatMoment(at)}</time> ·{' '}
              {copper === undefined ? 'Campaign' : 'Transaction'}
            </p>
            {copper !== undefined && <SignedAmount copper={copper} label={formatCopper(Math.abs(copper))} />}
          </li>
        ))}
      </ul>
    </>
  )
}

/** What everybody in the shared campaign rolled. */
export function RoomRollsPanel({ code }: { code: string }) {
  const { rolls, isLoading, fault, loadNewest } = useRollLog({ code })
  // A fault outranks loading. Loading is told only while there are no rolls, so a refresh leaves
  // the present list without a message. Rolls that the hook still gives after a fault stay listed
  // below the message.
  const message = fault
    ? 'Campaign rolls unavailable. Refresh or open the full log.'
    : isLoading && rolls.length === 0
      ? 'Loading campaign rolls…'
      : ''
  return (
    <>
      <div className="flex items-center justify-between">
        <h3 className="subheading">Roll log</h3>
        <IconButton label="Refresh" disabled={isLoading} onClick={loadNewest}>
          <RefreshCw className="ico" aria-hidden />
        </IconButton>
      </div>
      <p className="small hint">Shared campaign results</p>
      <div className="desk-log--room">
        {message && <p role="status">{message}</p>}
        <LatestRolls rolls={rolls} isSure={!message} />
      </div>
      <ArrowLink href="/share?tab=rolls">Open dice & full roll history</ArrowLink>
    </>
  )
}

/** What the characters of this device rolled. */
export function DeviceRollsPanel() {
  // Gathered purse by purse, so the rolls of different characters are not merged by time here;
  // choosing among them is left to LatestRolls.
  const rolls = useLedgerValue(({ purses }) => purses.flatMap(rollsOf)) ?? []
  return (
    <>
      <h3 className="subheading">Roll log</h3>
      <p className="small hint">Character rolls saved on this device</p>
      <LatestRolls rolls={rolls} isSure />
      <ArrowLink href="/characters#dice">Open dice & full roll history</ArrowLink>
    </>
  )
}

/**
 * With isSure, an empty list means that nothing was rolled. Without it nothing is drawn, as the
 * room panel already tells of loading or a fault. The list keys join character and roll id, so
 * equal roll ids of two characters don't collide.
 */
function LatestRolls({ rolls, isSure }: { rolls: readonly CharacterRoll[]; isSure: boolean }) {
  const latest = latestEntries(rolls, mostEntries)
  const none = useNoneYet('rolls', 'No rolls recorded yet.')
  if (latest.length === 0) return isSure && <p>{none}</p>
  return (
    <ul className="desk-log desk-log--rolls">
      {latest.map(({ id, characterId, total, character, label, source, typed, formula }) => (
        <li key={`${characterId}:${id}`}>
          <strong>{total}</strong>
          <p className="name">
            {character} · {label}
          </p>
          <p className="small hint">
            {source === 'manual' ? 'Manual result' : 'App roll'} · {formula}
            {typed && ' · from the dice tray'}
          </p>
        </li>
      ))}
    </ul>
  )
}
