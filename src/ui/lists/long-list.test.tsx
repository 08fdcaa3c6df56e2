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
  expect(drawn()).toBeGreaterThanOrEqual(400)
})
