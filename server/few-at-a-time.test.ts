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

test('where costs are known, whoever cost least comes first, and nobody is left out', async () => {
  const costs: Record<string, number> = { a: 5, b: Infinity, c: 2 }
  const turns = new FewAtATime(1, 3, (sender) => costs[sender] ?? 0)
  const done: string[] = []
  const ask = (sender: string) => turns.run(sender, async () => void done.push(sender))
  await Promise.all(['a', 'b', 'a', 'c', 'new', 'c'].map(ask))
  expect(done).toEqual(['a', 'new', 'c', 'c', 'a', 'b'])
})

test('a turn that fails ends like any other', async () => {
  const turns = new FewAtATime(1)
  const failed = turns.run('a', () => Promise.reject(new Error('no')))
  const next = turns.run('b', () => Promise.resolve('yes'))
  await expect(failed).rejects.toThrow('no')
  expect(await next).toBe('yes')
})
