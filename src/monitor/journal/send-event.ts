import { randomId } from '#contract/cryptography.ts'
import type { SentTo } from '#contract/accounts/account-operations.ts'
import { AccountError, accountRequest } from '#rooms/account-service/account-request.ts'

type EventPath = 'owner/monitor/task' | 'owner/monitor/registry/retire' | 'owner/monitor/registry/reinstate'

/** The last event to which no answer came. Nobody knows whether the server has it. */
let unanswered: { words: string; event: unknown } | undefined

/**
 * Tells the server of an event. `words` are what somebody wrote and chose: pressed again after the answer was lost, the
 * same words go out as the same event, which counts once.
 */
export async function sendEvent<Path extends EventPath>(
  path: Path,
  words: string,
  event: Omit<SentTo<Path>, 'eventId'>,
): Promise<void> {
  const isAgain = unanswered?.words === words
  const sent = isAgain ? unanswered?.event : { ...event, eventId: randomId() }
  unanswered = { words, event: sent }
  try {
    await accountRequest(path, sent as SentTo<Path>)
    unanswered = undefined
  } catch (fault) {
    if (fault instanceof AccountError) unanswered = undefined
    throw fault
  }
}
