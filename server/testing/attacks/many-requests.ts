import { ok } from 'node:assert/strict'
import { read } from '../play.ts'
import type { Attack } from './besieged-server.ts'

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
]
