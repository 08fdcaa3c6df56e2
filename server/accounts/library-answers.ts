import { refuse } from '#model/base/refusal.ts'
import type { libraryOperations } from '#contract/accounts/library-operations.ts'
import type { AccountService } from './account-service.ts'
import type { Answers } from '../answer-operations.ts'

export function libraryAnswers(_service: AccountService): Answers<typeof libraryOperations> {
  return {
    'POST campaign': () => refuse('Not yet.'),
    'POST archive': () => refuse('Not yet.'),
    'POST recovery-records': () => refuse('Not yet.'),
  }
}
