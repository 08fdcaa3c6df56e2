import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { refuseStrayFiles } from './use-dropped-file.ts'

test('the browser may take a dropped file into its own field, and leaves the page for no other', () => {
  refuseStrayFiles()
  render(
    <>
      <input type="file" aria-label="Portrait" />
      <textarea aria-label="Notes" />
    </>,
  )
  const isRefused = (label: string, kind: string) => {
    const drop = new Event('drop', { bubbles: true, cancelable: true })
    screen.getByLabelText(label).dispatchEvent(Object.assign(drop, { dataTransfer: { types: [kind] } }))
    return drop.defaultPrevented
  }
  expect([isRefused('Portrait', 'Files'), isRefused('Notes', 'Files'), isRefused('Notes', 'text/plain')]).toEqual([
    false,
    true,
    false,
  ])
})
