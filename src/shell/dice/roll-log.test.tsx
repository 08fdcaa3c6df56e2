/*
 * Checks how the roll log merges pages that arrive out of step. The mocked router answers
 * first-page requests at once and holds back those for older rolls, so that a published roll can
 * change the list while an older page is still on its way.
 */
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import type { CharacterRoll, RollLogPage } from '#model/records/characters/character-roll.ts'
import { publishRoll } from '#platform/roll-bus.ts'
import { RollLog } from './roll-log.tsx'

vi.mock('#ledger/sheets/sheet-router.ts', () => ({ SheetRouter: vi.fn() }))

const page = (seqs: number[], more: boolean): RollLogPage => ({
  more,
  rolls: seqs.map(
    (seq) =>
      ({ id: `${seq}`, seq, at: 0, label: `Roll ${seq}`, dice: [], source: 'manual' }) as unknown as CharacterRoll,
  ),
})

test('what is rolled meanwhile joins the log, and an older page only where it fits', async () => {
  const late = [Promise.withResolvers<RollLogPage>(), Promise.withResolvers<RollLogPage>()]
  let newest = page([9, 8], true)
  // Each request with `before` takes the next held promise; the others get whatever `newest` is at
  // that moment.
  vi.mocked(SheetRouter).mockImplementation(async (_, request) =>
    'before' in request && request.before !== undefined ? ((await late.shift()?.promise) ?? page([], false)) : newest,
  )
  const older = () => userEvent.click(screen.getByRole('button', { name: 'Load older rolls' }))
  const labels = () => screen.getAllByRole('listitem').map((row) => /Roll \d+/.exec(row.textContent)?.[0])
  // `newest` has to be set first, because publishing makes the log read its first page again.
  const roll = (page: RollLogPage) => {
    newest = page
    publishRoll({ formula: '', dice: [], mode: 'manual', modifier: 0, total: 1, source: 'manual' }, 'table')
  }
  const [fitting, stray] = late

  render(<RollLog id="party:ana" />)
  await screen.findByText('Roll 9')
  await older()
  // Roll 9 is known already, so only 10 goes in front. The last row is still 8, which the pending
  // page was asked for, so 7 and 6 may follow.
  act(() => roll(page([10, 9], true)))
  await screen.findByText('Roll 10')
  fitting?.resolve(page([7, 6], true))
  await screen.findByText('Roll 6')
  expect(labels()).toEqual(['Roll 10', 'Roll 9', 'Roll 8', 'Roll 7', 'Roll 6'])

  await older()
  // So many were rolled that some are on neither page.
  act(() => roll(page([70, 69], true)))
  await screen.findByText('Roll 70')
  stray?.resolve(page([5], false))
  // The button is enabled again only once the older page was dealt with, so roll 5 can't slip in
  // after the check. The list ends with 69 by then, not with the 6 it was asked for.
  await waitFor(() =>
    expect(screen.getByRole('button', { name: 'Load older rolls' })).toHaveProperty('disabled', false),
  )
  expect(labels()).toEqual(['Roll 70', 'Roll 69'])
})
