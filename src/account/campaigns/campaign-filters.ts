/*
 * Decides which campaigns of the library are listed and which could be confused with one another.
 * These are pure functions over the member list: they keep its order and change nothing in it.
 */
import type { AccountRole, LibraryMember } from '#contract/accounts/account-operations.ts'
import { matcher } from '#model/base/search.ts'
import { libraryCampaignName } from '#rooms/campaign-names.ts'

export interface CampaignFilters {
  search: string
  role: 'all' | 'dm' | 'player' | 'unavailable'
  state: 'all' | 'active' | 'viewing' | 'closed'
  showsArchived: boolean
}

export const noFilters: CampaignFilters = { search: '', role: 'all', state: 'all', showsArchived: false }

export function filterLibraryCampaigns(
  members: readonly LibraryMember[],
  { search, role, state, showsArchived }: CampaignFilters,
): LibraryMember[] {
  const match = matcher(search)
  // A member has to pass every test. An empty role counts as “unavailable”: with that filter `''`
  // passes, and “dm” doesn't.
  return members.filter(
    (member) =>
      (showsArchived || !member.archived) &&
      match(libraryCampaignName(member), member.name, member.code) > 0 &&
      (role === 'all' || role === (member.role || 'unavailable')) &&
      (state === 'all' || state === stateOf(member)),
  )
}

/**
 * Closed is tested first, so a room that is closed and view-only counts as closed.
 */
function stateOf({ closed, viewOnly }: LibraryMember): CampaignFilters['state'] {
  if (closed) return 'closed'
  return viewOnly ? 'viewing' : 'active'
}

/** Whether somebody prepares encounters, or may want to: whoever only plays has no use for them. */
export function showsDmEncounters(members: readonly LibraryMember[], role: AccountRole): boolean {
  return role === 'owner' || members.length === 0 || members.some((member) => member.role === 'dm')
}

/** Other rooms that the library shows under the same name: people take one for the other. */
export function namesakesOf(member: LibraryMember, members: readonly LibraryMember[]): LibraryMember[] {
  const shownName = (one: LibraryMember) => libraryCampaignName(one).toLowerCase()
  // Archived rooms don't count as namesakes, though an archived `member` can itself have some.
  return members.filter(
    (other) => !other.archived && other.code !== member.code && shownName(other) === shownName(member),
  )
}
