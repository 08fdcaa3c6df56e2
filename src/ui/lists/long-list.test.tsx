/*
 * Both tests use 400 rows, well above the 150 up to which LongList draws everything, so the
 * windowed drawing is what they check.
 */
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { LongList } from './long-list.tsx'

test('a printer gets all of a list of which the screen draws only what is in sight', () => {
  const items = Array.from({ length: 400 }, (_, place) => `Torch ${place}`)
  render(
    <LongList label="Goods" items={items} keyOf={(item) => item} rowHeight={50}>
      {(item) => item}
    </LongList>,
  )
  const drawn = () => screen.queryAllByText(/^Torch/).length
  expect(drawn()).toBeLessThan(100)
  window.dispatchEvent(new Event('beforeprint'))
  // At least, not exactly: the rows in sight stay in the document beside the whole list for the
  // printer, and those are found twice.
  expect(drawn()).toBeGreaterThanOrEqual(400)
})

test('a link leads to its row once, and not again when that is drawn anew', () => {
  const items = Array.from({ length: 400 }, (_, place) => `Torch ${place}`)
  const list = (shown: readonly string[]) => (
    <>
      <a href="#top">Top</a>
      <LongList label="Goods" items={shown} keyOf={(item) => item} rowHeight={50} reveal="Torch 2">
        {(item) => item}
      </LongList>
    </>
  )
  const { rerender } = render(list(items))
  expect(document.activeElement?.textContent).toBe('Torch 2')
  screen.getByRole('link').focus()
  // Without its first three items the list lacks Torch 2, and the next render draws that row anew,
  // which must not take the focus from the link.
  rerender(list(items.slice(3)))
  rerender(list(items))
  expect(document.activeElement).toBe(screen.getByRole('link'))
})
