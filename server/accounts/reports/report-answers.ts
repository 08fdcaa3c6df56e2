import type { reportOperations } from '#contract/accounts/reports-operations.ts'
import type { AccountService } from '../account-service.ts'
import type { Answers } from '../../answer-operations.ts'

export function reportAnswers(_service: AccountService): Answers<typeof reportOperations> {
  return {}
}
