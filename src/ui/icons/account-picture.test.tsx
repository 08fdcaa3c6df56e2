/*
 * Checks that a party fund shows the chest, which is drawn without an img, unless a portrait other
 * than the default was chosen for it.
 */
import { render } from '@testing-library/react'
import { expect, test } from 'vitest'
import { AccountPicture } from './account-picture.tsx'
import { defaultPortrait } from './person.tsx'

test.each([
  [undefined, 0],
  [defaultPortrait, 0],
  ['/art/all-of-us.webp', 1],
])('a party fund has the picture that was chosen for it: %s', (portrait, shown) => {
  const { container } = render(<AccountPicture account={{ kind: 'party', name: 'Party fund', portrait }} />)
  expect(container.querySelectorAll('img')).toHaveLength(shown)
})
