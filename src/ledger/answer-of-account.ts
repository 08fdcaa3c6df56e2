/**
 * What the account service answers, with words for a line that breaks: browsers have their own. It is no refusal, since
 * the request may have arrived.
 */
export async function answerOfAccount<Answer>(answer: Promise<Answer>): Promise<Answer> {
  try {
    return await answer
  } catch (error) {
    if (!(error instanceof TypeError)) throw error
    throw new Error('Your account can’t be reached now. Check your connection, then try again.', { cause: error })
  }
}
