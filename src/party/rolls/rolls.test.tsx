/*
 * Mounts quick rolls and the dice tray inside one SheetRolls with a mocked SheetRouter, and checks
 * which requests leave and what stays on screen. Each mocked call takes its total from the
 * `answers` queue, while asked() reads the same calls back as requests. The tests cover the reuse
 * of request keys after a failure, the limits of manual totals, and which result counts as the
 * last one. The mock and the roll mode are set anew before each test.
 */
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test, vi } from 'vitest'
import type { OpenSheet, SheetRequests } from '#ledger/sheets/sheet-requests.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CharacterRoll } from '#model/records/characters/character-roll.ts'
import { purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { setPrefs } from '#platform/preferences/preferences-store.ts'
import { inHaste, unhurried } from '#platform/testing/unhurried.ts'
import { DiceTray } from './dice-tray.tsx'
import { QuickRoll } from './quick-roll.tsx'
import { SheetRolls } from './sheet-rolls.tsx'

vi.mock('#ledger/sheets/sheet-router.ts', () => ({ SheetRouter: vi.fn() }))

type Asked = SheetRequests['sheets/roll']['request']

/** What was asked to be rolled, in order; the next answers come from `answers`, each a total or a line that breaks. */
const asked = () => vi.mocked(SheetRouter).mock.calls.map(([, request]) => request as Asked)
/**
 * The queue outlives a test, so a test has to use up what it puts in. An empty queue yields 10.
 */
let answers: (number | Error)[] = []

beforeEach(() => {
  // The manual-total test switches this to manual, so it has to be put back for the tests that
  // press roll buttons.
  setPrefs({ rollMode: 'virtual' })
  vi.mocked(SheetRouter).mockReset()
  vi.mocked(SheetRouter).mockImplementation(async (_, request) => {
    // The default is worked out only when the request has no total, so a manual roll keeps its own
    // number and leaves the queue untouched.
    const { requestKey, kind, key, total = answers.shift() ?? 10, manual } = request as Asked
    if (total instanceof Error) throw total
    // With an empty or absent key the join leaves a trailing space, which is why the last test
    // expects "custom : 17".
    const label = [kind, key].join(' ')
    const source = manual ? 'manual' : 'device'
    return {
      id: requestKey,
      label,
      formula: '1d20',
      dice: [total],
      modifier: 0,
      mode: 'normal',
      total,
      source,
    } as unknown as CharacterRoll
  })
})

const sheet = {
  ...blankCharacterSheet(),
  attacks: [{ id: 'axe', name: 'Hand axe', bonus: 5, damage: '1d6+2', notes: '' }],
}
const open = {
  id: 'party:ana',
  revision: 3,
  purse: purse(),
  sheet,
  manualAllowed: true,
} as Partial<OpenSheet> as OpenSheet

function show() {
  const onRoll = vi.fn()
  const rest = { open, isDisabled: false, onRoll }
  render(
    <SheetRolls>
      <QuickRoll {...rest} kind="attack" rollKey="0" label="Roll Hand axe attack" />
      <QuickRoll {...rest} kind="damage" rollKey="0" label="Roll Hand axe damage" />
      <QuickRoll {...rest} kind="skill" rollKey="Stealth" label="Stealth +1" isLine />
      <DiceTray {...rest} />
    </SheetRolls>,
    { wrapper: PreferencesProvider },
  )
  return onRoll
}

const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))

test('a roll whose answer was lost is the same roll when it is asked for again, until anything about it changes', async () => {
  const onRoll = show()
  // One entry for each request: a failure, 12 for the double click, 4, a second failure, and 7
  // after the mode has changed.
  answers = [new Error('The room could not be reached.'), 12, 4, new Error('Lost again.'), 7]
  await press('Stealth +1')
  expect(screen.getByRole('alert').textContent).toBe('The room could not be reached.')
  await unhurried()
  // Twice in a moment is one roll, of which the table hears once.
  await inHaste(() => userEvent.dblClick(screen.getByRole('button', { name: 'Stealth +1' })))
  expect(screen.queryByText('12')).not.toBeNull()
  await unhurried()
  await press('Stealth +1')
  expect(screen.queryByText('4')).not.toBeNull()
  await unhurried()
  await press('Stealth +1')
  // Beside the failure, the total before would pass for the new one.
  expect(screen.queryByText('4')).toBeNull()
  await userEvent.selectOptions(screen.getByLabelText('Stealth +1 mode'), 'advantage')
  await press('Stealth +1')
  // There are five requests because the double click sends one; a sixth would shift these names.
  const [lost, found, next, lostToo, other] = asked().map(({ requestKey }) => requestKey)
  expect(found).toBe(lost)
  // A success ends its key, so `next` and `lostToo` get new ones. `other` follows a failure, yet
  // differs because the mode is now advantage.
  expect(new Set([found, next, lostToo, other]).size).toBe(4)
  expect(onRoll.mock.calls).toEqual([['Stealth 12'], ['Stealth 4'], ['Stealth 7']])
})

test.each([
  ['', false],
  ['1.5', false],
  ['100001', false],
  ['-3', true],
])('the total "%s" of somebody’s own dice can be recorded: %s', async (typed, isValid) => {
  show()
  act(() => setPrefs({ rollMode: 'manual' }))
  const field = screen.getByLabelText('Roll Hand axe attack manual total')
  if (typed) await userEvent.type(field, typed)
  const record = screen.getByRole<HTMLButtonElement>('button', { name: 'Record Hand axe attack' })
  expect(record.disabled).toBe(!isValid)
  // Enter tries the keyboard's way too, so a refused total must send nothing even without the
  // button.
  await userEvent.type(field, '{Enter}')
  expect(asked()).toMatchObject(isValid ? [{ manual: true, total: -3 }] : [])
})

test('only the last roll lies on paper, and the damage of the attack just rolled is the filled button', async () => {
  show()
  const onPaper = () => [...document.querySelectorAll('output [data-tone=paper]')].map((slip) => slip.textContent)
  const damage = screen.getByRole('button', { name: 'Roll Hand axe damage' })
  await press('Roll Hand axe attack')
  await waitFor(() => expect(damage.className).toContain('btn--primary'))
  // The attack before this found the queue empty and got 10; 17 is for the dice tray alone.
  answers = [17]
  await press('Roll dice')
  await waitFor(() => expect(onPaper()).toEqual(['custom : 17 · Device roll [17] +0']))
  expect(damage.className).not.toContain('btn--primary')
})
