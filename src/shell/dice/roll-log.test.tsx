import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import type { CharacterRoll, RollLogPage } from '#model/records/characters/character-roll.ts'
import { RollLog } from './roll-log.tsx'

vi.mock('#ledger/sheets/sheet-router.ts', () => ({ SheetRouter: vi.fn() }))

const page = (seqs: number[], more: boolean): RollLogPage => ({
  more,
  rolls: seqs.map(
    (seq) =>
      ({ id: `${seq}`, seq, at: 0, label: `Roll ${seq}`, dice: [], source: 'manual' }) as unknown as CharacterRoll,
  ),
})

test('an older page that comes after the log was read again is dropped', async () => {
  const late = Promise.withResolvers<RollLogPage>()
  const answers = [page([9, 8], true), late.promise, page([10, 9], true), page([8], false)]
  vi.mocked(SheetRouter).mockImplementation(async () => answers.shift() ?? page([], false))
  const older = () => userEvent.click(screen.getByRole('button', { name: 'Load older rolls' }))
  const labels = () => screen.getAllByRole('listitem').map((row) => /Roll \d+/.exec(row.textContent)?.[0])

  const { rerender } = render(<RollLog id="party:ana" />)
  await screen.findByText('Roll 9')
  await older()
  rerender(<RollLog id="party:ana" refresh={1} />)
  await screen.findByText('Roll 10')
  late.resolve(page([7], false))
  await older()
  await screen.findByText('Roll 8')
  expect(labels()).toEqual(['Roll 10', 'Roll 9', 'Roll 8'])
  expect(vi.mocked(SheetRouter).mock.lastCall).toEqual(['sheets/log', { id: 'party:ana', before: 9 }])
})
