/*
 * Tests controls, menus and dialogs through what a person meets: roles, names, keys, touches and
 * the text on screen. Fields whose value must change get a small component that holds the state,
 * while fixed values show what a control does when its parent doesn't follow. Toasts and
 * preferences live outside the components, so a test that changes preferences has to put them
 * back.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { askConfirm, askPrompt } from '#platform/dialogs.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { resetPrefs, setPrefs } from '#platform/preferences/preferences-store.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { toast } from '#platform/toasts.ts'
import { keepWordKeys } from '#platform/word-keys.ts'
import { ThemedPromptHost } from '../dialogs/themed-prompt-host.tsx'
import { ActionMenu, MenuItem } from '../menus/action-menu.tsx'
import { Button } from './button.tsx'
import { CheckboxRow } from './checkbox-row.tsx'
import { CheckedInput } from './checked-input.tsx'
import { FormField } from './form-field.tsx'
import { InlineEditField } from './inline-edit-field.tsx'
import { NumberInput } from './number-input.tsx'
import { RadioRow } from './radio-row.tsx'
import { RangeField } from './range-field.tsx'
import { RemoveButton } from './remove-button.tsx'
import { RemoveFromList } from './remove-from-list.tsx'
import { SearchSelect } from './search-select.tsx'
import { SegmentedControl } from './segmented-control.tsx'
import { type Choices, Select } from './select.tsx'
import { SwitchRow } from './switch-row.tsx'
import { TextArea } from './text-area.tsx'
import { TextInput } from './text-input.tsx'

test('keys that put a word of Japanese together end no name and change no number, and what can’t be seen is no name', () => {
  keepWordKeys()
  const save = vi.fn()
  render(<InlineEditField ariaLabel="Name" shown="Ana" value="Ana" save={save} />)
  const field = screen.getByLabelText<HTMLInputElement>('Name')
  fireEvent.change(field, { target: { value: '竜の' } })
  // Browsers report key code 229 while an input method is still handling the key. This Enter only
  // accepts a word and must not save.
  fireEvent.keyDown(field, { key: 'Enter', keyCode: 229 })
  expect(save).not.toHaveBeenCalled()
  // As some keyboards of Android send it.
  fireEvent.keyDown(field, { key: 'Enter', keyCode: 13, isComposing: true })
  // Code 13 counts as a real Enter although isComposing is set. The second argument is the value
  // that the field was given.
  expect(save).toHaveBeenCalledExactlyOnceWith('竜の', 'Ana')
  // A zero-width space, a Hangul filler, a blank and a Braille blank: none of them can be seen, so
  // the field must end up empty.
  fireEvent.change(field, { target: { value: '\u200B\u3164 \u2800' } })
  expect(field.value).toBe('')
  const count = vi.fn()
  render(<NumberInput aria-label="Quantity" value={12} onChange={count} />)
  // With code 229 the arrow belongs to the input method, so the 12 must not be counted down.
  fireEvent.keyDown(screen.getByLabelText('Quantity'), { key: 'ArrowDown', keyCode: 229 })
  expect(count).not.toHaveBeenCalled()
})

test('a printer gets all that stands in a field, but no password', () => {
  render(
    <>
      <TextInput readOnly value="The missing ledger" />
      <TextArea readOnly value="Ask the abbot." />
      <TextInput readOnly type="password" value="Speak, friend" />
    </>,
  )
  // Nothing is printed in a test, so the event is sent by hand. The query follows without waiting:
  // the copies have to be there at once, as a browser prints right after this event.
  window.dispatchEvent(new Event('beforeprint'))
  const printed = (text: string) => screen.queryAllByText(text, { selector: 'span' }).length
  expect(['The missing ledger', 'Ask the abbot.', 'Speak, friend'].map(printed)).toEqual([1, 1, 0])
})

test('a button that is off tells why when it is pressed, and does nothing else', async () => {
  // Hides the imported act: here it is a mock for both the click and the submit, so one check at
  // the end covers both.
  const act = vi.fn()
  render(
    <form onSubmit={act}>
      <Button type="submit" offBecause="Add loot when it is your turn." onClick={act}>
        Add loot
      </Button>
    </form>,
  )
  await userEvent.click(screen.getByRole('button', { name: 'Add loot' }))
  // Arrays must match in length here, so this also proves that there is just one toast.
  expect(toast.getToasts()).toMatchObject([{ title: 'Add loot when it is your turn.' }])
  expect(act).not.toHaveBeenCalled()
})

test('arrow keys go round the segments and take the focus along', async () => {
  const options = ['one', 'two', 'three'].map((value) => ({ value, label: value }))
  function Views() {
    const [value, setValue] = useState('one')
    return <SegmentedControl label="View" value={value} onChange={setValue} options={options} />
  }
  render(<Views />)
  await userEvent.click(screen.getByRole('button', { name: 'one' }))
  // Left from the first segment wraps round to the last, and down from the last wraps back to the
  // first.
  await userEvent.keyboard('{ArrowLeft}')
  const last = screen.getByRole('button', { name: 'three', pressed: true })
  expect(document.activeElement).toBe(last)
  await userEvent.keyboard('{ArrowDown}')
  // getByRole throws when it finds nothing, so the query is the check, here and in other tests
  // that have no expect around it.
  screen.getByRole('button', { name: 'one', pressed: true })
})

test('a box never shows another choice than its form holds: what is missing is told, and comes back with its list', async () => {
  const onChange = vi.fn()
  // Stays the same throughout; only the list of options changes around it.
  const giver: string = 'guild'
  const choice = (list: readonly string[]) => (
    <form>
      <Select required aria-label="Giver" none="None" options={list} value={giver} onChange={onChange} />
    </form>
  )
  const { rerender } = render(choice(['crown']))
  const box = screen.getByRole<HTMLSelectElement>('combobox', { name: 'Giver' })
  // Returns the shown text and whether the form would pass, and checks each time that data-chosen
  // on the parent agrees with the selected option.
  const shown = () => {
    const [chosen] = box.selectedOptions
    // Large text is drawn from it.
    expect(box.parentElement?.dataset.chosen).toBe(chosen?.text)
    return [chosen?.textContent, box.form?.checkValidity()]
  }
  // The guild was never listed, so there is no name to show for it yet. The box must fail its form
  // rather than fall back to "None" or "crown".
  expect(shown()).toEqual(['Not available', false])
  // Screen readers would say so before anybody did anything.
  expect(box.getAttribute('aria-invalid')).toBe('false')
  rerender(choice(['crown', 'guild']))
  // Three options are "None", "crown" and "guild"; the entry for the missing choice is gone again.
  expect([...shown(), box.options.length]).toEqual(['guild', true, 3])
  rerender(choice(['crown']))
  // Now the name is known from the earlier list, and so it can be told what is missing.
  expect(shown()).toEqual(['guild · not available', false])
  // Lists that come and go are no choice of the user's, so the parent must not hear of them.
  expect(onChange).not.toHaveBeenCalled()
  await userEvent.selectOptions(box, 'None')
  expect(onChange).toHaveBeenCalledExactlyOnceWith('')
})

// The DOM knows option values only as text. Unless they are mapped back, 2 would return as '2' and
// true as 'true'.
test('what is chosen comes back as it was listed: a number, a yes, the id of a record', async () => {
  const onChange = vi.fn<(value: string | number | boolean) => void>()
  // Has both an id and a value, to show that a record is reported by its id: 'ana', not 7.
  const ana = { id: 'ana', name: 'Ana', value: 7 }
  const options: Choices<string | number | boolean> = [
    2,
    { value: true, label: 'Yes' },
    false,
    { group: 'Away', options: [ana] },
    { group: 'Lost', options: [] },
  ]
  render(<Select aria-label="Who" none="Nobody" options={options} value={2} onChange={onChange} />)
  const box = screen.getByRole<HTMLSelectElement>('combobox', { name: 'Who' })
  expect(Array.from(box.options, ({ text }) => text)).toEqual(['Nobody', '2', 'Yes', 'Ana'])
  // The group "Lost" has no options and so isn't drawn.
  expect(screen.getAllByRole('group')).toHaveLength(1)
  for (const name of ['Nobody', '2', 'Yes', 'Ana']) await userEvent.selectOptions(box, name)
  expect(onChange.mock.calls).toEqual([[''], [2], [true], ['ana']])
})

test('a Hebrew name begins with its first letter, by which browsers find it', () => {
  render(<Select aria-label="Who" options={['שרה כהן · 3 gp', 'Ana · 5 gp']} value="" onChange={vi.fn()} />)
  // The left-to-right mark keeps the price on the right of the name. It stands behind the name
  // because browsers compare typed letters with the start of the text.
  expect(screen.getAllByRole('option').map(({ textContent }) => textContent)).toContain('שרה כהן\u200E · 3 gp')
})

test('a choice among many is found by typing', async () => {
  const onChange = vi.fn()
  const options = Array.from({ length: 300 }, (_, index) => ({ value: `t${index}`, label: `Town ${index}` }))
  render(<SearchSelect label="Town" value="" options={options} onChange={onChange} />)
  await userEvent.click(screen.getByRole('combobox', { name: 'Town' }))
  // Only 100 of the 300 options are drawn at a time; the rest are reached by typing.
  expect(screen.getAllByRole('option')).toHaveLength(100)
  // The words are typed in another order than they have in the label, and still find it.
  await userEvent.keyboard('29 town{ArrowDown}{Enter}')
  expect(onChange).toHaveBeenCalledExactlyOnceWith('t290')
  expect(screen.queryByRole('listbox')).toBeNull()
})

test('what a list lacks is made by the name that was typed', async () => {
  const run = vi.fn()
  const options = [{ value: 'reef', label: 'Reef' }]
  // One mock serves as both run and onChange, so a single call proves that making a town doesn't
  // also report a choice.
  render(<SearchSelect label="Town" value="" options={options} create={{ label: 'New town', run }} onChange={run} />)
  await userEvent.click(screen.getByRole('combobox', { name: 'Town' }))
  await userEvent.keyboard('Haven')
  screen.getByRole('option', { name: 'New town: “Haven”' })
  await userEvent.keyboard('{Enter}')
  expect(run).toHaveBeenCalledExactlyOnceWith('Haven')
})

test('a choice far down the list stays when nothing else is chosen', async () => {
  const [onChange, onKeep] = [vi.fn(), vi.fn()]
  // Option t250 lies beyond the 100 that an open list shows, so Enter could easily take another
  // one by mistake.
  const options = Array.from({ length: 300 }, (_, index) => ({ value: `t${index}`, label: `Town ${index}` }))
  render(
    <>
      <SearchSelect label="Town" value="t250" options={options} onChange={onChange} onKeep={onKeep} />
      <input aria-label="Reason" />
    </>,
  )
  const town = screen.getByRole<HTMLInputElement>('combobox', { name: 'Town' })
  await userEvent.click(town)
  await userEvent.keyboard('{Enter}')
  expect(onChange).not.toHaveBeenCalled()
  // Enter without typing confirms the present choice, which is told through onKeep instead of
  // onChange.
  expect(onKeep).toHaveBeenCalledOnce()
  expect(town.value).toBe('Town 250')
  await userEvent.click(town)
  // The hidden option finds the field even if the open list hides the rest of the page from screen
  // readers. Clicking it must close the list without a choice.
  await userEvent.click(screen.getByRole('textbox', { name: 'Reason', hidden: true }))
  expect(screen.queryByRole('listbox')).toBeNull()
})

test('a field is called by its label alone, and its help is read after what is written there', () => {
  render(
    <FormField label="Reward" hint="It moves no money.">
      <CheckedInput value="much" onChange={vi.fn()} fault="Enter an amount." />
    </FormField>,
  )
  const field = screen.getByRole('textbox', { name: 'Reward' })
  // Screen readers follow the order of these ids: first what is wrong, then the general help. The
  // name stays "Reward" alone.
  const told = field.getAttribute('aria-describedby')?.split(' ') ?? []
  expect(told.map((id) => document.getElementById(id)?.textContent)).toEqual(['Enter an amount.', 'It moves no money.'])
})

test('the blank that a phone puts after a word is no part of a key', async () => {
  function Handle() {
    const [handle, setHandle] = useState('')
    // The pattern allows no blank, so one that was kept would make the field invalid.
    return <TextInput pattern="[a-z]+" value={handle} onChange={setHandle} />
  }
  render(<Handle />)
  const field = screen.getByRole<HTMLInputElement>('textbox')
  await userEvent.type(field, 'lucja ')
  // The blank was typed, but neither the shown text nor the validity may suffer from it.
  expect([field.value, field.validity.valid]).toEqual(['lucja', true])
})

test.each(['New encounter 2', 'Treasure'])(
  '%s is replaced by the first name that is typed, which then goes on',
  async (standIn) => {
    function Name() {
      const [name, setName] = useState(standIn)
      return <TextInput value={name} onChange={setName} />
    }
    render(<Name />)
    const field = screen.getByRole<HTMLInputElement>('textbox')
    await userEvent.click(field)
    await userEvent.keyboard('New moon')
    // Leaving the field ends the first visit. On the second one the name is the user's own, though
    // it too begins with "New", and typing must add to it instead of replacing it.
    await userEvent.click(document.body)
    await userEvent.click(field)
    await userEvent.keyboard(' inn')
    expect(field.value).toBe('New moon inn')
  },
)

test('what is saved without the blank behind a word comes back while somebody writes, and the next word stays apart', async () => {
  function Name() {
    const [name, setName] = useState('')
    // Saves a trimmed text, so "Old " comes back as "Old". If the field took that over at once,
    // the next word would be joined on: "Oldbandit".
    return <TextInput value={name} onChange={(text) => setName(text.trim())} />
  }
  render(<Name />)
  const field = screen.getByRole<HTMLInputElement>('textbox')
  await userEvent.type(field, 'Old bandit king ')
  expect(field.value).toBe('Old bandit king ')
  // Leaving the field is when the saved text, without the blank at the end, takes the place of the
  // typed one.
  await userEvent.tab()
  expect(field.value).toBe('Old bandit king')
})

test('a word is mended once its keyboard has put it together', () => {
  function Key() {
    const [key, setKey] = useState('')
    return <TextInput mend={(text) => text.toLowerCase()} value={key} onChange={setKey} />
  }
  render(<Key />)
  const field = screen.getByRole<HTMLInputElement>('textbox')
  const write = (value: string, isComposing: boolean) => fireEvent.input(field, { target: { value }, isComposing })
  fireEvent.compositionStart(field)
  write('Old', true)
  // The capital stays while the word is being composed, as changing text under an input method can
  // break or double it. It is mended when the composition ends.
  expect(field.value).toBe('Old')
  fireEvent.compositionEnd(field)
  expect(field.value).toBe('old')
  // Outside a composition, each input is mended at once.
  write('old Mill', false)
  expect(field.value).toBe('old mill')
})

test('a box is called by its label alone, too', () => {
  // Shared by both boxes, which must give the same name and description to a screen reader.
  const choice = { label: 'One purse', hint: 'Every coin goes there.', checked: true }
  render(
    <>
      <CheckboxRow {...choice} onChange={() => {}} />
      <RadioRow {...choice} name="purse" onChoose={() => {}} />
    </>,
  )
  for (const role of ['checkbox', 'radio'])
    screen.getByRole(role, { name: 'One purse', description: 'Every coin goes there.' })
})

test('the words beside a switch turn it', async () => {
  const onChange = vi.fn()
  render(<SwitchRow label="Sound cues" hint="Coins, loot and pages" checked={false} onChange={onChange} />)
  // A press on the help, not on the switch itself, must count as well.
  await userEvent.click(screen.getByText('Coins, loot and pages'))
  expect(onChange).toHaveBeenCalledExactlyOnceWith(true)
  await userEvent.click(screen.getByRole('switch', { name: 'Sound cues', description: 'Coins, loot and pages' }))
  // The parent never takes the new value over, so the switch stays off; what counts is that a
  // press reports once, not twice.
  expect(onChange).toHaveBeenCalledTimes(2)
})

test('whoever only passes by a slider changes nothing, even where it has no step for its number', async () => {
  const onCommit = vi.fn()
  const range = { label: 'Sells at', min: 0.5, max: 2, step: 0.05, display: '116%' }
  // Steps of 0.05 from 0.5 reach 1.15 and 1.2 but not 1.16, so a slider may hold a rounded number
  // from the start. That difference must not pass for a change.
  render(<RangeField {...range} value={1.16} onChange={() => {}} onCommit={onCommit} />)
  await userEvent.tab()
  await userEvent.tab()
  expect(onCommit).not.toHaveBeenCalled()
  const slider = screen.getByRole('slider')
  fireEvent.change(slider, { target: { value: '1.2' } })
  fireEvent.pointerUp(slider)
  // Letting go and leaving both end a move, but the same move may be committed only once.
  fireEvent.blur(slider)
  expect(onCommit).toHaveBeenCalledTimes(1)
  // A screen reader moves it without any key or pointer.
  fireEvent.change(slider, { target: { value: '1.25' } })
  // No event follows that would end this move, so the commit has to come by itself after a while;
  // hence the polling.
  await expect.poll(() => onCommit.mock.lastCall).toEqual([1.25])
})

test.each([
  ['to scroll the page', (slider: HTMLElement) => fireEvent.pointerCancel(slider)],
  [
    'with another finger, to enlarge the page',
    (slider: HTMLElement) => {
      // Two touches mean that the page is being enlarged. The finger that is lifted afterwards
      // must not commit the 1.8.
      fireEvent.touchMove(slider, { touches: [{}, {}] })
      fireEvent.pointerUp(slider)
    },
  ],
])('a slider that a thumb touches %s goes back to its number', (_, goOn) => {
  const onCommit = vi.fn()
  // Holds the value as a real form would, so that the text shows both the move to 1.8 and the
  // return to 1.16.
  function Rate() {
    const [value, setValue] = useState(1.16)
    const display = String(value)
    return (
      <RangeField
        {...{ label: 'Sells at', min: 0.5, max: 2, step: 0.05, value, display, onCommit }}
        onChange={setValue}
      />
    )
  }
  render(<Rate />)
  const slider = screen.getByRole('slider')
  fireEvent.pointerDown(slider)
  fireEvent.change(slider, { target: { value: '1.8' } })
  screen.getByText('1.8')
  goOn(slider)
  screen.getByText('1.16')
  fireEvent.blur(slider)
  // Whatever is committed by the end must be the old number; 1.8 must never get out.
  expect(onCommit).toHaveBeenCalledExactlyOnceWith(1.16)
})

test('a menu opens with a finger’s tap, not when a thumb comes down on its button to scroll', async () => {
  render(
    <ActionMenu label="Actions for Hemi">
      <MenuItem label="Remove" onSelect={() => {}} />
    </ActionMenu>,
  )
  const button = screen.getByRole('button')
  // A touch that comes down may be the start of scrolling, so only the click that follows a real
  // tap opens the menu.
  fireEvent.pointerDown(button, { pointerType: 'touch' })
  expect(screen.queryByRole('menu')).toBeNull()
  fireEvent.click(button)
  screen.getByRole('menu')
  await unhurried()
  // As a screen reader presses.
  fireEvent.click(button)
  // A click without any pointer event before it must be enough to close the menu.
  expect(screen.queryByRole('menu')).toBeNull()
})

test('a text is asked for until it is valid', async () => {
  render(<ThemedPromptHost />)
  // Not awaited yet: the promise settles only when the dialog is answered, so waiting here would
  // never end.
  const answer = askPrompt({
    title: 'Rename',
    label: 'New name',
    defaultValue: 'Brine',
    validate: (text) => (text.trim() ? undefined : 'Enter a name.'),
  })
  const field = await screen.findByRole('textbox', { name: 'New name' })
  await userEvent.clear(field)
  await userEvent.keyboard('{Enter}')
  // A refused text leaves the dialog open with the same field, in which the test then goes on
  // typing.
  expect(screen.getByRole('alert').textContent).toBe('Enter a name.')
  await userEvent.type(field, 'Silt{Enter}')
  expect(await answer).toBe('Silt')
})

test('a hasty press on “Remove” takes one row, and the keyboard goes on with the next', async () => {
  const List = () => {
    const [names, setNames] = useState(['Ana', 'Ben', 'Cleo'])
    const remove = async (name: string) => setNames((last) => last.filter((other) => other !== name))
    return (
      <ul>
        {names.map((name) => (
          <li key={name}>
            <RemoveFromList name={name} body="" onRemove={() => remove(name)} />
          </li>
        ))}
      </ul>
    )
  }
  render(<List />, { wrapper: PreferencesProvider })
  const buttons = () => screen.getAllByRole('button')
  // Both presses land on the same spot. Once Ana's row is gone, the first button is Ben's, just as
  // in a double click on a list that moves up.
  const press = () => fireEvent.click(buttons()[0] as HTMLElement, { clientX: 50, clientY: 50 })
  // fireEvent.click moves no focus, so the button gets it by hand, as if it had been reached by
  // keyboard.
  buttons()[0]?.focus()
  press()
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Remove Ben' })))
  press()
  await unhurried()
  // Ben and Cleo are left: the second press came too soon after the first and was ignored.
  expect(buttons()).toHaveLength(2)
})

test('removing asks those who want to be asked, and everybody where something would be lost', async () => {
  const onRemove = vi.fn()
  const button = (alwaysAsks: boolean) => (
    <RemoveButton
      label="Remove Ana"
      title="Remove Ana?"
      body="Her coins go too."
      alwaysAsks={alwaysAsks}
      copy={null}
      onRemove={onRemove}
    />
  )
  const { rerender } = render(button(true), { wrapper: PreferencesProvider })
  const remove = screen.getByRole('button', { name: 'Remove Ana' })
  await userEvent.click(remove)
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  expect(onRemove).not.toHaveBeenCalled()
  // Without alwaysAsks and with the preference still off, the next press removes at once.
  rerender(button(false))
  await userEvent.click(remove)
  expect(onRemove).toHaveBeenCalledTimes(1)
  // Changing the store renders the button again, so it is wrapped in act. From here on the
  // preference alone makes it ask.
  act(() => setPrefs({ confirmRemoves: true }))
  await userEvent.click(remove)
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  expect(onRemove).toHaveBeenCalledTimes(1)
  await userEvent.click(remove)
  await userEvent.click(screen.getByRole('button', { name: 'Remove' }))
  expect(onRemove).toHaveBeenCalledTimes(2)
  // Preferences outlive the test; left on, they would make removals in later tests ask.
  act(resetPrefs)
})

test('escape is a no, and the safe button stands out', async () => {
  render(<ThemedPromptHost />)
  const answer = askConfirm({ title: 'Leave?', tone: 'discard' })
  const stay = await screen.findByRole('button', { name: 'Keep editing' })
  // The main look belongs to the button that keeps the work, not to the one that discards it.
  expect(stay.className).toContain('btn--primary')
  await userEvent.keyboard('{Escape}')
  // Escape settles the promise with false instead of leaving it open, so whoever waits for the
  // answer can go on.
  expect(await answer).toBe(false)
})
