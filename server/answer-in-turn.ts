import { setTimeout as pause } from 'node:timers/promises'
import { FewAtATime } from './few-at-a-time.ts'
import { OneAtATime } from './rooms/store/one-at-a-time.ts'

/** Nobody else is answered while an answer of this length is written: a library full of pictures, say. */
const long = 4_000_000

/** The questions of accounts to which the last answer was long. */
const longAnswered = new Set<string>()
const mostLong = 10_000

const own = new OneAtATime()
const turns = new FewAtATime(1)

/**
 * Answers what somebody reads, which costs them nothing to ask for: of each account, the same question once at a time.
 * Where the last answer was long, they take turns with all others like it, and rest for twice the time that it took.
 */
export function answerInTurn(question: string, answer: () => Promise<Response>): Promise<Response> {
  const answerAndRest = async () => {
    const start = performance.now()
    const answered = await answer()
    await pause(2 * (performance.now() - start))
    return answered
  }
  return own.run(question, async () => {
    const answered = await (longAnswered.has(question) ? turns.run(question, answerAndRest) : answer())
    const isLong = Number(answered.headers.get('content-length')) > long
    if (!isLong) longAnswered.delete(question)
    else if (longAnswered.size < mostLong) longAnswered.add(question)
    return answered
  })
}
