import type { communityOperations } from '#contract/accounts/community-operations.ts'
import type { AccountService } from '../accounts/account-service.ts'
import type { Answers } from '../answer-operations.ts'

export function communityAnswers(_service: AccountService): Answers<typeof communityOperations> {
  return {}
}
