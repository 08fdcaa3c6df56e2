import { appVersion } from '#contract/app-version.ts'
import { useLedgerState, useSeat } from '#ledger/use-ledger.ts'
import { appOrigins } from '#platform/app-origins.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { CampaignManager } from '../campaigns/campaign-manager.tsx'
import { CampaignPasswordPanel } from './campaign-password-panel.tsx'
import { ColorSettings } from './color-settings.tsx'
import { DiagnosticsPanel } from './diagnostics-panel.tsx'
import { DeviceBackupsPanel } from './device-backups-panel.tsx'
import { DisplaySettings } from './display-settings.tsx'
import { MigrationReadiness } from './migration-readiness.tsx'
import { RollModeSettings } from './roll-mode-settings.tsx'
import { SoundSettings } from './sound-effects-settings.tsx'
import { StartOverSettings } from './start-over-settings.tsx'
import { TestModeSettings } from './test-mode-settings.tsx'

/** What this device and the open campaign can be told about how to behave. */
export function SettingsScreen() {
  const isDm = useSeat().role === 'dm'
  const { ready, fault } = useLedgerState()
  // Where the campaign can't be read, its backups are the way out.
  const isOpen = ready || fault !== undefined
  return (
    <AppShell>
      <FeatureHeader title="Settings" subtitle={isDm && `Version ${appVersion}`} />
      <div className="content max-w-3xl">
        <p className="hint mb-4">
          {isDm
            ? 'Manage roll mode, backups, economy settings, and appearance.'
            : 'Manage sound, roll mode, device backups and diagnostics. Device backups keep a copy of the campaign data available on this device; full campaign restoration is a DM action in Local Mode.'}
        </p>
        <ErrorLine>{fault}</ErrorLine>
        {!isOpen && <p role="status">Loading…</p>}
        {isDm && (
          <p className="mb-4 grid justify-items-start gap-2">
            <AppLink href="/share" className="link">
              Multiplayer — rooms, players & notifications <span className="arrow">→</span>
            </AppLink>
            <AppLink href="/features/visibility" className="link">
              What players can see — visibility settings & preview <span className="arrow">→</span>
            </AppLink>
          </p>
        )}
        <FoldSection title="Sound effects" hint="Coins, music and the sounds of each scene.">
          <SoundSettings />
        </FoldSection>
        <FoldSection
          title="Roll mode"
          hint={isDm && 'Physical dice or in-app dice.'}
          anchorId="gameplay"
          defaultOpen={!isDm}
        >
          <RollModeSettings />
        </FoldSection>
        {isOpen && isDm && <CampaignPasswordPanel />}
        {isOpen && appOrigins.legacy.length > 0 && <MigrationReadiness />}
        {isOpen && <DeviceBackupsPanel />}
        <FoldSection title="Diagnostic reports" hint="Download an error report to share manually.">
          <DiagnosticsPanel />
        </FoldSection>
        {isOpen && isDm && (
          <>
            <p className="py-4">
              <FeatureLink feature="financial" />
            </p>
            <FoldSection title="Colors" hint="Fantasy light and dark themes, or your own colors." anchorId="appearance">
              <ColorSettings />
            </FoldSection>
            <FoldSection title="Display" hint="Dollars, type size, and how many recent entries to show.">
              <DisplaySettings />
            </FoldSection>
            <FoldSection title="Start over" hint="Reset modifiers, display settings, or this whole campaign.">
              <StartOverSettings />
            </FoldSection>
            <div className="mt-8">
              <CampaignManager />
            </div>
          </>
        )}
        {isDm && <TestModeSettings />}
      </div>
    </AppShell>
  )
}
