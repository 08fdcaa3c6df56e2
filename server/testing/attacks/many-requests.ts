import { ok } from 'node:assert/strict'
import { read } from '../play.ts'
import type { Attack } from './besieged-server.ts'
import { sendBody, slowList } from './large-bodies.ts'

const slowBody = slowList(4300)

/** What only many requests at once make expensive. */
export const manyRequests: Attack[] = [
  {
    name: 'a player who asks for the whole campaign a hundred times at once',
    async run({ server, player }) {
      const answers = await Promise.allSettled(Array.from({ length: 100 }, () => read(server, player)))
      const answered = answers.filter(({ status }) => status === 'fulfilled').length
      ok(answered > 3 && answered < 30, `${answered} were answered`)
    },
  },
  {
    name: 'a stranger who sends hundreds of small bodies that take long to read',
    async run(target) {
      const headers = { 'x-forwarded-for': '198.51.100.251', 'content-length': String(slowBody.length) }
      const send = () => sendBody(target, '/api/account/auth/sign-in/email', [slowBody], headers)
      const answers = await Promise.all(Array.from({ length: 600 }, send))
      const refused = answers.filter((answer) => answer.includes('Too many requests')).length
      ok(refused > 100, `${refused} were refused`)
    },
  },
]
