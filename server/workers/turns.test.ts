/*
 * Checks the order in which `inTurn` lets answers finish, as noted in `answered`. The tests share
 * that list, so the second empties it before it looks.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { askedBy, briefly, setPatience } from '../thread-time.ts'
import { inTurn, noteQuick } from './turns.ts'

const answered: string[] = []

/** Something that takes as long as it says, and waits in between as for a database. */
const ask = (asker: string, time: number, waits = 3) =>
  inTurn(asker, async () => {
    for (let wait = 0; wait < waits; wait += 1) await pause(1)
    answered.push(asker)
    // The time is reported, not spent: an answer of 300 waits through the same three short pauses
    // as one of 1.
    return { time }
  })

test('however many are slow, a table that plays waits for one of them, and newcomers take turns', async () => {
  noteQuick('table')
  const slow = ['ann', 'ben', 'cleo', 'ann', 'ann'].map((name) => ask(name, 300))
  await slow[0]
  // Asked once the first slow answer is there, with four slow ones still to come, and all three
  // must finish before those.
  await Promise.all([ask('table', 1), ask('table', 1), ask('table', 1)])
  expect(answered).toEqual(['ann', 'table', 'table', 'table'])
  await Promise.all(slow)
  expect(answered.slice(4)).toEqual(['ben', 'cleo', 'ann', 'ann'])
})

test('an answer that fails or waits for others holds up nobody', async () => {
  const late = Promise.withResolvers<{ time: number }>()
  const waiting = inTurn('dan', () => late.promise)
  await expect(inTurn('eve', () => Promise.reject(new Error('No.')))).rejects.toThrow('No.')
  answered.length = 0
  await ask('fay', 1)
  expect(answered).toEqual(['fay'])
  // Settles the answer that was held back, so that it doesn't reach into the next test.
  late.resolve({ time: 1 })
  await waiting
})

test('whoever goes on and on in small pieces lets the next one begin', async () => {
  setPatience({ atMost: 400, atLeast: 250, share: Infinity, copies: Infinity })
  onTestFinished(() => setPatience(undefined))
  let isOver = false
  const work = async () => {
    while (!isOver) {
      briefly(() => performance.now())
      await pause(5)
    }
  }
  const endless = inTurn('gus', () => askedBy('gus', work))
  // The work before it stops when `isOver` is set, which happens after this answer. If this one
  // had to wait for its end, neither would ever finish.
  await ask('hal', 1)
  isOver = true
  await endless
})
