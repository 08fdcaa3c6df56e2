import { monitorOperations } from '#contract/accounts/monitor-operations.ts'
import { refuse } from '#model/base/refusal.ts'
import type { AccountService } from '../accounts/account-service.ts'
import type { Answers } from '../answer-operations.ts'

export function monitorAnswers(_service: AccountService): Answers<typeof monitorOperations> {
  const notYet = () => Promise.resolve().then(() => refuse('Not yet.'))
  return Object.fromEntries(Object.keys(monitorOperations).map((name) => [name, notYet])) as unknown as Answers<
    typeof monitorOperations
  >
}
