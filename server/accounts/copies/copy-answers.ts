import type { copyOperations } from '#contract/accounts/copies-operations.ts'
import type { AccountService } from '../account-service.ts'
import type { Answers } from '../../answer-operations.ts'

export function copyAnswers(_service: AccountService): Answers<typeof copyOperations> {
  return {}
}
