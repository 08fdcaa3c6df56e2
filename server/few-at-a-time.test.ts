import { expect, test } from 'vitest'
import { FewAtATime } from './few-at-a-time.ts'

test('senders take turns, however much one of them asks for', async () => {
  const turns = new FewAtATime(1, 3)
  const done: string[] = []
  const ask = (sender: string) => turns.run(sender, async () => void done.push(sender))
  let begin = () => {}
  const first = turns.run('a', () => new Promise<void>((go) => (begin = go)))
  const others = ['a', 'a', 'a', 'b', 'c', 'b'].map(ask)
  await expect(ask('a')).rejects.toThrow('The campaign is busy. Try again in a moment.')
  begin()
  await Promise.all([first, ...others])
  expect(done).toEqual(['a', 'b', 'c', 'a', 'b', 'a'])
})

test('a turn that fails ends like any other', async () => {
  const turns = new FewAtATime(1)
  const failed = turns.run('a', () => Promise.reject(new Error('no')))
  const next = turns.run('b', () => Promise.resolve('yes'))
  await expect(failed).rejects.toThrow('no')
  expect(await next).toBe('yes')
})

test('what waits for something else lets the next one begin after a while', async () => {
  const turns = new FewAtATime(1, 3, 10)
  const waiting = Promise.withResolvers<string>()
  const first = turns.run('a', () => waiting.promise)
  expect(await turns.run('a', () => Promise.resolve('second'))).toBe('second')
  waiting.resolve('first')
  expect(await first).toBe('first')
})
