import type { monitorOperations } from '#contract/accounts/monitor-operations.ts'
import type { AccountService } from '../accounts/account-service.ts'
import type { Answers } from '../answer-operations.ts'

export function monitorAnswers(_service: AccountService): Answers<typeof monitorOperations> {
  return {}
}
