/*
 * Checks row by row to which tab an address leads somebody of a given role: anchors listed by
 * name, anchors known by their prefix, tabs that the role lacks, and addresses that name nothing.
 */
import { expect, test } from 'vitest'
import type { AccountRole } from '#contract/accounts/account-operations.ts'
import { type AccountTab, accountTabFromHash } from './account-tabs.ts'

// A listed anchor wins over its prefix: "monitor-panel" takes an owner to administration, though
// "monitor-" alone would give field-monitor. "#%" can't be decoded and gives undefined.
test.each<[hash: string, role: AccountRole, tab: AccountTab | undefined]>([
  ['#account-reusable-profiles', 'member', 'characters'],
  ['%20bug-reports', 'member', 'support'],
  ['#monitor-panel', 'owner', 'administration'],
  ['#monitor-history', 'owner', 'field-monitor'],
  ['#monitor-history', 'admin', 'administration'],
  ['#owner-monitor-days', 'owner', 'field-monitor'],
  ['#owner-analytics', 'owner', 'administration'],
  ['#community-reports-open', 'moderator', 'administration'],
  ['#field-monitor', 'admin', 'campaigns'],
  ['#account-member-management', 'member', 'campaigns'],
  ['#elsewhere', 'owner', undefined],
  ['#', 'owner', undefined],
  ['#%', 'owner', undefined],
])('%s leads the %s to %s', (hash, role, tab) => {
  expect(accountTabFromHash(hash, role)).toBe(tab)
})
