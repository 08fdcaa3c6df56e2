import type { AccountRole } from '#contract/accounts/account-operations.ts'

export function MemberManagement(_props: { userId: string; role: AccountRole }): null {
  return null
}
