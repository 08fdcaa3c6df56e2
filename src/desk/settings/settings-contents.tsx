/*
 * Maps the ids of settings groups to the components that fill them, one map for players and one
 * for the DM. The settings screen looks a group's id up here first and falls back to the group's
 * own content where the map has none. Most components below just arrange panels under titles; the
 * backups depend on whether the seat is lent, the help on the role, and the diagnostics panel
 * holds a note until its report is downloaded.
 */
import { type ComponentType, useState } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { useIsLent } from '#ledger/use-is-lent.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { appOrigins } from '#platform/app-origins.ts'
import { CharacterPermissionsList } from '#party/permissions/character-permissions.tsx'
import { downloadDiagnostics } from '#platform/diagnostics.ts'
import { toast } from '#platform/toasts.ts'
import { LentNotice } from '#shell/role/lent-notice.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { CampaignManager } from '../campaigns/campaign-manager.tsx'
import { CampaignPasswordPanel } from './campaign-password-panel.tsx'
import { ColorSettings } from './color-settings.tsx'
import { DeviceBackupsPanel } from './device-backups-panel.tsx'
import { DisplaySettings } from './display-settings.tsx'
import type { GroupId } from './management/management-groups.tsx'
import { MigrationReadiness } from './migration-readiness.tsx'
import { ReferenceAccessSettings } from './reference-access-settings.tsx'
import { SettingsPart } from './settings-part.tsx'
import { SoundSettings } from './sound-effects-settings.tsx'
import { StartOverSettings } from './start-over-settings.tsx'
import { TestModeSettings } from './test-mode-settings.tsx'

/**
 * Partial on purpose: an id left out is no error but leaves the group with its own content.
 */
type Contents = Partial<Record<GroupId, ComponentType>>

/**
 * The components can be named before they are written because function declarations are hoisted;
 * as `const` arrows further down they would fail here when the module loads.
 */
const forEverybody: Contents = { backups: Backups, help: Help }

export const playerContents: Contents = forEverybody

/** What the settings page has in its groups, beyond or in place of what the dialog has there. */
export const dmContents: Contents = {
  ...forEverybody,
  campaign: Campaign,
  players: Players,
  appearance: Appearance,
}

/**
 * The deletion anchor has to match the key in the settings screen's `groupOf`, which opens the
 * campaign group for that address.
 */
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

/**
 * On a lent seat the notice replaces the backups altogether. The migration panel appears just
 * where at least one legacy origin is configured.
 */
function Backups() {
  if (useIsLent()) return <LentNotice />
  return (
    <>
      {appOrigins.legacy.length > 0 && <MigrationReadiness />}
      <DeviceBackupsPanel />
    </>
  )
}

/**
 * Both roles can download diagnostics, while Test mode is mounted for the DM alone and then hides
 * itself from anyone who isn't the owner.
 */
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

/** What this device noted of its errors, as a file for whoever helps. */
function DiagnosticsPanel() {
  const [note, setNote] = useState('')
  const download = () =>
    reportFailure(async () => {
      // A falsy answer means no report was downloaded, so the note stays in the field for another
      // try and no success is announced. A thrown failure leaves the note as well, and goes to
      // `reportFailure`.
      if (!(await downloadDiagnostics(note))) return
      setNote('')
      toast.success('Diagnostic report downloaded.')
    }, 'Download failed.')
  return (
    <div className="grid justify-items-start gap-3">
      <p className="small hint">
        Download an error report to this device and share it manually if you need help. Reports are not sent
        automatically.
      </p>
      <TextInput aria-label="Bug note" placeholder="Describe the issue (optional)" value={note} onChange={setNote} />
      <Button variant="secondary" onClick={() => void download()}>
        Download diagnostic report
      </Button>
    </div>
  )
}
