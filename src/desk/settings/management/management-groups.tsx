/*
 * Holds the groups of settings as data, one list for the DM and one for players, with the types
 * they share. The dialog maps over a list, renders a group's Content if it has one, and hands its
 * ways to Ways, which makes a link of an address and a button of a function. Two small panels that
 * serve as Content for the DM stand at the end.
 */
import type { ComponentType } from 'react'
import { CharacterPermissionsList } from '#party/permissions/character-permissions.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { openShortcutsSheet } from '#shell/palette/palette-state.ts'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import { ReferenceAccessSettings } from '../reference-access-settings.tsx'
import { RollModeSettings } from '../roll-mode-settings.tsx'
import { QuickPreferences } from './quick-preferences.tsx'

/**
 * What the dialog passes to each Content. It is optional, so a panel must also work where nobody
 * listens.
 */
interface ContentProps {
  /** Hears when something leads away. */
  onLeave?: () => void
}

/** To a screen, or to a dialog. */
export type Way = readonly [text: string, to: string | (() => void)]

/** How the settings page's address ends where the group is open. */
export type GroupId =
  | 'account'
  | 'appearance'
  | 'backups'
  | 'campaign'
  | 'character'
  | 'dashboard'
  | 'gameplay'
  | 'help'
  | 'notifications'
  | 'players'
  // "#economy" leads to the Financial Settings.
  | 'prices'

/**
 * The id serves as React key and as the mark of the open group, so it may occur only once in a
 * list. The same id can stand in both lists, as "campaign" does, because the dialog shows one list
 * at a time.
 */
export interface ManagementGroup {
  id: GroupId
  name: string
  icon: NavigationIcon
  /** What the settings page has of it, in a line. */
  hint: string
  /** What can be arranged in the dialog. */
  Content?: ComponentType<ContentProps>
  /**
   * Ways uses the text as key, so two ways of one group need different texts, while their
   * addresses may be the same. An empty list draws nothing.
   */
  ways: readonly Way[]
}

/**
 * Shared by both help groups. The function is named here and not called: the sheet opens on a
 * press, after onLeave has run.
 */
const keyboardShortcuts: Way = ['Keyboard shortcuts', openShortcutsSheet]

/**
 * The order here is the order on the screen. PlayerRights and SavedShortcuts can be named before
 * they appear because function declarations are hoisted; as const arrow functions they would throw
 * when this module loads.
 */
export const dmGroups: readonly ManagementGroup[] = [
  {
    id: 'campaign',
    name: 'Campaign',
    hint: 'Name, copies, starting over',
    icon: 'Campaign',
    ways: [
      ['Desk & sessions', '/?view=home#sessions'],
      ['Manage saved campaigns', '/account'],
      ['Local, live & turn-based play', '/share'],
    ],
  },
  {
    id: 'players',
    name: 'Players & permissions',
    hint: 'Who may do what, password',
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
    id: 'gameplay',
    name: 'Gameplay',
    hint: 'Physical dice or in-app dice',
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
    id: 'prices',
    name: 'Economy',
    hint: 'Prices, shops, approvals',
    icon: 'Treasury',
    ways: [
      ['Shop schedules', '/features/shops'],
      ['Property management', '/features/properties'],
      ['Currency, price modifiers & shop defaults', '/features/financial'],
      ['Shops & stock', '/market'],
      ['Requests & approvals', '/features/review'],
    ],
  },
  { id: 'dashboard', name: 'Dashboard', hint: 'Saved shortcuts', icon: 'Desk', Content: SavedShortcuts, ways: [] },
  {
    id: 'appearance',
    name: 'Appearance & notifications',
    hint: 'Colors, display, sound',
    icon: 'Appearance',
    Content: QuickPreferences,
    ways: [
      ['Custom colors & display preferences', '/settings#appearance'],
      ['Message & turn notifications', '/share?tab=notifications'],
    ],
  },
  {
    id: 'backups',
    name: 'Account & backups',
    hint: 'Device backups, profile',
    icon: 'save',
    ways: [
      ['Profile & security', '/account#account-profile'],
      ['Cloud backups', '/account#account-backups'],
      ['Device backups & restore', '/settings#backups'],
    ],
  },
  {
    id: 'help',
    name: 'Help & administration',
    hint: 'Guides, reports, shortcuts',
    icon: 'Help',
    ways: [
      keyboardShortcuts,
      ['Guides & help', '/help?guide=dm'],
      ['Report a bug', '/account#bug-reports'],
      ['Staff tools', '/account#account-administration'],
      ['Website, downloads & resources', '/welcome'],
    ],
  },
]

/**
 * Players get no "players", "prices" or "dashboard" group, but "character", "notifications" and
 * "account" of their own. For the DM, notifications are a way under "appearance", and the profile
 * is one under "backups". An id in both lists may have another name: "gameplay" is called Rolls
 * here, with the same RollModeSettings inside.
 */
export const playerGroups: readonly ManagementGroup[] = [
  {
    id: 'character',
    name: 'Character',
    hint: 'Sheets, imports, handouts',
    icon: 'Character',
    ways: [
      ['My character sheets & imports', '/characters'],
      ['Assigned character & handouts', '/?view=sheet'],
    ],
  },
  {
    id: 'campaign',
    name: 'Campaign',
    hint: 'Joining and connection',
    icon: 'Campaign',
    ways: [
      ['Join & connection settings', '/share'],
      ['Saved campaign memberships', '/account'],
      ['Campaign overview', '/?view=overview'],
    ],
  },
  {
    id: 'gameplay',
    name: 'Rolls',
    hint: 'Physical dice or in-app dice',
    icon: 'Dice',
    Content: RollModeSettings,
    ways: [['Dice rolls & history', '/characters#dice']],
  },
  {
    id: 'appearance',
    name: 'Appearance',
    hint: 'Theme, display, sound',
    icon: 'Appearance',
    Content: QuickPreferences,
    ways: [],
  },
  {
    id: 'notifications',
    name: 'Notifications',
    hint: 'Messages and turns',
    icon: 'Notifications',
    ways: [['Messages & turn alerts', '/share?tab=notifications']],
  },
  {
    id: 'account',
    name: 'Account & privacy',
    hint: 'Profile, password, recovery',
    icon: 'Privacy',
    ways: [['Profile, password, recovery & privacy', '/account']],
  },
  {
    id: 'backups',
    name: 'Backups',
    hint: 'On this device and online',
    icon: 'save',
    ways: [
      ['Device backups & restore', '/settings#backups'],
      ['Private cloud backup library', '/account#account-backups'],
    ],
  },
  {
    id: 'help',
    name: 'Help',
    hint: 'Guides, reports, shortcuts',
    icon: 'Help',
    ways: [
      keyboardShortcuts,
      ['Guides & help', '/help?guide=player'],
      ['Report a bug', '/account#bug-reports'],
      ['Website & downloads', '/welcome'],
    ],
  },
]

/**
 * A component without props still fits the type of Content; the onLeave it is given goes unused.
 * The div keeps the permissions list together as one child of the group's content, next to the
 * reference settings.
 */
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

/**
 * Changes nothing itself: it explains the shortcuts and links to the place on the Desk where they
 * are set. That link calls onLeave, which closes the dialog, and as it is part of the Content, the
 * group's ways can stay empty.
 */
function SavedShortcuts({ onLeave }: ContentProps) {
  return (
    <>
      <p className="small hint">
        Your six saved shortcuts. Once you save them, or use Pin to Desk at the top of a feature screen, they show as a
        Pinned row on the Desk.
      </p>
      <ArrowLink href="/?view=home&customize=1#saved-shortcuts" onClick={onLeave}>
        Saved shortcut settings
      </ArrowLink>
    </>
  )
}
