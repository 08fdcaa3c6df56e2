import { refuse } from '#model/base/refusal.ts'
import type { copyOperations } from '#contract/accounts/copies-operations.ts'
import type { AccountService } from '../account-service.ts'
import type { Answers } from '../../answer-operations.ts'

export function copyAnswers(_service: AccountService): Answers<typeof copyOperations> {
  return {
    'POST backup': () => refuse('Not yet.'),
    'POST read-backup': () => refuse('Not yet.'),
    'POST restore-backup': () => refuse('Not yet.'),
    'POST map-assets': () => refuse('Not yet.'),
  }
}
