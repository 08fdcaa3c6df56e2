import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import type { Account } from '../use-account.ts'

export function CloudBackupsSection(_props: { account: Account; library: AccountLibrary }): null {
  return null
}
