import { isAnswered } from '#rooms/account-service/is-answered.ts'

/*
 * The answer to a request may get lost on its way, and people press again. These make sure that nothing is done twice.
 */

/**
 * For what the service knows again by a key: the same content, sent again after a lost answer, goes out as the very same
 * request (an idempotency key). After a refusal it is a new one: what it was refused for may have to be in it.
 */
export function sendsOnce<Sent>() {
  let unanswered: { content: string; request: Sent } | undefined
  return async <Answer>(content: object, request: () => Sent, send: (sent: Sent) => Promise<Answer>) => {
    const text = JSON.stringify(content)
    const sent = unanswered?.content === text ? unanswered : { content: text, request: request() }
    unanswered = sent
    return forgetting(send(sent.request), () => (unanswered = undefined))
  }
}

/**
 * Saves a record whose revision counts up with every save. After a lost answer nobody knows which revision counts: the
 * next save then sends the last one once more, which the service answers again, and goes on from there.
 */
export function revisedSave<Saved extends { revision: number }>(
  send: (record: Saved) => Promise<Saved>,
): (record: Saved) => Promise<Saved> {
  let unanswered: Saved | undefined
  const forget = () => (unanswered = undefined)
  return async (record) => {
    const revision = unanswered ? (await forgetting(send(unanswered), forget)).revision : record.revision
    unanswered = { ...record, revision }
    return forgetting(send(unanswered), forget)
  }
}

async function forgetting<Answer>(request: Promise<Answer>, forget: () => void): Promise<Answer> {
  try {
    const answer = await request
    forget()
    return answer
  } catch (error) {
    if (isAnswered(error)) forget()
    throw error
  }
}
