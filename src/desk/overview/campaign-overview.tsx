/*
 * Lays out the player's campaign page. The header is drawn at once, whatever the state of the
 * ledger; the body waits until the ledger is ready. Treasury, activity and funds each make their
 * own selections from the ledger, so this component passes them nothing and reads only what the
 * header and the layout need. Tools and the group panel are imported dynamically.
 */
import { useCampaignName } from '#ledger/use-campaign-name.ts'
import { useLedgerState, useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { PlaySessions } from '#encounters/journal/play-sessions.tsx'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { RoomStatusLine } from '#shell/connection/room-status-line.tsx'
import { CampaignToolLinks } from '#shell/features/campaign-tool-links.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { GuideOffer } from '../guide/guide-offer.tsx'
import { treasuryPurses } from './accounts.ts'
import { Funds, RecentActivity } from './activity.tsx'
import { TreasuryActions, TreasuryFacts, TreasurySheet } from './treasury.tsx'
import './overview.css'

const CampaignTools = lazyPart(async () => (await import('./campaign-tools.tsx')).CampaignTools, 'Loading…')
/**
 * Drawn only while the party is split, so its code needn't come with the page.
 */
const PlayerGroupPanel = lazyPart(
  async () => (await import('#party/groups/player-group-panel.tsx')).PlayerGroupPanel,
  '',
)

/** A player's campaign: what is theirs, what happened lately, and the way to everything else. */
export function CampaignOverview() {
  // Three states follow from these two: ready shows the body, a fault without readiness shows just
  // the error line, and neither shows the loading text. A fault that comes once the ledger is
  // ready stands above the body, which stays.
  const { ready, fault } = useLedgerState()
  const name = useCampaignName()
  const seat = useSeat()
  // Undefined means there is no table yet, and then nothing is said about who plays. An empty list
  // means the table is there but no character of this seat is with the party, which reads "Playing
  // as an unassigned character". Somebody with Ana in the party and Double left behind reads
  // "Playing as Ana".
  const names = useLedgerValue((table) => treasuryPurses(table, seat).map((purse) => purse.name))
  const isSplit = useLedgerValue(isPartySplit)
  // The subtitle paragraph is drawn even while it is empty and keeps the height of one line, so
  // that the names don't push the page down when they arrive.
  return (
    <>
      <FeatureHeader
        className="overview-head"
        eyebrow="Campaign overview"
        // An unnamed campaign's code begins no line with its point.
        title={name.replace(' · ', '\u00a0· ')}
        primary={<GuideOffer />}
        subtitle={
          <>
            <p className="min-h-lh">{names && `Playing as ${names.join(', ') || 'an unassigned character'}`}</p>
            <RoomStatusLine />
          </>
        }
      >
        <TreasuryFacts />
      </FeatureHeader>
      <div className="content">
        <ErrorLine>{fault}</ErrorLine>
        {ready ? (
          <>
            <div className="overview">
              <TreasurySheet />
              <div className="overview-main">
                <TreasuryActions />
                <RecentActivity />
              </div>
              <div className="overview-side">
                <Funds />
                {isSplit && <PlayerGroupPanel />}
              </div>
            </div>
            <CampaignToolLinks />
            <div id="journal" className="overview-folds">
              <PlaySessions />
              <FoldSection title="Campaign tools" hint="Multiplayer, display options, and this campaign.">
                <CampaignTools />
              </FoldSection>
            </div>
          </>
        ) : (
          !fault && (
            // What comes below stays out of sight until it has its place.
            <p role="status" className="min-h-dvh">
              Loading…
            </p>
          )
        )}
      </div>
    </>
  )
}
