import { AccountError } from '#rooms/account-service/account-request.ts'

/** What the account service said of who is signed in; unknown when it couldn't be asked. */
export type AccountCheck = { result: 'signed-in'; userId: string } | { result: 'signed-out' } | { result: 'unknown' }

export function accountCheckFromError(error: unknown): AccountCheck {
  const refused = error instanceof AccountError && (error.status === 401 || error.status === 403)
  return { result: refused ? 'signed-out' : 'unknown' }
}

interface OwnershipDecision {
  /** Whether the open campaign belongs to the account in use. */
  owned: boolean
  /** Decided without the account service, by what this device remembers. */
  unchecked: boolean
  /** What this window and this device remember from now on: null forgets, undefined leaves as it is. */
  verifiedAccount: string | null | undefined
  offlineOwner: string | null | undefined
}

export function decideCampaignOwnership(
  check: AccountCheck,
  storedOwner: string | null,
  offlineOwner: string | null,
): OwnershipDecision {
  switch (check.result) {
    case 'signed-in': {
      const { userId } = check
      return { owned: storedOwner === userId, unchecked: false, verifiedAccount: userId, offlineOwner: userId }
    }
    case 'signed-out':
      return { owned: false, unchecked: false, verifiedAccount: null, offlineOwner: null }
    case 'unknown': {
      const owned = storedOwner !== null && storedOwner === offlineOwner
      return { owned, unchecked: true, verifiedAccount: owned ? storedOwner : undefined, offlineOwner: undefined }
    }
  }
}
