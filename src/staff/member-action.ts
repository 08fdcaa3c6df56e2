/*
 * Holds the rules and wording for actions on a member, apart from any component: starting a draft,
 * telling whether it was changed, working out when a ban ends, and describing the outcome. Nothing
 * is stored between calls. Only banEnd reads the clock, so two calls can give different times; a
 * caller that shows an end and then sends it must keep one result.
 */
import type { AccountRole } from '#contract/accounts/account-operations.ts'
import type { AssignableRole, BanDuration, MemberAction } from '#contract/staff-rights.ts'
import { serverNow } from '#platform/server-clock.ts'

/** What somebody is about to do about a member. */
export interface MemberActionDraft {
  action: MemberAction
  reason: string
  /** Counts for a ban alone. */
  days: BanDuration
  /** Counts for a change of role alone. */
  newRole: AssignableRole
}

/** A new draft about a member. How long bans last stays as it was chosen last. */
export function draftFor(role: AccountRole, days: BanDuration): MemberActionDraft {
  // The role starts as the member's present one. An owner starts at 'member', since ownership
  // can't be assigned.
  return { action: 'warn', reason: '', days, newRole: role === 'owner' ? 'member' : role }
}

/**
 * days and newRole are compared only under the action they belong to. With a baseline of 'warn'
 * and '7', switching to 'ban', picking '1' and going back to 'warn' gives false: the leftover '1'
 * has no effect on a warning.
 */
export function memberDraftChanged(draft: MemberActionDraft, baseline: MemberActionDraft): boolean {
  const { action, reason, days, newRole } = draft
  return (
    action !== baseline.action ||
    reason !== baseline.reason ||
    (action === 'ban' && days !== baseline.days) ||
    (action === 'role' && newRole !== baseline.newRole)
  )
}

/** When a ban ends that begins now; null for one that doesn't end. */
export function banEnd(days: BanDuration): number | null {
  // 'permanent' is tested first because Number would turn it into NaN. For '7' the result is
  // serverNow() plus 7 × 86,400,000 = 604,800,000 milliseconds.
  return days === 'permanent' ? null : serverNow() + Number(days) * 86_400_000
}

interface ActionText {
  summary: string
  /**
   * Each sentence also serves as a React key in ActionForm, so no two within one action may be
   * equal.
   */
  effects: string[]
}

const guestsRemain = 'This is an account restriction; anonymous guest play remains available.'

/** Says what an action will do. */
export function memberActionText(
  action: MemberAction,
  name: string,
  days: BanDuration,
  newRole: AssignableRole,
): ActionText {
  // Each case returns and there is no default, so under strict type checks a new MemberAction
  // without a case here doesn't compile.
  switch (action) {
    case 'warn':
      return {
        summary: `Issue a warning to ${name}.`,
        effects: [
          "The warning and reason appear in the member's account notices and moderation history.",
          'Account access, signed-in sessions, and campaign permissions stay unchanged.',
        ],
      }
    // '1' reads "for 1 day", '7' reads "for 7 days". A temporary ban lists four effects and a
    // permanent one three, because the last entry is spread in only when there is an end.
    case 'ban':
      return {
        summary:
          days === 'permanent'
            ? `Ban ${name} permanently.`
            : `Ban ${name} for ${days} ${days === '1' ? 'day' : 'days'}.`,
        effects: [
          'Account access and linked campaign seats are blocked. All account sessions end and linked push subscriptions are removed.',
          days === 'permanent'
            ? 'This ban has no automatic expiry; an authorized administrator must restore access.'
            : 'The ban expires automatically. The member must sign in again; only otherwise valid campaign seats can be resumed.',
          `Account and campaign records are retained. ${guestsRemain}`,
          ...(days === 'permanent' ? [] : ['Only the owner and administrators can restore access sooner.']),
        ],
      }
    case 'revoke':
      return {
        summary: `Revoke account access for ${name}.`,
        effects: [
          'Account access and linked campaign seats are blocked until an authorized administrator restores access.',
          'All account sessions end and linked push subscriptions are removed. Account and campaign records are retained.',
          guestsRemain,
        ],
      }
    case 'restore':
      return {
        summary: `Restore account access for ${name}.`,
        effects: [
          'The account becomes active and can sign in again. Otherwise valid linked campaign seats become accessible.',
          'Closed rooms and dismissed character assignments are not reopened or reassigned. Ended account sessions and removed push subscriptions are not recreated.',
        ],
      }
    case 'sessions':
      return {
        summary: `Sign out all account sessions for ${name}.`,
        effects: [
          'Every signed-in account session ends; the member must sign in again for account features.',
          'Account status, saved data, and campaign assignments remain unchanged. This action does not revoke separate room access credentials.',
        ],
      }
    case 'clear-profile':
      return {
        summary: `Clear profile content for ${name}.`,
        effects: [
          'The profile picture, introduction, and messaging email are cleared; sharing the messaging email is turned off.',
          'The display name, sign-in email, account access, and campaign records remain unchanged. Account sessions stay signed in.',
          'The looking-for-group note, games, play times and Discord username are cleared, too. The member is told, without your reason.',
        ],
      }
    case 'role':
      return {
        summary: `Set ${name}'s site role to ${newRole}.`,
        effects: [
          `${newRole === 'member' ? 'Staff access is removed.' : `The account receives ${newRole} site permissions.`} Campaign DM/player assignments are separate and remain unchanged.`,
          'All target account sessions end. Existing account bans or revocation are not lifted.',
          'Only the site owner can change staff roles and must have signed in within the last ten minutes. Ownership cannot be granted here.',
        ],
      }
  }
}

/** What to do after a refusal that somebody can mend; empty for any other. */
export function memberConflictHint(error: string): string {
  // Goes by the wording of the message, since that is all this function is given. A reworded
  // message simply gets no hint.
  if (/member changed|current member revision/i.test(error))
    return 'Your action and reason are still here. Use Search / refresh members with this member in the results to get the current revision before reviewing and trying again.'
  // Both phrases must occur in this order; the s flag lets the text between them span line breaks.
  if (/sign out and sign in again.*staff roles/is.test(error))
    return 'Changing roles needs a recent sign-in. Copy your reason before signing out, then sign in and review the member again.'
  return ''
}
