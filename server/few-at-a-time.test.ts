/*
 * Checks in which order, and how many at once, `FewAtATime` lets work begin. Tests hand it
 * promises that they end themselves, so what has begun and what still waits can be compared step
 * by step. Failing work and work that outlasts `longestTurn` must both make room for the next.
 */
import { expect, test } from 'vitest'
import { FewAtATime } from './few-at-a-time.ts'

test('senders take turns, however much one of them asks for', async () => {
  const turns = new FewAtATime(1, { mostWaiting: 3 })
  const done: string[] = []
  const ask = (sender: string) => turns.run(sender, async () => void done.push(sender))
  let begin = () => {}
  const first = turns.run('a', () => new Promise<void>((go) => (begin = go)))
  const others = ['a', 'a', 'a', 'b', 'c', 'b'].map(ask)
  await expect(ask('a')).rejects.toThrow('The campaign is busy. Try again in a moment.')
  // Waiting for the refusal has also let the first work start, which puts its `go` into `begin`.
  // Called sooner, this would still be the empty function, and the first turn would never end.
  begin()
  await Promise.all([first, ...others])
  expect(done).toEqual(['a', 'b', 'c', 'a', 'b', 'a'])
})

test('each sender has as many turns at once as may be, and no more', async () => {
  const turns = new FewAtATime(3, { ofEach: 2 })
  const ends: (() => void)[] = []
  const begun: string[] = []
  const ask = (sender: string) => {
    return turns.run(sender, () => new Promise<void>((end) => void (begun.push(sender), ends.push(end))))
  }
  const all = Promise.all(['a', 'a', 'a', 'b', 'b'].map(ask))
  await expect.poll(() => begun).toEqual(['a', 'a', 'b'])
  // This ends b's turn. The third a is first in line, but a has its two turns already, so b gets
  // the free place.
  ends[2]?.()
  await expect.poll(() => begun).toEqual(['a', 'a', 'b', 'b'])
  ends[0]?.()
  await expect.poll(() => begun).toEqual(['a', 'a', 'b', 'b', 'a'])
  for (const end of ends) end()
  await all
})

test('a turn that fails ends like any other', async () => {
  const turns = new FewAtATime(1)
  const failed = turns.run('a', () => Promise.reject(new Error('no')))
  const next = turns.run('b', () => Promise.resolve('yes'))
  await expect(failed).rejects.toThrow('no')
  expect(await next).toBe('yes')
})

test('what waits for something else lets the next one begin after a while', async () => {
  const turns = new FewAtATime(1, { longestTurn: 10 })
  const waiting = Promise.withResolvers<string>()
  const first = turns.run('a', () => waiting.promise)
  expect(await turns.run('a', () => Promise.resolve('second'))).toBe('second')
  waiting.resolve('first')
  expect(await first).toBe('first')
})
