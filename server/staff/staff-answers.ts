import type { staffOperations } from '#contract/accounts/staff-operations.ts'
import type { AccountService } from '../accounts/account-service.ts'
import type { Answers } from '../answer-operations.ts'

export function staffAnswers(_service: AccountService): Answers<typeof staffOperations> {
  return {}
}
