import type { ComponentType } from 'react'
import { CharacterPermissionsList } from '#party/permissions/character-permissions.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { openShortcutsSheet } from '#shell/palette/palette-state.ts'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import { ReferenceAccessSettings } from '../reference-access-settings.tsx'
import { RollModeSettings } from '../roll-mode-settings.tsx'
import { QuickPreferences } from './quick-preferences.tsx'

interface ContentProps {
  /** For what leads away from the dialog. */
  onClose: () => void
}

export interface ManagementGroup {
  name: string
  icon: NavigationIcon
  /** What can be arranged right here. */
  Content?: ComponentType<ContentProps>
  /** The ways on: to a screen, or to another dialog. */
  ways: readonly (readonly [text: string, to: string | (() => void)])[]
}

const keyboardShortcuts = ['Keyboard shortcuts', openShortcutsSheet] as const

export const dmGroups: readonly ManagementGroup[] = [
  {
    name: 'Campaign',
    icon: 'Campaign',
    ways: [
      ['Desk & sessions', '/?view=home#sessions'],
      ['Manage saved campaigns', '/account'],
      ['Local, live & turn-based play', '/share'],
    ],
  },
  {
    name: 'Players & permissions',
    icon: 'Party',
    Content: PlayerRights,
    ways: [
      ['What players can see', '/features/visibility'],
      ['Party & character assignments', '/party'],
      ['Room members & permissions', '/share?tab=room'],
      ['Assigned character sheets', '/characters'],
    ],
  },
  {
    name: 'Gameplay',
    icon: 'Dice',
    Content: RollModeSettings,
    ways: [
      ['Encounter desk & generator', '/encounters'],
      ['Review character imports', '/features/review'],
      ['Character rolls & manual-roll policy', '/characters#dm-roll-controls'],
      ['Turn management', '/share?tab=room'],
    ],
  },
  {
    name: 'Economy',
    icon: 'Treasury',
    ways: [
      ['Shop schedules', '/features/shops'],
      ['Property management', '/features/properties'],
      ['Currency, price modifiers & shop defaults', '/features/financial'],
      ['Shops & stock', '/market'],
      ['Requests & approvals', '/features/review'],
    ],
  },
  { name: 'Dashboard', icon: 'Desk', Content: SavedShortcuts, ways: [] },
  {
    name: 'Appearance & notifications',
    icon: 'Appearance',
    Content: QuickPreferences,
    ways: [
      ['Custom colors & display preferences', '/settings#appearance'],
      ['Message & turn notifications', '/share?tab=notifications'],
    ],
  },
  {
    name: 'Account & backups',
    icon: 'save',
    ways: [
      ['Profile & security', '/account#account-profile'],
      ['Cloud backups', '/account#account-backups'],
      ['Device backups & restore', '/settings#backups'],
    ],
  },
  {
    name: 'Help & administration',
    icon: 'Help',
    ways: [
      keyboardShortcuts,
      ['Guides & help', '/help?guide=dm'],
      ['Report a bug', '/account#bug-reports'],
      ['Authorized staff tools', '/account#account-administration'],
      ['Website, downloads & resources', '/welcome'],
    ],
  },
]

export const playerGroups: readonly ManagementGroup[] = [
  {
    name: 'Character',
    icon: 'Character',
    ways: [
      ['My character sheets & imports', '/characters'],
      ['Assigned character & handouts', '/?view=sheet'],
    ],
  },
  {
    name: 'Campaign',
    icon: 'Campaign',
    ways: [
      ['Join & connection settings', '/share'],
      ['Saved campaign memberships', '/account'],
      ['Campaign overview', '/?view=overview'],
    ],
  },
  { name: 'Rolls', icon: 'Dice', Content: RollModeSettings, ways: [['Dice rolls & history', '/characters#dice']] },
  { name: 'Appearance', icon: 'Appearance', Content: QuickPreferences, ways: [] },
  { name: 'Notifications', icon: 'Notifications', ways: [['Messages & turn alerts', '/share?tab=notifications']] },
  {
    name: 'Account & privacy',
    icon: 'Privacy',
    ways: [['Profile, password, recovery & privacy', '/account']],
  },
  {
    name: 'Backups',
    icon: 'save',
    ways: [
      ['Device backups & restore', '/settings#backups'],
      ['Private cloud backup library', '/account#account-backups'],
    ],
  },
  {
    name: 'Help',
    icon: 'Help',
    ways: [
      keyboardShortcuts,
      ['Guides & help', '/help?guide=player'],
      ['Report a bug', '/account#bug-reports'],
      ['Website & downloads', '/welcome'],
    ],
  },
]

function PlayerRights() {
  return (
    <>
      <div>
        <CharacterPermissionsList />
      </div>
      <ReferenceAccessSettings />
    </>
  )
}

function SavedShortcuts({ onClose }: ContentProps) {
  return (
    <>
      <p className="small hint">
        Your six saved shortcuts. Once you save them, or use Pin to Desk at the top of a feature screen, they show as a
        Pinned row on the Desk.
      </p>
      <AppLink href="/?view=home&customize=1#saved-shortcuts" className="link" onClick={onClose}>
        Saved shortcut settings <span className="arrow">→</span>
      </AppLink>
    </>
  )
}
