/*
 * Checks that a notice about a command still waiting for the room turns into its plain text after
 * the room has answered.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { noteArrived } from '#rooms/command-outcome.ts'
import { publishRoomState } from '#rooms/room-state-store.ts'
import { roomBehind } from '#rooms/testing/room-behind.ts'
import { FormMessages } from './form-messages.tsx'

test('what waited for the room when its form closed is told as done once the room has it', () => {
  noteArrived([])
  const answer = roomBehind()
  publishRoomState({ lastSync: 1 })
  render(<FormMessages error="" notice={{ status: 'pending', commandId: 'waits', text: 'Faction saved.' }} />)
  expect(screen.getByRole('status').textContent).toContain('waits on your device')
  // Only this answer settles the command; `act` lets React render it before the next line reads
  // the status.
  act(() => answer(true))
  expect(screen.getByRole('status').textContent).toBe('Faction saved.')
})
