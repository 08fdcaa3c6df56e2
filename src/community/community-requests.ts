/*
 * The requests behind the community's screens, all sent through accountRequest, and the query that
 * the directory's filter turns into. The own profile is read and saved at one path: without a body
 * it is read, with one it is saved. Faults are left to the callers, which put them into words.
 */
import type {
  CommunityDirectoryPage,
  CommunityProfile,
  CommunityProfileAnswer,
} from '#contract/accounts/community-operations.ts'
import { refuse } from '#model/base/refusal.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'

export interface CommunityDirectoryFilter {
  role?: '' | 'dm' | 'player'
  lfg?: CommunityProfile['lfg']
  game?: string
  tz?: string
  q?: string
  /** How many profiles are shown already. */
  offset?: number
}

export function communityDirectoryQuery(filter: CommunityDirectoryFilter): '' | `?${string}` {
  const query = new URLSearchParams()
  // Empty strings, undefined and an offset of 0 are left out, so the first page without a filter
  // has no query at all.
  for (const [key, value] of Object.entries(filter)) if (value) query.append(key, String(value))
  return query.size === 0 ? '' : `?${query.toString()}`
}

/**
 * Blanks alone don't count as a filter for the two text fields, while an offset does: a later page
 * is not the plain directory.
 */
export function isUnfilteredDirectoryQuery({ role, lfg, tz, game, q, offset }: CommunityDirectoryFilter): boolean {
  return !role && !lfg && !tz && !offset && !game?.trim() && !q?.trim()
}

export function fetchCommunityDirectory(filter: CommunityDirectoryFilter): Promise<CommunityDirectoryPage> {
  return accountRequest(`community/directory${communityDirectoryQuery(filter)}`)
}

export function fetchCommunityProfile(handle: string): Promise<CommunityProfileAnswer> {
  // Encoded, so that a slash or question mark in the handle can't change the path.
  return accountRequest(`community/profile/${encodeURIComponent(handle)}`)
}

export async function fetchOwnCommunityProfile(): Promise<CommunityProfile> {
  // The editor copies and joins the games while it renders, so the list is checked before the
  // profile gets there.
  const profile = await accountRequest('community')
  // An answer without a profile would take down all that stands beside the form.
  if (!Array.isArray(profile.games)) refuse('Could not load your community profile.')
  return profile
}

export function saveOwnCommunityProfile(profile: CommunityProfile): Promise<CommunityProfile> {
  return accountRequest('community', profile)
}

export async function reportCommunityProfile(handle: string, reason: string): Promise<void> {
  await accountRequest('community-report', { handle, reason })
}
