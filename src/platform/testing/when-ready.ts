import { waitFor } from '@testing-library/react'
import { expect } from 'vitest'

/**
 * A control as soon as it can be used. The campaign shows what a form did a moment before the form takes anything again: on
 * a busy machine, a press in between is lost.
 */
export function whenReady<Control extends HTMLElement>(find: () => Control): Promise<Control> {
  return waitFor(() => {
    const control = find()
    expect(control.closest('[disabled]')).toBeNull()
    return control
  })
}
