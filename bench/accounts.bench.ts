import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { startTestServer } from '../server/testing/test-server.ts'
import { atEnd } from './begun.ts'
import { median, report, reportTime } from './measure.ts'
import { portrait } from './portrait.ts'

/** How many people one server can sign in, and how many requests of theirs it can recognise. */
const server = await startTestServer()
atEnd(() => server.close())
const people = Array.from({ length: 6 }, (_, seat) => ({
  email: `seat-${seat}@example.org`,
  password: 'correct horse battery',
  name: `Seat ${seat}`,
}))

/** The whole table asks at once, each one question after another; gives how many a second were answered. */
async function rate(
  rounds: number,
  ask: (person: (typeof people)[number], round: number) => Promise<{ status: number }>,
): Promise<string> {
  const start = performance.now()
  await Promise.all(
    people.map(async (person) => {
      for (let round = 0; round < rounds; round += 1) {
        const { status } = await ask(person, round)
        if (status !== 200) throw new Error(`The server answered with status ${status}.`)
      }
    }),
  )
  return `${((rounds * people.length * 1000) / (performance.now() - start)).toFixed(0)} a second`
}

let token = ''
await rate(1, async (person) => {
  const answer = await server.ask('auth/sign-up/email', { body: person })
  token = answer.token
  return answer
})
const signIns = await rate(40, (person, round) =>
  // Every round from another network: what is measured isn't the limit on guessing.
  server.ask('auth/sign-in/email', { body: person, from: `198.51.100.${round}` }),
)
const reads = await rate(4000, (_, round) =>
  // Nor the limit on questions.
  server.ask('auth/get-session', { token, from: `10.0.${round >> 8}.${round & 255}` }),
)

/** Somebody who has played for years: sheets full of spells, each with a picture. */
const spell = { level: 1, prepared: true, description: 'A long story. '.repeat(40), formula: '2d6', source: '' }
const sheet = {
  ...blankCharacterSheet(),
  portrait,
  spells: Array.from({ length: 60 }, (_, index) => ({ ...spell, name: `Spell ${index}` })),
}
for (let index = 0; index < 50; index += 1)
  await server.ask('sheets/save', { token, body: { sheet: { ...sheet, name: `Character ${index}` } } })
const opening = await median(9, async () => {
  const { answer } = await server.ask('sheets', { token })
  if (answer.characters.length !== 50) throw new Error('Characters are missing.')
})

report('sign-ins', signIns)
report('session reads', reads)
reportTime('the server’s answer with 50 account characters', opening)
