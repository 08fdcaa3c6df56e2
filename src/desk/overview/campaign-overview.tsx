import { lazy, type ReactNode, Suspense } from 'react'
import { useCampaignName } from '#ledger/use-campaign-name.ts'
import { useLedgerState, useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { characterSheetView, importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { combinedWealth } from '#model/rules/party/wealth.ts'
import { RoomStatusLine } from '#shell/connection/room-status-line.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { Person } from '#ui/icons/person.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { GuideOffer } from '../guide/guide-offer.tsx'
import { treasuryPurses } from './accounts.ts'
import './overview.css'

/*
 * On the Desk all of this is folded, and loads when it is opened.
 */
const Treasury = lazy(async () => ({ default: (await import('./treasury.tsx')).Treasury }))
const Activity = lazy(async () => ({ default: (await import('./activity.tsx')).Activity }))
const CampaignTools = lazy(async () => ({ default: (await import('./campaign-tools.tsx')).CampaignTools }))
const PlaySessions = lazy(async () => ({
  default: (await import('#encounters/journal/play-sessions.tsx')).PlaySessions,
}))
const CampaignToolLinks = lazy(async () => ({
  default: (await import('#shell/features/campaign-tool-links.tsx')).CampaignToolLinks,
}))
const PlayerGroupPanel = lazy(async () => ({
  default: (await import('#party/groups/player-group-panel.tsx')).PlayerGroupPanel,
}))

interface EmbeddedProps {
  /** Folded into the DM's Desk; otherwise it is a player's page. */
  embedded?: boolean
}

/** The campaign's money and what happened lately. */
export function CampaignOverview({ embedded = false }: EmbeddedProps) {
  const { ready, fault } = useLedgerState()
  // On a page of its own, what comes below stays out of sight until it has its place.
  const loading = (
    <p role="status" className={embedded ? undefined : 'min-h-dvh'}>
      Loading…
    </p>
  )
  return (
    <>
      {!embedded && <OverviewHeader />}
      <div className={embedded ? undefined : 'content overview'}>
        {embedded && <RoomStatusLine />}
        {!embedded && <ErrorLine>{fault}</ErrorLine>}
        {ready ? (
          <Suspense fallback={loading}>
            <Groups embedded={embedded} />
          </Suspense>
        ) : (
          !fault && loading
        )}
        {!embedded && (
          <>
            <OwnSheet />
            <OwnGroup />
            <AppLink href="/share" className="link">
              Multiplayer · Room, chat & connection status <span className="arrow">→</span>
            </AppLink>
          </>
        )}
        <div id="journal" className="scroll-mt-24">
          <Suspense fallback={<div className="fold-space" />}>
            <PlaySessions />
          </Suspense>
        </div>
        {!embedded && (
          <Suspense fallback={<p role="status">Loading…</p>}>
            <CampaignToolLinks />
          </Suspense>
        )}
        <FoldSection
          title="Campaign tools"
          hint={
            embedded
              ? 'Display options, backups, and this campaign.'
              : 'Multiplayer, display options, and this campaign.'
          }
        >
          <Suspense fallback={<p role="status">Loading…</p>}>
            <CampaignTools />
          </Suspense>
        </FoldSection>
      </div>
    </>
  )
}

function OverviewHeader() {
  const name = useCampaignName()
  const seat = useSeat()
  const names = useLedgerValue((table) => treasuryPurses(table, seat).map((purse) => purse.name)) ?? []
  return (
    <FeatureHeader
      className="overview-head"
      eyebrow="Campaign overview"
      title={name}
      primary={<GuideOffer />}
      subtitle={
        <>
          <p>Playing as {names.join(', ') || 'an unassigned character'}</p>
          <RoomStatusLine />
        </>
      }
    />
  )
}

function Groups({ embedded }: { embedded: boolean }) {
  const seat = useSeat()
  const treasury = useLedgerValue((table) => {
    const { coin, items, property } = combinedWealth(treasuryPurses(table, seat), table.holdings)
    return `${formatCopper(coin)} in coins · ${formatCopper(items + property)} in holdings`
  })
  return (
    <>
      <OverviewGroup embedded={embedded} title="Campaign treasury" hint={treasury}>
        <Treasury />
      </OverviewGroup>
      <OverviewGroup
        embedded={embedded}
        title="Activity & balances"
        hint="Recent transactions, review queue, account balances and messages."
      >
        <Activity />
      </OverviewGroup>
    </>
  )
}

interface OverviewGroupProps extends EmbeddedProps {
  title: string
  hint: ReactNode
  children: ReactNode
}

function OverviewGroup({ embedded = false, title, hint, children }: OverviewGroupProps) {
  if (!embedded) return children
  return (
    <FoldSection title={title} hint={hint}>
      <Suspense fallback={<p role="status">Loading…</p>}>{children}</Suspense>
    </FoldSection>
  )
}

/** The way to the player's first character. */
function OwnSheet() {
  const seat = useSeat()
  const own = useLedgerValue((table) => {
    const [purse] = treasuryPurses(table, seat)
    return purse && { purse, classes: characterSheetView(purse, [], importedSheetOf(table, purse.id)).classes }
  })
  if (!own) return null
  const { purse, classes } = own
  return (
    <AppLink href="/?view=sheet" className="overview-row">
      <Person name={purse.name} portrait={purse.portrait} />
      <span>
        <span className="block font-semibold">Your character sheet</span>{' '}
        <span className="small hint">
          {purse.name} · {classes || 'Character & handouts'}
        </span>
      </span>
      <span className="arrow">→</span>
    </AppLink>
  )
}

/** Few parties are split. */
function OwnGroup() {
  const isSplit = useLedgerValue(isPartySplit)
  return (
    isSplit && (
      <Suspense>
        <PlayerGroupPanel />
      </Suspense>
    )
  )
}
