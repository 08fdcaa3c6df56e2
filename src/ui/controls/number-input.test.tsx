import { fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { type ComponentProps, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { NumberInput, NumberText } from './number-input.tsx'

const field = () => screen.getByRole<HTMLInputElement>('textbox', { name: 'Figure' })

function Figure({
  start = 6500,
  ...range
}: { start?: number } & Pick<ComponentProps<typeof NumberInput>, 'min' | 'step' | 'isVital'>) {
  const [value, setValue] = useState(start)
  return (
    <>
      <NumberInput aria-label="Figure" max={400_000} {...range} value={value} onChange={setValue} />
      <output>{value}</output>
    </>
  )
}

test.each<[typed: string, step: number, number?: number, shown?: string]>([
  ['7,200', 1, 7200, '7200'],
  ['7.000', 1, 7000, '7000'],
  ['2,5', 0.01, 2.5, '2.5'],
  ['1,00', 1, 1, '1'],
  // What can't be read leaves the number alone, whatever its first digits were.
  ['1,5', 1],
  ['1.250', 0.01],
  ['500000', 1],
  ['12 gp', 1],
])('%s in steps of %s is %s, and shows that once it is left', async (typed, step, number, shown = typed) => {
  render(<Figure step={step} />)
  await userEvent.click(field())
  await userEvent.keyboard(typed)
  expect(field().value).toBe(typed)
  await userEvent.tab()
  expect([screen.getByRole('status').textContent, field().value]).toEqual([String(number ?? 6500), shown])
  expect(field().getAttribute('aria-invalid')).toBe(String(number === undefined))
})

test('who begins to type replaces the number, and a second tap places the caret', async () => {
  render(<Figure />)
  await userEvent.click(field())
  await userEvent.keyboard('9')
  expect(field().value).toBe('9')
  await userEvent.click(field())
  await userEvent.keyboard('5')
  expect(field().value).toBe('95')
})

test('what was typed and read holds, when the next try can’t be read', async () => {
  render(<Figure />)
  await userEvent.click(field())
  await userEvent.keyboard('7000')
  await userEvent.tab()
  await userEvent.click(field())
  await userEvent.keyboard('7.2')
  expect(screen.getByRole('status').textContent).toBe('7000')
})

test('what was too much counts as it stands once its limit is raised, and not when the number changed meanwhile', async () => {
  function Health() {
    const [hp, setHp] = useState(10)
    const [most, setMost] = useState(10)
    return (
      <>
        <NumberInput aria-label="Figure" max={most} value={hp} onChange={setHp} />
        <NumberInput aria-label="Most" value={most} onChange={setMost} />
        <button onClick={() => setHp(hp - 1)}>Hit</button>
        <output>{hp}</output>
      </>
    )
  }
  render(<Health />)
  const raise = (most: string) =>
    fireEvent.change(screen.getByRole('textbox', { name: 'Most' }), { target: { value: most } })
  const shown = () => [field().value, screen.getByRole('status').textContent]
  await userEvent.type(field(), '84')
  expect(shown()).toEqual(['84', '10'])
  raise('84')
  expect(shown()).toEqual(['84', '84'])
  await userEvent.tab()
  await userEvent.click(field())
  await userEvent.keyboard('99')
  await userEvent.click(screen.getByRole('button'))
  raise('100')
  expect(shown()).toEqual(['83', '83'])
})

test('“+5” is asked about where it could be five more', async () => {
  function Health() {
    const [hp, setHp] = useState(30)
    return <NumberInput aria-label="Figure" max={40} value={hp} onChange={setHp} />
  }
  render(<Health />)
  await userEvent.click(field())
  await userEvent.keyboard('+5')
  await userEvent.tab()
  expect(field().validationMessage).toBe('+5 can mean 5 or 35: write which.')
  await userEvent.click(field())
  await userEvent.clear(field())
  await userEvent.keyboard('35')
  expect(field().validationMessage).toBe('')
})

test('arrow keys count within the field’s range, without what floating point leaves behind', async () => {
  render(<Figure start={0.1} step={0.1} />)
  await userEvent.click(field())
  await userEvent.keyboard('{ArrowUp}{ArrowUp}')
  expect([field().value, screen.getByRole('status').textContent]).toEqual(['0.3', '0.3'])
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowDown}{ArrowDown}')
  expect(field().value).toBe('0')
})

test.each([
  [{}, '0'],
  [{ min: 1 }, '6500'],
  [{ isVital: true }, '6500'],
])('an emptied field with %j has %s once it is left', async (meaning, shown) => {
  render(<Figure {...meaning} />)
  await userEvent.clear(field())
  await userEvent.tab()
  expect([field().value, screen.getByRole('status').textContent]).toEqual([shown, shown])
})

test.each([
  ['a form', false],
  ['a form with words of its own for what is missing', true],
])('%s isn’t sent from an emptied field with the number that stood there before', async (_, noValidate) => {
  const send = vi.fn((event: React.SubmitEvent) => event.preventDefault())
  render(
    <form noValidate={noValidate} onSubmit={send}>
      <Figure />
      <button type="submit">Save</button>
    </form>,
  )
  await userEvent.clear(field())
  await userEvent.keyboard('{Enter}')
  expect(send).not.toHaveBeenCalled()
  await userEvent.keyboard('7{Enter}')
  expect(send).toHaveBeenCalledOnce()
})

test('a form with words of its own for what is missing is not sent with what can’t be read, as if it were empty', () => {
  const send = vi.fn((event: React.SubmitEvent) => event.preventDefault())
  const form = (rooms: string) => (
    <form noValidate onSubmit={send}>
      <NumberText aria-label="Figure" required value={rooms} onChange={() => {}} />
      <button type="submit">Save</button>
    </form>
  )
  const { rerender } = render(form('1,5'))
  const save = screen.getByRole('button')
  fireEvent.click(save)
  expect(send).not.toHaveBeenCalled()
  rerender(form(''))
  fireEvent.click(save)
  expect(send).toHaveBeenCalledOnce()
})
