import { refuse } from '#model/base/refusal.ts'
import { isAnswered } from '#rooms/account-service/is-answered.ts'

/** For a request that may have been done though its answer was lost on the way: the sentence says what that means. */
export async function explainLostAnswer<Answer>(request: Promise<Answer>, sentence: string): Promise<Answer> {
  try {
    return await request
  } catch (fault) {
    if (isAnswered(fault)) throw fault
    return refuse(sentence)
  }
}

/** After a change: it stands, even if the account can't be read again, and must not look as if it had failed. */
export function showChange(reading: Promise<unknown>): Promise<unknown> {
  return explainLostAnswer(reading, 'This is done, but the page couldn’t show it. Reload the page when you are online.')
}
