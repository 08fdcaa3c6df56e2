import type { ComponentType } from 'react'
import { useIsLent } from '#ledger/use-is-lent.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { appOrigins } from '#platform/app-origins.ts'
import { CharacterPermissionsList } from '#party/permissions/character-permissions.tsx'
import { LentNotice } from '#shell/role/lent-notice.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { CampaignManager } from '../campaigns/campaign-manager.tsx'
import { CampaignPasswordPanel } from './campaign-password-panel.tsx'
import { ColorSettings } from './color-settings.tsx'
import { DeviceBackupsPanel } from './device-backups-panel.tsx'
import { DiagnosticsPanel } from './diagnostics-panel.tsx'
import { DisplaySettings } from './display-settings.tsx'
import type { GroupId } from './management/management-groups.tsx'
import { MigrationReadiness } from './migration-readiness.tsx'
import { ReferenceAccessSettings } from './reference-access-settings.tsx'
import { SettingsPart } from './settings-part.tsx'
import { SoundSettings } from './sound-effects-settings.tsx'
import { StartOverSettings } from './start-over-settings.tsx'
import { TestModeSettings } from './test-mode-settings.tsx'

type Contents = Partial<Record<GroupId, ComponentType>>

const forEverybody: Contents = { backups: Backups, help: Help }

export const playerContents: Contents = forEverybody

/** What the settings page has in its groups, beyond or in place of what the dialog has there. */
export const dmContents: Contents = {
  ...forEverybody,
  campaign: Campaign,
  players: Players,
  appearance: Appearance,
}

function Campaign() {
  return (
    <CampaignManager heading={false} deletionAnchorId="delete-campaign">
      <FoldSection title="Start over" hint="Reset modifiers, display settings, or this whole campaign.">
        <StartOverSettings />
      </FoldSection>
    </CampaignManager>
  )
}

function Players() {
  return (
    <>
      <SettingsPart title="Character permissions">
        <div>
          <CharacterPermissionsList />
        </div>
      </SettingsPart>
      <ReferenceAccessSettings />
      <CampaignPasswordPanel />
    </>
  )
}

function Appearance() {
  return (
    <>
      <SettingsPart title="Colors" hint="Fantasy light and dark themes, or your own colors.">
        <ColorSettings />
      </SettingsPart>
      <SettingsPart title="Display" hint="Dollars, type size, and how many recent entries to show.">
        <DisplaySettings />
      </SettingsPart>
      <SettingsPart title="Sound effects" hint="Coins, music and the sounds of each scene.">
        <SoundSettings />
      </SettingsPart>
    </>
  )
}

function Backups() {
  if (useIsLent()) return <LentNotice />
  return (
    <>
      {appOrigins.legacy.length > 0 && <MigrationReadiness />}
      <DeviceBackupsPanel />
    </>
  )
}

function Help() {
  const isDm = useSeat().role === 'dm'
  return (
    <div>
      <FoldSection title="Diagnostic reports" hint="Download an error report to share manually.">
        <DiagnosticsPanel />
      </FoldSection>
      {isDm && <TestModeSettings />}
    </div>
  )
}
