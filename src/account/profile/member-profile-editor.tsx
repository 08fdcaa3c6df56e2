import type { MemberProfile } from '#contract/accounts/account-operations.ts'

export function MemberProfileEditor(_props: { profile: MemberProfile; onSaved: () => Promise<unknown> }): null {
  return null
}
