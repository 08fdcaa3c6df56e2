/*
 * Sends made-up drops to three elements and reads from `defaultPrevented` which of them the
 * listener on the document refused.
 */
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { refuseStrayDrops } from './use-dropped-file.ts'

test('the browser may put what is dropped into its own field, and leaves the page for nothing', () => {
  refuseStrayDrops()
  render(
    <>
      <input type="file" aria-label="Portrait" />
      <textarea aria-label="Notes" />
      <p aria-label="Map" />
    </>,
  )
  const isRefused = (label: string, kind: string) => {
    // Without `bubbles` the listener on the document would not hear the drop, and without
    // `cancelable` `defaultPrevented` would stay false.
    const drop = new Event('drop', { bubbles: true, cancelable: true })
    screen.getByLabelText(label).dispatchEvent(Object.assign(drop, { dataTransfer: { types: [kind] } }))
    return drop.defaultPrevented
  }
  const fields = ['Portrait', 'Notes', 'Map']
  expect(fields.filter((label) => isRefused(label, 'Files'))).toEqual(['Notes', 'Map'])
  // A link may land in any input or textarea, so the file field passes here too.
  expect(fields.filter((label) => isRefused(label, 'text/uri-list'))).toEqual(['Map'])
})
