import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useCommandId } from './use-command-id.ts'

test('whoever presses again right after a success means another command', async () => {
  const sent: string[] = []
  function Form() {
    const { commandId, renew } = useCommandId()
    const send = async () => {
      sent.push(commandId)
      await Promise.resolve()
      renew()
    }
    return <button onClick={() => void send()}>Buy</button>
  }
  render(<Form />)
  const button = screen.getByRole('button')
  // Outside of what tests wrap, as in a browser: nothing is drawn in between.
  button.click()
  for (let turn = 0; turn < 3; turn += 1) await Promise.resolve()
  button.click()
  expect(new Set(sent).size).toBe(2)
})
