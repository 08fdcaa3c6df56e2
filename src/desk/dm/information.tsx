/*
 * Puts together the DM's information panels and hands them to InformationStrip, which lays them
 * out and scrolls them. Information passes down little more than the encounter and the room's
 * code; the session and funds parts each read their own slice of the ledger through
 * useLedgerValue. While a slice is undefined, they fall back to 0, an empty list or nothing drawn.
 * Both wealth figures come from combinedWealth, called with different purses and holdings, and
 * SessionFlow gives its two Flow bars a common scale.
 */
import type { CSSProperties } from 'react'
import type { EncounterSummary } from '#contract/encounters/encounter-requests.ts'
import { QuestGlances } from '#encounters/quests/quest-glances.tsx'
import { useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { runningSessionTotals } from '#model/rules/journal/period-totals.ts'
import { partyFunds } from '#model/rules/party/party-funds.ts'
import { combinedWealth } from '#model/rules/party/wealth.ts'
import { partyPurses } from '#party/party-purses.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { LedgerCoverage } from '#shell/history/ledger-coverage.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { isFromEarlier, sessionInfo } from '#shell/session/session-info.ts'
import { buttonClass } from '#ui/controls/button.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { GreatWorth, Worth } from '#ui/money/worth.tsx'
import { InformationStrip } from './information-strip.tsx'
import { ActivityPanel, DeviceRollsPanel, RoomRollsPanel } from './log-panels.tsx'
import { PartyPanel, partyCharacterIds } from './party-panel.tsx'

/**
 * The dynamic import lets a bundler keep the market panel in a chunk of its own; a static import
 * of it here would undo that.
 */
const GlobalMarketPanel = lazyPart(
  async () => (await import('./global-market-panel.tsx')).GlobalMarketPanel,
  'Loading campaign market…',
)

interface InformationProps {
  /**
   * Serves as the strip's reset key, so a new scope brings back the first panel.
   */
  scope: string
  /**
   * Undefined when there is no encounter to show: the session panel then suggests planning one,
   * and the party panel counts no fight.
   */
  encounter: EncounterSummary | undefined
}

/** The evening, the party, its money, and what happened last. Each panel follows what it shows: a purchase changes few. */
export function Information({ scope, encounter }: InformationProps) {
  // The code matters only when joined is true; otherwise the rolls panel shows this device's rolls
  // and needs none.
  const { joined, code = '' } = useRoomLink()
  return (
    <InformationStrip
      resetKey={scope}
      panels={[
        { name: 'Session', content: <SessionPanel encounter={encounter} /> },
        { name: 'Party', content: <PartyPanel isFighting={encounter?.status === 'active'} /> },
        { name: 'Funds', content: <FundsPanel /> },
        {
          name: 'Market',
          content: <GlobalMarketPanel />,
        },
        { name: 'Activity', content: <ActivityPanel /> },
        { name: 'Rolls', content: joined ? <RoomRollsPanel code={code} /> : <DeviceRollsPanel /> },
      ]}
    />
  )
}

function SessionPanel({ encounter }: { encounter: EncounterSummary | undefined }) {
  // Counted by the party panel's own rule, so both panels agree on who belongs to the party.
  const characters = useLedgerValue((table) => partyCharacterIds(table).length) ?? 0
  const info = useLedgerValue(({ journal }) => sessionInfo(journal))
  if (!info) return null
  const { running, number, day } = info
  // Its name tells the number already.
  const isNumbered = running && /^session\s*\d/i.test(running.name)
  // A running session named "Session 12" gives "In progress"; one named "The Siege" with number 4
  // gives "Session 4 · in progress". With none running, the number is told as not started.
  const state = running ? `${isNumbered ? 'In' : `Session ${number} · in`} progress` : `Session ${number} not started`
  return (
    <>
      <h3 className="subheading">Current session</h3>
      <p className="small hint">{state}</p>
      <p className="font-semibold">{running?.name ?? 'No active session'}</p>
      {running && isFromEarlier(running) && (
        <p className="small">
          Running since {formatMoment(running.startedAt)}. Is this a new evening? Then start the next session.
        </p>
      )}
      <AppLink href="/?view=home#sessions" className={buttonClass('secondary')}>
        {running ? 'End & start next' : 'Start session'}
      </AppLink>
      <p className="small">
        {countOf(characters, 'party character')} · Campaign day {day}
      </p>
      <p className="small">{encounter?.name ?? 'Plan an encounter when you are ready.'}</p>
      <ArrowLink href="/?view=home#sessions">Open session controls</ArrowLink>
      <QuestGlances />
    </>
  )
}

function FundsPanel() {
  // No holdings are passed and only the coin is taken; goods and property are left to AllWealth.
  const shared = useLedgerValue((table) => combinedWealth(partyFunds(table), []).coin) ?? 0
  return (
    <>
      <h3 className="subheading">Party funds</h3>
      <p>
        <GreatWorth copper={shared} className="great--mid" />
      </p>
      <p className="small hint">Shared party purses</p>
      <SessionFlow />
      <AllWealth />
      <ArrowLink href="/party?section=funds">Open funds & inventory</ArrowLink>
    </>
  )
}

function AllWealth() {
  const seat = useSeat()
  // Reckoned from the purses that partyPurses gives for this seat, not from the shared funds, so
  // its coin figure can differ from the large one above.
  const all = useLedgerValue((table) => combinedWealth(partyPurses(table, seat), table.holdings))
  if (!all) return null
  return (
    <dl className="lines">
      <FactRow label="Everybody’s coins">
        <Worth copper={all.coin} />
      </FactRow>
      <FactRow label="Goods & property value">
        <Worth copper={all.items + all.property} />
      </FactRow>
    </dl>
  )
}

/** What came in and went out this evening. */
function SessionFlow() {
  const totals = useLedgerValue(runningSessionTotals)
  const ledger = useLedgerValue((table) => table.ledger) ?? []
  if (!totals) return <p className="small">Start a play session to chart received and spent coins.</p>
  const { session, received, spent } = totals
  // Both bars are measured against the larger sum: 300 received and 120 spent give shares of 1 and
  // 0.4. The 1 keeps an evening without coins from dividing 0 by 0.
  const scale = Math.max(1, received, spent)
  return (
    <>
      <p className="small">Current session · everybody’s coins</p>
      <Flow label="Received" copper={received} scale={scale} />
      <Flow label="Spent" copper={spent} scale={scale} isOut />
      <p className="small hint">Coins that characters gave each other are left out.</p>
      <LedgerCoverage since={session.startedAt} ledger={ledger} />
    </>
  )
}

/**
 * The scale must be above 0 and no smaller than copper, so that --share stays at 1 or below for
 * the style sheet. The amount beside the bar is told unscaled.
 */
function Flow({ label, copper, scale, isOut }: { label: string; copper: number; scale: number; isOut?: boolean }) {
  return (
    <div className={isOut ? 'flow flow--out' : 'flow'}>
      <span>{label}</span>
      <span className="flow-bar" style={{ '--share': copper / scale } as CSSProperties} />
      <Worth copper={copper} />
    </div>
  )
}
