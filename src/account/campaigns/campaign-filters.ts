import type { AccountRole, LibraryMember } from '#contract/accounts/account-operations.ts'
import { plainText } from '#model/base/plain-text.ts'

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
  const sought = plainText(search.trim())
  return members.filter(
    (member) =>
      (showsArchived || !member.archived) &&
      plainText(`${member.name} ${member.code}`).includes(sought) &&
      (role === 'all' || role === (member.role || 'unavailable')) &&
      (state === 'all' || state === stateOf(member)),
  )
}

function stateOf({ closed, viewOnly }: LibraryMember): CampaignFilters['state'] {
  if (closed) return 'closed'
  return viewOnly ? 'viewing' : 'active'
}

/** Whether somebody prepares encounters, or may want to: whoever only plays has no use for them. */
export function showsDmEncounters(members: readonly LibraryMember[], role: AccountRole): boolean {
  return role === 'owner' || members.length === 0 || members.some((member) => member.role === 'dm')
}

/** Other rooms of the same name: people take one for the other. */
export function namesakesOf({ code, name }: LibraryMember, members: readonly LibraryMember[]): LibraryMember[] {
  const folded = (text: string) => text.trim().toLowerCase()
  return members.filter((other) => !other.archived && other.code !== code && folded(other.name) === folded(name))
}
