import type { AccountRole } from '#contract/accounts/account-operations.ts'

export type AccountTab =
  | 'campaigns'
  | 'characters'
  | 'profile'
  | 'backups'
  | 'support'
  | 'field-monitor'
  | 'administration'

/** What each tab is called, and what stands for it in the page's address. */
export const accountTabs: Readonly<Record<AccountTab, { label: string; anchor: string }>> = {
  campaigns: { label: 'Campaigns', anchor: 'account-campaigns' },
  characters: { label: 'Characters', anchor: 'account-characters' },
  profile: { label: 'Profile', anchor: 'account-profile' },
  backups: { label: 'Backups', anchor: 'account-backups' },
  support: { label: 'Support', anchor: 'account-support' },
  'field-monitor': { label: 'Field monitor', anchor: 'field-monitor' },
  administration: { label: 'Administration', anchor: 'account-administration' },
}

/** These can't be there before the portraits are: saved without them, a profile would lose its own. */
export const tabsWithPictures: ReadonlySet<AccountTab> = new Set(['characters', 'profile'])

/** The places in the page to which links lead, and the tab that each stands in. */
const accountAnchorTabs: ReadonlyMap<string, AccountTab> = new Map([
  ['account-campaigns', 'campaigns'],
  ['account-device-campaigns', 'campaigns'],
  ['account-encounters', 'campaigns'],
  ['account-characters', 'characters'],
  ['account-reusable-profiles', 'characters'],
  ['account-profile', 'profile'],
  ['account-community', 'profile'],
  ['account-recovery', 'profile'],
  ['account-backups', 'backups'],
  ['account-reports', 'backups'],
  ['account-support', 'support'],
  ['bug-reports', 'support'],
  ['account-administration', 'administration'],
  ['account-member-management', 'administration'],
  ['monitor-panel', 'administration'],
  ['monitor-title', 'administration'],
  ['home-screen-widget', 'field-monitor'],
  ['field-monitor', 'field-monitor'],
])

export function accountTabsForRole(role: AccountRole | undefined): AccountTab[] {
  const tabs: AccountTab[] = ['campaigns', 'characters', 'profile', 'backups', 'support']
  if (role === 'owner') tabs.push('field-monitor')
  if (role && role !== 'member') tabs.push('administration')
  return tabs
}

/** The element that the page's address names; nothing where that can't be read. */
export function anchorInHash(hash: string): string | undefined {
  try {
    return decodeURIComponent(hash.replace(/^#/, '')).trim() || undefined
  } catch {
    return undefined
  }
}

/** The tab in which an address leads somebody of that role. */
export function accountTabFromHash(hash: string, role: AccountRole): AccountTab | undefined {
  const anchor = anchorInHash(hash)
  const tab = anchor && (accountAnchorTabs.get(anchor) ?? tabByPrefix(anchor, role))
  if (!tab) return undefined
  return accountTabsForRole(role).includes(tab) ? tab : 'campaigns'
}

/** The monitor's and the staff's screens have more places than can be listed. */
function tabByPrefix(anchor: string, role: AccountRole): AccountTab | undefined {
  if (/^(?:field-|owner-monitor-)/.test(anchor)) return 'field-monitor'
  if (anchor.startsWith('monitor-')) return role === 'owner' ? 'field-monitor' : 'administration'
  return /^(?:owner-|staff-|community-reports-)/.test(anchor) ? 'administration' : undefined
}
